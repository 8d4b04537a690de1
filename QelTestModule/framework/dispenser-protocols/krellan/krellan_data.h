// The records of a Krellan sorting module by command key, and the writer and reader of single ones.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/dispenser-protocols/krellan/krellan_records.h"

struct CQelKrellan_Serializer : RecordWriter {};
struct CQelKrellan_DeSerializer : RecordReader {};

class CQelKrellan_Data : public CommandStore {
 public:
  CQelKrellan_Data();
};
