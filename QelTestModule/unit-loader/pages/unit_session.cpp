#include "QelTestModule/unit-loader/pages/unit_session.h"

#include <filesystem>
#include <utility>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/unit-loader/engine_start.h"
#include "platform/text.h"

namespace {

constexpr std::size_t kMostUnits = 30;
constexpr Byte kBulkClass = 'A';
constexpr std::chrono::seconds kTakenFilesStay{5};
constexpr std::chrono::seconds kBetweenReads{1};  // at once, a unit that keeps refusing would flood the log

// What the session's timers post.
enum : std::uint32_t { kRemoveTakenFiles = 1, kReadCheckerVersion, kReadModules };

void logReason(const std::string& reason) { CTmDataModel::GetInstance()->log.Log("%s: %s", kToolName, reason); }

std::string withReason(const std::string& text, const std::string& reason) {
  return reason.empty() ? text : text + "\r\n\r\n" + reason;
}

}  // namespace

UnitSession::UnitSession(std::vector<std::string> models, Hooks hooks, const ArgumentWaits& argumentWaits)
    : models_(std::move(models)), hooks_(std::move(hooks)), argumentWaits_(argumentWaits) {
  for (const std::string& model : models_)
    if (IsSupportedUnit(model) && units_.size() < kMostUnits) units_.push_back(model);
  engine_.showMessage = [this](const std::string& text) { hooks_.tell("ERROR", text); };
}

UnitSession::~UnitSession() {
  argTest_.reset();
  disconnect();
  engine_.showMessage = nullptr;
}

void UnitSession::chooseUnit(int row) {
  if (isBusy() || row < 1 || row > std::ssize(units_)) return;
  const std::string& unit = units_[row - 1];
  disconnect();
  chosenRow_ = row;
  if (files_.choices().word != unit) {
    files_ = filesFor(downloadChoicesOf(unit));
    databases_ = DatabaseList(files_.choices().databases);
    modules_ = ModuleTable(unitRowOf(unit)->eeprom);
  }
  engineWindow_.emplace([this](const Message& message) { return handleEngine(message), 0; });
  InitializeEngine(engine_, unit, SendMode::Queued, *engineWindow_);  // when it fails, no unit connects
  engine_.GetCountryNameByArray(modules_.countries);
  modules_.countries.emplace(modules_.countries.begin(), kManyCountries);
  hooks_.changed();
}

DownloadList UnitSession::filesFor(const DownloadChoices& choices) {
  return {choices,
          [this](const ListedFile& file) { return engine_.GetVersionString(file.board, file.type, file.name); }};
}

void UnitSession::disconnect() {
  engine_.Finalize();
  engineWindow_.reset();
  waitingReads_.clear();
  connected_ = appeared_ = {};
}

void UnitSession::begin(Owner owner) {
  owner_ = owner;
  sent_ = {};
}

void UnitSession::end() { owner_ = Owner::Nobody; }

// The download page.

// The unit may have left while the operator chose the files; they are listed all the same.
void UnitSession::load(std::span<const std::string> paths) {
  if (isBusy() || chosenRow_ == 0) return;
  std::string refused;
  for (const std::string& name : files_.add(paths)) refused += name + "\r\n";
  if (!refused.empty()) hooks_.tell("Fail to load", refused);
  hooks_.changed();
}

void UnitSession::toggleFile(int row) {
  if (!isBusy()) files_.toggle(row);
  hooks_.changed();
}

void UnitSession::chooseBoard(int row, const std::string& board) {
  if (!isBusy()) files_.setBoard(row, board);
  hooks_.changed();
}

void UnitSession::chooseType(int row, const std::string& type) {
  if (!isBusy()) files_.setType(row, type);
  hooks_.changed();
}

void UnitSession::removeFiles() {
  if (canUseFiles()) files_.removeChecked();
  hooks_.changed();
}

