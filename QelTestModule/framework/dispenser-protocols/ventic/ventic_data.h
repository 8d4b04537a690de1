// The records of a Ventic coin dispenser by command key, and the writer and reader of single ones.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/dispenser-protocols/ventic/ventic_records.h"

struct CQelVentic_Serializer : RecordWriter {};
struct CQelVentic_DeSerializer : RecordReader {};

class CQelVentic_Data : public CommandStore {
 public:
  CQelVentic_Data();
};
