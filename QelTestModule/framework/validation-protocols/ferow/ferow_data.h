// The records of a Ferow bill checker by command key.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/validation-protocols/ferow/ferow_records.h"

class CQelFerow_Data : public CommandStore {
 public:
  CQelFerow_Data();
};