void UnitSession::download() {
  if (!canUseFiles()) return;
  if (const int row = files_.firstDuplicate())
    return hooks_.tell("Error", formatted("Find the same B/D, E/P types of files on Download list. (Row:%d)", row));

  begin(Owner::Download);
  files_.clearResults();
  for (const ListedFile& file : files_.rows()) {
    if (!file.checked) continue;
    const bool rests = files_.rests(file.path);
    std::string why = file.path + (rests ? " is for a unit that is not connected" : " is still being written");
    if (rests && engine_.DownloadBin(file.path, file.board, file.type, &why) == kDownloadSent) {
      queuedFiles_.push_back({file.path, unitOfBoard(file.board).value_or(kMainUnit)});
    } else {
      logReason(why);
      files_.setResult(file.path, ListedFile::kFailed);
    }
  }
  if (std::ranges::count(queuedFiles_, kSubUnit, &QueuedFile::unit) != 0) engine_.RebootCommandToTibrant();
  if (queuedFiles_.empty()) endDownload();
  hooks_.changed();
}

void UnitSession::endDownload() {
  for (const QueuedFile& file : std::exchange(queuedFiles_, {})) files_.setResult(file.path, ListedFile::kFailed);
  end();
  hooks_.after(kTakenFilesStay, [window = ownWindow_.id(), download = ++downloads_] {
    MessageWindow::post(window, {kRemoveTakenFiles, download});
  });
}

// The database page.

void UnitSession::toggleDatabase(int row) {
  if (!isBusy() && databases_.hasBoxes()) databases_.toggle(row);
  hooks_.changed();
}

void UnitSession::deleteDatabases() {
  if (!canDeleteDatabases()) return;
  queuedDeletions_.clear();
  for (const ListedDatabase& database : databases_.rows())
    if (database.checked && engine_.DeleteDBonBC(static_cast<Byte>(database.number))) {
      const auto& [country, version, type] = database.texts;
      queuedDeletions_.push_back(formatted("%s %s %s", country, version, type));
    }
  if (queuedDeletions_.empty()) return;

  begin(Owner::Deletion);
  engine_.RebootCommandToTibrant();
  // Its answer ends the deletion. A checker that refuses to restart, or never returns, would not be asked otherwise.
  engine_.VersionRead(kSubUnit);
  hooks_.changed();
}

// The module page.

void UnitSession::toggleModule(int column, int row) {
  if (!isBusy()) modules_.toggle(column, row);
  hooks_.changed();
}

void UnitSession::editModule(int column, int row, const std::string& text) {
  if (!isBusy()) modules_.setText(column, row, text);
  hooks_.changed();
}

void UnitSession::writeModules() {
  const auto values = modules_.chosenValues();
  if (!canWriteModules() || values.empty()) return;
  begin(Owner::ModuleWrite);
  engine_.SetReadyForWriteEEPROM();
  for (const auto& [column, row, text] : values) engine_.SetDataForWriteEEPROM(column, row, text);
  if (!engine_.WriteEEPROM()) giveUp();
  hooks_.changed();
}

// "Arg. Test"

std::optional<std::string> UnitSession::argTestQuestion(const std::string& line) const {
  const auto arguments = ParseArguments(line);
  if (!arguments) {
    hooks_.tell(kToolName, withReason(argErrorText(kArgLoadingFail), "-U:, -C: or -S: is missing"));
    return std::nullopt;
  }
  return formatted(
      "Check argument. If it is OK, click 'Yes' button.\r\n\r\n"
      "UNIT : %s\r\nCOMMAND : %s\r\nSUB COMMAND : %s\r\nVALUE : %s",
      arguments->unit, arguments->command, arguments->subCommand, arguments->value);
}

void UnitSession::runArgTest(const std::string& line) {
  const auto arguments = ParseArguments(line);
  if (isBusy() || !arguments) return;
  disconnect();
  begin(Owner::ArgTest);
  if (const auto refusal = refusalOfUnit(arguments->unit, models_); !refusal.empty())
    endArgTest(kArgWrongUnit, refusal);
  else
    argTest_.emplace(*arguments, argumentWaits_).start(ownWindow_.id());
  hooks_.changed();
}

void UnitSession::endArgTest(int result, const std::string& reason) {
  if (!reason.empty()) logReason(argErrorText(result) + ": " + reason);
  result_ = result;
  end();
  hooks_.tell(kToolName, withReason(argErrorText(result), reason));
}

// Messages.

