// An integrator's program. It needs each of the libraries that docs/installation.md names.
#include "QelTestModule/engine/test_module.h"
#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/base/helpers/functions.h"
#include "QelTestModule/framework/base/helpers/timer_event.h"
#include "QelTestModule/serial/serial_bl.h"

int main() {
  const MessageWindow window([](const Message&) { return 0; });
  CQelSerial_BL serial(window.id());
  CTimerEvent timer(1);
  const bool hasFired = timer.SetTimer() && timer.Lock();
  CTmDataModel::GetInstance()->log.Log("CRC of nothing: %d", CxFunc::CRC16({}));
  return hasFired && !CQelTestModule_BL::GetInstance()->IsInitialized() ? 0 : 1;
}
