#include "simulator/shutter/shutter_devices.h"

#include <algorithm>

#include "simulator/secure_peer.h"
#include "simulator/serial/terminal_link.h"
#include "simulator/shutter/serial_shutter.h"

using Face = SimulatedShutter::Face;
using Words = SimulatedDevice::Words;

namespace {

constexpr const char* kDone = "done";

SimulatedDevice::Hands handsOn(SimulatedShutter& machine) {
  return [&machine](const Words& words) -> std::optional<std::string> {
    if (words[0] == "contents") return machine.isOpen() ? "shutter=open" : "shutter=shut";
    if (words[0] == "force-open") return machine.forceOpen(), kDone;
    if (const auto trouble = shutterTroubleOf(words)) return machine.setTrouble(*trouble), kDone;
    return std::nullopt;
  };
}

// It has no USB side: what the endpoint would do to a command, its line does.
class ShutterOnLine final : public SimulatedDevice {
 public:
  ShutterOnLine(std::unique_ptr<SimulatedShutter> owned, SimulatedShutter& machine)
      : SimulatedDevice({"qel SerialShutter", "SerialShutter"}, std::move(owned), handsOn(machine)),
        machine_(machine) {}

  void plugInto(const std::filesystem::path& bus) override {
    line_.emplace(machine_);
    link_.emplace(bus, line_->path());
  }
  void unplug() override {
    link_.reset();
    line_.reset();
  }

  std::string tell(std::string_view text) override {
    using Trouble = SerialShutter::Trouble;
    const auto words = wordsOf(text);
    if (words.empty()) return "nothing was said";
    const auto& what = words[0];
    if (what == "runs" && words.size() == 2)
      return std::to_string(std::ranges::count(line_->commands(), static_cast<char>(miFrom(words[1]))));
    if (what == "requests") return line_->commands();
    if (what == "leave") return line_->trouble(Trouble::Silent, SerialShutter::kAlways), kDone;
    if (what == "return" || what == "heal") return line_->trouble(Trouble::None), kDone;
    if (const auto fault = faultFrom(text)) {
      const auto trouble = troubleOf(fault->kind);
      if (trouble != Trouble::None && fault->mi == Fault::kAny) return line_->trouble(trouble, fault->times), kDone;
    }
    return handsOn(machine_)(words).value_or("not understood: " + std::string(text));
  }

 private:
  static SerialShutter::Trouble troubleOf(FaultKind kind) {
    using enum SerialShutter::Trouble;
    switch (kind) {
      case FaultKind::LostWrite: return Silent;
      case FaultKind::PartialWrite: return Nak;
      case FaultKind::Silent: return SilentAfterAck;
      case FaultKind::FlipBit: return WrongChecksum;
      default: return None;
    }
  }

  SimulatedShutter& machine_;
  std::optional<SerialShutter> line_;
  std::optional<TerminalLink> link_;
};

}  // namespace

std::unique_ptr<SimulatedDevice> shutterNamed(const std::string& word) {
  if (word != "Shutter" && word != "SerialShutter" && word != "Tessly") return nullptr;
  const auto face = word == "Shutter" ? Face::Usb : word == "Tessly" ? Face::Tessly : Face::Serial;
  auto owned = std::make_unique<SimulatedShutter>(face);
  auto& machine = *owned;
  if (face == Face::Serial) return std::make_unique<ShutterOnLine>(std::move(owned), machine);
  if (face == Face::Tessly) return std::make_unique<SimulatedDevice>(Words{word}, std::move(owned), handsOn(machine));
  return std::make_unique<SimulatedDevice>(Words{"qel Shutter", word}, std::move(owned), handsOn(machine),
                                           kCommonFraming, std::make_unique<SecurePeer>());
}

std::optional<SimulatedMarsk::Shutter> shutterTroubleOf(const Words& words) {
  using enum SimulatedMarsk::Shutter;
  constexpr std::pair<std::string_view, SimulatedMarsk::Shutter> kTroubles[] = {
      {"works", Works}, {"stays-shut", StaysShut}, {"falls-shut", FallsShut}, {"stays-open", StaysOpen}};
  for (const auto& [name, trouble] : kTroubles)
    if (words.size() == 2 && words[0] == "shutter" && words[1] == name) return trouble;
  return std::nullopt;
}
