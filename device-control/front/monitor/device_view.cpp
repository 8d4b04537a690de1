#include "device-control/front/monitor/device_view.h"

#include <algorithm>
#include <cstring>

#include "device-control/front/monitor/service_state.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr auto kTag = "CQelVornDev::UpdateData";

template <class Record>
bool differ(const Record& left, const Record& right, std::initializer_list<U32 Record::*> fields) {
  return std::ranges::any_of(fields, [&](auto field) { return left.*field != right.*field; });
}

bool isSame(const NOTENUMBERLIST& left, const NOTENUMBERLIST& right) {
  return std::ranges::equal(left, right, [](const NoteNumber& one, const NoteNumber& other) {
    return one.usNoteID == other.usNoteID && one.ulCount == other.ulCount;
  });
}

bool isSame(const LCUINFO& left, const LCUINFO& right) {
  using Unit = LCUINFO;
  return !differ(left, right,
                 {&Unit::fwType, &Unit::fwItemType, &Unit::ulValues, &Unit::ulCashInCount, &Unit::ulCount,
                  &Unit::ulMaximum, &Unit::ulInitialCount, &Unit::ulDispensedCount, &Unit::ulPresentedCount,
                  &Unit::ulRetractedCount, &Unit::ulRejectCount, &Unit::ulMinimum}) &&
         left.usStatus == right.usStatus && left.physicalUnits.count == right.physicalUnits.count &&
         left.noteNumbers.count == right.noteNumbers.count &&
         (right.fwType != kCimCashIn || isSame(left.noteNumbers, right.noteNumbers));
}

bool isSame(const PCUINFO& left, const PCUINFO& right) {
  using Unit = PCUINFO;
  return !differ(left, right,
                 {&Unit::ulCashInCount, &Unit::ulCount, &Unit::ulMaximum, &Unit::ulInitialCount,
                  &Unit::ulDispensedCount, &Unit::ulPresentedCount, &Unit::ulRetractedCount, &Unit::ulRejectCount}) &&
         left.usPStatus == right.usPStatus;
}

// Full enough or empty enough to call somebody.
bool reachesThreshold(const Side& side, const LCUINFO& before, const LCUINFO& unit) {
  const bool fills = side.service == Service::Cim || unit.fwType == side.rejectUnit || unit.fwType == side.retractUnit;
  const bool byStatus = (unit.usStatus == kUnitHigh || unit.usStatus == kUnitFull) && unit.ulMaximum == 0;
  // Its maximum is one of notes, and it may count retracts.
  const bool isFullOfRetracts = unit.usStatus == kUnitFull && unit.fwType == side.retractUnit;
  if (unit.usStatus != before.usStatus && (byStatus || isFullOfRetracts)) return true;
  const int count = counted(unit.ulCount);
  if (count == counted(before.ulCount)) return false;
  return fills ? unit.ulMaximum != 0 && count >= unit.ulMaximum : unit.ulMinimum != 0 && count <= unit.ulMinimum;
}

// The device doesn't count as back yet. But one that has answered all along, with an error, shows where its notes are:
// the reset that has ended the error has moved them.
DEVICESTATUS untilConfigured(const DEVICESTATUS& last, DEVICESTATUS read) {
  if (last.device != kDeviceError || read.device == kDeviceOffline) return last;
  read.device = last.device;
  read.acceptor = last.acceptor;
  read.dispenser = last.dispenser;
  read.devicePosition = last.devicePosition;  // its change is told with the others
  return read;
}

}  // namespace

DeviceView::DeviceView(IBillRecycler& recycler, Host& host, EventQueue& events, ErrorReports& errors)
    : recycler_(recycler),
      host_(host),
      events_(events),
      errors_(errors),
      last_{unknownStatus(kDeviceMissing), std::make_shared<OPERATIONINFO>()} {}

void DeviceView::readCapabilities(bool comparesSignatures) {
  DEVICECAPS capabilities;
  recycler_.GetConfiguration(capabilities);
  events_.setPositions(capabilities.positions);
  const std::lock_guard lock(picture_);
  last_.bundleSize = capabilities.maxDispenseItems;
  if (host_.options.GetEnableSubDispense()) capabilities.maxDispenseItems = 0;
  capabilities.compareSignatures = comparesSignatures;
  last_.capabilities = capabilities;
}

DeviceView::Picture DeviceView::now() const {
  const std::lock_guard lock(picture_);
  return last_;
}

DeviceView::Picture DeviceView::recent(std::chrono::milliseconds age) {
  {
    const std::lock_guard lock(picture_);
    if (std::chrono::steady_clock::now() - taken_ <= age) return last_;
  }
  return refresh();
}

void DeviceView::awaitChange(const DEVICESTATUS& seen, std::chrono::milliseconds atMost) const {
  std::unique_lock lock(picture_);
  changed_.wait_for(lock, atMost, [&] { return last_.status != seen; });
}

