// The records of a Cobrin bill checker by command key.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/validation-protocols/cobrin/cobrin_records.h"

// Answers to measurements can be saved: Parse_Recv writes them.
class CQelCobrin_Data : public CommandStore {
 public:
  // Posted to the main window of the thread that has read a stored note's picture, or the announcement of one.
  static constexpr std::uint32_t kImageCame = 2055;

  CQelCobrin_Data();
  // Gathered from the answers to the sensor checks ('e'), one kind with each.
  const Cobrin_CIS_VERIFY_RESULT& verifyResult() const { return verifyResult_; }
  Cobrin_CIS_VERIFY_RESULT& verifyResult() { return verifyResult_; }

 protected:
  int decoded(const Row& answer, IDeSerializer& rest) override;

 private:
  Cobrin_CIS_VERIFY_RESULT verifyResult_{};
};
