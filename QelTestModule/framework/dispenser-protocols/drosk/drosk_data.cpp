#include "QelTestModule/framework/dispenser-protocols/drosk/drosk_data.h"

CQelDrosk_Data::CQelDrosk_Data() {
  exchange<Drosk_SEND_INITIALIZE, Drosk_RECV_INITIALIZE>('A', '1');
  exchange<Drosk_SEND_SHUTTEROPEN, Drosk_RECV_SHUTTEROPEN>('A', '2', {'O'});
  exchange<Drosk_SEND_SHUTTERCLOSE, Drosk_RECV_SHUTTERCLOSE>('A', '2', {'C'});
  exchange<Drosk_SEND_DEPOSITSTART, Drosk_RECV_DEPOSITSTART>('A', '3');
  exchange<Drosk_SEND_SCANSTART, Drosk_RECV_SCANSTART>('A', '5');
  exchange<Drosk_SEND_DEPOSITREJECT, Drosk_RECV_DEPOSITREJECT>('A', '6');
  exchange<Drosk_SEND_DEPOSITOK, Drosk_RECV_DEPOSITOK>('A', '8');
  exchange<Drosk_SEND_INDEXSET, Drosk_RECV_INDEXSET>('A', 'A');
  exchange<Drosk_SEND_RETRACT, Drosk_RECV_RETRACT>('A', 'B');
  exchange<Drosk_SEND_SHADING, Drosk_RECV_SHADING>('A', 'C', {}, kDrosk200Dpi);
  exchange<Drosk_SEND_SHADING_300_DPI, Drosk_RECV_SHADING_300_DPI>('A', 'C', {}, kDrosk300Dpi);
  exchange<Drosk_SEND_IMAGEREAD, Drosk_RECV_IMAGEREAD>('A', 'F');
  exchange<Drosk_SEND_MODESET, Drosk_RECV_MODESET>('A', 'J');
  exchange<Drosk_SEND_ACTIONLOG, Drosk_RECV_ACTIONLOG>('A', 'L');
  exchange<Drosk_SEND_ACCUMULATELOG, Drosk_RECV_ACCUMULATELOG>('A', 'M');
  command<Drosk_SEND_SENSORADJUST>('A', 'S');
  answer<Drosk_RECV_SENSORADJUST_DIMMING>('A', 'S', {0, 1});
  answer<Drosk_RECV_SENSORADJUST_DAVALUE>('A', 'S', {2});
  answer<Drosk_RECV_SENSORADJUST_ADVALUE>('A', 'S', {3});
  exchange<Drosk_SEND_TESTCOMMAND, Drosk_RECV_TESTCOMMAND>('A', 'T');
  exchange<Drosk_SEND_BINDOWNLOAD, Drosk_RECV_BINDOWNLOAD>('A', 'U');
  exchange<Drosk_SEND_VERSIONREAD, Drosk_RECV_VERSIONREAD>('A', 'V');

  exchange<Drosk_CTRL_SEND_RESET, Drosk_CTRL_RECV_RESET>('Y');
  unsent<Drosk_CTRL_SEND_SENSORPOLLING>('P');
  answer<Drosk_CTRL_RECV_SENSORPOLLING>('P');
}

void CQelDrosk_Data::makeReady(const Row& answer) {
  previous.keep(answer);
  CommandStore::makeReady(answer);
}
