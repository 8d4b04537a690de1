// The records of a Nadrin bill checker by command key.
#pragma once

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/validation-protocols/nadrin/nadrin_records.h"

class CQelNadrin_Data : public CommandStore {
 public:
  CQelNadrin_Data();
};
