#include "QelTestModule/framework/dispenser-protocols/plonix/plonix_data.h"

CQelPlonix_Data::CQelPlonix_Data() {
  addControlRows();
  addBulkRows();
}

void CQelPlonix_Data::addControlRows() {
  using Request = Plonix_CTRL_SEND_HEAD;
  exchange<Request, Plonix_CTRL_RECV_DISPENSE_COMMAND>(0x40);
  for (const char group : {'C', 'D', 'T'}) {
    command<Request>(group);
    answerAgain<Plonix_CTRL_RECV_DISPENSE_COMMAND>(group);
  }
  for (const Byte type : {'O', 'C', 'N', 'Q', 'H', 'W', 'U', 'Y'})
    exchange<Request, PlonixControlAnswer>('B', kAny, {type});
  for (const Byte type : {'V', 'X'}) exchange<Request, PlonixOneErrorAnswer>('B', kAny, {type});
  exchange<Request, Plonix_CTRL_RECV_CDU_COMMAND_UNIT_SERIAL>('B', kAny, {'z'});
  for (const char group : {'E', 'F', 'I', 'K', 'Q'}) exchange<Request, PlonixControlAnswer>(group);
  for (const char group : {'J', 'U'}) exchange<Request, PlonixOneErrorAnswer>(group);
  exchange<Request, Plonix_CTRL_RECV_COMMON_NOERR>('L');

  command<Request>('G');
  answer<Plonix_CTRL_RECV_TEST_COMMAND_AUTO_DIMMING>('G', kAny, {0x11, 0x13});
  answer<Plonix_CTRL_RECV_TEST_COMMAND_AUTO_SENSOR>('G', kAny, {0x14});
  for (const Byte type : {0x15, 0x16, 0x17}) answer<PlonixControlAnswer>('G', kAny, {type});
  answer<Plonix_CTRL_RECV_TEST_COMMAND_AUTO_CALIBRATION>('G', kAny, {0x20, 0x21});
  answerAgain<Plonix_CTRL_RECV_DISPENSE_COMMAND>('G', kAny, {0x19, 0x23, 0x24});
  answer<PlonixOneErrorAnswer>('G', kAny, {0x70});
  answer<PlonixOneErrorAnswer>('G');

  exchange<Request, PlonixControlAnswer>('H', kAny, {0, 2});
  for (const Byte type : {1, 3}) exchange<Request, PlonixControlAnswer>('H', kAny, {type});
}

void CQelPlonix_Data::addBulkRows() {
  using Command = PlonixBulkCommand;
  exchange<Command, Plonix_BULK_RECV_DISPENSE_COMMAND>('A', 0x40);
  for (const char code : {'C', 'D', 'T'}) {
    command<Command>('A', code);
    answerAgain<Plonix_BULK_RECV_DISPENSE_COMMAND>('A', code);
  }
  for (const Byte type : {'C', 'H', 'O', 'U', 'W', 'Y'}) exchange<Command, PlonixBulkAnswer>('A', 'B', {type});
  for (const char code : {'E', 'F', 'I', 'Q'}) exchange<Command, PlonixBulkAnswer>('A', code);

  command<Command>('A', 'G');
  answer<PlonixBulkAnswer>('A', 'G', {0x11, 0x13});
  for (const Byte type : {0x14, 0x15, 0x16, 0x17, 0x70}) answer<PlonixBulkAnswer>('A', 'G', {type});
  answer<PlonixBulkAnswer>('A', 'G', {0x20, 0x21});
  answerAgain<Plonix_BULK_RECV_DISPENSE_COMMAND>('A', 'G', {0x19, 0x23, 0x24});
  answer<PlonixBulkAnswer>('A', 'G');

  exchange<Command, PlonixBulkAnswer>('A', 0xC1);
  exchange<Command, PlonixBulkAnswer>('A', 0xC2, {'z'});
  exchange<Command, PlonixBulkAnswer>('A', 0xC2);
}
