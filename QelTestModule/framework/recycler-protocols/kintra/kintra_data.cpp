#include "QelTestModule/framework/recycler-protocols/kintra/kintra_data.h"

CQelKintra_Data::CQelKintra_Data() {
  exchange<Kintra_CTRL_SEND_RETRY, Kintra_CTRL_RECV_RETRY>('B');
  exchange<Kintra_CTRL_SEND_SENSOR_POLLING, Kintra_CTRL_RECV_SENSOR_POLLING>('P');
  exchange<Kintra_CTRL_SEND_STOP, Kintra_CTRL_RECV_STOP>('S');
  exchange<Kintra_SEND_READY_STOP, Kintra_RECV_READY_STOP>('A', '0');
  exchange<Kintra_SEND_DEPOSIT_READY, Kintra_RECV_DEPOSIT_READY>('A', '1');
  exchange<Kintra_SEND_DEPOSIT_COUNT, Kintra_RECV_DEPOSIT_COUNT>('A', '2');
  exchange<Kintra_SEND_DEPOSIT_STACK, Kintra_RECV_DEPOSIT_STACK>('A', '3');
  exchange<Kintra_SEND_CANCEL_RETURN, Kintra_RECV_CANCEL_RETURN>('A', '4');
  exchange<Kintra_SEND_WITHDRAWAL_CALC, Kintra_RECV_WITHDRAWAL_CALC>('A', '5');
  exchange<Kintra_SEND_WITHDRAWAL_READY, Kintra_RECV_WITHDRAWAL_READY>('A', '6');
  exchange<Kintra_SEND_WITHDRAWAL, Kintra_RECV_WITHDRAWAL>('A', '7');
  exchange<Kintra_SEND_CUSTOMER_CHANGE, Kintra_RECV_CUSTOMER_CHANGE>('A', '9');
  exchange<Kintra_SEND_RETRACT_CSM, Kintra_RECV_RETRACT_CSM>('A', 'A');
  exchange<Kintra_SEND_RETRACT_TSK, Kintra_RECV_RETRACT_TSK>('A', 'B');
  exchange<Kintra_SEND_DOWNLOAD_MAIN, Kintra_RECV_DOWNLOAD_MAIN>('A', 'D');
  exchange<Kintra_SEND_SHUTTER_OPEN, Kintra_RECV_SHUTTER_OPEN>('A', 'E');
  exchange<Kintra_SEND_SHUTTER_CLOSE, Kintra_RECV_SHUTTER_CLOSE>('A', 'F');
  exchange<Kintra_SEND_NOTE_NUM_READ, Kintra_RECV_NOTE_NUM_READ>('A', 'G');
  exchange<Kintra_SEND_NOTE_NUM_REGISTER_INQUIRE, Kintra_RECV_NOTE_NUM_REGISTER_INQUIRE>('A', 'H');
  exchange<Kintra_SEND_INITIALIZE, Kintra_RECV_INITIALIZE>('A', 'I');
  command<Kintra_SEND_SENSOR_AUTO_DIMMING>('A', 'J');
  answer<Kintra_RECV_SENSOR_AUTO_DIMMING_DIMMING>('A', 'J', {0, 1});
  answer<Kintra_RECV_SENSOR_AUTO_DIMMING_DAVALUE>('A', 'J', {2});
  answer<Kintra_RECV_SENSOR_AUTO_DIMMING_ADVALUE>('A', 'J', {3});
  exchange<Kintra_SEND_WITHDRAWAL_REJECT, Kintra_RECV_WITHDRAWAL_REJECT>('A', 'K');
  exchange<Kintra_SEND_LOG_READ, Kintra_RECV_LOG_READ>('A', 'L');
  exchange<Kintra_SEND_OPLOG_READ_CLEAR, Kintra_RECV_OPLOG_READ_CLEAR>('A', 'M');
  exchange<Kintra_SEND_CST_NOTE_READ, Kintra_RECV_CST_NOTE_READ>('A', 'N');
  exchange<Kintra_SEND_CST_NOTE_DEL, Kintra_RECV_CST_NOTE_DEL>('A', 'P');
  exchange<Kintra_SEND_DEPOSIT_CALC, Kintra_RECV_DEPOSIT_CALC>('A', 'Q');
  exchange<Kintra_SEND_INIT_INQUIRE, Kintra_RECV_INIT_INQUIRE>('A', 'R');
  exchange<Kintra_SEND_CST_NOTE_SET, Kintra_RECV_CST_NOTE_SET>('A', 'T');
  exchange<Kintra_SEND_EEPROM_READ_WIRTE, Kintra_RECV_EEPROM_READ_WIRTE>('A', 'U');
  exchange<Kintra_SEND_SYSTEM_INQUIRE, Kintra_RECV_SYSTEM_INQUIRE>('A', 'V');
  exchange<Kintra_SEND_INIT_SET, Kintra_RECV_INIT_SET>('A', 'W');
  exchange<Kintra_SEND_SUPPLEMENT, Kintra_RECV_SUPPLEMENT>('A', 'X');
  exchange<Kintra_SEND_RETRACT, Kintra_RECV_RETRACT>('A', 'Y');
  exchange<Kintra_SEND_MODULE_TEST, Kintra_RECV_MODULE_TEST>('A', 'Z');
  exchange<Kintra_SEND_DOWNLOAD_RBU, Kintra_RECV_DOWNLOAD_RBU>('A', 'd');
  exchange<Kintra_SEND_POWER_SAVING, Kintra_RECV_POWER_SAVING>('A', 'j');
  exchange<Kintra_SEND_DENOM_NOTE_SET, Kintra_RECV_DENOM_NOTE_SET>('A', 't');
}

int CQelKintra_Data::Parse_Send(IDeSerializer* from, Byte group, Byte code, Byte type, Byte selector) {
  select(selector);
  return Parse_Send(from, group, code, type);
}

int CQelKintra_Data::Parse_Recv(IDeSerializer* from, Byte group, Byte code, Byte type, Byte selector) {
  select(selector);
  return Parse_Recv(from, group, code, type);
}

void CQelKintra_Data::select(Byte selector) {
  if (selector == 1) layout_ = kWithoutRc7;
  if (selector == 2) layout_ = kWithRc7;
}
