// The last commands and answers of a model, for the engine and its clients. There is one store of each model at most;
// clients reach it between `Initialize` and `Finalize` of the engine. It has no lock.
//
// A store is its model's records and a row, which the source of its family defines:
//
//   extern const StoreRow kPelvoStore;
//   class CQelPelvo_DataStore : public CommonHeadStore<CQelPelvo_DataStore, CQelPelvo_Data, kPelvoStore> {};
//
//   constexpr StoreRow kPelvoStore = storeRow<CQelPelvo_DataStore, CQelPelvo_Log>(kReply, {"Pelvo", kPelvoSaved});
//
// Getters take class, code and type of a command. They give null, 0 or an empty text when the key has no such part.
#pragma once

#include <string>
#include <string_view>

#include "QelTestModule/engine/stores/store_row.h"
#include "QelTestModule/framework/base/codec/frame_heads.h"

template <class Self, class Data, const StoreRow& row>
class DataStore : public Data {
 public:
  static Self* CreateInstance() { return static_cast<Self*>(&row.create()); }  // the existing one, if there is one
  static Self* GetInstance() { return static_cast<Self*>(row.instance()); }    // null when there is none
  static void ReleaseInstance() { row.release(); }                             // frees all records

  // The commands of the row's list, each in a file of the save folder. 1 when none failed.
  int SaveSendData() { return saveRecords(*this, row.saved, saveFolder()); }
  int LoadSendData() { return loadRecords(*this, row.saved, saveFolder()); }

 protected:
  // As the engine reads them.
  Byte status(const CommandKey& key) const { return statusOf(row.reply, *this, key.CtrlMI, key.BulkMI, key.SC0); }
  std::string error(const CommandKey& key) const {
    return errorCodeOf(row.reply, *this, key.CtrlMI, key.BulkMI, key.SC0);
  }

  // The block behind the heads in which a dispenser or deposit unit tells its state. Answers with the codes `without`
  // offer none.
  template <class Block>
  Block* sendDataOf(const CommandKey& key, std::string_view without = {}) const {
    constexpr std::size_t kPlace = 24;
    const bool offered = without.find(static_cast<char>(key.BulkMI)) == without.npos;
    return offered ? this->template inAnswer<Block>(key, kPlace) : nullptr;
  }
  // The record of any other class.
  template <class Head>
  Head* controlRequest(const CommandKey& key) const {
    const auto* found = key.CtrlMI != 'A' ? this->findCommand(key.CtrlMI, key.BulkMI, key.SC0) : nullptr;
    return this->template partOf<Head>(found);
  }
  template <class Head>
  Head* controlAnswer(const CommandKey& key) const {
    const auto* found = key.CtrlMI != 'A' ? this->findAnswer(key.CtrlMI, key.BulkMI, key.SC0) : nullptr;
    return this->template partOf<Head>(found);
  }
};

// It tells status and error code as any CTmDataStore, but has none of the common heads.
template <class Self, class Data, const StoreRow& row>
class OwnHeadStore : public CTmDataStore, public DataStore<Self, Data, row> {
 public:
  Byte GetStatusCode(Byte CtrlMI, Byte BulkMI, Byte SC0) override { return this->status({CtrlMI, BulkMI, SC0}); }
  std::string GetErrorCode(Byte CtrlMI, Byte BulkMI, Byte SC0) override { return this->error({CtrlMI, BulkMI, SC0}); }
};

// The store of a model whose frames begin with the common heads.
template <class Self, class Data, const StoreRow& row>
class CommonHeadStore : public OwnHeadStore<Self, Data, row> {
 public:
  TM_CTRL_SEND_HEAD* GetCtrlSendHead(Byte CtrlMI, Byte BulkMI, Byte SC0) override {
    return this->template controlRequest<TM_CTRL_SEND_HEAD>({CtrlMI, BulkMI, SC0});
  }
  TM_CTRL_RECV_HEAD* GetCtrlRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) override {
    return this->template controlAnswer<TM_CTRL_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
  TM_BULK_SEND_HEAD* GetBulkSendHead(Byte CtrlMI, Byte BulkMI, Byte SC0) override {
    return this->template inCommand<TM_BULK_SEND_HEAD>({CtrlMI, BulkMI, SC0});
  }
  TM_BULK_RECV_HEAD* GetBulkRecvHead(Byte CtrlMI, Byte BulkMI, Byte SC0) override {
    return this->template inAnswer<TM_BULK_RECV_HEAD>({CtrlMI, BulkMI, SC0});
  }
};
