#include "QelTestModule/framework/recycler-protocols/jespar/jespar_data.h"

#include <string_view>

#include "QelTestModule/framework/base/data_model.h"

CQelJespar_Data::CQelJespar_Data() {
  unsent<Jespar_CTRL_SEND_RETRY>('B');
  answer<Jespar_CTRL_RECV_RETRY>('B');
  unsent<Jespar_CTRL_SEND_SENSOR_POLLING>('P');
  answer<Jespar_CTRL_RECV_SENSOR_POLLING>('P');
  exchange<Jespar_CTRL_SEND_STOP, Jespar_CTRL_RECV_STOP>('S');
  exchange<Jespar_SEND_READY_STOP, Jespar_RECV_READY_STOP>('A', '0');
  exchange<Jespar_SEND_DEPOSIT_READY, Jespar_RECV_DEPOSIT_READY>('A', '1');
  exchange<Jespar_SEND_DEPOSIT_COUNT, Jespar_RECV_DEPOSIT_COUNT>('A', '2');
  exchange<Jespar_SEND_DEPOSIT_STACK, Jespar_RECV_DEPOSIT_STACK>('A', '3');
  exchange<Jespar_SEND_CANCEL_RETURN, Jespar_RECV_CANCEL_RETURN>('A', '4');
  exchange<Jespar_SEND_DEPOSIT_CHECK, Jespar_RECV_DEPOSIT_CHECK>('A', '5');
  exchange<Jespar_SEND_WITHDRAWAL_READY, Jespar_RECV_WITHDRAWAL_READY>('A', '6');
  exchange<Jespar_SEND_WITHDRAWAL, Jespar_RECV_WITHDRAWAL>('A', '7');
  exchange<Jespar_SEND_NOTE_OUT, Jespar_RECV_NOTE_OUT>('A', '8');
  exchange<Jespar_SEND_CUSTOMER_CHANGE, Jespar_RECV_CUSTOMER_CHANGE>('A', '9');
  exchange<Jespar_SEND_LOST_RETRACT, Jespar_RECV_LOST_RETRACT>('A', 'A');
  exchange<Jespar_SEND_TE_RETRACT, Jespar_RECV_TE_RETRACT>('A', 'B');
  exchange<Jespar_SEND_DOWNLOAD_MAIN, Jespar_RECV_DOWNLOAD_MAIN>('A', 'D');
  exchange<Jespar_SEND_SHUTTER_OPEN, Jespar_RECV_SHUTTER_OPEN>('A', 'E');
  exchange<Jespar_SEND_SHUTTER_CLOSE, Jespar_RECV_SHUTTER_CLOSE>('A', 'F');
  exchange<Jespar_SEND_NOTE_NUM_READ, Jespar_RECV_NOTE_NUM_READ>('A', 'G');
  exchange<Jespar_SEND_NOTE_NUM_REGISTER_INQUIRE, Jespar_RECV_NOTE_NUM_REGISTER_INQUIRE>('A', 'H');
  exchange<Jespar_SEND_INITIALIZE, Jespar_RECV_INITIALIZE>('A', 'I');
  command<Jespar_SEND_SENSOR_AUTO_DIMMING>('A', 'J');
  answer<Jespar_RECV_SENSOR_AUTO_DIMMING_DIMMING>('A', 'J', {0, 1});
  answer<Jespar_RECV_SENSOR_AUTO_DIMMING_DAVALUE>('A', 'J', {2});
  answer<Jespar_RECV_SENSOR_AUTO_DIMMING_ADVALUE>('A', 'J', {3});
  exchange<Jespar_SEND_WITHDRAWAL_REJECT, Jespar_RECV_WITHDRAWAL_REJECT>('A', 'K');
  exchange<Jespar_SEND_LOG_READ, Jespar_RECV_LOG_READ>('A', 'L');
  exchange<Jespar_SEND_OPLOG_READ_CLEAR, Jespar_RECV_OPLOG_READ_CLEAR>('A', 'M');
  exchange<Jespar_SEND_CST_NOTE_READ, Jespar_RECV_CST_NOTE_READ>('A', 'N');
  exchange<Jespar_SEND_CST_NOTE_DEL, Jespar_RECV_CST_NOTE_DEL>('A', 'P');
  exchange<Jespar_SEND_INIT_INQUIRE, Jespar_RECV_INIT_INQUIRE>('A', 'R');
  exchange<Jespar_SEND_CST_NOTE_SET, Jespar_RECV_CST_NOTE_SET>('A', 'T');
  exchange<Jespar_SEND_EEPROM_READ_WIRTE, Jespar_RECV_EEPROM_READ_WIRTE>('A', 'U');
  exchange<Jespar_SEND_SYSTEM_INQUIRE, Jespar_RECV_SYSTEM_INQUIRE>('A', 'V');
  exchange<Jespar_SEND_INIT_SET, Jespar_RECV_INIT_SET>('A', 'W');
  exchange<Jespar_SEND_SUPPLEMENT, Jespar_RECV_SUPPLEMENT>('A', 'X');
  exchange<Jespar_SEND_RETRACT, Jespar_RECV_RETRACT>('A', 'Y');
  exchange<Jespar_SEND_MODULE_TEST, Jespar_RECV_MODULE_TEST>('A', 'Z');
  exchange<Jespar_SEND_DOWNLOAD_RBU, Jespar_RECV_DOWNLOAD_RBU>('A', 'd');
  exchange<Jespar_SEND_POWER_SAVING, Jespar_RECV_POWER_SAVING>('A', 'j');
}

void CQelJespar_Data::forgetAnswer(Byte group, Byte code, Byte type) {
  auto& results = get<Jespar_RECV_DEPOSIT_CHECK>().results;
  const auto gathered = results;
  RecyclerStore::forgetAnswer(group, code, type);
  if (!checkRestarts_) results = gathered;
}

void CQelJespar_Data::makeReady(const Row& answer) {
  constexpr std::string_view kBeginAnew = "1239I";
  if (kBeginAnew.find(static_cast<char>(answer.code)) != kBeginAnew.npos) checkRestarts_ = true;
  if (answer.code != '5' || checkRestarts_) RecyclerStore::makeReady(answer);
}

int CQelJespar_Data::decoded(const Row& answer, IDeSerializer& rest) {
  if (answer.code == '5') {
    const Byte kind = get<Jespar_RECV_DEPOSIT_CHECK>().kind;
    CTmDataModel::GetInstance()->log.Log("***  입금 체크 DeSerialize : pRecvData 0x%02X", int{kind});
    checkRestarts_ = kind == Jespar_RECV_DEPOSIT_CHECK::kFinal;
  }
  return RecyclerStore::decoded(answer, rest);
}
