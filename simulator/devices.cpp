#include "simulator/devices.h"

#include <algorithm>
#include <sstream>

#include "platform/text.h"
#include "simulator/ferow/ferow.h"
#include "simulator/marsk/marsk.h"
#include "simulator/scripted_machine.h"
#include "simulator/secure_peer.h"
#include "simulator/serial/serial_dispenser.h"
#include "simulator/shutter/shutter.h"
#include "simulator/shutter/shutter_devices.h"
#include "simulator/units/unit_machine.h"

using std::chrono::milliseconds;
using Words = SimulatedDevice::Words;

namespace {

constexpr const char* kDone = "done";

std::string word(const Words& words, std::size_t place) { return place < words.size() ? words[place] : ""; }
int number(const Words& words, std::size_t place) { return leadingNumber(word(words, place)); }
// "A" to "E", or the number of the unit.
int unit(const Words& words, std::size_t place) {
  const auto text = word(words, place);
  const int found = text.size() == 1 && text[0] >= 'A' ? text[0] - 'A' : leadingNumber(text);
  if (found < 0 || found >= marsk::kUnits) throw std::out_of_range("no such unit");
  return found;
}

std::string crcOf(std::span<const Byte> image) { return formatted("%d bytes, CRC %04X", image.size(), crc16(image)); }

std::string contentsOf(SimulatedMarsk& machine, marsk::Pile marsk::UnitState::* pile) {
  return machine.with([&](const marsk::State& state) {
    std::string text;
    for (int i = 0; i < marsk::kUnits; ++i)
      text += formatted("%s=%d ",
                        i < marsk::kCassettes ? std::string(1, static_cast<char>('A' + i))
                                              : std::string(std::array{"reject", "retract", "forgery"}.at(i - 5)),
                        countOf(state.units[static_cast<std::size_t>(i)].*pile));
    return text + formatted("escrow=%d path=%d slot=%d shutter=%s", state.escrow.size(),
                            state.path.size() + state.rejected.size(), state.slot.size(),
                            state.shutterOpen ? "open" : "shut");
  });
}

// "cassette B nation 251". A letter that is left out is a blank one.
std::optional<std::string> setCassette(SimulatedMarsk& machine, const Words& words) {
  return machine.with([&](marsk::State& state) -> std::optional<std::string> {
    auto& cassette = state.units.at(static_cast<std::size_t>(unit(words, 1)));
    const auto property = word(words, 2), value = word(words, 3);
    const auto byte = numberFrom(value);
    if (property == "letter")
      cassette.letter = value.empty() ? '\0' : value[0];
    else if (property == "nation" && byte)
      cassette.nation = static_cast<Byte>(*byte);
    else if (property == "dip" && byte)
      cassette.dip = static_cast<Byte>(*byte);
    else
      return std::nullopt;
    return kDone;
  });
}

// "insert-notes 100 2 and 50 1 3": value, count, and a level unless they are genuine.
std::vector<SimulatedMarsk::Bundle> bundlesOf(const Words& words) {
  std::vector<SimulatedMarsk::Bundle> bundles;
  for (std::size_t at = 1; at + 1 < words.size();) {
    const bool hasLevel = at + 2 < words.size() && words[at + 2] != "and";
    bundles.push_back({static_cast<std::uint32_t>(number(words, at)), number(words, at + 1),
                       hasLevel ? static_cast<Byte>(number(words, at + 2)) : marsk::kGenuineNote});
    at += hasLevel ? 4 : 3;
  }
  return bundles;
}

// What a customer does while he pays in, and what the device makes of his notes.
std::optional<std::string> tellPayIn(SimulatedMarsk& machine, const Words& words) {
  constexpr std::uint32_t kCashInLimitSwitch = 0x100;
  constexpr std::pair<std::string_view, bool marsk::State::*> kSwitches[] = {
      {"skew", &marsk::State::skewed},
      {"fold", &marsk::State::folded},
      {"serial-numbers", &marsk::State::readsSerialNumbers},
      {"extended-close", &marsk::State::extendedClose}};
  const auto& what = words[0];
  const bool on = word(words, 1) == "on";
  const auto value = static_cast<std::uint32_t>(number(words, 1));
  for (const auto& [name, flag] : kSwitches)
    if (name == what) return machine.with([&, flag = flag](marsk::State& state) { state.*flag = on; }), kDone;
  if (what == "insert-notes") return std::to_string(machine.insertNotes(bundlesOf(words)));
  if (what == "refuse-next")
    machine.refuseNext(value, number(words, 2));
  else if (what == "mend")
    machine.mend();
  else if (what == "miscount")
    machine.miscount(number(words, 1));
  else if (what == "shutter" && word(words, 1) == "wont-close")
    machine.setShutter(SimulatedMarsk::Shutter::WontClose);
  else if (what == "cash-in-limit")
    machine.with([&](marsk::State& state) {
      state.dipSwitches = (state.dipSwitches & ~kCashInLimitSwitch) | (on ? kCashInLimitSwitch : 0);
    });
  else
    return std::nullopt;
  return kDone;
}

// "serials XY123 - XY125": the second one can't be read.
Words serialsOf(const Words& words) {
  Words serials(words.begin() + 1, words.end());
  std::ranges::replace(serials, std::string("-"), std::string());
  return serials;
}

std::optional<std::string> tellMarsk(SimulatedMarsk& machine, const Words& words) {
  const auto& what = words[0];
  if (what == "contents") return contentsOf(machine, &marsk::UnitState::notes);
  if (what == "books") return contentsOf(machine, &marsk::UnitState::books);
  if (what == "image") return crcOf(machine.image(static_cast<Byte>(miFrom(word(words, 1)))));
  if (what == "cassette") return setCassette(machine, words);
  if (what == "take-notes") return std::to_string(machine.takeNotes());
  if (auto answer = tellPayIn(machine, words)) return answer;
  if (what == "clear-escrow") return std::to_string(machine.clearEscrow());
  if (what == "drop-note")
    machine.dropNote();
  else if (what == "serials")
    machine.giveSerials(serialsOf(words));
  else if (what == "long-memory")
    machine.with([&](marsk::State& state) { state.longMemoryBlocks = word(words, 1) == "on"; });
  else if (what == "lose-power")
    machine.with([](marsk::State& state) { state.initialised = false; });
  else if (what == "reject-next")
    machine.rejectNext(number(words, 1), words.size() > 2 ? unit(words, 2) : 0);
  else if (what == "jam-after")
    machine.jamAfter(number(words, 1), word(words, 2));
  else if (what == "fail-next" && words.size() == 3)
    machine.failNext(static_cast<Byte>(miFrom(words[1])), words[2]);
  else if (what == "remove-cassette")
    machine.removeCassette(unit(words, 1));
  else if (what == "insert-cassette")
    machine.insertCassette(unit(words, 1));
  else if (what == "swap-cassette")
    machine.swapCassette(unit(words, 1), word(words, 2));
  else if (what == "fill")
    machine.fill(unit(words, 1), number(words, 2));
  else if (what == "load")
    machine.load(unit(words, 1), number(words, 2));
  else if (what == "switches" && numberFrom(word(words, 1)))
    machine.with([&](marsk::State& state) { state.dipSwitches = static_cast<std::uint32_t>(*numberFrom(words[1])); });
  else if (what == "inoperative")
    machine.with([&](marsk::State& state) { state.units.at(unit(words, 1)).inoperative = number(words, 2) != 0; });
  else if (what == "hand")
    machine.with([&](marsk::State& state) { state.handInSlot = word(words, 1) == "in"; });
  else if (what == "undock" || what == "dock")
    machine.with([&](marsk::State& state) { state.pulledOut = what == "undock"; });
  else if (what == "sweeps")
    machine.with([&](marsk::State& state) { state.sweeps = word(words, 1) == "on"; });
  else if (what == "version")
    machine.with([&](marsk::State& state) { state.versions.main = word(words, 1); });
  else if (const auto trouble = shutterTroubleOf(words))
    machine.setShutter(*trouble);
  else
    return std::nullopt;
  return kDone;
}

std::optional<std::string> tellFerow(SimulatedFerow& machine, const Words& words) {
  return machine.with([&](SimulatedFerow::State& state) -> std::optional<std::string> {
    constexpr int kMostPlanes = 16;
    const auto& what = words[0];
    if (what == "planes") {
      state.planes = static_cast<std::size_t>(std::clamp(number(words, 1), 0, kMostPlanes));
    } else if (what == "board") {
      state.board = word(words, 1);
    } else if (what == "colour") {
      state.colour = word(words, 1) == "on";
    } else if (what == "image-size") {
      state.imageWidth = static_cast<std::uint16_t>(number(words, 1));
      state.imageHeight = static_cast<std::uint16_t>(number(words, 2));
    } else if (what == "image") {
      return crcOf(state.images[static_cast<Byte>(number(words, 1))]);
    } else {
      return std::nullopt;
    }
    return kDone;
  });
}

// A released firmware takes orders over its secure channel only.
std::unique_ptr<SimulatedMarsk> releasedMarsk() {
  auto machine = std::make_unique<SimulatedMarsk>();
  machine->with([](marsk::State& state) {
    state.versions.main = "V011112";
    state.capability = 0x11;  // QelVorn goes by the high half, the toolkit by the low one
  });
  return machine;
}

// "answer V 00010203", "answer V N US3123": data, or a refusal.
std::optional<std::string> tellScripted(ScriptedMachine& machine, const Words& words) {
  if (words[0] != "answer" || words.size() < 2) return std::nullopt;
  MachineAnswer answer;
  if (words.size() == 4)
    answer = {words[2][0], words[3]};
  else
    answer.data = bytesFromHex(word(words, 2)).value_or(std::vector<Byte>());
  machine.answer(static_cast<Byte>(miFrom(words[1])), answer);
  return kDone;
}

template <class Kind>
std::optional<std::string> withoutHands(Kind&, const Words&) {
  return std::nullopt;
}

template <class Kind>
std::unique_ptr<SimulatedDevice> device(std::vector<std::string> names, std::unique_ptr<Kind> machine,
                                        std::optional<std::string> (*hands)(Kind&, const Words&),
                                        const Framing& framing = kCommonFraming,
                                        std::unique_ptr<Envelope> envelope = nullptr) {
  Kind& kind = *machine;
  return std::make_unique<SimulatedDevice>(
      std::move(names), std::move(machine), [&kind, hands](const Words& words) { return hands(kind, words); }, framing,
      std::move(envelope));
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
  if (name == "Marsk" || name == "Marsk-40" || name == "qel GVorn")
    return device({"qel GVorn", "Marsk"}, std::make_unique<SimulatedMarsk>(name == "Marsk-40" ? 40 : 128), &tellMarsk);
  if (name == "Marsk-secure")
    return device({"qel GVorn", "Marsk"}, releasedMarsk(), &tellMarsk, kCommonFraming, std::make_unique<SecurePeer>());
  if (auto shutter = shutterNamed(name)) return shutter;
  if (auto dispenser = dispenserNamed(name)) return dispenser;
  if (name == "Ferow" || name == "qel Pindrel")
    return device({"qel Pindrel", "Ferow"}, std::make_unique<SimulatedFerow>(), &tellFerow, kCheckerFraming);
  if (const UnitSheet* sheet = sheetOf(name))
    return device({std::string(sheet->nameOnBus())}, std::make_unique<UnitMachine>(*sheet), &withoutHands,
                  *sheet->framing);
  return device({name}, std::make_unique<ScriptedMachine>(), &tellScripted);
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
  const milliseconds time(number(words, 1));
  if (what == "runs") return std::to_string(endpoint_.runs(static_cast<Byte>(miFrom(word(words, 1)))));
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
