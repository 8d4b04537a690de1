// The records of a Marsk recycler by command key.
#pragma once

#include "QelTestModule/framework/recycler-protocols/marsk/marsk_records.h"
#include "QelTestModule/framework/recycler-protocols/recycler_store.h"

struct MarskModel {
  using BulkSendHead = TM_BULK_SEND_HEAD;
  using BulkSendDataHead = Marsk_BULK_SEND_DATA_HEAD;
  using BulkRecvHead = TM_BULK_RECV_HEAD;
  using BulkRecvDataHead = Marsk_BULK_RECV_DATA_HEAD;
  using Common = Marsk_COMMON_RESPONSE;
  using Sensor = Marsk_COMMON_RESPONSE_SENSOR;
  using InitSet = Marsk_INIT_SET_INFO;
  static bool keepsCommon(int) { return false; }
};

class CQelMarsk_Data : public RecyclerStore<MarskModel> {
 public:
  CQelMarsk_Data();
  // As the last system answer ('V') told it.
  unsigned GetDenomCount() const { return layout_ == kDenoms40 ? 40 : 128; }
};
