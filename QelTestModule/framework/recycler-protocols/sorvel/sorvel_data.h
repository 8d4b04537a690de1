// The records of a Sorvel recycler by command key.
#pragma once

#include "QelTestModule/framework/recycler-protocols/recycler_store.h"
#include "QelTestModule/framework/recycler-protocols/sorvel/sorvel_records.h"

struct SorvelModel : CommonHeadModel<Sorvel_BULK_SEND_DATA_HEAD, Sorvel_BULK_RECV_DATA_HEAD, Sorvel_COMMON_RESPONSE,
                                     Sorvel_INIT_SET_INFO> {
  static bool keepsCommon(int) { return true; }
};

class CQelSorvel_Data : public RecyclerStore<SorvelModel> {
 public:
  CQelSorvel_Data();
};
