// The records of a Plonix dispenser by command key, and the writer and reader of single ones.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/dispenser-protocols/plonix/plonix_records.h"

struct CQelPlonix_Serializer : RecordWriter {};
struct CQelPlonix_DeSerializer : RecordReader {};

// Control requests go by class and type byte; their code is not looked at.
class CQelPlonix_Data : public CommandStore {
 public:
  CQelPlonix_Data();

 private:
  void addControlRows();
  void addBulkRows();
};
