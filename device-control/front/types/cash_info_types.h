// Which notes passed in which transaction: what both services are told and asked about it, and a row of their answer.
#pragma once

#include <cstdint>
#include <string>

#include "device-control/front/host/json_fields.h"

struct TimeOfRow {
  std::uint16_t wYear = 0;
  std::uint16_t wMonth = 0;
  std::uint16_t wDayOfWeek = 0;
  std::uint16_t wDay = 0;
  std::uint16_t wHour = 0;
  std::uint16_t wMinute = 0;
  std::uint16_t wSecond = 0;
  std::uint16_t wMilliseconds = 0;

  void fields(JsonFields& json) {
    json("wYear", wYear);
    json("wMonth", wMonth);
    json("wDayOfWeek", wDayOfWeek);
    json("wDay", wDay);
    json("wHour", wHour);
    json("wMinute", wMinute);
    json("wSecond", wSecond);
    json("wMilliseconds", wMilliseconds);
  }
};

struct TransactionInput {
  std::string JournalNo{};
  std::string AccountNo{};

  void fields(JsonFields& json) {
    json("JournalNo", JournalNo);
    json("AccountNo", AccountNo);
  }
};

struct RowsOfTransaction {
  std::string JournalNo{};
  std::string AccountNo{};
  TimeOfRow BeginTime{};
  TimeOfRow EndTime{};

  void fields(JsonFields& json) {
    json("JournalNo", JournalNo);
    json("AccountNo", AccountNo);
    json("BeginTime", BeginTime);
    json("EndTime", EndTime);
  }
};

struct RowsOfSerialNumber {
  std::string acSerialNo{};
  int iMatchLevelBegin = 0;
  int iMatchLevelEnd = 0;
  TimeOfRow BeginTime{};
  TimeOfRow EndTime{};

  void fields(JsonFields& json) {
    json("acSerialNo", acSerialNo);
    json("iMatchLevelBegin", iMatchLevelBegin);
    json("iMatchLevelEnd", iMatchLevelEnd);
    json("BeginTime", BeginTime);
    json("EndTime", EndTime);
  }
};

struct NoteRow {
  TimeOfRow SNDate{};
  std::string JournalNo{};
  std::string AccountNo{};
  int Validation = 0;
  int wDenomination = 0;
  std::string ImageFileName{};
  std::string SerialNo{};

  void fields(JsonFields& json) {
    json("SNDate", SNDate);
    json("JournalNo", JournalNo);
    json("AccountNo", AccountNo);
    json("Validation", Validation);
    json("wDenomination", wDenomination);
    json("ImageFileName", ImageFileName);
    json("SerialNo", SerialNo);
  }
};
