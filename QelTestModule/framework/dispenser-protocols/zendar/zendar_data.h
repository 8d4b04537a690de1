// The records of a Zendar dispenser by command key, and the writer and reader of single ones.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_records.h"

struct CQelZendar_Serializer : RecordWriter {};
struct CQelZendar_DeSerializer : RecordReader {};

// The third byte of the key is the sub-code. Callers give a fourth that nobody reads.
class CQelZendar_Data : public CommandStore {
 public:
  CQelZendar_Data();

  using CommandStore::Parse_Recv;
  using CommandStore::Parse_Send;
  template <class Stream>
  int Parse_Send(Stream* stream, Byte group, Byte code, Byte subCode, Byte) {
    return Parse_Send(stream, group, code, subCode);
  }
  template <class Stream>
  int Parse_Recv(Stream* stream, Byte group, Byte code, Byte subCode, Byte) {
    return Parse_Recv(stream, group, code, subCode);
  }
};
