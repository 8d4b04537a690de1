// The stores of the bill checkers. Where a getter takes a fourth byte of the key, it is not used.
#pragma once

#include <string>

#include "QelTestModule/engine/stores/binary_files.h"
#include "QelTestModule/engine/stores/data_store.h"
#include "QelTestModule/engine/stores/store_parser.h"
#include "QelTestModule/framework/validation-protocols/cobrin/cobrin_data.h"
#include "QelTestModule/framework/validation-protocols/ferow/ferow_data.h"
#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_data.h"
#include "QelTestModule/framework/validation-protocols/hestle/hestle_data.h"
#include "QelTestModule/framework/validation-protocols/nadrin/nadrin_data.h"
#include "QelTestModule/framework/validation-protocols/ostrel/ostrel_data.h"
#include "QelTestModule/framework/validation-protocols/yandro/yandro_data.h"

extern const StoreRow kCobrinStore, kFerowStore, kGorvixStore, kHestleStore, kNadrinStore, kOstrelStore, kYandroStore;

// Its getters take four bytes of the key, and are not those of CTmDataStore.
template <class Self, class Data, const StoreRow& row, class Heads>
class FourByteKeyStore : public CTmDataStore, public DataStore<Self, Data, row> {
 public:
  auto* GetBulkRecvDataHead(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte) const {
    return this->template inAnswer<decltype(Heads::dataHead)>({CtrlMI, BulkMI, SC0}, sizeof(Heads::head));
  }
  Byte GetStatusCode(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte) const { return this->status({CtrlMI, BulkMI, SC0}); }
  std::string GetErrorCode(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte) const {
    return this->error({CtrlMI, BulkMI, SC0});
  }
};

class CQelFerow_DataStore : public FourByteKeyStore<CQelFerow_DataStore, CQelFerow_Data, kFerowStore, FerowHeads> {};

// That of "Bazlet".
class CQelCobrin_DataStore
    : public WithBinaryFiles<FourByteKeyStore<CQelCobrin_DataStore, CQelCobrin_Data, kCobrinStore, FerowHeads>> {};

class CQelNadrin_DataStore : public OwnHeadStore<CQelNadrin_DataStore, CQelNadrin_Data, kNadrinStore> {
 public:
  auto* GetBulkRecvDataHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Nadrin_BULK_RECV_DATA_HEAD>({CtrlMI, BulkMI, SC0}, sizeof(Nadrin_BULK_RECV_HEAD));
  }
};

// Also that of "Kintra_Ferow".
class CQelGorvix_DataStore : public WithBinaryFiles<DataStore<CQelGorvix_DataStore, CQelGorvix_Data, kGorvixStore>> {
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

class CQelHestle_DataStore
    : public FourByteKeyStore<CQelHestle_DataStore, CQelHestle_Data, kHestleStore, GorvixAnswer> {
 public:
  auto* GetBulkRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0, Byte) const {
    return inAnswer<Hestle_BULK_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
};

// The getters of CTmDataStore tell nothing of it, not even of a refusal.
class CQelYandro_DataStore : public CTmDataStore,
                             public DataStore<CQelYandro_DataStore, CQelYandro_Data, kYandroStore> {
 public:
  auto* GetTibrantRecvBulkHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Yandro_BULK_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
  Byte GetTibrantStatusCode(Byte CtrlMI, Byte BulkMI, Byte SC0) const { return status({CtrlMI, BulkMI, SC0}); }
  std::string GetTibrantErrorCode(Byte CtrlMI, Byte BulkMI, Byte SC0) const { return error({CtrlMI, BulkMI, SC0}); }
};
struct CQelYandro_Parser : StoreParser<CQelYandro_DataStore> {};

// Downloads and control requests have the status 'F' until they were answered.
class CQelOstrel_DataStore : public OwnHeadStore<CQelOstrel_DataStore, CQelOstrel_Data, kOstrelStore> {
 public:
  Ostrel_BULK_RECV_DATA_HEAD* GetBulkRecvDataHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    const auto* answer = findAnswer(CtrlMI, BulkMI, SC0);
    return answer ? static_cast<Ostrel_BULK_RECV_DATA_HEAD*>(answer->record->dataHead) : nullptr;
  }
};
