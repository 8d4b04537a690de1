#include "QelTestModule/framework/recycler-protocols/marsk/marsk_data.h"

CQelMarsk_Data::CQelMarsk_Data() {
  exchange<Marsk_CTRL_SEND_RETRY, Marsk_CTRL_RECV_RETRY>('B');
  exchange<Marsk_CTRL_SEND_SENSOR_POLLING, Marsk_CTRL_RECV_SENSOR_POLLING>('P');
  exchange<Marsk_SEND_READY_STOP, Marsk_RECV_READY_STOP>('A', '0');
  exchange<Marsk_SEND_DEPOSIT_READY, Marsk_RECV_DEPOSIT_READY>('A', '1');
  exchange<Marsk_SEND_DEPOSIT_COUNT, Marsk_RECV_DEPOSIT_COUNT>('A', '2');
  exchange<Marsk_SEND_DEPOSIT_STACK, Marsk_RECV_DEPOSIT_STACK>('A', '3');
  exchange<Marsk_SEND_CANCEL_RETURN, Marsk_RECV_CANCEL_RETURN>('A', '4');
  exchange<Marsk_SEND_WITHDRAWAL_READY, Marsk_RECV_WITHDRAWAL_READY>('A', '6');
  exchange<Marsk_SEND_WITHDRAWAL, Marsk_RECV_WITHDRAWAL>('A', '7');
  exchange<Marsk_SEND_NOTE_OUT, Marsk_RECV_NOTE_OUT>('A', '8');
  exchange<Marsk_SEND_CUSTOMER_CHANGE, Marsk_RECV_CUSTOMER_CHANGE>('A', '9');
  exchange<Marsk_SEND_LOST_RETRACT, Marsk_RECV_LOST_RETRACT>('A', 'A');
  exchange<Marsk_SEND_TE_RETRACT, Marsk_RECV_TE_RETRACT>('A', 'B');
  exchange<Marsk_SEND_DOWNLOAD_MAIN, Marsk_RECV_DOWNLOAD_MAIN>('A', 'D');
  exchange<Marsk_SEND_SHUTTER_OPEN, Marsk_RECV_SHUTTER_OPEN>('A', 'E');
  exchange<Marsk_SEND_SHUTTER_CLOSE, Marsk_RECV_SHUTTER_CLOSE>('A', 'F');
  exchange<Marsk_SEND_NOTE_NUM_READ, Marsk_RECV_NOTE_NUM_READ>('A', 'G');
  exchange<Marsk_SEND_NOTE_NUM_REGISTER_INQUIRE, Marsk_RECV_NOTE_NUM_REGISTER_INQUIRE>('A', 'H');
  exchange<Marsk_SEND_INITIALIZE, Marsk_RECV_INITIALIZE>('A', 'I');
  command<Marsk_SEND_SENSOR_AUTO_DIMMING>('A', 'J');
  answer<Marsk_RECV_SENSOR_AUTO_DIMMING_DIMMING>('A', 'J', {0, 1});
  answer<Marsk_RECV_SENSOR_AUTO_DIMMING_DAVALUE>('A', 'J', {2});
  answer<Marsk_RECV_SENSOR_AUTO_DIMMING_ADVALUE>('A', 'J', {3});
  exchange<Marsk_SEND_WITHDRAWAL_REJECT, Marsk_RECV_WITHDRAWAL_REJECT>('A', 'K');
  exchange<Marsk_SEND_LOG_READ, Marsk_RECV_LOG_READ>('A', 'L');
  exchange<Marsk_SEND_OPLOG_READ_CLEAR, Marsk_RECV_OPLOG_READ_CLEAR>('A', 'M');
  exchange<Marsk_SEND_CST_NOTE_READ, Marsk_RECV_CST_NOTE_READ>('A', 'N');
  exchange<Marsk_SEND_CST_NOTE_DEL, Marsk_RECV_CST_NOTE_DEL>('A', 'P');
  exchange<Marsk_SEND_RETRACT_INTEGRATION, Marsk_RECV_RETRACT_INTEGRATION>('A', 'Q');
  exchange<Marsk_SEND_INIT_INQUIRE, Marsk_RECV_INIT_INQUIRE>('A', 'R');
  exchange<Marsk_SEND_CST_NOTE_SET, Marsk_RECV_CST_NOTE_SET>('A', 'T');
  exchange<Marsk_SEND_EEPROM_READ_WIRTE, Marsk_RECV_EEPROM_READ_WIRTE>('A', 'U');
  exchange<Marsk_SEND_SYSTEM_INQUIRE, Marsk_RECV_SYSTEM_INQUIRE>('A', 'V');
  exchange<Marsk_SEND_INIT_SET, Marsk_RECV_INIT_SET>('A', 'W');
  answer<Marsk_RECV_MOVE_RC2TE>('A', 'X');
  exchange<Marsk_SEND_MODULE_TEST, Marsk_RECV_MODULE_TEST>('A', 'Z');
  exchange<Marsk_SEND_DOWNLOAD_RBU, Marsk_RECV_DOWNLOAD_RBU>('A', 'd');
  exchange<Marsk_SEND_DENOM_NOTE_SET, Marsk_RECV_DENOM_NOTE_SET>('A', 't');
}
