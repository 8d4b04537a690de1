// The frames of one device in its communication log. A model is a constant LogRules and no more; one that does more
// with answers than to log them overrides `received`. The transport calls under the device's lock, so there is none
// here.
#pragma once

#include <cstddef>
#include <ctime>
#include <span>
#include <string>
#include <string_view>

#include "QelTestModule/framework/base/protocol/comm_log.h"
#include "platform/bytes.h"

// Frames of one kind have a file of their own, or share the device's single file and differ by the tag.
struct LogKind {
  char letter;
  std::string_view name;  // for SetLogType: "TRACE"
  std::string_view file;  // behind the unit's name: "_Trace"
  std::string_view tag;
  std::string_view sharedTag{};
};

// The kinds that most units have. One that has fewer takes the first of them.
inline constexpr LogKind kCommonKinds[] = {
    {'C', "COM", "_Comm", "COM", "A0"},
    {'T', "TRACE", "_Trace", "TR", "B0"},
    {'S', "SENSOR", "_Sensor", "SEN", "D0"},
    {'R', "RBU", "_RBU", "RBU", "C0"},
};

// Where an answer tells its own size: the number there, and so many more bytes. Without a width: all that came.
struct ToldSize {
  std::size_t place = 0, width = 0;
  int more = 0;
};
inline constexpr ToldSize kSizeInCommonHead{.place = 4, .width = 3, .more = 7};  // `following` of TM_BULK_RECV_HEAD

// A log that the device keeps itself and sends as an answer.
struct UnitLogAnswer {
  Byte code, type;
  char kind;
  int head;  // bytes before the log itself
  ToldSize size = {};
  bool named = false;  // with the state of the last other answer: "V_5123456"
};

struct LogRules {
  std::string_view model;
  std::span<const LogKind> kinds;
  std::span<const UnitLogAnswer> unitLogs{};
  bool declaresKinds = true;     // in Initialize; else SetLogType does
  bool polls = false;            // control frames of class 'P' are logged
  bool otherSent = true;         // bulk commands of classes other than 'A'
  bool otherReceived = false;    // and their answers
  bool otherUnitLogs = false;    // answers with a unit log's code, but of another type
  std::string_view shortened{};  // class 'A' commands of which only the first bytes are logged: firmware
  int shortenedSize = 8;
  std::string_view passing{};  // codes whose answers don't count as the last one
  std::string_view unit{};     // letter in front of error codes
  std::size_t errorPlace = 9, errorSize = 6;
  int controlHead = 0, bulkHead = 0;  // sizes that the log tells of ordinary frames
};

// A class 'A' answer.
struct AnswerFrame {
  Byte code, type;
  std::span<const Byte> bytes;
  Byte secondSubCode = 0;
  std::time_t arrival = 0;  // read once, so that all files of one answer bear the same time
};

// The files of a log, whatever carries its frames. Operations give 0, or -1 for what wasn't logged.
class ModelLog {
 public:
  explicit ModelLog(const LogRules& rules) : rules_(rules), model_(rules.model) {}
  virtual ~ModelLog();

  // `unit` begins the names of the files. Some models take no flag (0: not sealed) or no single file (0: one each). One
  // whose sixth argument is not `sealed` hides this function behind its own.
  int Initialize(std::string_view unit, std::string_view folder, std::uint32_t days, std::string_view backupFolder,
                 std::uint32_t backupDays, int sealed = 0, int singleFile = 0);
  int SetLogType(std::string_view unit, std::string_view kind, int on);  // keeps the name; 0 for an unknown kind too
  int Finalize() { return log_.CleanUp(loggedModel_); }

 protected:
  int write(std::string_view transfer, std::string_view direction, const Byte* frame, int count, int head, char kind,
            std::string_view name = {}) {
    return log_.TraceLog(loggedModel_, transfer, direction, frame, count, head, kind, name);
  }
  int logReceived(std::span<const Byte> bytes, char kind = 'C', int head = 0, std::string_view name = {});

  int declareKinds(std::string_view unit, int on);  // all, under this name
  bool singleFile() const { return singleFile_; }
  const std::string& unit() const { return unit_; }
  void setUnit(std::string_view unit) { unit_ = unit; }
  const std::string& model() const { return model_; }
  // In place of the rules' word. The frames go under it from the next Initialize on.
  void setModel(std::string_view word) { model_ = word; }

  const LogRules& rules_;

 private:
  int declare(const LogKind& kind, int on);

  CLogSaveCtrl log_;
  std::string model_, loggedModel_, unit_;
  bool singleFile_ = false;
};

// The log of a device on USB.
class DeviceLog : public IQelUsbLog, public ModelLog {
 public:
  explicit DeviceLog(const LogRules& rules) : ModelLog(rules) {}

  int LogSendCtrl(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) override;
  int LogRecvCtrl(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) override;
  int LogSendBulk(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) override;
  int LogRecvBulk(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) override;

 protected:
  virtual int received(const AnswerFrame& answer);

  // Of a unit log that is `named`, and the bytes before the log itself.
  virtual std::string nameOf(const UnitLogAnswer&) const { return lastAnswer(); }
  virtual int headOf(const UnitLogAnswer& log, const AnswerFrame&) const { return log.head; }
  std::string lastAnswer(const char* between = "_") const { return lastCode_ + between + lastError_; }  // "V_5123456"

 private:
  int control(Byte controlId, std::string_view direction, const Byte* frame, int count);
  int logUnitLog(const UnitLogAnswer& log, const AnswerFrame& answer);

  std::string lastCode_, lastError_;
};
