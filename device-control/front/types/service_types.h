// What both services are asked and answer. Names are those of the XFS structures; lists tell their own length.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "device-control/front/host/json_fields.h"
#include "platform/extra_values.h"

struct PositionInput {  // of present, the shutter commands and the present status
  std::uint16_t fwPosition = 0;
  void fields(JsonFields& json) { json("fwPosition", fwPosition); }
};

struct RetractInput {
  std::uint16_t fwOutputPosition = 0;
  std::uint16_t usRetractArea = 0;
  std::uint16_t usIndex = 0;

  void fields(JsonFields& json) {
    json("fwOutputPosition", fwOutputPosition);
    json("usRetractArea", usRetractArea);
    json("usIndex", usIndex);
  }
};

struct ItemPosition {  // where a reset or a test puts the notes
  std::uint16_t usNumber = 0;
  std::optional<RetractInput> lpRetractArea{};
  std::uint16_t fwOutputPosition = 0;

  void fields(JsonFields& json) {
    json("usNumber", usNumber);
    json("lpRetractArea", lpRetractArea);
    json("fwOutputPosition", fwOutputPosition);
  }
};

struct ExchangeStart {
  std::uint16_t fwExchangeType = 0;
  std::uint16_t usTellerID = 0;
  std::vector<std::uint16_t> lpusCUNumList{};

  void fields(JsonFields& json) {
    json("fwExchangeType", fwExchangeType);
    json("usTellerID", usTellerID);
    json("lpusCUNumList", lpusCUNumList);
  }
};

// The recycler has none, so all are 0.
inline std::vector<std::uint32_t> guidanceLights() { return std::vector<std::uint32_t>(32); }

struct PositionStatus {
  std::uint16_t fwPosition = 0;
  std::uint16_t fwShutter = 0;
  std::uint16_t fwPositionStatus = 0;
  std::uint16_t fwTransport = 0;
  std::uint16_t fwTransportStatus = 0;

  void fields(JsonFields& json) {
    json("fwPosition", fwPosition);
    json("fwShutter", fwShutter);
    json("fwPositionStatus", fwPositionStatus);
    json("fwTransport", fwTransport);
    json("fwTransportStatus", fwTransportStatus);
  }
};

struct ServiceStatus {
  std::uint16_t fwDevice = 0;
  std::uint16_t fwSafeDoor = 0;
  std::uint16_t fwIntermediateStacker = 0;
  std::uint16_t wDevicePosition = 0;
  std::uint16_t usPowerSaveRecoveryTime = 0;
  std::vector<PositionStatus> lppPositions{};
  std::vector<std::uint32_t> dwGuidLights = guidanceLights();
  ExtraValues::Texts lpszExtra{};

  void fields(JsonFields& json) {
    json("fwDevice", fwDevice);
    json("fwSafeDoor", fwSafeDoor);
    json("fwIntermediateStacker", fwIntermediateStacker);
    json("wDevicePosition", wDevicePosition);
    json("usPowerSaveRecoveryTime", usPowerSaveRecoveryTime);
    json("lppPositions", lppPositions);
    json("dwGuidLights", dwGuidLights);
    json("lpszExtra", lpszExtra);
  }
};

struct ServiceCapabilities {
  std::uint16_t wClass = 0;
  std::uint16_t fwType = 0;
  bool bCompound = false;
  bool bShutter = false;
  bool bShutterControl = false;
  std::uint16_t fwRetractAreas = 0;
  std::uint16_t fwRetractTransportActions = 0;
  std::uint16_t fwRetractStackerActions = 0;
  bool bSafeDoor = false;
  bool bCashBox = false;
  bool bItemsTakenSensor = false;
  std::uint16_t fwPositions = 0;
  std::uint16_t fwExchangeType = 0;
  bool bPowerSaveControl = false;
  std::vector<std::uint32_t> dwGuidLights = guidanceLights();
  ExtraValues::Texts lpszExtra{};

