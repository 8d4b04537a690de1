// The Harlune bill acceptor's log and file names. Its own logs are frames like all others here.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"

// Kinds are declared by SetLogType.
class CQelHarlune_Log : public DeviceLog {
 public:
  CQelHarlune_Log();
};

struct CQelHarlune_Util : SensorResults {};
