// Commands: how one is built from its record and sent, and the operations that clients ask for.
#include <cerrno>
#include <filesystem>
#include <fstream>
#include <mutex>

#include "QelTestModule/engine/test_module.h"
#include "QelTestModule/framework/base/data_model.h"
#include "platform/files.h"
#include "platform/serial_frame.h"
#include "platform/text.h"

namespace {

constexpr std::size_t kLongestFrame = 0xFFFFFF;  // lengths on the wire have 24 bits
constexpr const char* kTooLarge = "is too large: a download holds less than 16 MiB";

// The head behind the bulk head tells code and length once more.
void fillDataHead(const UnitRow& unit, const CommandStore::Row& command, Byte code, std::size_t size) {
  auto* head = static_cast<Byte*>(command.record->dataHead);
  if (unit.dataHead == 0 || !head) return;
  const std::span bytes(head, unit.dataHead);
  bytes[unit.dataHead - 4] = 1;
  bytes[unit.dataHead - 3] = code;
  putNumber(bytes, unit.dataHead - 2, 2, static_cast<std::uint32_t>(size - 12 - unit.dataHead));
}

std::optional<std::vector<Byte>> imageIn(const std::string& path, std::string& why) {
  const auto state = FileState::of(path);
  std::error_code error;
  const auto size = std::filesystem::file_size(path, error);  // fails for a folder, too
  if (error) {
    why = error == std::errc::no_such_file_or_directory ? "is missing" : "can't be read: " + error.message();
    return std::nullopt;
  }
  if (size > kLongestFrame) return why = kTooLarge, std::nullopt;
  if (size == 0) return why = "is empty", std::nullopt;
  std::vector<Byte> image(size);
  errno = EIO;  // of a file that has shrunk meanwhile
  std::ifstream file(path, std::ios::binary);
  if (!file.read(reinterpret_cast<char*>(image.data()), std::ssize(image)))
    return why = "can't be read: " + std::generic_category().message(errno), std::nullopt;
  // Then this may be half an image, which a unit might take.
  if (FileState::of(path) != state) return why = "is still being written", std::nullopt;
  return image;
}

std::string fileNameOf(const std::string& path) { return path.substr(path.find_last_of("/\\") + 1); }

}  // namespace

std::optional<TRAN_DATA_EX> CQelTestModule_BL::build(int unit, const CommandKey& key) {
  const Unit* to = unitOf(unit);
  const auto failed = [&] {
    CTmDataModel::GetInstance()->log.Log("%s 송신전문 PARSING ERROR: CTRL MI: 0x%02X, BULK MI:0x%02X, SC: 0x%02X",
                                         to ? to->row->word : "Unknown", int(key.CtrlMI), int(key.BulkMI),
                                         int(key.SC0));
    return std::nullopt;
  };
  if (!to) return failed();
  if (!to->store) return std::nullopt;
  CommandStore& store = *to->store;
  CCountingSerializer counter;
  bool good = store.Parse_Send(&counter, key.CtrlMI, key.BulkMI, key.SC0) == 1;
  std::vector<Byte> bytes(static_cast<std::size_t>(counter.GetSerializedBytes()));
  if (good && !bytes.empty()) {
    const auto* command = store.findCommand(key.CtrlMI, key.BulkMI, key.SC0);
    fillDataHead(*to->row, *command, key.BulkMI, bytes.size());
    CSerializer writer(bytes.data(), static_cast<int>(bytes.size()));
    good = store.Parse_Send(&writer, key.CtrlMI, key.BulkMI, key.SC0) == 1;
  }
  if (!good) return failed();
  TRAN_DATA_EX data{.handle = to->handle, .CtrlMI = key.CtrlMI, .BulkMI = key.BulkMI, .SC = {key.SC0, key.SC1, 0}};
  (key.CtrlMI == 'A' ? data.bulkData : data.controlData) = std::move(bytes);
  return data;
}

// Direct: true when the unit answered. Queued: true when the command could be built.
bool CQelTestModule_BL::send(int unit, const CommandKey& key, std::unique_lock<std::mutex> filling) {
  auto data = build(unit, key);
  filling.unlock();
  if (!data) return false;
  const Unit& to = *unitOf(unit);
  auto restart = restartAfter(*to.row, key);
  restart.unit = restart.unit && main_.connected;
  restart.checker = restart.checker && checker_.connected;
  CommandSender::Command command{.unit = unit,
                                 .data = std::move(*data),
                                 .limit = isSlow(*to.row, key) ? waits.slowAnswer : waits.answer,
                                 .restart = restart};
  if (!queued_) return sender_->send(std::move(command));
  sender_->post(std::move(command));
  return true;
}

// Called by the sender.
bool CQelTestModule_BL::write(TRAN_DATA_EX& command) {
  if (command.handle == main_.handle && command.BulkMI == kEepromCode)
    eepromMode_ = static_cast<Byte>(numberAt(command.bulkData, kEepromMode, 1));
  return transport_ && transport_->write(command);
}

