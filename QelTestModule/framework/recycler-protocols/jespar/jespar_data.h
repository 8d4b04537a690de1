// The records of a Jespar recycler by command key.
#pragma once

#include "QelTestModule/framework/recycler-protocols/jespar/jespar_records.h"
#include "QelTestModule/framework/recycler-protocols/recycler_store.h"

struct JesparModel : CommonHeadModel<Jespar_BULK_SEND_DATA_HEAD, Jespar_BULK_RECV_DATA_HEAD, Jespar_COMMON_RESPONSE,
                                     Jespar_INIT_SET_INFO> {};

class CQelJespar_Data : public RecyclerStore<JesparModel> {
 public:
  CQelJespar_Data();

  using RecyclerStore::Parse_Send;
  // The stop request is written, but not read back.
  int Parse_Send(IDeSerializer* from, Byte group, Byte code, Byte type) {
    return group != 'A' || RecyclerStore::Parse_Send(from, group, code, type);
  }
  // What earlier answers have told of a deposit check stays.
  void forgetAnswer(Byte group, Byte code, Byte type) override;

 protected:
  // The answers of one deposit check ('5') gather in its record, until the final one has come or a new deposit begins.
  void makeReady(const Row& answer) override;
  int decoded(const Row& answer, IDeSerializer& rest) override;

 private:
  bool checkRestarts_ = true;
};
