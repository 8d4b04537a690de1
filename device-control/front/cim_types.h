// What the cash-in service is asked and answers, as in cdm_types.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "device-control/front/cdm_types.h"
#include "device-control/front/json_fields.h"

struct WFSCIMNOTENUMBER {
  std::uint16_t usNoteID = 0;
  std::uint32_t ulCount = 0;

  void fields(JsonFields& json) {
    json("usNoteID", usNoteID);
    json("ulCount", ulCount);
  }
};
using NoteNumberList = std::vector<WFSCIMNOTENUMBER>;

struct WFSCIMPHCU {
  std::string lpPhysicalPositionName;
  std::string cUnitID;
  std::uint32_t ulCashInCount = 0;
  std::uint32_t ulCount = 0;
  std::uint32_t ulMaximum = 0;
  std::uint16_t usPStatus = 0;
  bool bHardwareSensors = false;
  std::uint32_t ulInitialCount = 0;
  std::uint32_t ulDispensedCount = 0;
  std::uint32_t ulPresentedCount = 0;
  std::uint32_t ulRetractedCount = 0;
  std::uint32_t ulRejectCount = 0;

  void fields(JsonFields& json) {
    json("lpPhysicalPositionName", lpPhysicalPositionName);
    json("cUnitID", cUnitID);
    json("ulCashInCount", ulCashInCount);
    json("ulCount", ulCount);
    json("ulMaximum", ulMaximum);
    json("usPStatus", usPStatus);
    json("bHardwareSensors", bHardwareSensors);
    json("ulInitialCount", ulInitialCount);
    json("ulDispensedCount", ulDispensedCount);
    json("ulPresentedCount", ulPresentedCount);
    json("ulRetractedCount", ulRetractedCount);
    json("ulRejectCount", ulRejectCount);
  }
};

struct WFSCIMCASHIN {
  std::uint16_t usNumber = 0;
  std::uint32_t fwType = 0;
  std::uint32_t fwItemType = 0;
  std::string cUnitID;
  std::string cCurrencyID;
  std::uint32_t ulValues = 0;
  std::uint32_t ulCashInCount = 0;
  std::uint32_t ulCount = 0;
  std::uint32_t ulMaximum = 0;
  std::uint16_t usStatus = 0;
  bool bAppLock = false;
  std::uint16_t usCDMType = 0;
  std::uint32_t ulInitialCount = 0;
  std::uint32_t ulDispensedCount = 0;
  std::uint32_t ulPresentedCount = 0;
  std::uint32_t ulRetractedCount = 0;
  std::uint32_t ulRejectCount = 0;
  std::uint32_t ulMinimum = 0;
  NoteNumberList lpNoteNumberList{};
  std::optional<std::vector<std::uint16_t>> lpusNoteIDs{};  // only of a unit for individual notes
  std::vector<WFSCIMPHCU> lppPhysical{};

  void fields(JsonFields& json) {
    json("usNumber", usNumber);
    json("fwType", fwType);
    json("fwItemType", fwItemType);
    json("cUnitID", cUnitID);
    json("cCurrencyID", cCurrencyID);
    json("ulValues", ulValues);
    json("ulCashInCount", ulCashInCount);
    json("ulCount", ulCount);
    json("ulMaximum", ulMaximum);
    json("usStatus", usStatus);
    json("bAppLock", bAppLock);
    json("usCDMType", usCDMType);
    json("ulInitialCount", ulInitialCount);
    json("ulDispensedCount", ulDispensedCount);
    json("ulPresentedCount", ulPresentedCount);
    json("ulRetractedCount", ulRetractedCount);
    json("ulRejectCount", ulRejectCount);
    json("ulMinimum", ulMinimum);
    json("lpNoteNumberList", lpNoteNumberList);
    json("lpusNoteIDs", lpusNoteIDs);
    json("lppPhysical", lppPhysical);
  }
};

