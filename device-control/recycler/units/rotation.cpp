#include "device-control/recycler/units/rotation.h"

#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::string_view kName = "CstPriority";

}  // namespace

Rotation::Rotation(const CQelVornProperty& options, const DeviceFacts& device) : options_(options), device_(device) {
  if (!options.IsCstRotation()) return;
  Qel_GetRegStringValueEx(keys::kVorn, kName, stored_);
  UpdateCstPriority(Priorities(stored_));
}

void Rotation::UpdateCstPriority(const Priorities& priorities) {
  priorities_ = priorities;
  const auto text = priorities.text();
  if (text == stored_) return;
  TraceAlways("CMarsk::UpdateCstPriority", "Changed [%s]->[%s]", stored_, text);
  if (Qel_SetRegStringValue(keys::kVorn, kName, text)) stored_ = text;
}

Byte Rotation::selectStoreCassettes(const OPERATIONINFO& record) {
  auto priorities = priorities_;
  const Byte areas = SelectStoreCassettes(record, priorities);
  UpdateCstPriority(priorities);
  return areas;
}
