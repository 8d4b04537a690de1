// The records of an Ostrel bill checker by command key.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/validation-protocols/ostrel/ostrel_records.h"

class CQelOstrel_Data : public CommandStore {
 public:
  CQelOstrel_Data();
};