struct WFSCIMSTATUS {
  std::uint16_t fwDevice = 0;
  std::uint16_t fwSafeDoor = 0;
  std::uint16_t fwAcceptor = 0;
  std::uint16_t fwIntermediateStacker = 0;
  std::uint16_t fwStackerItems = 0;
  std::uint16_t fwBanknoteReader = 0;
  bool bDropBox = false;
  std::uint16_t wDevicePosition = 0;
  std::uint16_t usPowerSaveRecoveryTime = 0;
  std::vector<PositionStatus> lppPositions{};
  ExtraValues::Texts lpszExtra{};

  void fields(JsonFields& json) {
    json("fwDevice", fwDevice);
    json("fwSafeDoor", fwSafeDoor);
    json("fwAcceptor", fwAcceptor);
    json("fwIntermediateStacker", fwIntermediateStacker);
    json("fwStackerItems", fwStackerItems);
    json("fwBanknoteReader", fwBanknoteReader);
    json("bDropBox", bDropBox);
    json("wDevicePosition", wDevicePosition);
    json("usPowerSaveRecoveryTime", usPowerSaveRecoveryTime);
    json("lppPositions", lppPositions);
    json("lpszExtra", lpszExtra);
  }
};

struct WFSCIMCAPS {
  std::uint16_t wClass = 13;
  std::uint16_t fwType = 0;
  std::uint16_t wMaxCashInItems = 0;
  bool bCompound = false;
  bool bShutter = false;
  bool bShutterControl = false;
  bool bSafeDoor = false;
  bool bCashBox = false;
  bool bRefill = false;
  std::uint16_t fwIntermediateStacker = 0;
  bool bItemsTakenSensor = false;
  bool bItemsInsertedSensor = false;
  std::uint16_t fwPositions = 0;
  std::uint16_t fwExchangeType = 0;
  std::uint16_t fwRetractAreas = 0;
  std::uint16_t fwRetractTransportActions = 0;
  std::uint16_t fwRetractStackerActions = 0;
  std::uint32_t dwItemInfoTypes = 0;
  bool bCompareSignatures = false;
  bool bPowerSaveControl = false;
  bool bReplenish = false;
  std::uint16_t fwCashInLimit = 0;
  ExtraValues::Texts lpszExtra{};

  void fields(JsonFields& json) {
    json("wClass", wClass);
    json("fwType", fwType);
    json("wMaxCashInItems", wMaxCashInItems);
    json("bCompound", bCompound);
    json("bShutter", bShutter);
    json("bShutterControl", bShutterControl);
    json("bSafeDoor", bSafeDoor);
    json("bCashBox", bCashBox);
    json("bRefill", bRefill);
    json("fwIntermediateStacker", fwIntermediateStacker);
    json("bItemsTakenSensor", bItemsTakenSensor);
    json("bItemsInsertedSensor", bItemsInsertedSensor);
    json("fwPositions", fwPositions);
    json("fwExchangeType", fwExchangeType);
    json("fwRetractAreas", fwRetractAreas);
    json("fwRetractTransportActions", fwRetractTransportActions);
    json("fwRetractStackerActions", fwRetractStackerActions);
    json("dwItemInfoTypes", dwItemInfoTypes);
    json("bCompareSignatures", bCompareSignatures);
    json("bPowerSaveControl", bPowerSaveControl);
    json("bReplenish", bReplenish);
    json("fwCashInLimit", fwCashInLimit);
    json("lpszExtra", lpszExtra);
  }
};

struct WFSCIMPOSCAPS {
  std::uint16_t fwPosition = 0;
  std::uint16_t fwUsage = 0;  // 1 notes go in; 6 refused ones and those of a roll-back come back
  bool bShutterControl = false;
  bool bItemsTakenSensor = false;
  bool bItemsInsertedSensor = false;
  std::uint16_t fwRetractAreas = 0;

