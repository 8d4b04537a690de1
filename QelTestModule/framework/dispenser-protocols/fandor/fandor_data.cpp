#include "QelTestModule/framework/dispenser-protocols/fandor/fandor_data.h"

namespace {

template <class Stream>
int moveBlock(Stream* stream, void* bytes, int count) {
  if (!stream || !bytes || count < 0) return 0;
  Wire wire(*stream);
  wire.block(bytes, count);
  return wire.ok();
}

}  // namespace

int CQelFandor_Serializer::Serialize(ISerializer* to, void* bytes, int count) { return moveBlock(to, bytes, count); }
int CQelFandor_DeSerializer::DeSerialize(IDeSerializer* from, void* bytes, int count) {
  return moveBlock(from, bytes, count);
}

CQelFandor_Data::CQelFandor_Data() {
  layout_ = kFandorRecords;
  refusesUnknownKeys_ = true;

  exchange<Fandor_SEND_LIFE_TEST, Fandor_RECV_LIFE_TEST>('A', 'B');
  exchange<Fandor_SEND_DISPENSE, Fandor_RECV_DISPENSE>('A', 'C');
  commandAgain<Fandor_SEND_DISPENSE>('A', 'D');
  answerAgain<Fandor_RECV_DISPENSE>('A', 'D');
  exchange<Fandor_SEND_INITIALIZE, Fandor_RECV_INITIALIZE>('A', 'I');
  exchange<Fandor_SEND_SET_CDU_INFORMATION, Fandor_RECV_SET_CDU_INFORMATION>('A', 'M');
  exchange<Fandor_SEND_SET_NOTE_INDEX, Fandor_RECV_SET_NOTE_INDEX>('A', 'P');
  command<Fandor_SEND_TEST_DISPENSE>('A', 'R');
  answerAgain<Fandor_RECV_DISPENSE>('A', 'R');
  command<Fandor_SEND_READ_SENSOR>('A', 'S');
  answer<Fandor_RECV_READ_SENSOR>('A', 'S', {}, kFandorRecords);
  answer<Ruskel_RECV_READ_SENSOR>('A', 'S', {}, kRuskelRecords);

  command<Fandor_SEND_TEST_MODE>('A', 'T');
  answer<Fandor_RECV_TEST_MODE_DISPENSE_SENSOR_INFO>('A', 'T', {'B'}, kFandorRecords);
  answer<Ruskel_RECV_TEST_MODE_DISPENSE_SENSOR_INFO>('A', 'T', {'B'}, kRuskelRecords);
  answer<Fandor_RECV_TEST_MODE_DOUBLE_SENSOR1>('A', 'T', {'D'}, kFandorRecords);
  answer<Ruskel_RECV_TEST_MODE_DOUBLE_SENSOR1>('A', 'T', {'D'}, kRuskelRecords);
  answer<Fandor_RECV_TEST_MODE_DOUBLE_SENSOR2>('A', 'T', {'E'}, kFandorRecords);
  answer<Ruskel_RECV_TEST_MODE_DOUBLE_SENSOR2>('A', 'T', {'E'}, kRuskelRecords);
  answer<Fandor_RECV_TEST_MODE_SENSOR_LOG>('A', 'T', {'L'});
  answer<Fandor_RECV_TEST_MODE_DISPENSE_INFO>('A', 'T', {'R'}, kFandorRecords);
  answer<Ruskel_RECV_TEST_MODE_DISPENSE_INFO>('A', 'T', {'R'}, kRuskelRecords);

  command<Fandor_SEND_BIN_DOWNLOAD_START>('A', 'U', {1});
  command<Fandor_SEND_BIN_DOWNLOAD_DATA>('A', 'U', {2});
  command<Fandor_SEND_BIN_DOWNLOAD_END>('A', 'U', {4});
  answer<Fandor_RECV_BIN_DOWNLOAD>('A', 'U');
  exchange<Fandor_SEND_READ_VERSION, Fandor_RECV_READ_VERSION>('A', 'V');
  exchange<Fandor_SEND_WIPE_CS13, Fandor_RECV_WIPE_CS13>('A', 'W');

  exchange<Ruskel_SEND_COMMON_DATA, Ruskel_RECV_COMMON_DATA>('A', 0xC1);
  commandAgain<Ruskel_SEND_COMMON_DATA>('A', 0xC2);
  answerAgain<Ruskel_RECV_COMMON_DATA>('A', 0xC2);
  exchange<Ruskel_SEND_COMMON_DATA, Ruskel_RECV_COMMON_DATA>('A', 0xEE);
}

int CQelFandor_Data::Parse_Send(ISerializer* to, Byte command, Byte type, Byte) {
  return CommandStore::Parse_Send(to, 'A', command, type);
}

// Frames of the secure channel are never saved, so none is loaded.
int CQelFandor_Data::Parse_Send(IDeSerializer* from, Byte command, Byte type, Byte) {
  const Row* row = findCommand('A', command, type);
  if (!row || *row->record->type == typeid(Ruskel_SEND_COMMON_DATA)) return 0;
  return moveBlock(from, row->bytes().data(), static_cast<int>(row->bytes().size()));
}

int CQelFandor_Data::Parse_Recv(IDeSerializer* from, Byte command, Byte subCommand, Byte model, Byte) {
  return readAnswer(from, 'A', command, subCommand, model == kFandorRecords ? kFandorRecords : kRuskelRecords);
}
