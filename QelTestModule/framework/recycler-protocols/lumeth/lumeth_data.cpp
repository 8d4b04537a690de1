#include "QelTestModule/framework/recycler-protocols/lumeth/lumeth_data.h"

CQelLumeth_Data::CQelLumeth_Data() {
  exchange<Lumeth_CTRL_SEND_RETRY, Lumeth_CTRL_RECV_RETRY>('B');
  exchange<Lumeth_CTRL_SEND_SENSOR_POLLING, Lumeth_CTRL_RECV_SENSOR_POLLING>('P');
  exchange<Lumeth_CTRL_SEND_STOP, Lumeth_CTRL_RECV_STOP>('S');
  exchange<TM_CTRL_SEND_HEAD, TM_CTRL_RECV_HEAD>(0x60);
  exchange<Lumeth_SEND_READY_STOP, Lumeth_RECV_READY_STOP>('A', '0');
  exchange<Lumeth_SEND_DEPOSIT_READY, Lumeth_RECV_DEPOSIT_READY>('A', '1');
  exchange<Lumeth_SEND_DEPOSIT_COUNT, Lumeth_RECV_DEPOSIT_COUNT>('A', '2');
  exchange<Lumeth_SEND_DEPOSIT_STACK, Lumeth_RECV_DEPOSIT_STACK>('A', '3');
  exchange<Lumeth_SEND_CANCEL_RETURN, Lumeth_RECV_CANCEL_RETURN>('A', '4');
  exchange<Lumeth_SEND_WITHDRAWAL_READY, Lumeth_RECV_WITHDRAWAL_READY>('A', '6');
  exchange<Lumeth_SEND_WITHDRAWAL, Lumeth_RECV_WITHDRAWAL>('A', '7');
  exchange<Lumeth_SEND_CUSTOMER_CHANGE, Lumeth_RECV_CUSTOMER_CHANGE>('A', '9');
  exchange<Lumeth_SEND_RETRACT_CSM, Lumeth_RECV_RETRACT_CSM>('A', 'A');
  exchange<Lumeth_SEND_RETRACT_TSK, Lumeth_RECV_RETRACT_TSK>('A', 'B');
  exchange<Lumeth_SEND_DOWNLOAD_MAIN, Lumeth_RECV_DOWNLOAD_MAIN>('A', 'D');
  exchange<Lumeth_SEND_SHUTTER_OPEN, Lumeth_RECV_SHUTTER_OPEN>('A', 'E');
  exchange<Lumeth_SEND_SHUTTER_CLOSE, Lumeth_RECV_SHUTTER_CLOSE>('A', 'F');
  exchange<Lumeth_SEND_NOTE_NUM_READ, Lumeth_RECV_NOTE_NUM_READ>('A', 'G');
  exchange<Lumeth_SEND_NOTE_NUM_REGISTER_INQUIRE, Lumeth_RECV_NOTE_NUM_REGISTER_INQUIRE>('A', 'H');
  exchange<Lumeth_SEND_INITIALIZE, Lumeth_RECV_INITIALIZE>('A', 'I');
  command<Lumeth_SEND_SENSOR_AUTO_DIMMING>('A', 'J');
  answer<Lumeth_RECV_SENSOR_AUTO_DIMMING_DIMMING>('A', 'J', {0, 1});
  answer<Lumeth_RECV_SENSOR_AUTO_DIMMING_DAVALUE>('A', 'J', {2});
  answer<Lumeth_RECV_SENSOR_AUTO_DIMMING_ADVALUE>('A', 'J', {3});
  exchange<Lumeth_SEND_WITHDRAWAL_REJECT, Lumeth_RECV_WITHDRAWAL_REJECT>('A', 'K');
  exchange<Lumeth_SEND_LOG_READ, Lumeth_RECV_LOG_READ>('A', 'L');
  exchange<Lumeth_SEND_OPLOG_READ_CLEAR, Lumeth_RECV_OPLOG_READ_CLEAR>('A', 'M');
  exchange<Lumeth_SEND_CST_NOTE_READ, Lumeth_RECV_CST_NOTE_READ>('A', 'N');
  exchange<Lumeth_SEND_CST_NOTE_DEL, Lumeth_RECV_CST_NOTE_DEL>('A', 'P');
  exchange<Lumeth_SEND_INIT_INQUIRE, Lumeth_RECV_INIT_INQUIRE>('A', 'R');
  exchange<Lumeth_SEND_CST_NOTE_SET, Lumeth_RECV_CST_NOTE_SET>('A', 'T');
  exchange<Lumeth_SEND_EEPROM_READ_WIRTE, Lumeth_RECV_EEPROM_READ_WIRTE>('A', 'U');
  exchange<Lumeth_SEND_SYSTEM_INQUIRE, Lumeth_RECV_SYSTEM_INQUIRE>('A', 'V');
  exchange<Lumeth_SEND_INIT_SET, Lumeth_RECV_INIT_SET>('A', 'W');
  exchange<Lumeth_SEND_SUPPLEMENT, Lumeth_RECV_SUPPLEMENT>('A', 'X');
  exchange<Lumeth_SEND_RETRACT, Lumeth_RECV_RETRACT>('A', 'Y');
  exchange<Lumeth_SEND_MODULE_TEST, Lumeth_RECV_MODULE_TEST>('A', 'Z');
  exchange<Lumeth_SEND_DOWNLOAD_RBU, Lumeth_RECV_DOWNLOAD_RBU>('A', 'd');
  exchange<Lumeth_SEND_POWER_SAVING, Lumeth_RECV_POWER_SAVING>('A', 'j');
  exchange<Lumeth_SEND_DENOM_NOTE_SET, Lumeth_RECV_DENOM_NOTE_SET>('A', 't');
}
