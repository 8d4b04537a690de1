// What the logs of dispensers, sorting and deposit modules have in common.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"

inline constexpr auto kDispenserKinds = std::span(kCommonKinds).first(3);

// A log whose sixth argument asks for a single file for all kinds. It is never sealed.
template <class Log = DeviceLog>
class SingleFileLog : public Log {
 public:
  using Log::Log;
  int Initialize(std::string_view unit, std::string_view folder, std::uint32_t days, std::string_view backupFolder,
                 std::uint32_t backupDays, int singleFile = 0) {
    return Log::Initialize(unit, folder, days, backupFolder, backupDays, 0, singleFile);
  }
};
