// The records of an Obrix deposit module by command key, and the writer and reader of single ones.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/dispenser-protocols/obrix/obrix_records.h"
#include "QelTestModule/framework/dispenser-protocols/sensor_history.h"

struct CQelObrix_Serializer : RecordWriter {};
struct CQelObrix_DeSerializer : RecordReader {};

class CQelObrix_Data : public CommandStore {
 public:
  CQelObrix_Data();

  // What followed the last answer of its kind to a deposit check.
  Obrix_RECV_DEPOSIT_CHECKING checking{};
  Obrix_RECV_DEPOSIT_CHECKEND checkEnd{};
  SensorHistory<Obrix_RECV_SENSORADJUST_DIMMING, Obrix_RECV_SENSORADJUST_DAVALUE, Obrix_RECV_SENSORADJUST_ADVALUE>
      previous;

 protected:
  void makeReady(const Row& answer) override;
  int decoded(const Row& answer, IDeSerializer& rest) override;
};
