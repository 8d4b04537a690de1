// The stores of the units that take notes and cheques in: sorting modules with their Tolvar, the deposit module, the
// bill acceptor.
#pragma once

#include <ctime>
#include <string>

#include "QelTestModule/engine/stores/data_store.h"
#include "QelTestModule/engine/stores/store_parser.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/dispenser-protocols/drosk/drosk_data.h"
#include "QelTestModule/framework/dispenser-protocols/harlune/harlune_data.h"
#include "QelTestModule/framework/dispenser-protocols/krellan/krellan_data.h"
#include "QelTestModule/framework/dispenser-protocols/melvic/melvic_data.h"
#include "QelTestModule/framework/dispenser-protocols/obrix/obrix_data.h"
#include "QelTestModule/framework/dispenser-protocols/tolvar/tolvar_data.h"

extern const StoreRow kDroskStore, kHarluneStore, kKrellanStore, kMelvicStore, kObrixStore, kTolvarStore;

class CQelKrellan_DataStore : public CommonHeadStore<CQelKrellan_DataStore, CQelKrellan_Data, kKrellanStore> {
 public:
  auto* GetBulkRecvSendData(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return sendDataOf<Krellan_BULK_RECV_SENDDATA>({CtrlMI, BulkMI, SC0});
  }
};

class CQelMelvic_DataStore : public CommonHeadStore<CQelMelvic_DataStore, CQelMelvic_Data, kMelvicStore> {
 public:
  auto* GetBulkRecvSendData(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return sendDataOf<Melvic_BULK_RECV_SENDDATA>({CtrlMI, BulkMI, SC0}, "DM");
  }
};

class CQelTolvar_DataStore : public DataStore<CQelTolvar_DataStore, CQelTolvar_Data, kTolvarStore> {
 public:
  auto* GetBulkRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Tolvar_BULK_RECV_HEAD>(bulk(CtrlMI, BulkMI, SC0));
  }
  auto* GetBulkRecvDataHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Tolvar_BULK_RECV_DATA_HEAD>(bulk(CtrlMI, BulkMI, SC0), sizeof(Tolvar_BULK_RECV_HEAD));
  }
  Byte GetStatusCode(Byte CtrlMI, Byte BulkMI, Byte SC0) const { return status(bulk(CtrlMI, BulkMI, SC0)); }
  std::string GetErrorCode(Byte CtrlMI, Byte BulkMI, Byte SC0) const { return error(bulk(CtrlMI, BulkMI, SC0)); }

 private:
  // Code 0 is the control request that announces a command. Its answer has no bulk head, so it gets a key of no record.
  static CommandKey bulk(Byte CtrlMI, Byte BulkMI, Byte SC0) {
    return BulkMI != 0 ? CommandKey{CtrlMI, BulkMI, SC0} : CommandKey{};
  }
};

class CDroskDataStore : public OwnHeadStore<CDroskDataStore, CQelDrosk_Data, kDroskStore> {
 public:
  TM_BULK_SEND_HEAD* GetBulkSendHead(Byte CtrlMI, Byte BulkMI, Byte SC0) override {
    return inCommand<TM_BULK_SEND_HEAD>({CtrlMI, BulkMI, SC0});
  }
  auto* GetRecvBulkHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<TM_BULK_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
  auto* GetRecvBulkSendData(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return sendDataOf<Drosk_BULK_RECV_SENDDATA>({CtrlMI, BulkMI, SC0}, "U");
  }
};
struct CDroskParser : StoreParser<CDroskDataStore> {};

class CQelObrix_DataStore : public OwnHeadStore<CQelObrix_DataStore, CQelObrix_Data, kObrixStore> {
 public:
  auto* GetSendBulkHeadForObrix(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inCommand<Obrix_BULK_SEND_HEAD>({CtrlMI, BulkMI, SC0});
  }
  auto* GetRecvBulkHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Obrix_BULK_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
  auto* GetRecvBulkSendData(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return sendDataOf<Obrix_BULK_RECV_SENDDATA>({CtrlMI, BulkMI, SC0}, "DM");
  }
  Obrix_BULK_RECV_SENDDATA2* GetRecvBulkSendData2(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return GetRecvBulkSendData(CtrlMI, BulkMI, SC0) ? &inAnswer<ObrixAnswer>({CtrlMI, BulkMI, SC0})->sendData2
                                                    : nullptr;
  }
  Byte GetCtrlStatusCode(Byte, Byte, Byte) const { return status({'P'}); }

  static std::string GetSensorCalibrationResultPath(std::time_t time) {
    return SensorResults::GetSensorCalibrationResultPath(time);
  }
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Obrix", time, name);
  }
};
struct CQelObrix_Parser : StoreParser<CQelObrix_DataStore> {};

class CQelHarlune_DataStore : public OwnHeadStore<CQelHarlune_DataStore, CQelHarlune_Data, kHarluneStore> {
 public:
  Harlune_BULK_SEND_HEAD* GetBulkSendHeadEx(Byte CtrlMI, Byte BulkMI, Byte SC0) const {  // a download has none
    return BulkMI != 'D' ? inCommand<Harlune_BULK_SEND_HEAD>({CtrlMI, BulkMI, SC0}) : nullptr;
  }
  auto* GetBulkRecvHeadEx(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Harlune_BULK_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
  auto* GetCtrlSendHeadEx(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return controlRequest<TM_CTRL_SEND_HEAD>({CtrlMI, BulkMI, SC0});
  }
  auto* GetCtrlRecvHeadEx(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return controlAnswer<TM_CTRL_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
};
