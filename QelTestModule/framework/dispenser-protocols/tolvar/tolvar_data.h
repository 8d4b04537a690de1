// The records of a Tolvar by command key, and the writer and reader of single ones.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/dispenser-protocols/tolvar/tolvar_records.h"

struct CQelTolvar_Serializer : RecordWriter {};
struct CQelTolvar_DeSerializer : RecordReader {};

class CQelTolvar_Data : public CommandStore {
 public:
  CQelTolvar_Data();
};
