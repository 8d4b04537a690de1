// What the engine needs of a model's records beyond what every CommandStore does. It reaches them through this row.
#pragma once

#include <memory>
#include <vector>

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/reply_rule.h"

struct StoreRow {
  ReplyRule reply;
  CommandStore& (*create)();
  void (*release)();
  std::unique_ptr<DeviceLog> (*makeLog)();
  std::vector<Byte>& (*image)(CommandStore& store, Byte code);  // of the download command with this code
};

extern const StoreRow kMarskStore, kFerowStore;
