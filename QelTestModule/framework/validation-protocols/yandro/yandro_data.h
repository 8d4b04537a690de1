// The records of a Yandro bill checker by command key.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/validation-protocols/yandro/yandro_records.h"

class CQelYandro_Data : public CommandStore {
 public:
  CQelYandro_Data();
};
