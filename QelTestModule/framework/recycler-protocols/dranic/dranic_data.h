// The records of a Dranic recycler by command key.
#pragma once

#include "QelTestModule/framework/recycler-protocols/dranic/dranic_records.h"
#include "QelTestModule/framework/recycler-protocols/recycler_store.h"

struct DranicModel {
  using BulkSendHead = Dranic_BULK_SEND_HEAD;
  using BulkSendDataHead = Dranic_BULK_SEND_DATA_HEAD;
  using BulkRecvHead = Dranic_BULK_RECV_HEAD;
  using BulkRecvDataHead = Dranic_BULK_RECV_DATA_HEAD;
  using Common = Dranic_COMMON_RESPONSE;
  using Sensor = Dranic_COMMON_RESPONSE_SENSOR;
  using InitSet = Dranic_INIT_SET_INFO;
};

class CQelDranic_Data : public RecyclerStore<DranicModel> {
 public:
  CQelDranic_Data();
};