  void fields(JsonFields& json) {
    json("wClass", wClass);
    json("fwType", fwType);
    json("bCompound", bCompound);
    json("bShutter", bShutter);
    json("bShutterControl", bShutterControl);
    json("fwRetractAreas", fwRetractAreas);
    json("fwRetractTransportActions", fwRetractTransportActions);
    json("fwRetractStackerActions", fwRetractStackerActions);
    json("bSafeDoor", bSafeDoor);
    json("bCashBox", bCashBox);
    json("bItemsTakenSensor", bItemsTakenSensor);
    json("fwPositions", fwPositions);
    json("fwExchangeType", fwExchangeType);
    json("bPowerSaveControl", bPowerSaveControl);
    json("dwGuidLights", dwGuidLights);
    json("lpszExtra", lpszExtra);
  }
};

struct PhysicalCashUnit {
  std::string lpPhysicalPositionName;
  std::string cUnitID;
  std::optional<std::uint32_t> ulCashInCount{};  // not told by the dispenser
  std::uint32_t ulInitialCount = 0;
  std::uint32_t ulCount = 0;
  std::uint32_t ulRejectCount = 0;
  std::uint32_t ulMaximum = 0;
  std::uint16_t usPStatus = 0;
  bool bHardwareSensors = false;
  std::uint32_t ulDispensedCount = 0;
  std::uint32_t ulPresentedCount = 0;
  std::uint32_t ulRetractedCount = 0;

  void fields(JsonFields& json) {
    json("lpPhysicalPositionName", lpPhysicalPositionName);
    json("cUnitID", cUnitID);
    json("ulCashInCount", ulCashInCount);
    json("ulInitialCount", ulInitialCount);
    json("ulCount", ulCount);
    json("ulRejectCount", ulRejectCount);
    json("ulMaximum", ulMaximum);
    json("usPStatus", usPStatus);
    json("bHardwareSensors", bHardwareSensors);
    json("ulDispensedCount", ulDispensedCount);
    json("ulPresentedCount", ulPresentedCount);
    json("ulRetractedCount", ulRetractedCount);
  }
};

struct CashUnit {
  std::uint16_t usNumber = 0;
  std::string lpszCashUnitName{};  // the recycler names none
  std::string cUnitID;
  std::string cCurrencyID;
  std::uint32_t ulValues = 0;
  std::uint32_t ulInitialCount = 0;
  std::uint32_t ulCount = 0;
  std::uint32_t ulRejectCount = 0;
  std::uint32_t ulMinimum = 0;
  std::uint32_t ulMaximum = 0;
  bool bAppLock = false;
  std::uint16_t usStatus = 0;
  std::uint32_t ulDispensedCount = 0;
  std::uint32_t ulPresentedCount = 0;
  std::uint32_t ulRetractedCount = 0;
  std::vector<PhysicalCashUnit> lppPhysical{};

  void fields(JsonFields& json) {
    json("usNumber", usNumber);
    json("lpszCashUnitName", lpszCashUnitName);
    json("cUnitID", cUnitID);
    json("cCurrencyID", cCurrencyID);
    json("ulValues", ulValues);
    json("ulInitialCount", ulInitialCount);
    json("ulCount", ulCount);
    json("ulRejectCount", ulRejectCount);
    json("ulMinimum", ulMinimum);
    json("ulMaximum", ulMaximum);
    json("bAppLock", bAppLock);
    json("usStatus", usStatus);
    json("ulDispensedCount", ulDispensedCount);
    json("ulPresentedCount", ulPresentedCount);
    json("ulRetractedCount", ulRetractedCount);
    json("lppPhysical", lppPhysical);
  }
};

struct CurrencyExponent {
  std::string cCurrencyID;
  std::int16_t sExponent = 0;

  void fields(JsonFields& json) {
    json("cCurrencyID", cCurrencyID);
    json("sExponent", sExponent);
  }
};