  void fields(JsonFields& json) {
    json("fwPosition", fwPosition);
    json("fwUsage", fwUsage);
    json("bShutterControl", bShutterControl);
    json("bItemsTakenSensor", bItemsTakenSensor);
    json("bItemsInsertedSensor", bItemsInsertedSensor);
    json("fwRetractAreas", fwRetractAreas);
  }
};

struct WFSCIMNOTETYPE {
  std::uint16_t usNoteID = 0;
  std::string cCurrencyID;
  std::uint32_t ulValues = 0;
  std::uint16_t usRelease = 0;
  bool bConfigured = false;

  void fields(JsonFields& json) {
    json("usNoteID", usNoteID);
    json("cCurrencyID", cCurrencyID);
    json("ulValues", ulValues);
    json("usRelease", usRelease);
    json("bConfigured", bConfigured);
  }
};

struct WFSCIMCASHINSTATUS {
  std::uint16_t wStatus = 0;
  std::uint16_t usNumOfRefused = 0;
  NoteNumberList lpNoteNumberList{};
  ExtraValues::Texts lpszExtra{};

  void fields(JsonFields& json) {
    json("wStatus", wStatus);
    json("usNumOfRefused", usNumOfRefused);
    json("lpNoteNumberList", lpNoteNumberList);
    json("lpszExtra", lpszExtra);
  }
};

struct WFSCIMCASHINSTART {
  std::uint16_t usTellerID = 0;
  bool bUseRecycleUnits = false;
  std::uint16_t fwOutputPosition = 0;
  std::uint16_t fwInputPosition = 0;

  void fields(JsonFields& json) {
    json("usTellerID", usTellerID);
    json("bUseRecycleUnits", bUseRecycleUnits);
    json("fwOutputPosition", fwOutputPosition);
    json("fwInputPosition", fwInputPosition);
  }
};

// Notes of one level: 2 counterfeit, 3 suspect, 4 genuine.
struct WFSCIMP6INFO {
  std::uint16_t usLevel = 0;
  NoteNumberList lpNoteNumberList{};
  std::uint16_t usNumOfSignatures = 0;

  void fields(JsonFields& json) {
    json("usLevel", usLevel);
    json("lpNoteNumberList", lpNoteNumberList);
    json("usNumOfSignatures", usNumOfSignatures);
  }
};

struct WFSCIMITEMINFOSUMMARY {
  std::uint16_t usLevel = 0;
  std::uint16_t usNumOfItems = 0;

  void fields(JsonFields& json) {
    json("usLevel", usLevel);
    json("usNumOfItems", usNumOfItems);
  }
};

struct WFSCIMGETP6SIGNATURE {
  std::uint16_t usLevel = 0;
  std::uint16_t usIndex = 0;

  void fields(JsonFields& json) {
    json("usLevel", usLevel);
    json("usIndex", usIndex);
  }
};

struct WFSCIMP6SIGNATURE {
  std::uint16_t usNoteId = 0;
  std::uint32_t dwOrientation = 0;
  std::string lpSignature;  // its bytes as hexadecimal digits

  void fields(JsonFields& json) {
    json("usNoteId", usNoteId);
    json("dwOrientation", dwOrientation);
    json("lpSignature", lpSignature);
  }
};

struct WFSCIMGETITEMINFO {
  std::uint16_t usLevel = 0;
  std::uint16_t usIndex = 0;
  std::uint32_t dwItemInfoType = 0;  // 1: the serial number

  void fields(JsonFields& json) {
    json("usLevel", usLevel);
    json("usIndex", usIndex);
    json("dwItemInfoType", dwItemInfoType);
  }
};

struct WFSCIMITEMINFO {
  std::uint16_t usNoteID = 0;
  std::string lpszSerialNumber;
  WFSCIMP6SIGNATURE lpP6Signature{};

  void fields(JsonFields& json) {
    json("usNoteID", usNoteID);
    json("lpszSerialNumber", lpszSerialNumber);
    json("lpP6Signature", lpP6Signature);
  }
};