void CQelTestModule_BL::MakeBCC(const Byte* bytes, int length, Byte& bcc) {
  bcc = xorOf({bytes, static_cast<std::size_t>(std::max(length, 0))});
}

int CQelTestModule_BL::DownloadBin(const std::string& file, const std::string& board, const std::string& kind,
                                   std::string* why) {
  const auto refuse = [&](const std::string& reason) {
    if (why) *why = file + " " + reason;
    return kDownloadRefused;
  };
  std::string unread;
  auto image = imageIn(file, unread);
  if (!image) return refuse(unread);
  const std::shared_lock inUse(life_);
  const auto boardName = upperCase(board), kindName = upperCase(kind);
  const int number = boardName == "BC" ? kSubUnit : kMainUnit;
  Unit& unit = *unitOf(number);
  if (!unit.connected || !unit.store) return kDownloadNotConnected;

  const UnitRow& row = *unit.row;
  const auto* program = downloadRowOf(row, boardName, kindName);
  const auto name = fileNameOf(file);
  const auto* command = program ? unit.store->findCommand('A', program->code, program->program) : nullptr;
  if (!command || !command->record->data)
    return refuse(formatted("has no place: the %s has no program %s %s", row.word, board, kind));
  if (const auto fault = faultOfName(row, program->code, name); !fault.empty()) return refuse(fault);
  if (!isForVariant(unit, name))
    return refuse(formatted("is misnamed: this %s takes only files with %s in their name", row.word, row.variantFile));
  std::unique_lock filling(filling_);
  command->record->clear();
  CCountingSerializer aroundImage;
  unit.store->Parse_Send(&aroundImage, 'A', program->code, program->program);
  if (image->size() + static_cast<std::size_t>(aroundImage.GetSerializedBytes()) > kLongestFrame)
    return refuse(kTooLarge);
  if (program->told) fill(command->bytes(), row.downloadFill, program->program, image->size());
  *command->record->data = std::move(*image);
  if (send(number, {'A', program->code, program->program, row.downloadSC1}, std::move(filling))) return kDownloadSent;
  return queued_ ? refuse("can't be put into a command") : kDownloadUnanswered;
}

// Some variants of a checker take only files that bear their name; the last version answer tells the variant.
bool CQelTestModule_BL::isForVariant(const Unit& unit, const std::string& file) const {
  constexpr std::size_t kVariantPlace = 25;
  const UnitRow& row = *unit.row;
  if (row.variantFile.empty()) return true;
  const auto* answer = versionAnswerOf(unit);
  const bool variant = answer && answer->at(kVariantPlace) == '2' && answer->at(kVariantPlace + 1) == '4';
  return !variant || upperCase(file).find(row.variantFile) != std::string::npos;
}

int CQelTestModule_BL::CheckBulkMI(Byte unit, int kind, Byte BulkMI, Byte SC0, Byte) const {
  const std::shared_lock inUse(life_);
  const Unit* of = unitOf(unit);
  return of && of->row && isReplyOf(*of->row, kind, BulkMI, SC0, eepromMode_);
}

int CQelTestModule_BL::RebootCommandToTibrant() {
  const std::shared_lock inUse(life_);
  return checker_.connected && checker_.row &&
         send(kSubUnit, {checker_.row->restartRequest}, std::unique_lock(filling_));
}

int CQelTestModule_BL::IsTraceLogPacket(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
  const std::shared_lock inUse(life_);
  return main_.connected && main_.row && isTraceLog(*main_.row, {CtrlMI, BulkMI, SC0});
}

// The unit's own log of what went before; it lands in the communication log.
bool CQelTestModule_BL::sendTraceLog() {
  constexpr std::size_t kBytePlace = 12;
  if (!main_.connected || !main_.row || main_.row->trace.code == 0) return false;
  const auto [code, type] = main_.row->trace;
  const auto* command = main_.store->findCommand('A', code, type);
  if (!command) return false;
  std::unique_lock filling(filling_);
  command->record->clear();
  if (main_.row->traceByte) command->bytes()[kBytePlace] = main_.row->traceByte;
  return send(kMainUnit, {'A', code, type}, std::move(filling));
}

int CQelTestModule_BL::VersionRead(Byte unit) {
  const std::shared_lock inUse(life_);
  return sendVersionRead(unit);
}

bool CQelTestModule_BL::sendVersionRead(int unit) {
  const Unit* to = unitOf(unit);
  if (!to || !to->store) return false;
  const auto [code, type] = to->row->version;
  const auto* command = to->store->findCommand('A', code, type);
  if (!command) return false;
  std::unique_lock filling(filling_);
  if (!to->row->serial) command->record->clear();
  fill(command->bytes(), to->row->versions->command);
  if (to->row->serial) return false;  // the frame is only made ready
  if (!send(unit, {'A', code, type}, std::move(filling))) return false;
  if (unit == kMainUnit) sendTraceLog();
  return true;
}