void UnitSession::handleOwn(const Message& message) {
  if (message.number == kRemoveTakenFiles && message.first == downloads_) files_.removeTaken();
  if (message.number == WM_ARG_COMMAND_END) {
    endArgTest(argTest_->result(), argTest_->reason());
    argTest_.reset();
  }
  hooks_.changed();
}

void UnitSession::handleEngine(const Message& message) {
  switch (message.number) {
    case WM_TM_MAIN_OPEN: setConnected(kMainUnit, true); break;
    case WM_TM_SUB_OPEN: setConnected(kSubUnit, true); break;
    case WM_TM_MAIN_CLOSE: setConnected(kMainUnit, false); break;
    case WM_TM_SUB_CLOSE: setConnected(kSubUnit, false); break;
    case WM_TM_MAIN_SEND: sent_[kMainUnit] = true; return;
    case WM_TM_SUB_SEND: sent_[kSubUnit] = true; return;
    case WM_TM_MAIN_RECV: take(kMainUnit, message); break;
    case WM_TM_SUB_RECV: take(kSubUnit, message); break;
    case WM_TM_COMM_STATE: giveUp(); break;
    case WM_TM_MAIN_MESSAGE:  // the secure channel was refused
      result_ = kArgErrorResponse;
      giveUp();
      disconnect();
      break;
    // A unit that has left meanwhile is asked when it returns.
    case kReadCheckerVersion:
      if (waitingReads_.erase(message.number) && isConnected(kSubUnit)) engine_.VersionRead(kSubUnit);
      return;
    case kReadModules:
      if (waitingReads_.erase(message.number) && isConnected(kMainUnit)) engine_.ReadEEPROM();
      return;
    default: return;
  }
  hooks_.changed();
}

void UnitSession::setConnected(UnitNumber unit, bool connected) {
  connected_[unit] = connected;
  appeared_[unit] |= connected;
  if (connected) engine_.VersionRead(static_cast<Byte>(unit));
}

// The engine has dropped its queue: no answer comes to what was in it.
void UnitSession::giveUp() {
  const std::string reason = whatFailed();
  if (!reason.empty()) logReason(reason);
  if (isBusy()) engine_.Stop(0);  // the owner may have queued more before it heard of this
  if (owner_ == Owner::Download) endDownload();
  end();
  hooks_.tell("Error", withReason("Communication Error", reason));
}

// What the operator waited for, and why it didn't come. Empty when nobody waited and no reason is known.
std::string UnitSession::whatFailed() const {
  const auto because = [this](const std::string& what, UnitNumber unit) {
    const std::string why = engine_.failureOf(unit);
    return what + ": " + (!why.empty() ? why : sent_[unit] ? "no answer" : "not sent");
  };
  switch (owner_) {
    case Owner::Download: {
      const auto& [path, unit] = queuedFiles_.front();
      return because(std::filesystem::path(path).filename(), unit);
    }
    case Owner::Deletion: return because(queuedDeletions_.empty() ? "Restart" : queuedDeletions_.front(), kSubUnit);
    case Owner::ModuleWrite: return because("EEPROM Write", kMainUnit);
    default: break;
  }
  std::string reasons;
  for (const UnitNumber unit : {kMainUnit, kSubUnit})
    if (appeared_[unit] && !engine_.failureOf(unit).empty())
      reasons += (reasons.empty() ? "" : "\r\n") + because(unit == kMainUnit ? "Main" : "BC", unit);
  return reasons;
}

// Through the engine's window, so that the read is dropped with it.
void UnitSession::askAgain(std::uint32_t read) {
  if (!waitingReads_.insert(read).second) return;
  hooks_.after(kBetweenReads, [window = engineWindow_->id(), read] { MessageWindow::post(window, {read}); });
}

// Answers. The engine sends its next command only when this one's message was handled.

void UnitSession::take(UnitNumber unit, const Message& message) {
  const auto low = [](std::uint64_t value) { return static_cast<Byte>(value); };
  if (low(message.first) != kBulkClass) return;
  const Reply reply{unit, low(message.first >> 16), low(message.second), low(message.second >> 16)};
  if (is(reply, kDownloadReply)) takeDownload(reply);
  if (is(reply, kNoteTableReply)) takeNoteTable(reply);  // also the answer to its download
  if (is(reply, kVersionReply)) unit == kMainUnit ? takeMainVersion() : takeCheckerVersion(reply);
  if (is(reply, kEepromRead)) takeModules();
  if (is(reply, kEepromWritten)) takeWrite(reply);
}

