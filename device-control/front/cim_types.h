// What the cash-in service is asked and answers, as in cdm_types.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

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
