// The stores of the recyclers. Getters for data heads, common block and sensors come with their records.
#pragma once

#include <string>
#include <vector>

#include "QelTestModule/engine/stores/data_store.h"
#include "QelTestModule/framework/recycler-protocols/jespar/jespar_data.h"
#include "QelTestModule/framework/recycler-protocols/kintra/kintra_data.h"
#include "QelTestModule/framework/recycler-protocols/marsk/marsk_data.h"
#include "QelTestModule/framework/recycler-protocols/pelvo/pelvo_data.h"
#include "QelTestModule/framework/recycler-protocols/quillo/quillo_data.h"
#include "QelTestModule/framework/recycler-protocols/sorvel/sorvel_data.h"
#include "QelTestModule/framework/recycler-protocols/tazel/tazel_data.h"

extern const StoreRow kMarskStore, kPelvoStore, kJesparStore, kQuilloStore, kSorvelStore, kKintraStore, kTazelStore;

class CQelMarsk_DataStore : public CommonHeadStore<CQelMarsk_DataStore, CQelMarsk_Data, kMarskStore> {};
class CQelPelvo_DataStore : public CommonHeadStore<CQelPelvo_DataStore, CQelPelvo_Data, kPelvoStore> {};
class CQelJespar_DataStore : public CommonHeadStore<CQelJespar_DataStore, CQelJespar_Data, kJesparStore> {};
class CQelQuillo_DataStore : public CommonHeadStore<CQelQuillo_DataStore, CQelQuillo_Data, kQuilloStore> {};

// Keeps a set of saved commands for each sub-model: "Hamrel", "Istral", "Jorvic" and "Kelmar". Without a saved set the
// default one of the Config folder is loaded.
class CQelSorvel_DataStore : public CommonHeadStore<CQelSorvel_DataStore, CQelSorvel_Data, kSorvelStore> {
 public:
  int SaveSendData(const std::string& subModel);
  int LoadSendData(const std::string& subModel);
};

// The same for the sub-models whose names begin with "Hurlen".
class CQelKintra_DataStore : public CommonHeadStore<CQelKintra_DataStore, CQelKintra_Data, kKintraStore> {
 public:
  int SaveSendData(const std::string& subModel);
  int LoadSendData(const std::string& subModel);
};

class CQelTazel_DataStore : public DataStore<CQelTazel_DataStore, CQelTazel_Data, kTazelStore> {
 public:
  auto* GetCtrlSendHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return controlRequest<TM_CTRL_SEND_HEAD>({CtrlMI, BulkMI, SC0});
  }
  auto* GetCtrlRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return controlAnswer<TM_CTRL_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
  auto* GetBulkSendDataHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inCommand<Tazel_BULK_SEND_DATA_HEAD>({CtrlMI, BulkMI, SC0}, &StoredRecord::dataHead);
  }
  // A download has neither head.
  auto* GetBulkSendHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return GetBulkSendDataHead(CtrlMI, BulkMI, SC0) ? inCommand<Tazel_BULK_SEND_HEAD>({CtrlMI, BulkMI, SC0}) : nullptr;
  }
  auto* GetBulkSendDataFoot(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inCommand<Tazel_BULK_SEND_DATA_FOOT>({CtrlMI, BulkMI, SC0}, &StoredRecord::foot);
  }
  auto* GetBulkRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Tazel_BULK_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
  auto* GetBulkRecvDataHead(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Tazel_BULK_RECV_DATA_HEAD>({CtrlMI, BulkMI, SC0}, &StoredRecord::dataHead);
  }
  auto* GetBulkRecvDataFoot(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Tazel_BULK_RECV_DATA_FOOT>({CtrlMI, BulkMI, SC0}, &StoredRecord::foot);
  }
  auto* GetBulkRecvDataCommon(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Tazel_COMMON_RESPONSE>({CtrlMI, BulkMI, SC0}, &StoredRecord::common);
  }
  Tazel_COMMON_RESPONSE_SENSOR* GetSensorData(Byte CtrlMI, Byte BulkMI, Byte SC0) const;

  // 0x10 for the two logs, 'K' and 'Y', whose answers have no status.
  Byte GetStatusCode(Byte CtrlMI, Byte BulkMI, Byte SC0) const { return status({CtrlMI, BulkMI, SC0}); }
  std::string GetErrorCode(Byte CtrlMI, Byte BulkMI, Byte SC0) const { return error({CtrlMI, BulkMI, SC0}); }

  // What the last initial settings assign to a cassette, 1 to 4, 9 or 10; each denomination once.
  std::vector<Tazel_DENOM_INFO> GetCstSetDenom(int cassette) const;
};
