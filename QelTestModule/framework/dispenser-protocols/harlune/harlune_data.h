// The records of a Harlune bill acceptor by command key, and the writer and reader of single ones.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/dispenser-protocols/harlune/harlune_records.h"

struct CQelHarlune_Serializer : RecordWriter {};
struct CQelHarlune_DeSerializer : RecordReader {};

class CQelHarlune_Data : public CommandStore {
 public:
  CQelHarlune_Data();
};
