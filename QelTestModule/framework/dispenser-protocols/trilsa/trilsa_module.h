// The log and the file names of Trilsa and Wemble dispensers. Their own logs are frames like all others here.
#pragma once

#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/dispenser-protocols/dispenser_logs.h"

class CQelTrilsa_Log : public SingleFileLog<> {
 public:
  CQelTrilsa_Log();
};

struct CQelTrilsa_Util : SensorResults {};
