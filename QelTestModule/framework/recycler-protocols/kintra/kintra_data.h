// The records of a Kintra recycler by command key.
#pragma once

#include "QelTestModule/framework/recycler-protocols/kintra/kintra_records.h"
#include "QelTestModule/framework/recycler-protocols/recycler_store.h"

struct KintraModel : CommonHeadModel<Kintra_BULK_SEND_DATA_HEAD, Kintra_BULK_RECV_DATA_HEAD, Kintra_COMMON_RESPONSE,
                                     Kintra_INIT_SET_INFO> {
  static bool keepsCommon(int code) { return code != 'K' && code != 't'; }
};

class CQelKintra_Data : public RecyclerStore<KintraModel> {
 public:
  CQelKintra_Data();

  using RecyclerStore::Parse_Recv;
  using RecyclerStore::Parse_Send;
  // Selector 1 switches the RC7 interface off and 2 on, for good and also when the read fails. Any other leaves it as
  // the last system answer ('V') told it.
  int Parse_Send(IDeSerializer* from, Byte group, Byte code, Byte type, Byte selector);
  int Parse_Recv(IDeSerializer* from, Byte group, Byte code, Byte type, Byte selector);

 private:
  void select(Byte selector);
};
