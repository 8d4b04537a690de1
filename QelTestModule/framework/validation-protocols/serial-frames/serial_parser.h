// Moves the serial frames of one model between records and the caller's streams: Get reads a reply, Set writes a
// command.
//
//   CQelGorvix_Serial_Parser parser;
//   parser.SetDeSerializer(&reader);
//   Gorvix_SERI_RECV_BCSTOP reply{};
//   if (parser.GetBCStop(&reply)) ...
//
// Operations give 1, or 0 without a record, without the stream, or when the stream ended; what was moved until then
// stays. A model has only the operations that its units know.
#pragma once

#include "QelTestModule/framework/validation-protocols/serial-frames/serial_records.h"

namespace serial_frames {

// Of a command and of its reply.
struct Sizes {
  std::size_t command, reply;
};
inline constexpr Sizes kPlain{15, 19}, kCalibration{15, 29}, kPower{17, 21}, kTraceLog{15, 40'970};
inline constexpr std::size_t kLumethReady = 22, kMultiNoteReply = 23;

struct Model {
  Sizes modeSet, dataWrite, ready;
  std::size_t versionCommand = kPlain.command;
  Form stop = Form::Long, version = Form::Long;
  bool service = true;  // encoder, single note, trace log, numbers of forged notes and of cheques
  bool power = true;    // and notification
  bool multiNote = false;
};

template <const Model& model>
class Parser {
 public:
  void SetSerializer(ISerializer* to) { to_ = to; }
  void SetDeSerializer(IDeSerializer* from) { from_ = from; }

  int GetHeader(Header* record) { return get(record); }
  int GetRecvHeader(ReplyHeader* record) { return get(record); }
  int GetFooter(Footer* record) { return get(record); }
  int SetHeader(Header* record) { return set(record); }
  int SetSendHeader(CommandHeader* record) { return set(record); }
  int SetFooter(Footer* record) { return set(record); }

  int GetInit(Reply<kPlain.reply>* record) { return get(record); }
  int SetRecvInit(Command<kPlain.command>* record) { return set(record); }
  int GetModeSet(Reply<model.modeSet.reply>* record) { return get(record); }
  int SetModeSet(Command<model.modeSet.command>* record) { return set(record); }
  int GetDataWrite(Reply<model.dataWrite.reply>* record) { return get(record); }
  int SetDataWrite(Command<model.dataWrite.command>* record) { return set(record); }
  int GetBCReady(Reply<model.ready.reply>* record) { return get(record); }
  int SetBCReady(Command<model.ready.command>* record) { return set(record); }
  int GetCalibration(Reply<kCalibration.reply>* record) { return get(record); }
  int SetCalibration(Command<kCalibration.command>* record) { return set(record); }

  int GetBCStop(StopReply<model.stop>* record) { return get(record); }
  int GetBCStopNoteInfo(NoteResults* record) { return get(record); }
  int GetBCStopNoteInfoSpec(NoteResult* record) { return get(record); }
  int GetBCStopStatus(CalibrationStatus* record) { return get(record); }
  int SetBCStop(Command<kPlain.command>* record) { return set(record); }

  int GetVersion(VersionReply<model.version>* record) { return get(record); }
  int GetVersionDbInfo(Database<model.version>* record) { return get(record); }
  int GetVersionCInf(Currency* record) { return get(record); }
  int SetVersion(Command<model.versionCommand>* record) { return set(record); }

  // clang-format off
  int GetBCEncoder(Reply<kPlain.reply>* record) requires(model.service) { return get(record); }
  int SetBCEncoder(Command<kPlain.command>* record) requires(model.service) { return set(record); }
  int GetBCNote(Reply<kPlain.reply>* record) requires(model.service) { return get(record); }
  int SetBCNote(Command<kPlain.command>* record) requires(model.service) { return set(record); }
  int GetBCTraceLog(Reply<kTraceLog.reply>* record) requires(model.service) { return get(record); }

  int GetSerialNoWrite(NumbersReply<ForgedNumbers>* record) requires(model.service) { return get(record); }
  int GetSerialNoWriteForge(ForgedNumbers* record) requires(model.service) { return get(record); }
  int GetSerialNoWriteForgeSpec(ForgedNumber* record) requires(model.service) { return get(record); }
  int SetSerialNoWrite(ForgedNumbersCommand* record) requires(model.service) { return set(record); }
  int SetSerialNoWriteForge(ForgedNumbers* record) requires(model.service) { return set(record); }
  int SetSerialNoWriteForgeSpec(ForgedNumber* record) requires(model.service) { return set(record); }

  int GetCheckNoWrite(NumbersReply<ChequeNumbers>* record) requires(model.service) { return get(record); }
  int GetCheckNoWriteCheck(ChequeNumbers* record) requires(model.service) { return get(record); }
  int GetCheckNoWriteCheckSpec(ChequeNumber* record) requires(model.service) { return get(record); }
  int SetCheckNoWrite(ChequeNumbersCommand* record) requires(model.service) { return set(record); }
  int SetCheckNoWriteCheck(ChequeNumbers* record) requires(model.service) { return set(record); }
  int SetCheckNoWriteCheckSpec(ChequeNumber* record) requires(model.service) { return set(record); }

  int GetBCNotify(Reply<kPlain.reply>* record) requires(model.power) { return get(record); }
  int SetBCNotify(Command<kPlain.command>* record) requires(model.power) { return set(record); }
  int GetBCPowerOn_Off(Reply<kPower.reply>* record) requires(model.power) { return get(record); }
  int SetBCPowerOn_Off(Command<kPower.command>* record) requires(model.power) { return set(record); }

  int SetBCReadyLumeth(Command<kLumethReady>* record) requires(model.multiNote) { return set(record); }
  int GetMultiNoteInfo(Reply<kMultiNoteReply>* record) requires(model.multiNote) { return get(record); }
  // These two leave the sum in the table. A count above its list gives 0, and nothing is written.
  int SetWithdMultiTable(DenominationTable* record) requires(model.multiNote) {
    return record && record->addUp() && set(record);
  }
  int SetMultiNoteInfo(MultiNoteCommand* record) requires(model.multiNote) {
    return record && record->table.addUp() && set(record);
  }
  // clang-format on

 private:
  int get(auto* record) { return RecordReader().DeSerialize(from_, record); }
  int set(auto* record) { return RecordWriter().Serialize(to_, record); }

  ISerializer* to_ = nullptr;
  IDeSerializer* from_ = nullptr;
};

}  // namespace serial_frames
