#include "QelTestModule/framework/base/protocol/reply_rule.h"

namespace {

constexpr std::size_t kControlStatus = 1;

// Null for a class whose answers tell no result.
const CommandStore::Row* answerOf(const ReplyRule& rule, const CommandStore& store, Byte CtrlMI, Byte BulkMI,
                                  Byte SC0) {
  const bool tells = CtrlMI == 'A' || rule.controlClasses.find(static_cast<char>(CtrlMI)) != std::string_view::npos;
  return tells ? store.findAnswer(CtrlMI, BulkMI, SC0) : nullptr;
}

}  // namespace

Byte statusOf(const ReplyRule& rule, const CommandStore& store, Byte CtrlMI, Byte BulkMI, Byte SC0) {
  if (const auto own = rule.statusOf ? rule.statusOf(store, {CtrlMI, BulkMI, SC0}) : std::nullopt) return *own;
  const auto* answer = answerOf(rule, store, CtrlMI, BulkMI, SC0);
  return answer ? static_cast<Byte>(answer->at(CtrlMI == 'A' ? rule.status : kControlStatus)) : Byte(0);
}

std::string errorCodeOf(const ReplyRule& rule, const CommandStore& store, Byte CtrlMI, Byte BulkMI, Byte SC0) {
  if (const auto own = rule.errorOf ? rule.errorOf(store, {CtrlMI, BulkMI, SC0}) : std::nullopt) return *own;
  const auto* answer = answerOf(rule, store, CtrlMI, BulkMI, SC0);
  const std::size_t place = CtrlMI == 'A' ? rule.error : rule.controlError;
  if (!answer || place == 0 || (rule.silentWhenGood && statusOf(rule, store, CtrlMI, BulkMI, SC0) == 'O')) return "";
  const std::string code = answer->text(place, rule.errorSize);
  return code.empty() || code == rule.noError ? "" : std::string(rule.letter) + code;
}
