#include "QelTestModule/framework/dispenser-protocols/obrix/obrix_data.h"

CQelObrix_Data::CQelObrix_Data() {
  exchange<Obrix_SEND_SERIAL_INFO_READ_WRITE, Obrix_RECV_SERIAL_INFO_READ_WRITE>('A', '0');
  exchange<Obrix_SEND_SHUTTEROPEN, Obrix_RECV_SHUTTEROPEN>('A', '1', {'O'});
  exchange<Obrix_SEND_SHUTTERCLOSE, Obrix_RECV_SHUTTERCLOSE>('A', '1', {'C'});
  exchange<Obrix_SEND_ENTRYIN, Obrix_RECV_ENTRYIN>('A', '2');
  exchange<Obrix_SEND_ENTRYOUT, Obrix_RECV_ENTRYOUT>('A', '3');
  exchange<Obrix_SEND_DEPOSITCOUNT, Obrix_RECV_DEPOSITCOUNT>('A', '4');
  exchange<Obrix_SEND_DEPOSITCHECK, Obrix_RECV_DEPOSIT_CHECK>('A', '5');
  exchange<Obrix_SEND_DEPOSITREJECT, Obrix_RECV_DEPOSITREJECT>('A', '6');
  exchange<Obrix_SEND_DEPOSITCANCEL, Obrix_RECV_DEPOSITCANCEL>('A', '7');
  exchange<Obrix_SEND_DEPOSITOK, Obrix_RECV_DEPOSITOK>('A', '8');
  exchange<Obrix_SEND_DEPOSITEND, Obrix_RECV_DEPOSITEND>('A', '9');
  exchange<Obrix_SEND_DEPOSITINITIALIZE, Obrix_RECV_DEPOSITINITIALIZE>('A', 'A');
  exchange<Obrix_SEND_DEPOSITRETRACT, Obrix_RECV_DEPOSITRETRACT>('A', 'B');
  exchange<Obrix_SEND_BINDOWNLOAD, Obrix_RECV_BINDOWNLOAD>('A', 'D');
  exchange<Obrix_SEND_INDEXSET, Obrix_RECV_INDEXSET>('A', 'I');
  exchange<Obrix_SEND_FIXEDSET, Obrix_RECV_FIXEDSET>('A', 'J');
  exchange<Obrix_SEND_ONESHOTSET, Obrix_RECV_ONESHOTSET>('A', 'K');
  exchange<Obrix_SEND_ACTIONLOG, Obrix_RECV_ACTIONLOG>('A', 'L');
  exchange<Obrix_ACC_LOG_SEND, Obrix_ACC_LOG_RECV>('A', 'M');
  command<Obrix_SEND_SENSORADJUST>('A', 'S');
  answer<Obrix_RECV_SENSORADJUST_DIMMING>('A', 'S', {0, 1});
  answer<Obrix_RECV_SENSORADJUST_DAVALUE>('A', 'S', {2});
  answer<Obrix_RECV_SENSORADJUST_ADVALUE>('A', 'S', {3});
  exchange<Obrix_SEND_TESTCOMMAND, Obrix_RECV_TESTCOMMAND>('A', 'T');
  exchange<Obrix_SEND_VERSIONREAD, Obrix_RECV_VERSIONREAD>('A', 'V');

  unsent<Obrix_CTRL_SEND_SENSORPOLLING>('P');
  answer<Obrix_CTRL_RECV_SENSORPOLLING>('P');
}

void CQelObrix_Data::makeReady(const Row& answer) {
  previous.keep(answer);
  CommandStore::makeReady(answer);
}

int CQelObrix_Data::decoded(const Row& answer, IDeSerializer& rest) {
  if (answer.code != '5') return 1;
  const auto& check = get<Obrix_RECV_DEPOSIT_CHECK>();
  return check.ends() ? readBehindCheck(rest, checkEnd, interfaceOf(check.fixed.head))
                      : readBehindCheck(rest, checking);
}
