// The records of a Melvic sorting module by command key, and the writer and reader of single ones.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/dispenser-protocols/melvic/melvic_records.h"

struct CQelMelvic_Serializer : RecordWriter {};
struct CQelMelvic_DeSerializer : RecordReader {};

class CQelMelvic_Data : public CommandStore {
 public:
  CQelMelvic_Data();

  // What followed the last answer of its kind to a deposit check.
  Melvic_RECV_DEPOSIT_CHECKING checking{};
  Melvic_RECV_DEPOSIT_CHECKEND checkEnd{};

 protected:
  int decoded(const Row& answer, IDeSerializer& rest) override;
};
