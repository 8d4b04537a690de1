#include "QelTestModule/framework/base/codec/frame_heads.h"

#include "platform/text.h"

CTmDataStore::~CTmDataStore() = default;

TM_CTRL_SEND_HEAD* CTmDataStore::GetCtrlSendHead(Byte, Byte, Byte) { return nullptr; }
TM_CTRL_RECV_HEAD* CTmDataStore::GetCtrlRecvHead(Byte, Byte, Byte) { return nullptr; }
TM_BULK_SEND_HEAD* CTmDataStore::GetBulkSendHead(Byte, Byte, Byte) { return nullptr; }
TM_BULK_RECV_HEAD* CTmDataStore::GetBulkRecvHead(Byte, Byte, Byte) { return nullptr; }

Byte CTmDataStore::GetStatusCode(Byte controlId, Byte bulkId, Byte subCode) {
  const auto* head = GetBulkRecvHead(controlId, bulkId, subCode);
  return head ? head->status : 0;
}

std::string CTmDataStore::GetErrorCode(Byte controlId, Byte bulkId, Byte subCode) {
  const auto* head = GetBulkRecvHead(controlId, bulkId, subCode);
  if (!head || head->status == 'O' || head->error[0] == 0) return "";
  return "I" + printable(head->error);
}
