// The stores of the cash dispensers.
#pragma once

#include "QelTestModule/engine/stores/data_store.h"
#include "QelTestModule/framework/dispenser-protocols/fandor/fandor_data.h"
#include "QelTestModule/framework/dispenser-protocols/plonix/plonix_data.h"
#include "QelTestModule/framework/dispenser-protocols/trilsa/trilsa_data.h"
#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_data.h"

extern const StoreRow kFandorStore, kPlonixStore, kTrilsaStore, kZendarStore;

// It has the common bulk heads; its control records have no getter.
template <class Self, class Data, const StoreRow& row>
class BulkHeadStore : public CommonHeadStore<Self, Data, row> {
 public:
  TM_CTRL_SEND_HEAD* GetCtrlSendHead(Byte, Byte, Byte) override { return nullptr; }
  TM_CTRL_RECV_HEAD* GetCtrlRecvHead(Byte, Byte, Byte) override { return nullptr; }
};

class CQelZendar_DataStore : public BulkHeadStore<CQelZendar_DataStore, CQelZendar_Data, kZendarStore> {
 public:
  // Not of the USB retries, and not of a code without a record of its own.
  TM_BULK_SEND_HEAD* GetBulkSendHead(Byte CtrlMI, Byte BulkMI, Byte SC0) override {
    const Row* command = findCommand(CtrlMI, BulkMI, SC0);
    const bool offered = command && command->code != kAny && command->code != 'W';
    return offered ? BulkHeadStore::GetBulkSendHead(CtrlMI, BulkMI, SC0) : nullptr;
  }
  Zendar_BULK_RECV_SENDDATA* GetRecvBulkSendData(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    const Row* answer = findAnswer(CtrlMI, BulkMI, SC0);
    const bool known = answer && answer->code != kAny;
    return known ? sendDataOf<Zendar_BULK_RECV_SENDDATA>({CtrlMI, BulkMI, SC0}) : nullptr;
  }
};

// Also that of "Wemble".
class CQelTrilsa_DataStore : public BulkHeadStore<CQelTrilsa_DataStore, CQelTrilsa_Data, kTrilsaStore> {
 public:
  void SetCDUType(Byte type) { setLayout(type); }  // kTrilsaRecords or kWembleRecords; any other has no 'V' and 'A'

  TM_BULK_RECV_HEAD* GetBulkRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) override;
  Trilsa_BULK_RECV_SENDDATA* GetRecvBulkSendData(Byte CtrlMI, Byte BulkMI, Byte SC0);  // never the Wemble's

 private:
  TrilsaHeads* headsOf(const CommandKey& key, int layout);
};

// No unit word leads to it: it is for clients. Its status is 'O' or 'F', and 'O' before any answer.
class CQelPlonix_DataStore : public OwnHeadStore<CQelPlonix_DataStore, CQelPlonix_Data, kPlonixStore> {
 public:
  Plonix_CTRL_RECV_HEAD* GetCtrlRecvHeadPlonix(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return controlAnswer<Plonix_CTRL_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
  Plonix_BULK_RECV_HEAD* GetBulkRecvHeadPlonix(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    return inAnswer<Plonix_BULK_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
  TM_CTRL_RECV_HEAD* GetCtrlRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) override {
    return GetCtrlRecvHeadPlonix(CtrlMI, BulkMI, SC0);
  }
};

// Also that of "Ruskel". Their answers have neither status nor error code for the engine.
class CQelFandor_DataStore : public DataStore<CQelFandor_DataStore, CQelFandor_Data, kFandorStore> {
 public:
  static CQelFandor_DataStore* GetInstance() { return CreateInstance(); }
};
