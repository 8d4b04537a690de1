#include "QelTestModule/framework/base/protocol/reply_rule.h"

#include <algorithm>

#include "platform/text.h"

Byte statusOf(const ReplyRule& rule, const CommandStore& store, Byte CtrlMI, Byte BulkMI, Byte SC0) {
  if (const auto own = rule.statusOf ? rule.statusOf(store, {CtrlMI, BulkMI, SC0}) : std::nullopt) return *own;
  const bool control = rule.controlClasses.find(static_cast<char>(CtrlMI)) != std::string_view::npos;
  const auto* answer = CtrlMI == 'A' || control ? store.findAnswer(CtrlMI, BulkMI, SC0) : nullptr;
  return answer ? static_cast<Byte>(answer->at(control ? 1 : rule.status)) : Byte(0);
}

std::string errorCodeOf(const ReplyRule& rule, const CommandStore& store, Byte CtrlMI, Byte BulkMI, Byte SC0) {
  if (const auto own = rule.errorOf ? rule.errorOf(store, {CtrlMI, BulkMI, SC0}) : std::nullopt) return *own;
  const auto* answer = CtrlMI == 'A' ? store.findAnswer(CtrlMI, BulkMI, SC0) : nullptr;
  if (!answer || answer->at(rule.error) == 0 || (rule.silentWhenGood && answer->at(rule.status) == 'O')) return "";
  const auto bytes = answer->bytes().subspan(rule.error);
  const auto code = printable(bytes.first(std::min(bytes.size(), rule.errorSize)));
  return code == rule.noError ? "" : std::string(rule.letter) + code;
}
