#include "device-control/recycler/rules/out_of_service.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <sstream>

namespace {

using Follows = OutOfService::Follows;

struct Story {
  const OutOfService rule;
  PCUINFO unit{}, elsewhere{};
  const std::map<std::string, std::function<void()>> events = {
      {"out", [this] { rule.pulled(unit); }},
      {"new", [this] { rule.replaced(unit, nullptr); }},       // another cassette comes,
      {"moved", [this] { rule.replaced(unit, &elsewhere); }},  // or one from another place,
      {"moved-uncounted", [this] { OutOfService().replaced(elsewhere, nullptr), rule.replaced(unit, &elsewhere); }},
      {"back", [this] { rule.replaced(unit, nullptr), OutOfService::counted(unit); }},  // the one that was counted last
      {"revalued", [this] { OutOfService::uncounted(unit); }},
      {"seen", [this] { rule.seenAgain(unit); }},
      {"broken", [this] { OutOfService::broken(unit); }},
      {"unaccountable", [this] { rule.unaccountable(unit); }},
      {"worthless", [this] { OutOfService::valued(unit, false); }},
      {"valued", [this] { OutOfService::valued(unit, true); }},
      {"exchanged", [this] { OutOfService::exchanged(unit, false); }},
      {"emptied", [this] { OutOfService::exchanged(unit, true); }},
      {"tried", [this] { OutOfService::tried(unit), OutOfService::judged(unit, true); }},
      {"untried", [this] { OutOfService::tried(unit), OutOfService::judged(unit, false); }}};

  // The status after each event.
  std::string tell(const std::string& words) {
    std::istringstream story(words);
    std::string statuses;
    for (std::string event; story >> event;) {
      events.at(event)();
      statuses += std::to_string(rule.statusOf(unit).value_or(kUnitOk));
    }
    return statuses;
  }
};

// 5 inoperative, 7 no value, 9 manipulated, 0 in service.
TEST(OutOfService, Stories) {
  const struct {
    const char* events;
    // Whatever was out waits for an exchange; else the same cassette goes on, or any, or also one that has moved.
    const char *waits, *same, *any, *moved;
  } kStories[] = {
      {"out seen exchanged", "990", "000", "000", "000"},
      {"out new seen exchanged", "9990", "0550", "0000", "0550"},
      {"out moved seen exchanged", "9990", "0550", "0000", "0000"},
      {"new out seen exchanged", "9990", "5550", "0000", "5550"},
      {"new back seen", "999", "500", "000", "500"},
      {"revalued seen exchanged", "990", "550", "550", "550"},
      {"broken revalued seen exchanged", "5990", "5550", "5550", "5550"},
      {"moved-uncounted seen exchanged", "990", "550", "000", "550"},
      {"new broken out seen exchanged", "99990", "55550", "05500", "55550"},
      {"broken exchanged tried", "550", "550", "550", "550"},
      {"broken untried out seen exchanged", "55990", "55500", "55500", "55500"},
      {"broken emptied", "50", "50", "50", "50"},
      {"out unaccountable seen", "999", "055", "055", "055"},
      {"worthless exchanged valued", "770", "770", "770", "770"},
      {"worthless broken tried valued", "7570", "7570", "7570", "7570"},
  };
  for (const auto& [events, waits, same, any, moved] : kStories) {
    const auto statuses = [events = std::string(events)](const OutOfService::Options& options) {
      return Story{OutOfService(options)}.tell(events);
    };
    EXPECT_EQ(statuses({}), waits) << events;
    EXPECT_EQ(statuses({.waits = false}), same) << events;
    EXPECT_EQ(statuses({.waits = false, .follows = Follows::Any}), any) << events;
    EXPECT_EQ(statuses({.waits = false, .follows = Follows::Moved}), moved) << events;
  }
}

TEST(OutOfService, AnotherCassetteStaysOutWhenUnitsNoLongerWait) {
  PCUINFO same, other;
  for (auto* unit : {&same, &other}) OutOfService::pulled(*unit);
  OutOfService().replaced(other, nullptr);
  OutOfService::pulled(other);
  const OutOfService rule({.waits = false});
  for (auto* unit : {&same, &other}) rule.seenAgain(*unit);
  EXPECT_EQ(rule.statusOf(same), std::nullopt);
  EXPECT_EQ(rule.statusOf(other), kUnitInoperative);
}

}  // namespace