bool UnitSession::is(const Reply& reply, ReplyKind kind) const {
  return engine_.CheckBulkMI(static_cast<Byte>(reply.unit), kind, reply.code, reply.SC0, reply.SC1) != 0;
}

Byte UnitSession::statusOf(const Reply& reply) const {
  return engine_.GetStatusCode(static_cast<Byte>(reply.unit), kBulkClass, reply.code, reply.SC0, reply.SC1);
}

std::string UnitSession::errorOf(const Reply& reply) const {
  return engine_.GetErrorCode(static_cast<Byte>(reply.unit), kBulkClass, reply.code, reply.SC0, reply.SC1);
}

// For people; empty for a good reply.
std::string UnitSession::refusalIn(const Reply& reply) const {
  const Byte status = statusOf(reply);
  if (isGoodStatus(status)) return {};
  const std::string error = errorOf(reply);
  return error.empty() ? printable(std::span(&status, 1)) : error;
}

// A deletion is answered with the code of a download.
void UnitSession::takeDownload(const Reply& reply) {
  const std::string refusal = refusalIn(reply);
  if (answers(Owner::Deletion, reply) && reply.unit == kSubUnit && !queuedDeletions_.empty()) {
    if (!refusal.empty()) hooks_.tell("Error Code", queuedDeletions_.front() + " was not deleted: " + refusal);
    queuedDeletions_.pop_front();
  }
  if (!answers(Owner::Download, reply) || reply.unit != queuedFiles_.front().unit) return;

  const std::string path = queuedFiles_.front().path, error = errorOf(reply);
  if (!refusal.empty()) logReason(path + " was refused with " + refusal);
  files_.setResult(path, refusal.empty() ? ListedFile::kTaken : error.empty() ? ListedFile::kFailed : error);
  queuedFiles_.pop_front();
  if (queuedFiles_.empty()) endDownload();
}

void UnitSession::takeMainVersion() {
  files_.versionText = engine_.GetVersionString(kMainUnit, 0);
  files_.readUnitVersions();
  if (databases_.form() == DatabaseForm::NoteTable) engine_.InquiryDatabase(kMainUnit);
  engine_.ReadEEPROM();
}

void UnitSession::takeCheckerVersion(const Reply& reply) {
  if (owner_ == Owner::Deletion && queuedDeletions_.empty()) end();
  files_.readUnitVersions();
  databases_.clear();
  if (!isGoodStatus(statusOf(reply))) return askAgain(kReadCheckerVersion);

  for (int slot = 0; slot < DatabaseList::kMostDatabases; ++slot) {
    int number = 0;
    std::string country, version, type, currency;
    if (engine_.GetStatusDBonBC(slot, number, country, version, type, currency))
      databases_.put({number, {country, version, type}});
  }
  databases_.versionText = engine_.GetVersionString(kSubUnit, 0);
}

void UnitSession::takeNoteTable(const Reply& reply) {
  databases_.clear();
  if (statusOf(reply) != 'O') return;
  databases_.versionText = engine_.GetVersionString(kMainUnit, 1);
  engine_.ParseNoteTableForCDU(reply.SC0);
  for (int entry = 0; entry < DatabaseList::kMostNotes; ++entry) {
    std::string id;
    std::uint16_t accepted = 0;
    Byte status = 0;
    if (engine_.GetStatusDBonCDU(entry, id, accepted, status) && !id.empty())
      databases_.put({entry + 1, {id, std::to_string(accepted), formatted("0x%02x", int(status))}});
  }
}

void UnitSession::takeModules() {
  if (!engine_.CheckReadEEPROM()) return askAgain(kReadModules);
  modules_.reload([this](int column, int row) { return engine_.GetDataFromEEPROM(column, row); });
}

void UnitSession::takeWrite(const Reply& reply) {
  if (!answers(Owner::ModuleWrite, reply)) return;
  end();
  const std::string refusal = refusalIn(reply);
  refusal.empty() ? hooks_.tell("EEPROM Write", "Success") : hooks_.tell("Error Code", refusal);
}
