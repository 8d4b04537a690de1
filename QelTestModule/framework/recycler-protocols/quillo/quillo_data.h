// The records of a Quillo recycler by command key.
#pragma once

#include "QelTestModule/framework/recycler-protocols/quillo/quillo_records.h"
#include "QelTestModule/framework/recycler-protocols/recycler_store.h"

struct QuilloModel : CommonHeadModel<Quillo_BULK_SEND_DATA_HEAD, Quillo_BULK_RECV_DATA_HEAD, Quillo_COMMON_RESPONSE> {
  static bool keepsCommon(int) { return true; }
};

class CQelQuillo_Data : public RecyclerStore<QuilloModel> {
 public:
  CQelQuillo_Data();
};
