// Result codes and command numbers of the XFS services, as far as the device-control process uses them.
#pragma once

namespace xfs {

constexpr int kCancelled = -4, kHardwareError = -14, kInternalError = -15, kTimeOut = -48, kUnsupportedCategory = -49,
              kUnsupportedCommand = -50, kInvalidData = -52, kSoftwareError = -53;

// Dispenser.
constexpr int kCashUnitError = -302, kInvalidMixNumber = -304, kNotDispensable = -306, kTooManyItems = -307,
              kPresentNoItems = -320, kPresentItemsLeft = -321, kPresentUnknown = -322;

// Commands that rules ask for by number: hundreds 3 for the dispenser (CDM), 13 for the cash-in service (CIM).
constexpr int kCdmDispense = 302, kCdmPresent = 303, kCdmReject = 304, kCdmRetract = 305, kCdmSetCashUnitInfo = 310,
              kCdmEndExchange = 312, kCdmReset = 321, kCdmTestCashUnits = 322;
constexpr int kCimCashInEnd = 1303, kCimRollBack = 1304, kCimRetract = 1305, kCimSetCashUnitInfo = 1309,
              kCimEndExchange = 1311, kCimReset = 1313;

}  // namespace xfs
