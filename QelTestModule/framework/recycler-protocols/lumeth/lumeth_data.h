// The records of a Lumeth recycler by command key.
#pragma once

#include "QelTestModule/framework/recycler-protocols/lumeth/lumeth_records.h"
#include "QelTestModule/framework/recycler-protocols/recycler_store.h"

struct LumethModel : CommonHeadModel<Lumeth_BULK_SEND_DATA_HEAD, Lumeth_BULK_RECV_DATA_HEAD, Lumeth_COMMON_RESPONSE,
                                     Lumeth_INIT_SET_INFO> {
  static bool keepsCommon(int code) { return code != 'K' && code != 't'; }
};

class CQelLumeth_Data : public RecyclerStore<LumethModel> {
 public:
  CQelLumeth_Data();
};
