#include "QelTestModule/framework/base/comm_log.h"

IQelUsbLog::~IQelUsbLog() = default;
IQelSerialLog::~IQelSerialLog() = default;
