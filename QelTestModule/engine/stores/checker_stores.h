// The stores of the bill checkers. Where a getter takes a fourth byte of the key, it is not used.
#pragma once

#include <string>

#include "QelTestModule/engine/stores/data_store.h"
#include "QelTestModule/framework/validation-protocols/ferow/ferow_data.h"
#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_data.h"

extern const StoreRow kFerowStore, kGorvixStore;

class CQelFerow_DataStore : public CTmDataStore, public DataStore<CQelFerow_DataStore, CQelFerow_Data, kFerowStore> {
 public:
  auto* GetBulkRecvDataHead(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte) const {
    return inAnswer<Ferow_BULK_RECV_DATA_HEAD>({CtrlMI, BulkMI, SC0}, sizeof(Ferow_BULK_RECV_HEAD));
  }
  Byte GetStatusCode(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte) const { return status({CtrlMI, BulkMI, SC0}); }
  std::string GetErrorCode(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte) const { return error({CtrlMI, BulkMI, SC0}); }
};

// Also that of "Kintra_Ferow".
class CQelGorvix_DataStore : public DataStore<CQelGorvix_DataStore, CQelGorvix_Data, kGorvixStore> {
 public:
  auto* GetBulkRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Gorvix_BULK_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
  auto* GetBulkRecvDataHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Gorvix_BULK_RECV_DATA_HEAD>({CtrlMI, BulkMI, SC0}, sizeof(Gorvix_BULK_RECV_HEAD));
  }
  Byte GetStatusCode(Byte CtrlMI, Byte BulkMI, Byte SC0) const { return status({CtrlMI, BulkMI, SC0}); }
  std::string GetErrorCode(Byte CtrlMI, Byte BulkMI, Byte SC0) const { return error({CtrlMI, BulkMI, SC0}); }
};
