#include "QelTestModule/framework/dispenser-protocols/harlune/harlune_module.h"

namespace {

constexpr LogRules kLog{.model = "Harlune", .kinds = kCommonKinds, .declaresKinds = false, .otherReceived = true};

}  // namespace

CQelHarlune_Log::CQelHarlune_Log() : DeviceLog(kLog) {}
