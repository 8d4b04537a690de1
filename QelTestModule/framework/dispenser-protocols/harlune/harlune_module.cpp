#include "QelTestModule/framework/dispenser-protocols/harlune/harlune_module.h"

#include "QelTestModule/framework/recycler-protocols/recycler_log.h"

namespace {

constexpr LogRules kLog{.model = "Harlune", .kinds = kRecyclerKinds, .declaresKinds = false, .otherReceived = true};

}  // namespace

CQelHarlune_Log::CQelHarlune_Log() : DeviceLog(kLog) {}
