// The records of a Gorvix bill checker by command key.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_records.h"

// Each upload command has an answer record for each of its types. Answers can be saved: Parse_Recv writes them.
class CQelGorvix_Data : public CommandStore {
 public:
  CQelGorvix_Data();
  // Gathered from the answers to the sensor checks ('e'), one kind with each.
  const Gorvix_CIS_VERIFY_RESULT& verifyResult() const { return verifyResult_; }
  Gorvix_CIS_VERIFY_RESULT& verifyResult() { return verifyResult_; }

 protected:
  int decoded(const Row& answer, IDeSerializer& rest) override;

 private:
  Gorvix_CIS_VERIFY_RESULT verifyResult_{};
};
