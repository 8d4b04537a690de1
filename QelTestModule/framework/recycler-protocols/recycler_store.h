// What the stores of the recyclers have beyond any store: places inside the last command and answer of a key, and the
// blocks kept from the last answers that carried them.
//
// A model lists its types and tells which answers leave their common block behind. One that keeps none has no such
// function, and one that keeps no settings names no type for them:
//
//   struct SorvelModel : CommonHeadModel<Sorvel_BULK_SEND_DATA_HEAD, ...> {
//     static bool keepsCommon(int code) { return true; }
//   };
#pragma once

#include <concepts>
#include <string>

#include "QelTestModule/framework/base/codec/frame_heads.h"
#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/base/protocol/reply_rule.h"

// Of all recyclers but the Tazel.
inline constexpr ReplyRule kRecyclerReply{
    .status = 8, .error = 9, .errorSize = 6, .letter = "5", .silentWhenGood = true, .controlClasses = "BPS"};

struct NoSettings {};

template <class SendDataHead, class RecvDataHead, class CommonBlock, class Settings = NoSettings>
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
  // The secure channel has not opened this answer yet.
  static bool enciphered(const Row& answer) { return answer.at(0) == 0xEE; }
};

// All pointers are null when the key has no such part.
template <class Model>
class RecyclerStore : public RecyclerAnswers {
  static constexpr bool kKeepsCommon = requires { Model::keepsCommon(0); };
  static constexpr bool kKeepsSettings = !std::same_as<typename Model::InitSet, NoSettings>;

 public:
  auto* GetBulkSendHead(Byte group, Byte code, Byte type) const {
    return inCommand<typename Model::BulkSendHead>({group, code, type});
  }
  auto* GetBulkSendDataHead(Byte group, Byte code, Byte type) const {
    return inCommand<typename Model::BulkSendDataHead>({group, code, type}, &StoredRecord::dataHead);
  }
  auto* GetBulkRecvHead(Byte group, Byte code, Byte type) const {
    return inAnswer<typename Model::BulkRecvHead>({group, code, type});
  }
  auto* GetBulkRecvDataHead(Byte group, Byte code, Byte type) const {
    return inAnswer<typename Model::BulkRecvDataHead>({group, code, type}, &StoredRecord::dataHead);
  }
  auto* GetBulkRecvDataCommon(Byte group, Byte code, Byte type) const {
    return inAnswer<typename Model::Common>({group, code, type}, &StoredRecord::common);
  }
  typename Model::Sensor* GetSensorData(Byte group, Byte code, Byte type) const {
    if (auto* common = GetBulkRecvDataCommon(group, code, type)) return &common->sensor;
    return partOf<typename Model::Sensor>(findAnswer(group, code, type), &StoredRecord::sensor);
  }

  // Of the last answers that carried them.
  const typename Model::Common& commonResponse() const
    requires kKeepsCommon
  {
    return common_;
  }
  const typename Model::InitSet& initialSettings() const
    requires kKeepsSettings
  {
    return initSet_;
  }

 protected:
  int decoded(const Row& answer, IDeSerializer&) override {
    if (enciphered(answer)) return 1;
    const StoredRecord& record = *answer.record;
    if constexpr (kKeepsCommon)
      if (record.common && Model::keepsCommon(answer.code))
        common_ = *static_cast<typename Model::Common*>(record.common);
    const bool isGood = answer.at(kRecyclerReply.status) == 'O';  // a refusal tells the state, but no settings
    if constexpr (kKeepsSettings)
      if (record.initSet && isGood) initSet_ = *static_cast<typename Model::InitSet*>(record.initSet);
    return 1;
  }

 private:
  typename Model::Common common_{};
  typename Model::InitSet initSet_{};
};
