// What only the cash-in service is asked and answers; the rest is in service_types.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "device-control/front/types/service_types.h"

struct WFSCIMNOTENUMBER {
  std::uint16_t usNoteID = 0;
  std::uint32_t ulCount = 0;

  void fields(JsonFields& json) {
    json("usNoteID", usNoteID);
    json("ulCount", ulCount);
  }
};
using NoteNumberList = std::vector<WFSCIMNOTENUMBER>;

struct WFSCIMCASHIN : CashUnit {
  std::uint32_t fwType = 0;
  std::uint32_t fwItemType = 0;
  std::uint32_t ulCashInCount = 0;
  std::uint16_t usCDMType = 0;
  NoteNumberList lpNoteNumberList{};
  std::optional<std::vector<std::uint16_t>> lpusNoteIDs{};  // only of a unit for individual notes

  void fields(JsonFields& json) {
    CashUnit::fields(json);
    json("fwType", fwType);
    json("fwItemType", fwItemType);
    json("ulCashInCount", ulCashInCount);
    json("usCDMType", usCDMType);
    json("lpNoteNumberList", lpNoteNumberList);
    json("lpusNoteIDs", lpusNoteIDs);
  }
};

struct WFSCIMSTATUS : ServiceStatus {
  std::uint16_t fwAcceptor = 0;
  std::uint16_t fwStackerItems = 0;
  std::uint16_t fwBanknoteReader = 0;
  bool bDropBox = false;

  void fields(JsonFields& json) {
    ServiceStatus::fields(json);
    json("fwAcceptor", fwAcceptor);
    json("fwStackerItems", fwStackerItems);
    json("fwBanknoteReader", fwBanknoteReader);
    json("bDropBox", bDropBox);
  }
};

struct WFSCIMCAPS : ServiceCapabilities {
  std::uint16_t wMaxCashInItems = 0;
  bool bRefill = false;
  std::uint16_t fwIntermediateStacker = 0;
  bool bItemsInsertedSensor = false;
  std::uint32_t dwItemInfoTypes = 0;
  bool bCompareSignatures = false;
  bool bReplenish = false;
  std::uint16_t fwCashInLimit = 0;

  void fields(JsonFields& json) {
    ServiceCapabilities::fields(json);
    json("wMaxCashInItems", wMaxCashInItems);
    json("bRefill", bRefill);
    json("fwIntermediateStacker", fwIntermediateStacker);
    json("bItemsInsertedSensor", bItemsInsertedSensor);
    json("dwItemInfoTypes", dwItemInfoTypes);
    json("bCompareSignatures", bCompareSignatures);
    json("bReplenish", bReplenish);
    json("fwCashInLimit", fwCashInLimit);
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

struct WFSCIMOUTPUT {  // where an exchange would empty a recycling unit to; the recycler has no such exchange
  std::uint16_t usLogicalNumber = 0;
  std::uint16_t fwPosition = 0;
  std::uint16_t usNumber = 0;

  void fields(JsonFields& json) {
    json("usLogicalNumber", usLogicalNumber);
    json("fwPosition", fwPosition);
    json("usNumber", usNumber);
  }
};

struct WFSCIMSTARTEX : ExchangeStart {
  std::optional<WFSCIMOUTPUT> lpOutput{};

  void fields(JsonFields& json) {
    ExchangeStart::fields(json);
    json("lpOutput", lpOutput);
  }
};

struct WFSCIMCASHINTYPE {
  std::uint16_t usNumber = 0;
  std::uint32_t dwType = 0;  // which notes it takes, as fwItemType tells it
  std::vector<std::uint16_t> lpusNoteIDs{};

  void fields(JsonFields& json) {
    json("usNumber", usNumber);
    json("dwType", dwType);
    json("lpusNoteIDs", lpusNoteIDs);
  }
};

struct WFSCIMP6COMPARESIGNATURE {
  std::vector<WFSCIMP6SIGNATURE> lppP6ReferenceSignatures{};  // of one note, in its four orientations
  std::vector<WFSCIMP6SIGNATURE> lppP6Signatures{};

  void fields(JsonFields& json) {
    json("lppP6ReferenceSignatures", lppP6ReferenceSignatures);
    json("lppP6Signatures", lppP6Signatures);
  }
};

struct WFSCIMP6SIGNATURESINDEX {
  std::uint16_t usIndex = 0;  // in lppP6Signatures, from 0
  std::uint16_t usConfidenceLevel = 0;

  void fields(JsonFields& json) {
    json("usIndex", usIndex);
    json("usConfidenceLevel", usConfidenceLevel);
  }
};

struct WFSCIMREPTARGET {
  std::uint16_t usNumberTarget = 0;  // 0: out of the device, the only one
  std::uint32_t ulNumberOfItemsToMove = 0;
  bool bRemoveAll = false;

  void fields(JsonFields& json) {
    json("usNumberTarget", usNumberTarget);
    json("ulNumberOfItemsToMove", ulNumberOfItemsToMove);
    json("bRemoveAll", bRemoveAll);
  }
};

struct WFSCIMREP {
  std::uint16_t usNumberSource = 0;
  std::vector<WFSCIMREPTARGET> lppReplenishTargets{};

  void fields(JsonFields& json) {
    json("usNumberSource", usNumberSource);
    json("lppReplenishTargets", lppReplenishTargets);
  }
};

struct WFSCIMREPTARGETRES {
  std::uint16_t usNumberTarget = 0;
  std::uint16_t usNoteID = 0;
  std::uint32_t ulNumberOfItemsReceived = 0;

  void fields(JsonFields& json) {
    json("usNumberTarget", usNumberTarget);
    json("usNoteID", usNoteID);
    json("ulNumberOfItemsReceived", ulNumberOfItemsReceived);
  }
};

struct WFSCIMREPRES {
  std::uint32_t ulNumberOfItemsRemoved = 0;
  std::uint32_t ulNumberOfItemsRejected = 0;
  std::vector<WFSCIMREPTARGETRES> lppReplenishTargetResults{};

  void fields(JsonFields& json) {
    json("ulNumberOfItemsRemoved", ulNumberOfItemsRemoved);
    json("ulNumberOfItemsRejected", ulNumberOfItemsRejected);
    json("lppReplenishTargetResults", lppReplenishTargetResults);
  }
};

struct WFSCIMAMOUNTLIMIT {
  std::string cCurrencyID{};
  std::uint32_t ulAmount = 0;

  void fields(JsonFields& json) {
    json("cCurrencyID", cCurrencyID);
    json("ulAmount", ulAmount);
  }
};

struct WFSCIMCASHINLIMIT {
  std::uint32_t ulTotalItemsLimit = 0;
  std::optional<WFSCIMAMOUNTLIMIT> lpAmountLimit{};

  void fields(JsonFields& json) {
    json("ulTotalItemsLimit", ulTotalItemsLimit);
    json("lpAmountLimit", lpAmountLimit);
  }
};
