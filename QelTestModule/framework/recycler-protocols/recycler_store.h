// What the stores of the recyclers have beyond any store: places inside the last command and answer of a key, and the
// blocks kept from the last answers that carried them.
//
// A model lists its types and tells which answers leave their common block behind:
//
//   struct SorvelModel : CommonHeadModel<Sorvel_BULK_SEND_DATA_HEAD, ...> {
//     static bool keepsCommon(int code) { return true; }
//   };
#pragma once

#include <string>

#include "QelTestModule/framework/base/codec/frame_heads.h"
#include "QelTestModule/framework/base/protocol/command_store.h"

template <class SendDataHead, class RecvDataHead, class CommonBlock, class Settings>
struct CommonHeadModel {
  using BulkSendHead = TM_BULK_SEND_HEAD;
  using BulkSendDataHead = SendDataHead;
  using BulkRecvHead = TM_BULK_RECV_HEAD;
  using BulkRecvDataHead = RecvDataHead;
  using Common = CommonBlock;
  using Sensor = decltype(CommonBlock::sensor);
  using InitSet = Settings;
};

class RecyclerAnswers : public CommandStore {
 public:
  // Of the last answer; control answers have a status only. 0 without one.
  Byte GetStatusCode(Byte group, Byte code, Byte type) const;
  std::string GetErrorCode(Byte group, Byte code, Byte type) const;  // "5" and the device's six characters

 protected:
  const StoredRecord* bulkCommand(Byte group, Byte code, Byte type) const;
  const StoredRecord* bulkAnswer(Byte group, Byte code, Byte type) const;
  // The secure channel has not opened this answer yet.
  static bool enciphered(const Row& answer) { return answer.at(0) == 0xEE; }
};

// All pointers are null when the key has no such part.
template <class Model>
class RecyclerStore : public RecyclerAnswers {
 public:
  typename Model::BulkSendHead* GetBulkSendHead(Byte group, Byte code, Byte type) const {
    const auto* record = bulkCommand(group, code, type);
    return record ? reinterpret_cast<typename Model::BulkSendHead*>(record->start) : nullptr;
  }
  typename Model::BulkSendDataHead* GetBulkSendDataHead(Byte group, Byte code, Byte type) const {
    const auto* record = bulkCommand(group, code, type);
    return record ? static_cast<typename Model::BulkSendDataHead*>(record->dataHead) : nullptr;
  }
  typename Model::BulkRecvHead* GetBulkRecvHead(Byte group, Byte code, Byte type) const {
    const auto* record = bulkAnswer(group, code, type);
    return record ? reinterpret_cast<typename Model::BulkRecvHead*>(record->start) : nullptr;
  }
  typename Model::BulkRecvDataHead* GetBulkRecvDataHead(Byte group, Byte code, Byte type) const {
    const auto* record = bulkAnswer(group, code, type);
    return record ? static_cast<typename Model::BulkRecvDataHead*>(record->dataHead) : nullptr;
  }
  typename Model::Common* GetBulkRecvDataCommon(Byte group, Byte code, Byte type) const {
    const auto* record = bulkAnswer(group, code, type);
    return record ? static_cast<typename Model::Common*>(record->common) : nullptr;
  }
  typename Model::Sensor* GetSensorData(Byte group, Byte code, Byte type) const {
    if (auto* common = GetBulkRecvDataCommon(group, code, type)) return &common->sensor;
    const Row* row = findAnswer(group, code, type);
    return row ? static_cast<typename Model::Sensor*>(row->record->sensor) : nullptr;
  }

  // Of the last answers that carried them.
  const typename Model::Common& commonResponse() const { return common_; }
  const typename Model::InitSet& initialSettings() const { return initSet_; }

 protected:
  int decoded(const Row& answer, IDeSerializer&) override {
    if (enciphered(answer)) return 1;
    const StoredRecord& record = *answer.record;
    if (record.common && Model::keepsCommon(answer.code))
      common_ = *static_cast<typename Model::Common*>(record.common);
    if (record.initSet) initSet_ = *static_cast<typename Model::InitSet*>(record.initSet);
    return 1;
  }

 private:
  typename Model::Common common_{};
  typename Model::InitSet initSet_{};
};
