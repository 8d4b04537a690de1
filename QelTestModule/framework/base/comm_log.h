// Where the transports hand the frames that they exchange with a device. Each model has a log of its own.
#pragma once

#include "platform/bytes.h"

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
  virtual int LogRecv(Byte command, const Byte* head, const Byte* frame, int count) = 0;
  virtual ~IQelSerialLog();
};
