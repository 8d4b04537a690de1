#include "QelTestModule/framework/recycler-protocols/dranic/dranic_data.h"

CQelDranic_Data::CQelDranic_Data() {
  exchange<Dranic_CTRL_SEND_RETRY, Dranic_CTRL_RECV_RETRY>('B');
  exchange<Dranic_CTRL_SEND_SENSOR_POLLING, Dranic_CTRL_RECV_SENSOR_POLLING>('P');
  exchange<Dranic_SEND_READY_STOP, Dranic_RECV_READY_STOP>('A', '0');
  exchange<Dranic_SEND_DEPOSIT_READY, Dranic_RECV_DEPOSIT_READY>('A', '1');
  exchange<Dranic_SEND_DEPOSIT_COUNT, Dranic_RECV_DEPOSIT_COUNT>('A', '2');
  exchange<Dranic_SEND_DEPOSIT_STACK, Dranic_RECV_DEPOSIT_STACK>('A', '3');
  exchange<Dranic_SEND_CANCEL_RETURN, Dranic_RECV_CANCEL_RETURN>('A', '4');
  exchange<Dranic_SEND_WITHDRAWAL_READY, Dranic_RECV_WITHDRAWAL_READY>('A', '6');
  exchange<Dranic_SEND_WITHDRAWAL, Dranic_RECV_WITHDRAWAL>('A', '7');
  exchange<Dranic_SEND_NOTE_OUT, Dranic_RECV_NOTE_OUT>('A', '8');
  exchange<Dranic_SEND_CUSTOMER_CHANGE, Dranic_RECV_CUSTOMER_CHANGE>('A', '9');
  exchange<Dranic_SEND_LOST_RETRACT, Dranic_RECV_LOST_RETRACT>('A', 'A');
  exchange<Dranic_SEND_TE_RETRACT, Dranic_RECV_TE_RETRACT>('A', 'B');
  exchange<Dranic_SEND_DOWNLOAD_MAIN, Dranic_RECV_DOWNLOAD_MAIN>('A', 'D');
  exchange<Dranic_SEND_SHUTTER_OPEN, Dranic_RECV_SHUTTER_OPEN>('A', 'E');
  exchange<Dranic_SEND_SHUTTER_CLOSE, Dranic_RECV_SHUTTER_CLOSE>('A', 'F');
  exchange<Dranic_SEND_NOTE_NUM_READ, Dranic_RECV_NOTE_NUM_READ>('A', 'G');
  exchange<Dranic_SEND_NOTE_NUM_REGISTER_INQUIRE, Dranic_RECV_NOTE_NUM_REGISTER_INQUIRE>('A', 'H');
  exchange<Dranic_SEND_INITIALIZE, Dranic_RECV_INITIALIZE>('A', 'I');
  command<Dranic_SEND_SENSOR_AUTO_DIMMING>('A', 'J');
  answer<Dranic_RECV_SENSOR_AUTO_DIMMING_DIMMING>('A', 'J', {0, 1});
  answer<Dranic_RECV_SENSOR_AUTO_DIMMING_DAVALUE>('A', 'J', {2});
  answer<Dranic_RECV_SENSOR_AUTO_DIMMING_ADVALUE>('A', 'J', {3});
  exchange<Dranic_SEND_WITHDRAWAL_REJECT, Dranic_RECV_WITHDRAWAL_REJECT>('A', 'K');
  exchange<Dranic_SEND_LOG_READ, Dranic_RECV_LOG_READ>('A', 'L');
  exchange<Dranic_SEND_OPLOG_READ_CLEAR, Dranic_RECV_OPLOG_READ_CLEAR>('A', 'M');
  exchange<Dranic_SEND_CST_NOTE_READ, Dranic_RECV_CST_NOTE_READ>('A', 'N');
  exchange<Dranic_SEND_CST_NOTE_DEL, Dranic_RECV_CST_NOTE_DEL>('A', 'P');
  exchange<Dranic_SEND_RETRACT_INTEGRATION, Dranic_RECV_RETRACT_INTEGRATION>('A', 'Q');
  exchange<Dranic_SEND_INIT_INQUIRE, Dranic_RECV_INIT_INQUIRE>('A', 'R');
  exchange<Dranic_SEND_CST_NOTE_SET, Dranic_RECV_CST_NOTE_SET>('A', 'T');
  exchange<Dranic_SEND_EEPROM_READ_WIRTE, Dranic_RECV_EEPROM_READ_WIRTE>('A', 'U');
  exchange<Dranic_SEND_SYSTEM_INQUIRE, Dranic_RECV_SYSTEM_INQUIRE>('A', 'V');
  exchange<Dranic_SEND_INIT_SET, Dranic_RECV_INIT_SET>('A', 'W');
  exchange<Dranic_SEND_MODULE_TEST, Dranic_RECV_MODULE_TEST>('A', 'Z');
  exchange<Dranic_SEND_DOWNLOAD_RBU, Dranic_RECV_DOWNLOAD_RBU>('A', 'd');
}
