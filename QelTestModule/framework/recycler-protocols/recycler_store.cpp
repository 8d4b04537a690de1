#include "QelTestModule/framework/recycler-protocols/recycler_store.h"

Byte RecyclerAnswers::GetStatusCode(Byte group, Byte code, Byte type) const {
  return statusOf(kRecyclerReply, *this, group, code, type);
}

std::string RecyclerAnswers::GetErrorCode(Byte group, Byte code, Byte type) const {
  return errorCodeOf(kRecyclerReply, *this, group, code, type);
}
