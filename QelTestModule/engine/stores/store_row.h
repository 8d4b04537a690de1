// What the engine needs of a model's records beyond what every CommandStore does. It reaches them through this row.
#pragma once

#include <memory>

#include "QelTestModule/engine/stores/saved_records.h"
#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/reply_rule.h"

struct StoreRow {
  ReplyRule reply;
  SavedSet saved;
  CommandStore& (*create)();    // the existing one, if there is one
  CommandStore* (*instance)();  // null when there is none
  void (*release)();
  std::unique_ptr<ModelLog> (*makeLog)();
};
