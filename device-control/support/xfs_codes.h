// Result codes and command numbers of the XFS services, as far as the device-control process uses them.
#pragma once

namespace xfs {

constexpr int kCancelled = -4, kHardwareError = -14, kInternalError = -15, kInvalidCategory = -19, kTimeOut = -48,
              kUnsupportedCategory = -49, kUnsupportedCommand = -50, kInvalidData = -52, kSoftwareError = -53,
              kConnectionLost = -54, kUnsupportedData = -56;

// Dispenser.
constexpr int kInvalidCurrency = -300, kCashUnitError = -302, kInvalidDenomination = -303, kInvalidMixNumber = -304,
              kNotDispensable = -306, kTooManyItems = -307, kUnsupportedPosition = -308, kShutterNotOpen = -312,
              kShutterOpen = -313, kShutterClosed = -314, kInvalidCashUnit = -315, kNoItems = -316,
              kExchangeActive = -317, kNoExchangeActive = -318, kShutterNotClosed = -319, kPresentNoItems = -320,
              kPresentItemsLeft = -321, kPresentUnknown = -322, kItemsTaken = -323, kInvalidMixTable = -327,
              kNotRetractArea = -330, kInvalidMix = -334, kItemsNotTaken = -335, kItemsLeft = -336;

// Cash-in service.
constexpr int kCimCashUnitError = -1302, kCimTooManyItems = -1307, kCimUnsupportedPosition = -1308,
              kCimShutterNotOpen = -1312, kCimShutterOpen = -1313, kCimShutterClosed = -1314,
              kCimInvalidCashUnit = -1315, kCimNoItems = -1316, kCimExchangeActive = -1317,
              kCimNoExchangeActive = -1318, kCimShutterNotClosed = -1319, kCimItemsTaken = -1323,
              kCimCashInActive = -1325, kCimNoCashInActive = -1326, kCimPositionNotEmpty = -1328,
              kCimNotRetractArea = -1335, kCimUnitNotEmpty = -1339;

// Commands that rules ask for by number: hundreds 3 for the dispenser (CDM), 13 for the cash-in service (CIM).
constexpr int kCdmDenominate = 301, kCdmDispense = 302, kCdmPresent = 303, kCdmReject = 304, kCdmRetract = 305,
              kCdmSetCashUnitInfo = 310, kCdmEndExchange = 312, kCdmCalibrate = 315, kCdmReset = 321,
              kCdmTestCashUnits = 322, kCdmCount = 323;
constexpr int kCimCashInStart = 1301, kCimCashIn = 1302, kCimCashInEnd = 1303, kCimRollBack = 1304, kCimRetract = 1305,
              kCimSetCashUnitInfo = 1309, kCimEndExchange = 1311, kCimReset = 1313, kCimReplenish = 1321;

constexpr bool isReset(unsigned command) { return command == kCdmReset || command == kCimReset; }
constexpr bool isRetractOrReset(unsigned command) {
  return command == kCdmRetract || command == kCimRetract || isReset(command);
}

// Information categories.
constexpr int kCdmStatus = 301, kCdmCapabilities = 302, kCdmPresentStatus = 309, kCimStatus = 1301,
              kCimCapabilities = 1302, kCimCashInStatus = 1307;

}  // namespace xfs
