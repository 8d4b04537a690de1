#include "QelTestModule/framework/recycler-protocols/recycler_store.h"

#include "QelTestModule/framework/base/protocol/reply_rule.h"

namespace {

// All recyclers but the Tazel.
constexpr ReplyRule kReply{
    .status = 8, .error = 9, .errorSize = 6, .letter = "5", .silentWhenGood = true, .controlClasses = "BPS"};

}  // namespace

const StoredRecord* RecyclerAnswers::bulkCommand(Byte group, Byte code, Byte type) const {
  const Row* row = group == 'A' ? findCommand(group, code, type) : nullptr;
  return row ? row->record.get() : nullptr;
}

const StoredRecord* RecyclerAnswers::bulkAnswer(Byte group, Byte code, Byte type) const {
  const Row* row = group == 'A' ? findAnswer(group, code, type) : nullptr;
  return row ? row->record.get() : nullptr;
}

Byte RecyclerAnswers::GetStatusCode(Byte group, Byte code, Byte type) const {
  return statusOf(kReply, *this, group, code, type);
}

std::string RecyclerAnswers::GetErrorCode(Byte group, Byte code, Byte type) const {
  return errorCodeOf(kReply, *this, group, code, type);
}
