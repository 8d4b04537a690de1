// The settings of the device-control process and the few flags that its threads share.
//
// options.def has a line for each setting that counts from the start of the process; a change there needs a restart.
// The functions that take a name read the settings anew on each call. Any thread may call anything here.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "device-control/config/value_lists.h"

class CQelVornProperty {
 public:
  CQelVornProperty();  // reads the settings of the present installation root
  static CQelVornProperty& GetInstance();

#define NUMBER(accessor, ...) \
  std::uint32_t accessor() const { return used(Option::accessor); }
#define FLAG(accessor, ...) \
  bool accessor() const { return used(Option::accessor) != 0; }
#define TEXT(accessor, ...) \
  const std::string& accessor() const { return value(Option::accessor).text; }
#define PATH(accessor, ...) \
  std::filesystem::path accessor() const { return value(Option::accessor).text; }
#define COMBINED(accessor, ...)
#include "device-control/config/options.def"

  // The limit for 304, 305 and 1305 is one of its own.
  std::uint32_t GetShutterRetryCount() const;
  // 2 while dwPCUEmpty is set.
  std::uint32_t GetCuMove2RJIfCuEmpty() const;
  // 0 while the unit mapping has a stand-in for the reject or retract unit.
  std::uint32_t GetRjToCashInIfBinFull() const;
  // 3 has a meaning of its own here; everywhere else it reads as 1.
  std::uint32_t GetBetterNoteInfoThanErrRateRaw() const { return stored(Option::GetBetterNoteInfoThanErrRate); }
  std::uint32_t GetSerialNumberDaysToLeftEx() const { return GetSerialNumberDaysToLeft(); }
  std::uint32_t GetReservedRetractFlag() const { return 0; }
  bool IsEnableChangeCashUnitInfo() const { return GetEnableChangeCashUnitInfo() != 0; }
  bool IsChangeCashUnitInfoMode2() const { return GetEnableChangeCashUnitInfo() == 2; }
  bool IsRetractToCSM() const { return GetRetractToCSM() == 1; }
  bool IsRetractToCSMMode2() const { return GetRetractToCSM() == 2; }
  bool IsNeedDailyRecord() const { return needDailyRecord_; }

  const std::vector<DispenseLimit>& dispenseLimits() const { return dispenseLimits_; }
  const std::vector<NoteValue>& noteValues() const { return noteValues_; }
  // The text stored under this name, or the name itself.
  std::string FindSNRMapping(const std::string& name) const;

  // Read anew on each call. Names stand without their "dw": GetTimeout("ReadyCashIn") reads "dwReadyCashInTimeout".
  std::uint32_t GetTimeout(std::string_view command) const;  // ms
  std::uint32_t GetMaxValue(std::string_view cassette) const;
  std::uint32_t GetMinValue(std::string_view cassette) const;
  std::uint32_t GetCassetteValue(std::string_view cassette, std::string_view valueName, std::uint32_t otherwise) const;
  std::uint32_t GetSysConfigValue(std::string_view name, std::uint32_t otherwise) const;
  std::uint32_t GetBCConfigValue(std::string_view name, std::uint32_t otherwise) const;
  std::uint32_t GetAutoRecoveryValue(std::string_view name, std::uint32_t otherwise) const;
  std::uint32_t GetEnableHandCheck4EP() const;
  std::uint32_t GetRealMaxAcceptCount() const;
  bool IsUnknownDetected() const;
  std::uint32_t GetInopCntCassette(int unit) const;  // unit 0 is cassette A
  std::filesystem::path GetFSNFileName() const;

  // These also write the settings; 1 when that worked.
  int SetP6Control(std::uint32_t value);
  int SetOutterShutter(std::uint32_t kind);
  int SetUnknownDetected(std::uint32_t value);
  int SetInopCntCassette(int unit, std::uint32_t count);
  int SetLogicalUTCError(std::uint32_t value);
  int SetTotalUTCCntWhenDisableUTC(std::uint32_t count);
  int WriteRegInt(std::string_view key, std::string_view valueName, std::uint32_t value) const;

  // These count until the process ends.
  void SetEPDownloadRetryCount(std::uint32_t count) { set(Option::GetEPDownloadRetryCount, count); }
  void SetP6Level2StackPosition(std::uint32_t position) { set(Option::GetP6Level2StackPosition, position); }
  void SetBetterNoteInfoThanErrRate(std::uint32_t value) { set(Option::GetBetterNoteInfoThanErrRate, value); }
  void SetDeviceStopIfUnknownDetected4RT(std::uint32_t value) { set(Option::GetDeviceStopIfUnknownDetected4RT, value); }
  void SetConvPCU2LCU(std::uint32_t mapping);

  // The XFS command that runs, 0 for none. A new one clears the unit flags. The end of a command is kept only for
  // 315, 321, 322 and 1313: the others stay on record until the next one begins.
  void SetCurrentCommand(std::uint32_t command);
  std::uint32_t GetCurrentCommand() const { return command_; }
  void SetUnitFlag(unsigned unit);
  std::uint32_t GetUnitFlag(unsigned unit) const;

  // The next initialisation must send the initial information again.
  void SetInitialInfoRequired(bool required) { initialInfoRequired_ = required; }
  bool GetInitialInfoRequired() const { return initialInfoRequired_; }
  // A shutter that a failed open left open must close once the notes are gone.
  void SetCloseShutterPending(bool pending) { closeShutterPending_ = pending; }
  bool GetCloseShutterPending() const { return closeShutterPending_; }
  // False while the shutter is being closed after a hardware error.
  void SetCloseShutter4HWErrorDone(bool done) { closeShutterDone_ = done; }
  bool GetCloseShutter4HWErrorDone() const { return closeShutterDone_; }

  // Whether the vendor-mode library fits the unit mapping; it may switch bits of the mapping off.
  bool CheckDllFileVersion(std::string* version = nullptr);

 private:
  enum class Option : std::size_t {
#define NUMBER(accessor, ...) accessor,
#define FLAG(accessor, ...) accessor,
#define COMBINED(accessor, ...) accessor,
#define TEXT(accessor, ...) accessor,
#define PATH(accessor, ...) accessor,
#include "device-control/config/options.def"
    kCount
  };

  // What the settings say, and what the rule of the option makes of it. Both are written together.
  struct Value {
    std::atomic<std::uint32_t> stored = 0, used = 0;
    std::string text;
  };

  const Value& value(Option option) const { return values_[static_cast<std::size_t>(option)]; }
  std::uint32_t stored(Option option) const { return value(option).stored.load(std::memory_order_relaxed); }
  std::uint32_t used(Option option) const { return value(option).used.load(std::memory_order_relaxed); }
  void set(Option option, std::uint32_t number);
  void keepKey();
  void completeMachineNumber();
  void readSerialNumberRules();
  void traceOptions() const;

  std::array<Value, static_cast<std::size_t>(Option::kCount)> values_;
  std::vector<DispenseLimit> dispenseLimits_;
  std::vector<NoteValue> noteValues_;
  std::map<std::string, std::string> snrMapping_;
  bool needDailyRecord_ = false;

  std::atomic<std::uint32_t> command_ = 0;
  std::array<std::atomic<bool>, 8> unitFlags_{};
  std::atomic<bool> initialInfoRequired_ = true, closeShutterPending_ = false, closeShutterDone_ = true;
};