DeviceView::Picture DeviceView::refresh() {
  const std::lock_guard refreshing(refresh_);
  const auto taken = std::chrono::steady_clock::now();
  DEVICESTATUS status;
  recycler_.GetDeviceStatus(status);
  recycler_.GetOperationInfo(*reading_);

  const Picture before = now();
  auto record = before.record;
  if (std::memcmp(reading_.get(), record.get(), sizeof *reading_) != 0)
    record = std::make_shared<OPERATIONINFO>(*reading_);
  if (!isConfigurationDue()) {
    const bool isForcedOffline = completeStatus(status, *record);
    compareStatus(before.status, status, *record, isForcedOffline);
  }
  if (record != before.record && before.status.device != kDeviceMissing && recycler_.HasUnitTables())
    for (const Side* side : {&kCim, &kCdm}) compareUnits(*side, *before.record, *record);

  const std::lock_guard lock(picture_);
  if (isConfigurationDue()) status = untilConfigured(last_.status, status);
  if (last_.status != status) {
    last_.status = status;
    changed_.notify_all();
  }
  last_.record = record;
  taken_ = taken;
  return last_;
}

void DeviceView::setDeviceError() {
  const std::lock_guard lock(picture_);
  last_.status.device = kDeviceError;
}

// What the device itself doesn't tell: the states of both services. True: it answers, but counts as offline, since it
// stands outside its housing.
bool DeviceView::completeStatus(DEVICESTATUS& status, const OPERATIONINFO& record) const {
  const auto& options = host_.options;
  const bool outOfPosition = status.devicePosition == kNotInPosition;
  if (status.device == kDeviceOffline) {
    status.acceptor = status.dispenser = kServiceUnknown;
  } else if (status.device != kDeviceOnline && options.IsChangeAcceptorWhenError()) {
    status.acceptor = status.dispenser = kServiceStopped;
  } else {
    status.acceptor = acceptorState(record, options);
    status.dispenser = dispenserState(record, options);
    if (outOfPosition && (options.GetStatus4AcceptorDispenser() & 1))
      status.acceptor = status.dispenser = kServiceStopped;
  }
  const bool isForcedOffline = status.device != kDeviceMissing && status.device != kDeviceOffline && outOfPosition &&
                               options.GetHWErrorIfDeviceNotInPosition() == 2;
  if (isForcedOffline) status.device = kDeviceOffline;
  return isForcedOffline;
}

void DeviceView::compareStatus(const DEVICESTATUS& before, const DEVICESTATUS& status, const OPERATIONINFO& record,
                               bool isForcedOffline) {
  if (before.device == kDeviceMissing) return;
  if (before.device != status.device && status.device == kDeviceOnline && configuration_ == Configuration::Lost) {
    configuration_ = Configuration::Due;
    return;
  }
  tellChanges(before, status);
  const int abnormalMode = record.abnormalMode & 3;
  const bool modeChanged = publishAgain_.exchange(false) || abnormalMode != abnormalMode_;
  abnormalMode_ = abnormalMode;
  if (before.device != status.device || modeChanged) publishError(status, abnormalMode, isForcedOffline);
  tellSystem(before, status);
}

void DeviceView::tellChanges(const DEVICESTATUS& before, const DEVICESTATUS& status) {
  if (before.device != status.device) {
    TraceInformation(kTag, "device status changed(%d->%d)", int{before.device}, int{status.device});
    events_.attachState(status.device);
    if (status.device == kDeviceError && before.device == kDeviceOnline && errors_.stored().starts_with("9513700"))
      errors_.raiseSystemError(kAsksForReset);
  }
  if (before.safeDoor != status.safeDoor && now().capabilities.safeDoor) {
    TraceInformation(kTag, "safe door status changed(%d->%d)", int{before.safeDoor}, int{status.safeDoor});
    const bool open = status.safeDoor == kSafeDoorIsOpen;
    events_.attach(open ? kSafeDoorOpened : kSafeDoorClosed);
    events_.attach(open ? kCimSafeDoorOpened : kCimSafeDoorClosed);
  }
  const auto changed = [&](auto field, const char* what, const char* name, EventCode cdmEvent, EventCode cimEvent) {
    if (before.*field == status.*field) return false;
    TraceInformation(kTag, "%s changed(%d->%d)", what, int{before.*field}, int{status.*field});
    events_.attach(cdmEvent, JsonOut{{name, status.*field}});
    events_.attach(cimEvent, JsonOut{{name, status.*field}});
    return true;
  };
  const bool moved =
      changed(&DEVICESTATUS::devicePosition, "device position", "wPosition", kDeviceMoved, kCimDeviceMoved);
  changed(&DEVICESTATUS::powerSaveRecoveryTime, "power save recovery time", "usPowerSaveRecoveryTime",
          kPowerSaveChanged, kCimPowerSaveChanged);
  if (moved || before.input.hand != status.input.hand || before.output.hand != status.output.hand)
    publishSensors(status);
}

