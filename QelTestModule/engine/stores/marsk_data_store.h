// The Marsk's last commands and answers, for the engine and its clients.
#pragma once

#include <string>

#include "QelTestModule/engine/stores/single_store.h"
#include "QelTestModule/framework/recycler-protocols/marsk/marsk_data.h"

class CQelMarsk_DataStore : public CTmDataStore, public CQelMarsk_Data, public SingleStore<CQelMarsk_DataStore> {
 public:
  TM_CTRL_SEND_HEAD* GetCtrlSendHead(Byte CtrlMI, Byte BulkMI, Byte SC0) override;
  TM_CTRL_RECV_HEAD* GetCtrlRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) override;
  TM_BULK_SEND_HEAD* GetBulkSendHead(Byte CtrlMI, Byte BulkMI, Byte SC0) override;
  TM_BULK_RECV_HEAD* GetBulkRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) override;
  Byte GetStatusCode(Byte CtrlMI, Byte BulkMI, Byte SC0) override;
  std::string GetErrorCode(Byte CtrlMI, Byte BulkMI, Byte SC0) override;

 private:
  friend SingleStore<CQelMarsk_DataStore>;
  CQelMarsk_DataStore() = default;
};
