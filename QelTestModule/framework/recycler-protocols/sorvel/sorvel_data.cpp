#include "QelTestModule/framework/recycler-protocols/sorvel/sorvel_data.h"

CQelSorvel_Data::CQelSorvel_Data() {
  exchange<Sorvel_CTRL_SEND_RETRY, Sorvel_CTRL_RECV_RETRY>('B');
  exchange<Sorvel_CTRL_SEND_SENSOR_POLLING, Sorvel_CTRL_RECV_SENSOR_POLLING>('P');
  exchange<Sorvel_CTRL_SEND_STOP, Sorvel_CTRL_RECV_STOP>('S');
  exchange<Sorvel_SEND_READY_STOP, Sorvel_RECV_READY_STOP>('A', '0');
  exchange<Sorvel_SEND_DEPOSIT_READY, Sorvel_RECV_DEPOSIT_READY>('A', '1');
  exchange<Sorvel_SEND_DEPOSIT_COUNT, Sorvel_RECV_DEPOSIT_COUNT>('A', '2');
  exchange<Sorvel_SEND_DEPOSIT_STACK, Sorvel_RECV_DEPOSIT_STACK>('A', '3');
  exchange<Sorvel_SEND_CANCEL_RETURN, Sorvel_RECV_CANCEL_RETURN>('A', '4');
  exchange<Sorvel_SEND_COUNT, Sorvel_RECV_COUNT>('A', '5');
  exchange<Sorvel_SEND_WITHDRAWAL_READY, Sorvel_RECV_WITHDRAWAL_READY>('A', '6');
  exchange<Sorvel_SEND_WITHDRAWAL, Sorvel_RECV_WITHDRAWAL>('A', '7');
  exchange<Sorvel_SEND_CHECK_NUMBER_CONFIRM, Sorvel_RECV_CHECK_NUMBER_CONFIRM>('A', '8');
  exchange<Sorvel_SEND_CUSTOMER_CHANGE, Sorvel_RECV_CUSTOMER_CHANGE>('A', '9');
  exchange<Sorvel_SEND_CHECK_SUPPLEMENT, Sorvel_RECV_CHECK_SUPPLEMENT>('A', 'A');
  exchange<Sorvel_SEND_RETRACT_TE, Sorvel_RECV_RETRACT_TE>('A', 'B');
  exchange<Sorvel_SEND_DOWNLOAD_MAIN, Sorvel_RECV_DOWNLOAD_MAIN>('A', 'D');
  exchange<Sorvel_SEND_SHUTTER_OPEN, Sorvel_RECV_SHUTTER_OPEN>('A', 'E');
  exchange<Sorvel_SEND_SHUTTER_CLOSE, Sorvel_RECV_SHUTTER_CLOSE>('A', 'F');
  exchange<Sorvel_SEND_NOTE_NUM_READ, Sorvel_RECV_NOTE_NUM_READ>('A', 'G');
  exchange<Sorvel_SEND_NOTE_NUM_REGISTER_INQUIRE, Sorvel_RECV_NOTE_NUM_REGISTER_INQUIRE>('A', 'H');
  exchange<Sorvel_SEND_INITIALIZE, Sorvel_RECV_INITIALIZE>('A', 'I');
  command<Sorvel_SEND_SENSOR_AUTO_DIMMING>('A', 'J');
  answer<Sorvel_RECV_SENSOR_AUTO_DIMMING_DIMMING>('A', 'J', {0, 1});
  answer<Sorvel_RECV_SENSOR_AUTO_DIMMING_DAVALUE>('A', 'J', {2});
  answer<Sorvel_RECV_SENSOR_AUTO_DIMMING_ADVALUE>('A', 'J', {3});
  exchange<Sorvel_SEND_WITHDRAWAL_MULTI_CST, Sorvel_RECV_WITHDRAWAL_MULTI_CST>('A', 'K');
  exchange<Sorvel_SEND_LOG_READ, Sorvel_RECV_LOG_READ>('A', 'L');
  exchange<Sorvel_SEND_OPLOG_READ_CLEAR, Sorvel_RECV_OPLOG_READ_CLEAR>('A', 'M');
  exchange<Sorvel_SEND_CST_NOTE_READ, Sorvel_RECV_CST_NOTE_READ>('A', 'N');
  exchange<Sorvel_SEND_CSM_RETURN, Sorvel_RECV_CSM_RETURN>('A', 'O');
  exchange<Sorvel_SEND_CST_NOTE_DEL, Sorvel_RECV_CST_NOTE_DEL>('A', 'P');
  exchange<Sorvel_SEND_RETRACT_MULTI_CST, Sorvel_RECV_RETRACT_MULTI_CST>('A', 'Q');
  exchange<Sorvel_SEND_INIT_INQUIRE, Sorvel_RECV_INIT_INQUIRE>('A', 'R');
  exchange<Sorvel_SEND_CST_NOTE_SET, Sorvel_RECV_CST_NOTE_SET>('A', 'T');
  exchange<Sorvel_SEND_EEPROM_READ_WIRTE, Sorvel_RECV_EEPROM_READ_WIRTE>('A', 'U');
  exchange<Sorvel_SEND_SYSTEM_INQUIRE, Sorvel_RECV_SYSTEM_INQUIRE>('A', 'V');
  exchange<Sorvel_SEND_INIT_SET, Sorvel_RECV_INIT_SET>('A', 'W');
  exchange<Sorvel_SEND_SUPPLEMENT, Sorvel_RECV_SUPPLEMENT>('A', 'X');
  exchange<Sorvel_SEND_RETRACT, Sorvel_RECV_RETRACT>('A', 'Y');
  exchange<Sorvel_SEND_MODULE_TEST, Sorvel_RECV_MODULE_TEST>('A', 'Z');
  exchange<Sorvel_SEND_DOWNLOAD_RBU, Sorvel_RECV_DOWNLOAD_RBU>('A', 'd');
  exchange<Sorvel_SEND_MULTI_CST_INQUIRE, Sorvel_RECV_MULTI_CST_INQUIRE>('A', 'g');
  exchange<Sorvel_SEND_POWER_SAVING, Sorvel_RECV_POWER_SAVING>('A', 'j');
  exchange<Sorvel_SEND_RJC_SUPPLEMENT, Sorvel_RECV_RJC_SUPPLEMENT>('A', 'x');
  exchange<Sorvel_SEND_RJC_RETRACT, Sorvel_RECV_RJC_RETRACT>('A', 'y');
}
