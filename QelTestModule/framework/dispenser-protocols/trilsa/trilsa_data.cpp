#include "QelTestModule/framework/dispenser-protocols/trilsa/trilsa_data.h"

CQelTrilsa_Data::CQelTrilsa_Data() {
  layout_ = kTrilsaRecords;

  exchange<Trilsa_SEND_INITIALIZE, TrilsaAnswer>('A', '1');
  exchange<Trilsa_SEND_END_DISPENSE, TrilsaAnswer>('A', '3');
  exchange<Trilsa_SEND_CASH_IN_OUT, TrilsaAnswer>('A', '5');
  exchange<Trilsa_SEND_RETRACT_RESERVED, TrilsaAnswer>('A', '6');
  command<Trilsa_SEND_SENSOR_ADJUST>('A', '8');
  answer<TrilsaAnswer>('A', '8', {0x10, 0x20, 0x30});
  for (const Byte type : {0x40, 0x50, 0x70}) answer<TrilsaAnswer>('A', '8', {type});
  exchange<Trilsa_SEND_SHUTTEROPEN, TrilsaAnswer>('A', '9', {0x20});
  exchange<Trilsa_SEND_SHUTTERCLOSE, TrilsaAnswer>('A', '9', {0x10});
  exchange<Trilsa_SEND_SET_CDU_INFO_CST_TYPE, Trilsa_RECV_SET_CDU_INFO_CST_TYPE>('A', 'A', {0x10}, kTrilsaRecords);
  exchange<Wemble_SEND_SET_CDU_INFO_CST_TYPE, Wemble_RECV_SET_CDU_INFO_CST_TYPE>('A', 'A', {0x10}, kWembleRecords);
  exchange<Trilsa_SEND_SET_CDU_INFO_USER_OPTION, Trilsa_RECV_SET_CDU_INFO_USER_OPTION>('A', 'A', {0x20},
                                                                                       kTrilsaRecords);
  exchange<Wemble_SEND_SET_CDU_INFO_USER_OPTION, Wemble_RECV_SET_CDU_INFO_USER_OPTION>('A', 'A', {0x20},
                                                                                       kWembleRecords);
  command<TrilsaCommand>('A', 'B', {0x10, 0x20});
  for (const Byte type : {0x30, 0x40, 0x41, 0x50, 0x60}) command<TrilsaCommand>('A', 'B', {type});
  for (const Byte type : {0x10, 0x20, 0x30, 0x40, 0x50, 0x60}) answer<TrilsaAnswer>('A', 'B', {type});
  command<Trilsa_SEND_DOUBLE_DETECTOR_SENSOR>('A', 'C');
  for (const Byte type : {0x10, 0x20, 0x30}) answer<TrilsaAnswer>('A', 'C', {type});
  command<Trilsa_SEND_NOTE_INFO>('A', 'D', {0x10, 0x20, 0x30});
  command<TrilsaCommand>('A', 'D', {0x40});
  command<Trilsa_SEND_NOTE_INFO_TABLE_DOWNLOAD>('A', 'D', {0x50});
  command<Trilsa_SEND_NOTE_INFO_READ_TABLE>('A', 'D', {0x60});
  for (const Byte type : {0x10, 0x20, 0x30, 0x40, 0x50, 0x60}) answer<TrilsaAnswer>('A', 'D', {type});
  exchange<Trilsa_SEND_ERROR_HISTORY, TrilsaAnswer>('A', 'E');
  commandButNot(0x57);
  exchange<Trilsa_SEND_DELIVERY, TrilsaAnswer>('A', 'G');
  command<Trilsa_SEND_ACCUMULATE_LOG>('A', 'L');
  for (const Byte type : {0x10, 0x20, 0x30}) answer<TrilsaAnswer>('A', 'L', {type});
  command<Trilsa_SEND_DISPENSE_LOG>('A', 'M');
  for (const Byte type : {0x10, 0x20, 0x30, 0x40}) answer<TrilsaAnswer>('A', 'M', {type});
  exchange<Trilsa_SEND_DISPENSE, TrilsaAnswer>('A', 'P');
  exchange<Trilsa_SEND_READ_SENSOR, TrilsaAnswer>('A', 'S');
  exchange<Trilsa_SEND_TEST_COMMAND, Trilsa_RECV_TEST_COMMAND>('A', 'T');
  exchange<Trilsa_SEND_BIN_DOWNLOAD, TrilsaAnswer>('A', 'U');
  exchange<Trilsa_SEND_READ_VERSION, Trilsa_RECV_READ_VERSION>('A', 'V', {}, kTrilsaRecords);
  exchange<Wemble_SEND_READ_VERSION, Wemble_RECV_READ_VERSION>('A', 'V', {}, kWembleRecords);
  for (const Byte type : {0x10, 0x20}) answer<TrilsaAnswer>('A', 'W', {type});
  for (const int ofChannel : {0xC1, 0xC2, 0xEE}) exchange<TrilsaCommand, TrilsaAnswer>('A', ofChannel);

  answer<Trilsa_CTRL_RECV_SENSOR_POLLING>('P');
  answer<Trilsa_CTRL_RECV_RETRY>('q');
}

TrilsaAnswer* CQelTrilsa_Data::detailOfTest() {
  const auto test = textOf(get<Trilsa_RECV_TEST_COMMAND>().fixed.more);
  if (test.starts_with("\x20\x07\x03")) return &testEach;
  if (test.starts_with("\x20\x08\x01")) return &testCrg;
  return nullptr;
}

int CQelTrilsa_Data::decoded(const Row& answer, IDeSerializer&) {
  if (TrilsaAnswer* detail = answer.code == 'T' ? detailOfTest() : nullptr) *detail = get<Trilsa_RECV_TEST_COMMAND>();
  return 1;
}
