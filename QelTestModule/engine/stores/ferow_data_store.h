// The Ferow's last commands and answers, for the engine and its clients. The fourth byte of the key is not used.
#pragma once

#include <string>

#include "QelTestModule/engine/stores/single_store.h"
#include "QelTestModule/framework/validation-protocols/ferow/ferow_data.h"

class CQelFerow_DataStore : public CTmDataStore, public CQelFerow_Data, public SingleStore<CQelFerow_DataStore> {
 public:
  Ferow_BULK_RECV_DATA_HEAD* GetBulkRecvDataHead(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte SC1) const;
  Byte GetStatusCode(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte SC1) const;
  std::string GetErrorCode(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte SC1) const;

 private:
  friend SingleStore<CQelFerow_DataStore>;
  CQelFerow_DataStore() = default;
};
