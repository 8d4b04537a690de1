#include "QelTestModule/engine/stores/ferow_data_store.h"

#include "QelTestModule/engine/stores/store_instance.h"
#include "QelTestModule/framework/validation-protocols/ferow/ferow_module.h"

namespace {

constexpr ReplyRule kReply{.status = 12, .error = 13, .errorSize = 3, .letter = "I"};

std::vector<Byte>& image(CommandStore& store, Byte) { return store.get<Ferow_BULK_SEND_EPDOWNLOAD>().data; }

}  // namespace

template class SingleStore<CQelFerow_DataStore>;
constexpr StoreRow kFerowStore = storeRow<CQelFerow_DataStore, CQelFerow_Log, image>(kReply);

Ferow_BULK_RECV_DATA_HEAD* CQelFerow_DataStore::GetBulkRecvDataHead(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte) const {
  const auto* answer = CtrlMI == 'A' ? findAnswer(CtrlMI, BulkMI, SC0) : nullptr;
  return answer ? reinterpret_cast<Ferow_BULK_RECV_DATA_HEAD*>(answer->record->start + kReply.status) : nullptr;
}
Byte CQelFerow_DataStore::GetStatusCode(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte) const {
  return statusOf(kReply, *this, CtrlMI, BulkMI, SC0);
}
std::string CQelFerow_DataStore::GetErrorCode(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte) const {
  return errorCodeOf(kReply, *this, CtrlMI, BulkMI, SC0);
}
