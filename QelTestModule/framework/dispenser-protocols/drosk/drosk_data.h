// The records of a Drosk sorting module by command key, and the writer and reader of single ones.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/dispenser-protocols/drosk/drosk_records.h"
#include "QelTestModule/framework/dispenser-protocols/sensor_history.h"

struct CQelDrosk_Serializer : RecordWriter {};
struct CQelDrosk_DeSerializer : RecordReader {};

// The layout is kDrosk200Dpi until a whole version answer tells another.
class CQelDrosk_Data : public CommandStore {
 public:
  CQelDrosk_Data();

  SensorHistory<Drosk_RECV_SENSORADJUST_DIMMING, Drosk_RECV_SENSORADJUST_DAVALUE, Drosk_RECV_SENSORADJUST_ADVALUE>
      previous;

 protected:
  void makeReady(const Row& answer) override;
};
