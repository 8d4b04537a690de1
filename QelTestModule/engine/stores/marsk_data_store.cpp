#include "QelTestModule/engine/stores/marsk_data_store.h"

#include "QelTestModule/engine/stores/store_instance.h"
#include "QelTestModule/framework/recycler-protocols/marsk/marsk_module.h"

namespace {

constexpr ReplyRule kReply{.status = 8, .error = 9, .errorSize = 6, .letter = "5", .controlClasses = "BP"};

std::vector<Byte>& image(CommandStore& store, Byte code) {
  return code == 'D' ? store.get<Marsk_SEND_DOWNLOAD_MAIN>().data : store.get<Marsk_SEND_DOWNLOAD_RBU>().data;
}

template <class Head>
Head* controlHead(const CommandStore::Row* row, Byte CtrlMI) {
  return row && CtrlMI != 'A' ? reinterpret_cast<Head*>(row->record->start) : nullptr;
}

}  // namespace

template class SingleStore<CQelMarsk_DataStore>;
constexpr StoreRow kMarskStore = storeRow<CQelMarsk_DataStore, CQelMarsk_Log, image>(kReply);

TM_CTRL_SEND_HEAD* CQelMarsk_DataStore::GetCtrlSendHead(Byte CtrlMI, Byte BulkMI, Byte SC0) {
  return controlHead<TM_CTRL_SEND_HEAD>(findCommand(CtrlMI, BulkMI, SC0), CtrlMI);
}
TM_CTRL_RECV_HEAD* CQelMarsk_DataStore::GetCtrlRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) {
  return controlHead<TM_CTRL_RECV_HEAD>(findAnswer(CtrlMI, BulkMI, SC0), CtrlMI);
}
TM_BULK_SEND_HEAD* CQelMarsk_DataStore::GetBulkSendHead(Byte CtrlMI, Byte BulkMI, Byte SC0) {
  return CQelMarsk_Data::GetBulkSendHead(CtrlMI, BulkMI, SC0);
}
TM_BULK_RECV_HEAD* CQelMarsk_DataStore::GetBulkRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) {
  return CQelMarsk_Data::GetBulkRecvHead(CtrlMI, BulkMI, SC0);
}
Byte CQelMarsk_DataStore::GetStatusCode(Byte CtrlMI, Byte BulkMI, Byte SC0) {
  return statusOf(kReply, *this, CtrlMI, BulkMI, SC0);
}
std::string CQelMarsk_DataStore::GetErrorCode(Byte CtrlMI, Byte BulkMI, Byte SC0) {
  return errorCodeOf(kReply, *this, CtrlMI, BulkMI, SC0);
}
