#include "QelTestModule/framework/recycler-protocols/quillo/quillo_data.h"

CQelQuillo_Data::CQelQuillo_Data() {
  exchange<Quillo_CTRL_SEND_RETRY, Quillo_CTRL_RECV_RETRY>('B');
  exchange<Quillo_CTRL_SEND_SENSOR_POLLING, Quillo_CTRL_RECV_SENSOR_POLLING>('P');
  exchange<Quillo_CTRL_SEND_STOP, Quillo_CTRL_RECV_STOP>('S');
  exchange<Quillo_SEND_READY_STOP, Quillo_RECV_READY_STOP>('A', '0');
  exchange<Quillo_SEND_DEPOSIT_READY, Quillo_RECV_DEPOSIT_READY>('A', '1');
  exchange<Quillo_SEND_DEPOSIT_COUNT, Quillo_RECV_DEPOSIT_COUNT>('A', '2');
  exchange<Quillo_SEND_DEPOSIT_STACK, Quillo_RECV_DEPOSIT_STACK>('A', '3');
  exchange<Quillo_SEND_CANCEL_RETURN, Quillo_RECV_CANCEL_RETURN>('A', '4');
  exchange<Quillo_SEND_WITHDRAWAL_READY, Quillo_RECV_WITHDRAWAL_READY>('A', '6');
  exchange<Quillo_SEND_WITHDRAWAL, Quillo_RECV_WITHDRAWAL>('A', '7');
  exchange<Quillo_SEND_NOTE_OUT, Quillo_RECV_NOTE_OUT>('A', '8');
  exchange<Quillo_SEND_CUSTOMER_CHANGE, Quillo_RECV_CUSTOMER_CHANGE>('A', '9');
  exchange<Quillo_SEND_LOST_RETRACT, Quillo_RECV_LOST_RETRACT>('A', 'A');
  exchange<Quillo_SEND_TSK_RETRACT, Quillo_RECV_TSK_RETRACT>('A', 'B');
  exchange<Quillo_SEND_DOWNLOAD_MAIN, Quillo_RECV_DOWNLOAD_MAIN>('A', 'D');
  exchange<Quillo_SEND_SUPPLEMENT, Quillo_RECV_SUPPLEMENT>('A', 'E');
  exchange<Quillo_SEND_RETRACT, Quillo_RECV_RETRACT>('A', 'F');
  exchange<Quillo_SEND_NOTE_NUM_READ, Quillo_RECV_NOTE_NUM_READ>('A', 'G');
  exchange<Quillo_SEND_NOTE_NUM_REGISTER_INQUIRE, Quillo_RECV_NOTE_NUM_REGISTER_INQUIRE>('A', 'H');
  exchange<Quillo_SEND_INITIALIZE, Quillo_RECV_INITIALIZE>('A', 'I');
  command<Quillo_SEND_SENSOR_AUTO_DIMMING>('A', 'J');
  answer<Quillo_RECV_SENSOR_AUTO_DIMMING_DIMMING>('A', 'J', {0, 1});
  answer<Quillo_RECV_SENSOR_AUTO_DIMMING_DAVALUE>('A', 'J', {2});
  answer<Quillo_RECV_SENSOR_AUTO_DIMMING_ADVALUE>('A', 'J', {3});
  exchange<Quillo_SEND_LOG_READ, Quillo_RECV_LOG_READ>('A', 'L');
  exchange<Quillo_SEND_OPLOG_READ_CLEAR, Quillo_RECV_OPLOG_READ_CLEAR>('A', 'M');
  exchange<Quillo_SEND_CST_NOTE_READ, Quillo_RECV_CST_NOTE_READ>('A', 'N');
  exchange<Quillo_SEND_CST_NOTE_DEL, Quillo_RECV_CST_NOTE_DEL>('A', 'P');
  exchange<Quillo_SEND_INIT_INQUIRE, Quillo_RECV_INIT_INQUIRE>('A', 'R');
  exchange<Quillo_SEND_CST_NOTE_SET, Quillo_RECV_CST_NOTE_SET>('A', 'T');
  exchange<Quillo_SEND_EEPROM_READ_WIRTE, Quillo_RECV_EEPROM_READ_WIRTE>('A', 'U');
  exchange<Quillo_SEND_SYSTEM_INQUIRE, Quillo_RECV_SYSTEM_INQUIRE>('A', 'V');
  exchange<Quillo_SEND_INIT_SET, Quillo_RECV_INIT_SET>('A', 'W');
  exchange<Quillo_SEND_MODULE_TEST, Quillo_RECV_MODULE_TEST>('A', 'Z');
  exchange<Quillo_SEND_DOWNLOAD_RBU, Quillo_RECV_DOWNLOAD_RBU>('A', 'd');
  exchange<Quillo_SEND_POWER_SAVING, Quillo_RECV_POWER_SAVING>('A', 'j');
  // The transport sends the handshake of the secure channel by itself.
  answer<TM_BULK_RECV_HEAD>('A', 0xC1);
  answer<TM_BULK_RECV_HEAD>('A', 0xC2);
}
