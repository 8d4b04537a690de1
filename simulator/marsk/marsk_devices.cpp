#include "simulator/marsk/marsk_devices.h"

#include <algorithm>
#include <array>
#include <stdexcept>

#include "platform/text.h"
#include "simulator/ferow/ferow.h"
#include "simulator/marsk/marsk.h"
#include "simulator/secure_peer.h"
#include "simulator/shutter/shutter_devices.h"

using Words = SimulatedDevice::Words;

namespace {

constexpr const char* kDone = "done";

// "A" to "E", or the number of the unit.
int unit(const Words& words, std::size_t place) {
  const auto text = wordOf(words, place);
  const bool isLetter = text.size() == 1 && text[0] >= 'A';
  const auto found = isLetter ? static_cast<std::uint32_t>(text[0] - 'A') : numberFrom(text).value_or(marsk::kUnits);
  if (found >= marsk::kUnits) throw std::out_of_range("no such unit");
  return static_cast<int>(found);
}

std::string crcOf(std::span<const Byte> image) { return formatted("%d bytes, CRC %04X", image.size(), crc16(image)); }

std::string contentsOf(SimulatedMarsk& machine, marsk::Pile marsk::UnitState::* pile) {
  return machine.with([&](const marsk::State& state) {
    std::string text;
    for (int i = 0; i < marsk::kUnits; ++i)
      text += formatted("%s=%d ",
                        i < marsk::kCassettes
                            ? std::string(1, static_cast<char>('A' + i))
                            : std::string(std::array{"reject", "retract", "forgery"}.at(i - marsk::kRejectUnit)),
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
    const auto property = wordOf(words, 2), value = wordOf(words, 3);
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
    bundles.push_back({static_cast<std::uint32_t>(numberOf(words, at)), numberOf(words, at + 1),
                       hasLevel ? static_cast<Byte>(numberOf(words, at + 2)) : marsk::kGenuineNote});
    at += hasLevel ? 4 : 3;
  }
  return bundles;
}

// "skew on": what is so from now on, or no longer.
constexpr std::pair<std::string_view, bool marsk::State::*> kSwitches[] = {
    {"skew", &marsk::State::skewed},
    {"fold", &marsk::State::folded},
    {"serial-numbers", &marsk::State::readsSerialNumbers},
    {"extended-close", &marsk::State::extendedClose},
    {"long-memory", &marsk::State::longMemoryBlocks},
    {"names-notes", &marsk::State::namesNotes},
    {"retracts-apart", &marsk::State::countsRetractsApart},
    {"sweeps", &marsk::State::sweeps}};

// What a customer does while he pays in, and what the device makes of his notes.
std::optional<std::string> tellPayIn(SimulatedMarsk& machine, const Words& words) {
  constexpr std::uint32_t kCashInLimitSwitch = 0x100;
  const auto& what = words[0];
  const auto value = static_cast<std::uint32_t>(numberOf(words, 1));
  if (what == "insert-notes") return std::to_string(machine.insertNotes(bundlesOf(words)));
  if (what == "refuse-next")
    machine.refuseNext(value, numberOf(words, 2));
  else if (what == "mend")
    machine.mend();
  else if (what == "miscount")
    machine.miscount(numberOf(words, 1));
  else if (what == "shutter" && wordOf(words, 1) == "wont-close")
    machine.setShutter(SimulatedMarsk::Shutter::WontClose);
  else if (what == "cash-in-limit")
    machine.with([on = wordOf(words, 1) == "on"](marsk::State& state) {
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
  for (const auto& [name, flag] : kSwitches)
    if (name == what)
      return machine.with([&, flag = flag](marsk::State& state) { state.*flag = wordOf(words, 1) == "on"; }), kDone;
  if (what == "contents") return contentsOf(machine, &marsk::UnitState::notes);
  if (what == "books") return contentsOf(machine, &marsk::UnitState::books);
  if (what == "image") return crcOf(machine.image(static_cast<Byte>(miFrom(wordOf(words, 1)))));
  if (what == "cassette") return setCassette(machine, words);
  const auto most = words.size() > 1 ? numberFrom(words[1]).value_or(0) : SIZE_MAX;
  if (what == "take-notes") return std::to_string(machine.takeNotes(most));
  if (auto answer = tellPayIn(machine, words)) return answer;
  if (what == "clear-escrow") return std::to_string(machine.clearEscrow(most));
  if (what == "drop-note")
    machine.dropNote();
  else if (what == "hold-notes")
    machine.holdNotes(numberOf(words, 1));
  else if (what == "grab-notes")
    machine.grabNotes(numberOf(words, 1));
  else if (what == "serials")
    machine.giveSerials(serialsOf(words));
  else if (what == "lose-power")
    machine.with([](marsk::State& state) { state.initialised = false; });
  else if (what == "reject-next")
    machine.rejectNext(numberOf(words, 1), words.size() > 2 ? unit(words, 2) : 0);
  else if (what == "jam-after")
    machine.jamAfter(numberOf(words, 1), wordOf(words, 2));
  else if (what == "fail-next" && words.size() == 3)
    machine.failNext(static_cast<Byte>(miFrom(words[1])), words[2]);
  else if (what == "remove-cassette")
    machine.removeCassette(unit(words, 1));
  else if (what == "insert-cassette")
    machine.insertCassette(unit(words, 1));
  else if (what == "swap-cassette")
    machine.swapCassette(unit(words, 1), wordOf(words, 2));
  else if (what == "fill")
    machine.fill(unit(words, 1), numberOf(words, 2));
  else if (what == "load")
    machine.load(unit(words, 1), numberOf(words, 2));
  else if (what == "switches" && numberFrom(wordOf(words, 1)))
    machine.with([&](marsk::State& state) { state.dipSwitches = static_cast<std::uint32_t>(*numberFrom(words[1])); });
  else if (what == "inoperative")
    machine.with([&](marsk::State& state) { state.units.at(unit(words, 1)).inoperative = numberOf(words, 2) != 0; });
  else if (what == "hand")
    machine.with([&](marsk::State& state) { state.handInSlot = wordOf(words, 1) == "in"; });
  else if (what == "undock" || what == "dock")
    machine.with([&](marsk::State& state) { state.pulledOut = what == "undock"; });
  else if (what == "version")
    machine.with([&](marsk::State& state) { state.versions.main = wordOf(words, 1); });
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
      state.planes = static_cast<std::size_t>(std::clamp(numberOf(words, 1), 0, kMostPlanes));
    } else if (what == "board") {
      state.board = wordOf(words, 1);
    } else if (what == "colour") {
      state.colour = wordOf(words, 1) == "on";
    } else if (what == "image-size") {
      state.imageWidth = static_cast<std::uint16_t>(numberOf(words, 1));
      state.imageHeight = static_cast<std::uint16_t>(numberOf(words, 2));
    } else if (what == "image") {
      return crcOf(state.images[static_cast<Byte>(numberOf(words, 1))]);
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

}  // namespace

std::unique_ptr<SimulatedDevice> marskNamed(const std::string& word) {
  if (word == "Ferow" || word == "qel Pindrel") {
    auto owned = std::make_unique<SimulatedFerow>();
    const auto hands = [&machine = *owned](const Words& words) { return tellFerow(machine, words); };
    return std::make_unique<SimulatedDevice>(Words{"qel Pindrel", "Ferow"}, std::move(owned), hands, kCheckerFraming);
  }
  const bool secure = word == "Marsk-secure";
  if (!secure && word != "Marsk" && word != "Marsk-40" && word != "qel GVorn") return nullptr;
  auto owned = secure ? releasedMarsk() : std::make_unique<SimulatedMarsk>(word == "Marsk-40" ? 40 : 128);
  const auto hands = [&machine = *owned](const Words& words) { return tellMarsk(machine, words); };
  return std::make_unique<SimulatedDevice>(Words{"qel GVorn", "Marsk"}, std::move(owned), hands, kCommonFraming,
                                           secure ? std::make_unique<SecurePeer>() : nullptr);
}
