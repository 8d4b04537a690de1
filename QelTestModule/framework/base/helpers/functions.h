// Small helpers that the toolkit libraries share: checksums, host facts, processes, texts, numbers, times.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/bytes.h"
#include "platform/local_time.h"

class CxFunc {
 public:
  static std::uint8_t CRC8(std::span<const Byte> bytes) { return crc8(bytes); }
  static std::uint16_t CRC16(std::span<const Byte> bytes) { return crc16(bytes); }

  // Drive 0 is the system disk; of others no number is known. Types 1 and 3: as the disk tells it, others: each pair of
  // characters the other way round. Types 2 and 3 are filled up with blanks, others with zero bytes.
  static std::optional<Bytes<20>> GetHddSerialNumberOnSP(int drive, int type);
  static std::string GetHddSerialNumber();                         // empty when the disk doesn't tell
  static std::optional<Bytes<6>> GetMacAddress(unsigned adapter);  // the nth wired one, from 0 on

  static std::string GetLocalIPAddress();  // of the first adapter that leads out of this host; empty without one
  static std::optional<Bytes<4>> GetLocalIPAddressBytes();

  static pid_t GetProcessHandle(std::string_view program);  // the first one, in any case of letters; -1 for none
  static bool ProcessAllKill(std::string_view program);     // exact name; false: one of them could not be ended

  static char BCD2ASC(Byte digit);                         // of the low four bits
  static std::string GetHex(std::span<const Byte> bytes);  // "0A FF "
  static int HexaStringToInteger(std::string_view text);   // "0x1F", "1f"; 0 without digits
  static bool IsDecimalString(std::string_view text);      // the empty text is one, too
  static bool IsHexaString(std::string_view text);

  // "Multibyte" is code page 949.
  static std::string ConvertUnicodeToMultibyte(std::string_view utf8);
  static std::string ConvertMultibyteToUnicode(std::string_view text);
  static std::string WIN1251ToSTR(std::string_view text);

  static double GetAverage(std::span<const std::uint32_t> values);
  static double GetStandardDeviation(std::span<const std::uint32_t> values);        // of the whole population
  static std::uint32_t GetMaximumDeviation(std::span<const std::uint32_t> values);  // from the mean, without fraction

  static std::int64_t DiffTime(const LocalTime& later, const LocalTime& earlier);  // ms
  static std::string GetCurrentTimeString();                                       // "[2026-03-14][08:15:02.123]"

  static std::filesystem::path GetCurrentModulePath(bool ofProgram);  // else the folder of this library
};
