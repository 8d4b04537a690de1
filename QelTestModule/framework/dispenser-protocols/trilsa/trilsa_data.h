// The records of a Trilsa or Wemble dispenser by command key, and the writer and reader of single ones.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/dispenser-protocols/trilsa/trilsa_records.h"

struct CQelTrilsa_Serializer : RecordWriter {};
struct CQelTrilsa_DeSerializer : RecordReader {};

// The layout begins as kTrilsaRecords. A fifth argument names another for that call only.
class CQelTrilsa_Data : public CommandStore {
 public:
  CQelTrilsa_Data();

  using CommandStore::Parse_Recv;
  using CommandStore::Parse_Send;
  int Parse_Send(ISerializer* to, Byte group, Byte code, Byte type, int variant) {
    return writeCommand(to, group, code, type, variant);
  }
  int Parse_Send(IDeSerializer* from, Byte group, Byte code, Byte type, int variant) {
    return readCommand(from, group, code, type, variant);
  }
  int Parse_Recv(IDeSerializer* from, Byte group, Byte code, Byte type, int variant) {
    return readAnswer(from, group, code, type, variant);
  }

  // The last answers to the two tests that have a record of their own.
  Trilsa_RECV_TEST_COMMAND_EACH testEach{};
  Trilsa_RECV_TEST_COMMAND_CRG testCrg{};

 protected:
  TrilsaAnswer* detailOfTest();  // the one of those that the last test answer belongs to, or null
  int decoded(const Row& answer, IDeSerializer& rest) override;
};
