// The records of a Pelvo recycler by command key.
#pragma once

#include "QelTestModule/framework/recycler-protocols/pelvo/pelvo_records.h"
#include "QelTestModule/framework/recycler-protocols/recycler_store.h"

struct PelvoModel : CommonHeadModel<Pelvo_BULK_SEND_DATA_HEAD, Pelvo_BULK_RECV_DATA_HEAD, Pelvo_COMMON_RESPONSE,
                                    Pelvo_INIT_SET_INFO> {
  static bool keepsCommon(int) { return true; }
};

class CQelPelvo_Data : public RecyclerStore<PelvoModel> {
 public:
  CQelPelvo_Data();
};
