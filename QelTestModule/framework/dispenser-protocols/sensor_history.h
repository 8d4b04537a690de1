// The answers to sensor adjustments before the last ones, for clients that show both side by side.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"

template <class Dimming, class DaValue, class AdValue>
struct SensorHistory {
  Dimming dimming{};
  DaValue daValue{};
  AdValue adValue{};

  // Before a new answer takes the place of the row's record. Rows of other answers are left alone.
  void keep(const CommandStore::Row& answer) { copy(answer, dimming), copy(answer, daValue), copy(answer, adValue); }

 private:
  template <class Record>
  static void copy(const CommandStore::Row& answer, Record& previous) {
    if (*answer.record->type == typeid(Record)) previous = *reinterpret_cast<const Record*>(answer.record->start);
  }
};
