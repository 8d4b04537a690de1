// The records of a Marsk recycler by command key.
#pragma once

#include "QelTestModule/framework/recycler-protocols/marsk/marsk_records.h"
#include "QelTestModule/framework/recycler-protocols/recycler_store.h"

struct MarskModel : CommonHeadModel<Marsk_BULK_SEND_DATA_HEAD, Marsk_BULK_RECV_DATA_HEAD, Marsk_COMMON_RESPONSE,
                                    Marsk_INIT_SET_INFO> {};

class CQelMarsk_Data : public RecyclerStore<MarskModel> {
 public:
  CQelMarsk_Data();
  // As the last system answer ('V') told it.
  unsigned GetDenomCount() const { return layout_ == kDenoms40 ? 40 : 128; }
};