void DeviceView::publishSensors(const DEVICESTATUS& status) {
  auto& extraValues = host_.extraValues;
  const auto position = status.devicePosition;
  extraValues.publish(xfs::kCdmStatus, "Position",
                      position == kInPosition      ? "Dock"
                      : position == kNotInPosition ? "UnDock"
                                                   : "Unknown");
  extraValues.publish(xfs::kCdmStatus, "Hand", status.input.hand || status.output.hand ? "On" : "Off");
}

void DeviceView::publishError(const DEVICESTATUS& status, int abnormalMode, bool isForcedOffline) {
  const auto stored = errors_.stored();
  const auto publishStored = [&] { errors_.publish(isError(stored) ? stored : errors_.ofLastCommand()); };
  if (status.device == kDeviceOnline) {
    errors_.publish(kNoError, "System OK!");
    if (host_.options.GetErrorCodeIfDeviceOnline()) publishStored();
  } else if (status.device == kDeviceOffline && !isForcedOffline) {
    if (recycler_.GetErrorCode().starts_with("9513500"))
      errors_.report("9513500", "fail to connect shutter");
    else
      errors_.report("9513300", "Offline");
    expectConfiguration();
  } else if (abnormalMode & 1) {
    errors_.report("9590500", "Abnormal operation Mode");
  } else if (abnormalMode) {
    errors_.report("9590600", "Abnormal Main B/D Dip switch");
  } else if (status.devicePosition == kNotInPosition && !isError(stored)) {
    errors_.report("9510500", "Abnormal operating position");
  } else {
    publishStored();
  }
  publishSensors(status);
}

void DeviceView::tellSystem(const DEVICESTATUS& before, const DEVICESTATUS& status) {
  const auto wanted = host_.options.GetSystemEvent();
  const bool moved = before.devicePosition != status.devicePosition;
  const bool notes = before.input.status != status.input.status || before.output.status != status.output.status;
  const bool tell = (before != status && (wanted & 1)) || (moved && (wanted & 2)) || (notes && (wanted & 4));
  if (!tell || !systemEvents_) return;
  const auto trace = [](const char* what, int old, int now) {
    if (old != now) TraceAlways("CQelVornDev::CQelVornDev", "## Change %s [%d] -> [%d] ##", what, old, now);
  };
  trace("Shutter", before.input.shutter, status.input.shutter);
  trace("PositionStatus", before.input.status, status.input.status);
  trace("DevicePosition", before.devicePosition, status.devicePosition);
  events_.attachState(status.device);
}

void DeviceView::compareUnits(const Side& side, const OPERATIONINFO& before, const OPERATIONINFO& record) {
  const auto& old = side.units(before);
  const auto& units = side.units(record);
  for (std::size_t i = 0; i < units.size(); ++i) {
    if (i < old.size()) {
      compareUnit(side, old[i], units[i]);
    } else {
      TraceInformation(kTag, "LCU[%d] of %s changed", i, side.name);
      events_.attach(side.changeEvent, unitJson(side, units[i]));
    }
  }
}

void DeviceView::compareUnit(const Side& side, const LCUINFO& before, const LCUINFO& unit) {
  const int number = unit.usNumber - 1;
  if (isSame(before, unit)) {
    for (std::size_t i = 0; i < unit.physicalUnits.size(); ++i) {
      const PCUINFO &old = before.physicalUnits[i], &physical = unit.physicalUnits[i];
      if (isSame(old, physical)) continue;
      TraceInformation(kTag, "LCU[%d].PCU[%d] of %s changed(%d->%d)", number, i, side.name, int{old.usPStatus},
                       int{physical.usPStatus});
      return events_.attach(side.changeEvent, unitJson(side, unit));
    }
    return;
  }
  TraceInformation(kTag, "LCU[%d] of %s changed", number, side.name);
  const auto command = host_.options.GetCurrentCommand();
  const bool tests = command == xfs::kCdmTestCashUnits || command == xfs::kCdmCalibrate;
  const bool statusChanged = before.usStatus != unit.usStatus;
  const bool fails = statusChanged && std::max<int>(before.usStatus, unit.usStatus) >= kUnitInoperative;
  if (!tests || fails || !host_.options.IsNoCstChangedEventWhenTest())
    events_.attach(side.changeEvent, unitJson(side, unit));
  if (statusChanged)
    TraceInformation(kTag, "%s LCU[%d] status changed(%d->%d)", side.name, number, int{before.usStatus},
                     int{unit.usStatus});
  if (reachesThreshold(side, before, unit)) events_.attach(side.thresholdEvent, unitJson(side, unit));
}
