#include "QelTestModule/framework/base/recycler_store.h"

#include <algorithm>

#include "platform/text.h"

namespace {

constexpr std::size_t kStatus = 8, kError = 9, kControlStatus = 1;  // places in an answer
constexpr std::size_t kErrorSize = 6;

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
  const Row* row = findAnswer(group, code, type);
  return row ? static_cast<Byte>(row->at(group == 'A' ? kStatus : kControlStatus)) : 0;
}

std::string RecyclerAnswers::GetErrorCode(Byte group, Byte code, Byte type, bool ofGoodAnswers) const {
  const Row* row = group == 'A' ? findAnswer(group, code, type) : nullptr;
  if (!row || row->at(kError) == 0 || (!ofGoodAnswers && row->at(kStatus) == 'O')) return "";
  const auto error = row->bytes().subspan(kError);
  return "5" + printable(error.first(std::min(error.size(), kErrorSize)));
}
