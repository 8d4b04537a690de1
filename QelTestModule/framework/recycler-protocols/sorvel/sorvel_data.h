// The records of a Sorvel recycler by command key.
#pragma once

#include "QelTestModule/framework/recycler-protocols/recycler_store.h"
#include "QelTestModule/framework/recycler-protocols/sorvel/sorvel_records.h"

struct SorvelModel {
  using BulkSendHead = TM_BULK_SEND_HEAD;
  using BulkSendDataHead = Sorvel_BULK_SEND_DATA_HEAD;
  using BulkRecvHead = TM_BULK_RECV_HEAD;
  using BulkRecvDataHead = Sorvel_BULK_RECV_DATA_HEAD;
  using Common = Sorvel_COMMON_RESPONSE;
  using Sensor = Sorvel_COMMON_RESPONSE_SENSOR;
  using InitSet = Sorvel_INIT_SET_INFO;
  static bool keepsCommon(int) { return true; }
};

class CQelSorvel_Data : public RecyclerStore<SorvelModel> {
 public:
  CQelSorvel_Data();
};
