#include "simulator/devices.h"

#include <sstream>

#include "platform/text.h"
#include "simulator/ferow/ferow.h"
#include "simulator/marsk/marsk.h"
#include "simulator/marsk/marsk_devices.h"
#include "simulator/scripted_machine.h"
#include "simulator/serial/serial_dispenser.h"
#include "simulator/shutter/shutter.h"
#include "simulator/shutter/shutter_devices.h"
#include "simulator/units/unit_machine.h"

using std::chrono::milliseconds;
using Words = SimulatedDevice::Words;

namespace {

constexpr const char* kDone = "done";

// "answer V 00010203", "answer V N US3123": data, or a refusal.
std::optional<std::string> tellScripted(ScriptedMachine& machine, const Words& words) {
  if (words[0] != "answer" || words.size() < 2) return std::nullopt;
  MachineAnswer answer;
  if (words.size() == 4)
    answer = {words[2][0], words[3]};
  else
    answer.data = bytesFromHex(wordOf(words, 2)).value_or(std::vector<Byte>());
  machine.answer(static_cast<Byte>(miFrom(words[1])), answer);
  return kDone;
}

}  // namespace

SimulatedDevice::SimulatedDevice(std::vector<std::string> names, std::unique_ptr<Machine> machine, Hands hands,
                                 const Framing& framing, std::unique_ptr<Envelope> envelope)
    : names_(std::move(names)),
      machine_(std::move(machine)),
      hands_(std::move(hands)),
      envelope_(std::move(envelope)),
      endpoint_(*machine_, framing, envelope_.get()) {}

std::unique_ptr<SimulatedDevice> SimulatedDevice::named(const std::string& name) {
  for (const auto made : {marskNamed, shutterNamed, dispenserNamed})
    if (auto device = made(name)) return device;
  if (const UnitSheet* sheet = sheetOf(name)) {
    const auto noHands = [](const Words&) { return std::nullopt; };
    return std::make_unique<SimulatedDevice>(Words{std::string(sheet->nameOnBus())},
                                             std::make_unique<UnitMachine>(*sheet), noHands, *sheet->framing);
  }
  auto owned = std::make_unique<ScriptedMachine>();
  const auto hands = [&machine = *owned](const Words& words) { return tellScripted(machine, words); };
  return std::make_unique<SimulatedDevice>(Words{name}, std::move(owned), hands);
}

void SimulatedDevice::takeAlong(SimulatedDevice& other) {
  const UnitSheet* sheet = sheetOf(names_.front());
  if (sheet && sheet->restartsToo == other.names_.front()) endpoint_.powers(other.endpoint_);
  auto* recycler = dynamic_cast<SimulatedMarsk*>(machine_.get());
  auto* shutter = dynamic_cast<SimulatedShutter*>(other.machine_.get());
  if (recycler && shutter) shutter->standBefore(*recycler);
  auto* checker = dynamic_cast<SimulatedFerow*>(other.machine_.get());
  if (recycler && checker) recycler->holdChecker(*checker);
}

std::string wordOf(const Words& words, std::size_t place) { return place < words.size() ? words[place] : ""; }
int numberOf(const Words& words, std::size_t place) { return leadingNumber(wordOf(words, place)); }

Words SimulatedDevice::wordsOf(std::string_view line) {
  std::istringstream text{std::string(line)};
  Words words;
  for (std::string next; text >> next;) words.push_back(next);
  return words;
}

std::string SimulatedDevice::tell(std::string_view line) {
  const auto words = wordsOf(line);
  if (words.empty()) return "nothing was said";
  const auto& what = words[0];
  const milliseconds time(numberOf(words, 1));
  if (what == "runs") return std::to_string(endpoint_.runs(static_cast<Byte>(miFrom(wordOf(words, 1)))));
  if (what == "requests") {
    std::string all;
    for (const auto& request : endpoint_.requests())
      all += (all.empty() ? "" : " ") + std::string(1, request.pipe) + hexText(request.bytes) +
             (request.fault.empty() ? "" : "(" + request.fault + ")");
    return all;
  }
  if (what == "forget")
    endpoint_.forgetRequests();
  else if (what == "heal")
    endpoint_.clearFaults();
  else if (what == "leave")
    endpoint_.leave(time);
  else if (what == "return")
    endpoint_.comeBack();
  else if (what == "restart")
    endpoint_.restart(time);
  else if (auto fault = faultFrom(line))
    endpoint_.fault(*fault);
  else
    return hands_(words).value_or("not understood: " + std::string(line));
  return kDone;
}
