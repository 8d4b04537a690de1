#include "device-control/recycler/booking/cassette_priority.h"

#include <ranges>
#include <vector>

#include "device-control/recycler/data/areas.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/rules/unit_status.h"
#include "device-control/support/vorn_trace.h"
#include "platform/text.h"

namespace {

// Gives `role` to the first fit cassette that has it, else to one that stands by, else to one with the other role.
// The last cassette that had it before stands by then.
template <class Cassettes, class IsFit>
std::optional<std::size_t> handOver(Priority role, const Cassettes& cassettes, IsFit isFit, Priorities& priorities) {
  const auto other = role == Priority::Pays ? Priority::Stores : Priority::Pays;
  std::optional<std::size_t> before;
  for (const auto priority : {role, Priority::StandsBy, other}) {
    for (const auto place : cassettes) {
      if (priorities[place] != priority) continue;
      if (!isFit(place)) {
        if (priority == role) before = place;
        continue;
      }
      if (before && priority != role) priorities[*before] = Priority::StandsBy;
      priorities[place] = role;
      return place;
    }
  }
  return {};
}

}  // namespace

Priorities::Priorities(std::string_view text) : Priorities() {
  const auto numbers = split(text, " ");
  for (std::size_t i = 0; i < std::min(numbers.size(), size()); ++i)
    if (const auto number = leadingNumber(numbers[i]); number >= 1 && number <= 3)
      (*this)[i] = static_cast<Priority>(number);
}

std::string Priorities::text() const {
  std::string text;
  for (const auto priority : *this) text += formatted(text.empty() ? "%d" : " %d", static_cast<int>(priority));
  return text;
}

std::optional<std::size_t> AssignDispenseByPriority(const LCUINFO& unit, const PhysicalUnits& units,
                                                    const std::function<bool(const PCUINFO&)>& canPay,
                                                    Priorities& priorities) {
  return handOver(
      Priority::Pays, cassettesOf(unit, units), [&](std::size_t place) { return canPay(units[place]); }, priorities);
}

void followDispense(const PhysicalUnits& units, const NoteCounts& requested, const OperationReply& reply,
                    Priorities& priorities) {
  const auto give = [&](Priority role, std::size_t place) {
    TraceAlways("CMarsk::_Dispense", "Set %s priority to High RC%d", role == Priority::Pays ? "Dispense" : "Store",
                place + 1);
    for (std::size_t i = 0; i < kCassettes; ++i)
      if (units[i].ulValues == units[place].ulValues && priorities[i] == role) priorities[i] = Priority::StandsBy;
    priorities[place] = role;
  };
  const auto isEmpty = [&](std::size_t place) { return statusOfCassette(reply.unitStatus()[place]) == kUnitEmpty; };
  for (std::size_t i = 0; i < kCassettes; ++i)
    if (reply.picked(i) != 0 && requested[i] == 0 && !isEmpty(i)) give(Priority::Pays, i);
  for (std::size_t i = 0; i < kCassettes; ++i)
    if (reply.picked(i) != 0 && isEmpty(i)) give(Priority::Stores, i);
}

Byte SelectStoreCassettes(const OPERATIONINFO& record, Priorities& priorities) {
  const auto& units = record.physicalUnits;
  const auto hasRoom = [&](std::size_t place) { return isUsable(units[place].usPStatus); };
  for (const auto& unit : record.cimUnits.units) {
    const auto cassettes = cassettesOf(unit, units);
    if (cassettes.empty() || handOver(Priority::Stores, std::views::reverse(cassettes), hasRoom, priorities)) continue;
    for (const auto place : cassettes)
      if (priorities[place] == Priority::Stores) priorities[place] = Priority::StandsBy;
    priorities[cassettes.front()] = Priority::Stores;
  }
  std::uint32_t areas = 0;
  for (std::size_t i = 0; i < kCassettes; ++i)
    if (units[i].fwType & kDispenses && priorities[i] == Priority::Stores) areas |= areaOf(i);
  return static_cast<Byte>(areas);
}
