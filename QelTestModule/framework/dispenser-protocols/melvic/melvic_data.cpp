#include "QelTestModule/framework/dispenser-protocols/melvic/melvic_data.h"

CQelMelvic_Data::CQelMelvic_Data() {
  exchange<Melvic_SEND_SERIALNUMBER, Melvic_RECV_SERIALNUMBER>('A', '0');
  exchange<Melvic_SEND_SHUTTEROPEN, Melvic_RECV_SHUTTEROPEN>('A', '1', {'O'});
  exchange<Melvic_SEND_SHUTTERCLOSE, Melvic_RECV_SHUTTERCLOSE>('A', '1', {'C'});
  exchange<Melvic_SEND_ENTRYIN, Melvic_RECV_ENTRYIN>('A', '2');
  exchange<Melvic_SEND_ENTRYOUT, Melvic_RECV_ENTRYOUT>('A', '3');
  exchange<Melvic_SEND_DEPOSITCOUNT, Melvic_RECV_DEPOSITCOUNT>('A', '4');
  exchange<Melvic_SEND_DEPOSITCHECK, Melvic_RECV_DEPOSIT_CHECK>('A', '5');
  exchange<Melvic_SEND_DEPOSITREJECT, Melvic_RECV_DEPOSITREJECT>('A', '6');
  exchange<Melvic_SEND_DEPOSITCANCEL, Melvic_RECV_DEPOSITCANCEL>('A', '7');
  exchange<Melvic_SEND_DEPOSITOK, Melvic_RECV_DEPOSITOK>('A', '8');
  exchange<Melvic_SEND_DEPOSITEND, Melvic_RECV_DEPOSITEND>('A', '9');
  exchange<Melvic_SEND_DEPOSITINITIALIZE, Melvic_RECV_DEPOSITINITIALIZE>('A', 'A');
  exchange<Melvic_SEND_DEPOSITRETRACT, Melvic_RECV_DEPOSITRETRACT>('A', 'B');
  exchange<Melvic_SEND_BINDOWNLOAD, Melvic_RECV_BINDOWNLOAD>('A', 'D');
  exchange<Melvic_SEND_INDEXSET, Melvic_RECV_INDEXSET>('A', 'I');
  exchange<Melvic_SEND_FIXEDSET, Melvic_RECV_FIXEDSET>('A', 'J');
  exchange<Melvic_SEND_ONESHOTSET, Melvic_RECV_ONESHOTSET>('A', 'K');
  exchange<Melvic_SEND_ACTIONLOG, Melvic_RECV_ACTIONLOG>('A', 'L');
  exchange<Melvic_ACC_LOG_SEND, Melvic_ACC_LOG_RECV>('A', 'M');
  command<Melvic_SEND_SENSORADJUST>('A', 'S');
  answer<Melvic_RECV_SENSORADJUST_DIMMING>('A', 'S', {0, 1});
  answer<Melvic_RECV_SENSORADJUST_DAVALUE>('A', 'S', {2});
  answer<Melvic_RECV_SENSORADJUST_ADVALUE>('A', 'S', {3});
  exchange<Melvic_SEND_TESTCOMMAND, Melvic_RECV_TESTCOMMAND>('A', 'T');
  exchange<Melvic_SEND_VERSIONREAD, Melvic_RECV_VERSIONREAD>('A', 'V');

  exchange<Melvic_CTRL_SEND_RETRY, Melvic_CTRL_RECV_RETRY>('B');
  exchange<Melvic_CTRL_SEND_SENSORPOLLING, Melvic_CTRL_RECV_SENSORPOLLING>('P');
}

int CQelMelvic_Data::decoded(const Row& answer, IDeSerializer& rest) {
  if (answer.code != '5') return 1;
  const auto& check = get<Melvic_RECV_DEPOSIT_CHECK>();
  const Byte status = check.fixed.head.status;
  if (status != 'O' && status != 'N' && status != 'D') return 1;
  return check.ends() ? readBehindCheck(rest, checkEnd) : readBehindCheck(rest, checking);
}
