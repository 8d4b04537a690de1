// The records of a Fandor or Ruskel dispenser by command, and the writer and reader of single ones.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/dispenser-protocols/fandor/fandor_records.h"

// With a count they move so many bytes at an address, whatever lies there.
struct CQelFandor_Serializer {
  template <class Record>
  int Serialize(ISerializer* to, Record* record) {
    return RecordWriter().Serialize(to, record);
  }
  int Serialize(ISerializer* to, void* bytes, int count);
};
struct CQelFandor_DeSerializer {
  template <class Record>
  int DeSerialize(IDeSerializer* from, Record* record) {
    return RecordReader().DeSerialize(from, record);
  }
  int DeSerialize(IDeSerializer* from, void* bytes, int count);
};

// Its rows are of class 'A', and the sub-command of 'T' is their type. A key without a row gives 0.
//
// Mind that these four take no class, and hide those of CommandStore, which the engine calls.
class CQelFandor_Data : public CommandStore {
 public:
  CQelFandor_Data();

  int Parse_Send(ISerializer* to, Byte command, Byte type, Byte unused = 0);
  int Parse_Send(IDeSerializer* from, Byte command, Byte type, Byte unused = 0);
  int Parse_Recv(IDeSerializer* from, Byte command, Byte subCommand, Byte model, Byte unused = 0);  // 1: Fandor
  int Parse_Recv(ISerializer* to, Byte, Byte, Byte, Byte = 0) { return to != nullptr; }

  // No command leads to these two.
  Fandor_SEND_SET_CDU_TYPE sendCduType{};
  Fandor_RECV_SET_CDU_TYPE recvCduType{};
};
