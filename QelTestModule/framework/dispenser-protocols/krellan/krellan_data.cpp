#include "QelTestModule/framework/dispenser-protocols/krellan/krellan_data.h"

CQelKrellan_Data::CQelKrellan_Data() {
  exchange<Krellan_SEND_SERIAL_NUMBER, Krellan_RECV_SERIAL_NUMBER>('A', '0');
  exchange<Krellan_SEND_SHUTTER, Krellan_RECV_SHUTTER>('A', '1');
  exchange<Krellan_SEND_ENTRY_START, Krellan_RECV_ENTRY_START>('A', '2');
  exchange<Krellan_SEND_ENTRY_END, Krellan_RECV_ENTRY_END>('A', '3');
  exchange<Krellan_SEND_SCAN_START, Krellan_RECV_SCAN_START>('A', '4');
  exchange<Krellan_SEND_EJECT, Krellan_RECV_EJECT>('A', '6');
  exchange<Krellan_SEND_DEPOSITOK, Krellan_RECV_DEPOSITOK>('A', '8');
  exchange<Krellan_SEND_INITIALIZE, Krellan_RECV_INITIALIZE>('A', 'A');
  exchange<Krellan_SEND_RETRACT, Krellan_RECV_RETRACT>('A', 'B');
  exchange<Krellan_SEND_BINDOWNLOAD, Krellan_RECV_BINDOWNLOAD>('A', 'D');
  exchange<Krellan_SEND_MODE_SET, Krellan_RECV_MODE_SET>('A', 'K');
  exchange<Krellan_SEND_ACTIONLOG, Krellan_RECV_ACTIONLOG>('A', 'L');
  command<Krellan_SEND_ACCUMULATELOG>('A', 'M');
  answer<Krellan_RECV_ACCUMULATELOG_READ_30_ERROR>('A', 'M', {0x10});
  answer<Krellan_RECV_ACCUMULATELOG_CLEAR>('A', 'M', {0x40});
  command<Krellan_SEND_SENSORADJUST>('A', 'S');
  answer<Krellan_RECV_SENSORADJUST_DIMMING>('A', 'S', {0x10, 0x20});
  answer<Krellan_RECV_SENSORADJUST_DAVALUE>('A', 'S', {0x30});
  answer<Krellan_RECV_SENSORADJUST_ADVALUE>('A', 'S', {0x40});
  exchange<Krellan_SEND_TESTCOMMAND, Krellan_RECV_TESTCOMMAND>('A', 'T');
  exchange<Krellan_SEND_VERSIONREAD, Krellan_RECV_VERSIONREAD>('A', 'V');
  exchange<Krellan_SEND_UNKNOWN, Krellan_RECV_UNKNOWN>('A');

  exchange<Krellan_CTRL_SEND_RETRY, Krellan_CTRL_RECV_RETRY>('B');
  exchange<Krellan_CTRL_SEND_SENSORPOLLING, Krellan_CTRL_RECV_SENSORPOLLING>('P');
  exchange<TM_CTRL_SEND_HEAD, TM_CTRL_RECV_HEAD>(kAny);
}
