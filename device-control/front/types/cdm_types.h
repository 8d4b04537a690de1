// What only the dispenser service is asked and answers; the rest is in service_types.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "device-control/front/types/service_types.h"

struct WFSCDMSTATUS : ServiceStatus {
  std::uint16_t fwDispenser = 0;

  void fields(JsonFields& json) {
    ServiceStatus::fields(json);
    json("fwDispenser", fwDispenser);
  }
};

struct WFSCDMCAPS : ServiceCapabilities {
  std::uint16_t wMaxDispenseItems = 0;
  bool bIntermediateStacker = false;
  std::uint16_t fwMoveItems = 0;
  bool bPrepareDispense = false;

  void fields(JsonFields& json) {
    ServiceCapabilities::fields(json);
    json("wMaxDispenseItems", wMaxDispenseItems);
    json("bIntermediateStacker", bIntermediateStacker);
    json("fwMoveItems", fwMoveItems);
    json("bPrepareDispense", bPrepareDispense);
  }
};

struct WFSCDMCASHUNIT : CashUnit {
  std::uint16_t usType = 0;

  void fields(JsonFields& json) {
    CashUnit::fields(json);
    json("usType", usType);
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

struct WFSCDMMIXROW {
  std::uint32_t ulAmount = 0;
  std::vector<std::uint16_t> lpusMixture{};  // notes of each value of the header

  void fields(JsonFields& json) {
    json("ulAmount", ulAmount);
    json("lpusMixture", lpusMixture);
  }
};

struct WFSCDMMIXTABLE {
  std::uint16_t usMixNumber = 0;
  std::string lpszName{};
  std::vector<std::uint32_t> lpulMixHeader{};  // values of notes
  std::vector<WFSCDMMIXROW> lppMixRows{};

  void fields(JsonFields& json) {
    json("usMixNumber", usMixNumber);
    json("lpszName", lpszName);
    json("lpulMixHeader", lpulMixHeader);
    json("lppMixRows", lppMixRows);
  }
};

struct MixNumberInput {
  std::uint16_t usMixNumber = 0;

  void fields(JsonFields& json) { json("usMixNumber", usMixNumber); }
};

struct WFSCDMCALIBRATE {
  std::uint16_t usNumber = 0;
  std::uint16_t usNumOfBills = 0;
  std::vector<ItemPosition> lpPosition{};

  void fields(JsonFields& json) {
    json("usNumber", usNumber);
    json("usNumOfBills", usNumOfBills);
    json("lpPosition", lpPosition);
  }
};
