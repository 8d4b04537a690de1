#include "QelTestModule/framework/dispenser-protocols/trilsa/trilsa_module.h"

namespace {

constexpr LogRules kLog{.model = "Trilsa", .kinds = kDispenserKinds, .otherReceived = true};

}  // namespace

CQelTrilsa_Log::CQelTrilsa_Log() : SingleFileLog(kLog) {}
