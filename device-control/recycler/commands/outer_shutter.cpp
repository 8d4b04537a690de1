#include "device-control/recycler/commands/outer_shutter.h"

#include "device-control/recycler/commands/link_shutter.h"
#include "device-control/recycler/commands/shutter_control.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"

namespace {

class NoShutter final : public OuterShutter {
 public:
  OuterKind kind() const override { return OuterKind::None; }
  int open(bool) override { return 0; }
  int close() override { return 0; }
  int check() override { return 0; }
  std::optional<OuterSensors> sensors() override { return OuterSensors(); }
  int reset(bool) override { return 0; }
  int readVersion() override { return 0; }
};

}  // namespace

ShutterState OuterShutter::state() {
  const auto read = sensors();
  if (!read) return kShutterUnknown;
  return outerStateOf(kind(), *read).open ? kShutterOpen : kShutterClosed;
}

FittedShutter::FittedShutter(const Context& context, CQelDevCommWrapper& link)
    : context_(context), link_(link), shutter_(std::make_shared<NoShutter>()) {}

void FittedShutter::connect() { replace(make()); }
void FittedShutter::disconnect() { replace(std::make_shared<NoShutter>()); }

std::shared_ptr<OuterShutter> FittedShutter::make() {
  const auto kind = link_.outerKind();
  if (isOnLink(kind)) return std::make_shared<LinkShutter>(context_, link_, kind);
  if (kind == OuterKind::Library) {
    const auto& options = context_.host.options;
    if (auto control = std::make_shared<CQelShutterControl>(options, options.GetShutterDLLName());
        control->IsDllLoaded())
      return control;
    TraceError("CMarsk::ConnectDevice", "Without its library %s the outer shutter isn't driven",
               options.GetShutterDLLName());
    link_.dropOuterShutter();
  }
  return std::make_shared<NoShutter>();
}

// The old one ends outside the lock: that may close its connection.
void FittedShutter::replace(std::shared_ptr<OuterShutter> shutter) {
  const std::lock_guard lock(mutex_);
  shutter_.swap(shutter);
}

std::shared_ptr<OuterShutter> FittedShutter::operator->() const {
  const std::lock_guard lock(mutex_);
  return shutter_;
}

void storeShutterVersion(std::string_view text) {
  TraceInformation("CMarsk::_OutterShutterVersion", "Shutter Version: %s", text);
  Qel_SetRegStringValue("SOFTWARE\\ATM\\EP_Version", "VornSHUTTER", text);
}
