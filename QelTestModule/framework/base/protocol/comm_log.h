// Where the transports hand the frames that they exchange with a device, and how a model's log writes them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/bytes.h"
#include "platform/record_log.h"

// The sub-codes are three bytes; the first is the type byte of the command key. Results are for the log's own use:
// transports ignore them, since many logs answer -1 to frames that they don't keep.
class IQelUsbLog {
 public:
  virtual int LogSendCtrl(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) = 0;
  virtual int LogRecvCtrl(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) = 0;
  virtual int LogSendBulk(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) = 0;
  virtual int LogRecvBulk(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) = 0;
  virtual ~IQelUsbLog();
};

class IQelSerialLog {
 public:
  virtual int LogSend(Byte command, const Byte* head, const Byte* frame, int count) = 0;  // three head bytes
  virtual int LogRecv(Byte command, const Byte* head, Byte* frame, int count) = 0;  // may convert values in the frame
  virtual ~IQelSerialLog();
};

// The communication log of one model, a RecordLog behind it. Start it, declare its kinds, hand it frames.
// Operations give 0, or -1: the model isn't the one that was started, the kind is unknown, the disk refused.
// Texts are copied, nothing is thrown. The first frame that the disk refuses leaves a line in the toolkit log, and then
// none does until one was written.
class CLogSaveCtrl {
 public:
  // Days of 0xFFFFFFFF: files stay for ever, there is no backup.
  int StartUp(std::string_view model, std::string_view folder, std::uint32_t days, std::string_view backupFolder,
              std::uint32_t backupDays, int sealed) noexcept;
  // The second letter and the switch change nothing.
  int SetType(std::string_view model, char kind, std::string_view file, char secondKind, std::string_view tag,
              std::string_view extension, int on) noexcept;
  // `transfer` is "CONTROL" or "BULK", `direction` "SEND" or "RECEIVE". The whole frame is written, head included.
  int TraceLog(std::string_view model, std::string_view transfer, std::string_view direction, const Byte* frame,
               int count, int headSize, char kind, std::string_view name) noexcept;
  int CleanUp(std::string_view model) noexcept;
  int GetLastError() const { return -1; }  // the writer keeps no error

 private:
  void tellRefusal(std::size_t size) const;

  std::string model_, folder_;
  std::optional<RecordLog> log_;
  bool isRefused_ = false;  // the last frame was
};
