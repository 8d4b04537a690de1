// The records of a Hestle bill checker by command key.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/validation-protocols/hestle/hestle_records.h"

class CQelHestle_Data : public CommandStore {
 public:
  CQelHestle_Data();
};
