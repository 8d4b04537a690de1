#include "QelTestModule/framework/recycler-protocols/pelvo/pelvo_data.h"

CQelPelvo_Data::CQelPelvo_Data() {
  unsent<Pelvo_CTRL_SEND_RETRY>('B');
  answer<Pelvo_CTRL_RECV_RETRY>('B');
  unsent<Pelvo_CTRL_SEND_SENSOR_POLLING>('P');
  answer<Pelvo_CTRL_RECV_SENSOR_POLLING>('P');
  unsent<Pelvo_CTRL_SEND_STOP>('S');
  answer<Pelvo_CTRL_RECV_STOP>('S');
  exchange<Pelvo_SEND_READY_STOP, Pelvo_RECV_READY_STOP>('A', '0');
  exchange<Pelvo_SEND_DEPOSIT_READY, Pelvo_RECV_DEPOSIT_READY>('A', '1');
  exchange<Pelvo_SEND_DEPOSIT_COUNT, Pelvo_RECV_DEPOSIT_COUNT>('A', '2');
  exchange<Pelvo_SEND_DEPOSIT_STACK, Pelvo_RECV_DEPOSIT_STACK>('A', '3');
  exchange<Pelvo_SEND_CANCEL_RETURN, Pelvo_RECV_CANCEL_RETURN>('A', '4');
  exchange<Pelvo_SEND_SUPPLEMENT_WITHDRAWAL, Pelvo_RECV_SUPPLEMENT_WITHDRAWAL>('A', '5');
  exchange<Pelvo_SEND_WITHDRAWAL_READY, Pelvo_RECV_WITHDRAWAL_READY>('A', '6');
  exchange<Pelvo_SEND_WITHDRAWAL, Pelvo_RECV_WITHDRAWAL>('A', '7');
  exchange<Pelvo_SEND_NOTE_OUT, Pelvo_RECV_NOTE_OUT>('A', '8');
  exchange<Pelvo_SEND_CUSTOMER_CHANGE, Pelvo_RECV_CUSTOMER_CHANGE>('A', '9');
  exchange<Pelvo_SEND_LOST_RETRACT, Pelvo_RECV_LOST_RETRACT>('A', 'A');
  exchange<Pelvo_SEND_TE_RETRACT, Pelvo_RECV_TE_RETRACT>('A', 'B');
  exchange<Pelvo_SEND_DOWNLOAD_MAIN, Pelvo_RECV_DOWNLOAD_MAIN>('A', 'D');
  exchange<Pelvo_SEND_SHUTTER_OPEN, Pelvo_RECV_SHUTTER_OPEN>('A', 'E');
  exchange<Pelvo_SEND_SHUTTER_CLOSE, Pelvo_RECV_SHUTTER_CLOSE>('A', 'F');
  exchange<Pelvo_SEND_NOTE_NUM_READ, Pelvo_RECV_NOTE_NUM_READ>('A', 'G');
  exchange<Pelvo_SEND_NOTE_NUM_REGISTER_INQUIRE, Pelvo_RECV_NOTE_NUM_REGISTER_INQUIRE>('A', 'H');
  exchange<Pelvo_SEND_INITIALIZE, Pelvo_RECV_INITIALIZE>('A', 'I');
  command<Pelvo_SEND_SENSOR_AUTO_DIMMING>('A', 'J');
  answer<Pelvo_RECV_SENSOR_AUTO_DIMMING_DIMMING>('A', 'J', {0, 1});
  answer<Pelvo_RECV_SENSOR_AUTO_DIMMING_DAVALUE>('A', 'J', {2});
  answer<Pelvo_RECV_SENSOR_AUTO_DIMMING_ADVALUE>('A', 'J', {3});
  exchange<Pelvo_SEND_WITHDRAWAL_REJECT, Pelvo_RECV_WITHDRAWAL_REJECT>('A', 'K');
  exchange<Pelvo_SEND_LOG_READ, Pelvo_RECV_LOG_READ>('A', 'L');
  exchange<Pelvo_SEND_OPLOG_READ_CLEAR, Pelvo_RECV_OPLOG_READ_CLEAR>('A', 'M');
  exchange<Pelvo_SEND_CST_NOTE_READ, Pelvo_RECV_CST_NOTE_READ>('A', 'N');
  exchange<Pelvo_SEND_CST_NOTE_DEL, Pelvo_RECV_CST_NOTE_DEL>('A', 'P');
  exchange<Pelvo_SEND_SUPPLEMENT_DEPOSIT, Pelvo_RECV_SUPPLEMENT_DEPOSIT>('A', 'Q');
  exchange<Pelvo_SEND_INIT_INQUIRE, Pelvo_RECV_INIT_INQUIRE>('A', 'R');
  exchange<Pelvo_SEND_CST_NOTE_SET, Pelvo_RECV_CST_NOTE_SET>('A', 'T');
  exchange<Pelvo_SEND_EEPROM_READ_WIRTE, Pelvo_RECV_EEPROM_READ_WIRTE>('A', 'U');
  exchange<Pelvo_SEND_SYSTEM_INQUIRE, Pelvo_RECV_SYSTEM_INQUIRE>('A', 'V');
  exchange<Pelvo_SEND_INIT_SET, Pelvo_RECV_INIT_SET>('A', 'W');
  exchange<Pelvo_SEND_SUPPLEMENT, Pelvo_RECV_SUPPLEMENT>('A', 'X');
  exchange<Pelvo_SEND_RETRACT, Pelvo_RECV_RETRACT>('A', 'Y');
  exchange<Pelvo_SEND_MODULE_TEST, Pelvo_RECV_MODULE_TEST>('A', 'Z');
  exchange<Pelvo_SEND_DOWNLOAD_RBU, Pelvo_RECV_DOWNLOAD_RBU>('A', 'd');
}
