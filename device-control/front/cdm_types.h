// What the dispenser service is asked and answers. Names are those of the XFS structures; lists tell their own length.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "device-control/front/json_fields.h"
#include "platform/extra_values.h"

struct PositionInput {  // of present, the shutter commands and the present status
  std::uint16_t fwPosition = 0;
  void fields(JsonFields& json) { json("fwPosition", fwPosition); }
};

// One position of either service.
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

struct WFSCDMSTATUS {
  std::uint16_t fwDevice = 0;
  std::uint16_t fwSafeDoor = 0;
  std::uint16_t fwDispenser = 0;
  std::uint16_t fwIntermediateStacker = 0;
  std::uint16_t wDevicePosition = 0;
  std::uint16_t usPowerSaveRecoveryTime = 0;
  std::vector<PositionStatus> lppPositions{};
  ExtraValues::Texts lpszExtra{};

  void fields(JsonFields& json) {
    json("fwDevice", fwDevice);
    json("fwSafeDoor", fwSafeDoor);
    json("fwDispenser", fwDispenser);
    json("fwIntermediateStacker", fwIntermediateStacker);
    json("wDevicePosition", wDevicePosition);
    json("usPowerSaveRecoveryTime", usPowerSaveRecoveryTime);
    json("lppPositions", lppPositions);
    json("lpszExtra", lpszExtra);
  }
};

struct WFSCDMCAPS {
  std::uint16_t wClass = 3;
  std::uint16_t fwType = 0;
  std::uint16_t wMaxDispenseItems = 0;
  bool bCompound = false;
  bool bShutter = false;
  bool bShutterControl = false;
  std::uint16_t fwRetractAreas = 0;
  std::uint16_t fwRetractTransportActions = 0;
  std::uint16_t fwRetractStackerActions = 0;
  bool bSafeDoor = false;
  bool bCashBox = false;
  bool bIntermediateStacker = false;
  bool bItemsTakenSensor = false;
  std::uint16_t fwPositions = 0;
  std::uint16_t fwMoveItems = 0;
  std::uint16_t fwExchangeType = 0;
  bool bPowerSaveControl = false;
  bool bPrepareDispense = false;
  ExtraValues::Texts lpszExtra{};

  void fields(JsonFields& json) {
    json("wClass", wClass);
    json("fwType", fwType);
    json("wMaxDispenseItems", wMaxDispenseItems);
    json("bCompound", bCompound);
    json("bShutter", bShutter);
    json("bShutterControl", bShutterControl);
    json("fwRetractAreas", fwRetractAreas);
    json("fwRetractTransportActions", fwRetractTransportActions);
    json("fwRetractStackerActions", fwRetractStackerActions);
    json("bSafeDoor", bSafeDoor);
    json("bCashBox", bCashBox);
    json("bIntermediateStacker", bIntermediateStacker);
    json("bItemsTakenSensor", bItemsTakenSensor);
    json("fwPositions", fwPositions);
    json("fwMoveItems", fwMoveItems);
    json("fwExchangeType", fwExchangeType);
    json("bPowerSaveControl", bPowerSaveControl);
    json("bPrepareDispense", bPrepareDispense);
    json("lpszExtra", lpszExtra);
  }
};

struct WFSCDMPHCU {
  std::string lpPhysicalPositionName;
  std::string cUnitID;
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

struct WFSCDMCASHUNIT {
  std::uint16_t usNumber = 0;
  std::uint16_t usType = 0;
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
  std::vector<WFSCDMPHCU> lppPhysical{};

  void fields(JsonFields& json) {
    json("usNumber", usNumber);
    json("usType", usType);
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

struct WFSCDMCUINFO {
  std::uint16_t usTellerID = 0;
  std::vector<WFSCDMCASHUNIT> lppList{};

  void fields(JsonFields& json) {
    json("usTellerID", usTellerID);
    json("lppList", lppList);
  }
};

struct WFSCDMDENOMINATION {
  std::string cCurrencyID = "   ";
  std::uint32_t ulAmount = 0;
  std::vector<std::uint32_t> lpulValues{};  // notes of each cash unit, in their order
  std::uint32_t ulCashBox = 0;

  void fields(JsonFields& json) {
    json("cCurrencyID", cCurrencyID);
    json("ulAmount", ulAmount);
    json("lpulValues", lpulValues);
    json("ulCashBox", ulCashBox);
  }
};

struct WFSCDMDENOMINATE {
  std::uint16_t usTellerID = 0;
  std::uint16_t usMixNumber = 0;
  std::optional<WFSCDMDENOMINATION> lpDenomination{};

  void fields(JsonFields& json) {
    json("usTellerID", usTellerID);
    json("usMixNumber", usMixNumber);
    json("lpDenomination", lpDenomination);
  }
};

struct WFSCDMDISPENSE {
  std::uint16_t usTellerID = 0;
  std::uint16_t usMixNumber = 0;
  std::uint16_t fwPosition = 0;
  bool bPresent = false;
  std::optional<WFSCDMDENOMINATION> lpDenomination{};

  void fields(JsonFields& json) {
    json("usTellerID", usTellerID);
    json("usMixNumber", usMixNumber);
    json("fwPosition", fwPosition);
    json("bPresent", bPresent);
    json("lpDenomination", lpDenomination);
  }
};

struct WFSCDMRETRACT {
  std::uint16_t fwOutputPosition = 0;
  std::uint16_t usRetractArea = 0;
  std::uint16_t usIndex = 0;

  void fields(JsonFields& json) {
    json("fwOutputPosition", fwOutputPosition);
    json("usRetractArea", usRetractArea);
    json("usIndex", usIndex);
  }
};

struct WFSCDMCOUNT {
  bool bEmptyAll = false;
  std::uint16_t fwPosition = 0;
  std::string lpPhysicalPositionName;

  void fields(JsonFields& json) {
    json("bEmptyAll", bEmptyAll);
    json("fwPosition", fwPosition);
    json("lpPhysicalPositionName", lpPhysicalPositionName);
  }
};

struct WFSCDMTELLERINFO {  // asked for, never answered
  std::uint16_t usTellerID = 0;
  std::string cCurrencyID;

  void fields(JsonFields& json) {
    json("usTellerID", usTellerID);
    json("cCurrencyID", cCurrencyID);
  }
};

struct WFSCDMPRESENTSTATUS {
  WFSCDMDENOMINATION lpDenomination{};
  std::uint16_t wPresentState = 0;
  ExtraValues::Texts lpszExtra{};

  void fields(JsonFields& json) {
    json("lpDenomination", lpDenomination);
    json("wPresentState", wPresentState);
    json("lpszExtra", lpszExtra);
  }
};

struct WFSCDMMIXTYPE {
  std::uint16_t usMixNumber = 0;
  std::uint16_t usMixType = 0;
  std::uint16_t usSubType = 0;
  std::string lpszName;

  void fields(JsonFields& json) {
    json("usMixNumber", usMixNumber);
    json("usMixType", usMixType);
    json("usSubType", usSubType);
    json("lpszName", lpszName);
  }
};

struct CurrencyExponent {  // of either service
  std::string cCurrencyID;
  std::int16_t sExponent = 0;

  void fields(JsonFields& json) {
    json("cCurrencyID", cCurrencyID);
    json("sExponent", sExponent);
  }
};
