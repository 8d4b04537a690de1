// What the engine needs of a model's records beyond what every CommandStore does. It reaches them through this row.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "QelTestModule/framework/base/command_store.h"
#include "QelTestModule/framework/base/device_log.h"

// Where the answers of a model have their status and error code.
struct ReplyRule {
  std::size_t status;
  std::size_t error, errorSize;
  std::string_view letter;               // in front of the error code
  bool silentWhenGood = false;           // a good answer has no error code, whatever stands there
  std::string_view controlClasses = {};  // whose answers have a status, in byte 1
};

// Of the last answer to a command: 0, or an empty text, without one.
Byte statusOf(const ReplyRule& rule, const CommandStore& store, Byte CtrlMI, Byte BulkMI, Byte SC0);
std::string errorCodeOf(const ReplyRule& rule, const CommandStore& store, Byte CtrlMI, Byte BulkMI, Byte SC0);

struct StoreRow {
  ReplyRule reply;
  CommandStore& (*create)();
  void (*release)();
  std::unique_ptr<DeviceLog> (*makeLog)();
  std::vector<Byte>& (*image)(CommandStore& store, Byte code);  // of the download command with this code
};

extern const StoreRow kMarskStore, kFerowStore;
