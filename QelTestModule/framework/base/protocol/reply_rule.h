// Where the answers of a model have their status and error code.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "QelTestModule/framework/base/protocol/command_store.h"

struct ReplyRule {
  std::size_t status;
  std::size_t error, errorSize;
  std::string_view letter;               // in front of the error code
  bool silentWhenGood = false;           // a good answer has no error code, whatever stands there
  std::string_view controlClasses = {};  // whose answers have a status, in byte 1
  std::size_t controlError = 0;          // where those have an error code; 0: nowhere
  std::string_view noError = {};         // the characters of a model that writes a code also when all is well

  // For what no column can say. Where they give nothing, the columns decide.
  std::optional<Byte> (*statusOf)(const CommandStore& store, const CommandKey& key) = nullptr;
  std::optional<std::string> (*errorOf)(const CommandStore& store, const CommandKey& key) = nullptr;
};

// Of the last answer to a command: 0, or an empty text, without one.
Byte statusOf(const ReplyRule& rule, const CommandStore& store, Byte CtrlMI, Byte BulkMI, Byte SC0);
std::string errorCodeOf(const ReplyRule& rule, const CommandStore& store, Byte CtrlMI, Byte BulkMI, Byte SC0);
