#include "QelTestModule/unit-loader/argument_command.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <set>
#include <utility>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/unit-loader/engine_start.h"
#include "QelTestModule/unit-loader/file_names.h"
#include "platform/files.h"
#include "platform/text.h"
#include "platform/worker.h"

namespace fs = std::filesystem;

namespace {

// In capital letters, without empty ones. Those that a command may have and this text lacks are empty.
std::vector<std::string> partsOf(std::string_view text, char separator) {
  constexpr std::size_t kMost = 4;
  std::vector<std::string> parts;
  for (std::size_t begin = 0; begin < text.size();) {
    const auto end = std::min(text.find(separator, begin), text.size());
    if (end > begin) parts.push_back(upperCase(text.substr(begin, end - begin)));
    begin = end + 1;
  }
  parts.resize(std::max(parts.size(), kMost));
  return parts;
}

const char* nameOf(UnitNumber unit) { return unit == kMainUnit ? "main unit" : "bill checker"; }

// "THIS\fw" lies below the application folder.
std::string pathFrom(std::string_view value) {
  const std::string path = nativePath(value);
  const bool here = sameText(path.substr(0, 4), "THIS") && (path.size() == 4 || path[4] == '/');
  return here ? CTmDataModel::GetInstance()->GetAppPath().string() + path.substr(4) : path;
}

// Half a copy, by the endings that browsers and copying programs give it, or what was to come with an image.
bool isNoImage(std::string_view name) {
  constexpr std::string_view kEndings[] = {".PART", ".FILEPART", ".CRDOWNLOAD", ".TMP", ".MD5", ".SHA256", ".SIG"};
  return std::ranges::any_of(kEndings, [&](auto ending) { return upperCase(name).ends_with(ending); });
}

int versionResult(std::string_view digits) {
  constexpr int kLongest = 999'999'999;
  return kArgVersion + std::clamp(leadingNumber(digits), 0, kLongest);
}

}  // namespace

ArgumentCommand::ArgumentCommand(Arguments arguments, const ArgumentWaits& waits)
    : arguments_(std::move(arguments)), waits_(waits) {}

ArgumentCommand::~ArgumentCommand() {
  if (thread_.joinable()) end(kArgNoResponse, "given up");
}

void ArgumentCommand::start(int owner) {
  owner_ = owner;
  if (!InitializeEngine(engine_, arguments_.unit, SendMode::Direct, window_))
    return end(kArgConnectFail, "the engine could not be prepared for it");
  thread_ = std::jthread([this] {
    const auto result = static_cast<std::uint64_t>(run());
    MessageWindow::post(window_.id(), {WM_ARG_COMMAND_END, result});
  });
}

std::int64_t ArgumentCommand::handle(const Message& message) {
  const auto opened = [this](UnitNumber unit) {
    {
      const std::lock_guard lock(mutex_);
      opened_[unit] = true;
    }
    changed_.notify_all();
  };
  switch (message.number) {
    case WM_TM_MAIN_OPEN: opened(kMainUnit); break;
    case WM_TM_SUB_OPEN: hasChecker_ = true, opened(kSubUnit); break;
    case WM_TM_MAIN_CLOSE: closed(kMainUnit); break;
    case WM_TM_SUB_CLOSE: closed(kSubUnit); break;
    case WM_TM_MAIN_MESSAGE: end(kArgErrorResponse, "no secure channel" + because(kMainUnit)); break;
    case WM_ARG_COMMAND_END: end(static_cast<int>(message.first), ""); break;
    default: break;
  }
  return 0;
}

void ArgumentCommand::closed(UnitNumber unit) {
  if (watched_ == unit && !restartExpected_) end(kArgNoResponse, formatted("the %s left", nameOf(unit)));
}

// The first end counts. `Finalize` ends the engine call that the command is in and refuses all that it may still try;
// a mere stop would miss the one that begins next.
void ArgumentCommand::end(int result, std::string reason) {
  if (result_) return;
  result_ = result;
  stop_.request_stop();
  engine_.Finalize();
  if (thread_.joinable()) thread_.join();
  if (!reason.empty() && !doing_.empty()) reason += " during " + doing_;
  reason_ = reason.empty() ? failure_ : std::move(reason);
  MessageWindow::post(owner_, {WM_ARG_COMMAND_END, static_cast<std::uint64_t>(result)});
}

int ArgumentCommand::run() {
  const std::pair<const char*, int (ArgumentCommand::*)()> commands[] = {
      {"D", &ArgumentCommand::download},
      {"X", &ArgumentCommand::deleteDatabases},
      {"E", &ArgumentCommand::writeModules},
      {"V", &ArgumentCommand::checkVersion},
  };
  for (const auto& [letter, command] : commands)
    if (sameText(letter, arguments_.command)) {
      const int result = (this->*command)();
      if (result == kArgSuccess) return accepted() ? result : fail(kArgErrorResponse, refusal("the last command"));
      const bool mayBeLoss = result < kArgNoResponse || result == kArgErrorResponse;
      return mayBeLoss && target_ && isGone(*target_) ? fail(kArgNoResponse, "the unit is gone") : result;
    }
  return fail(kArgWrongCommand, "there is no command " + arguments_.command);
}

int ArgumentCommand::download() {
  const auto parts = partsOf(arguments_.subCommand, ':');
  const auto &board = parts[0], &kind = parts[1], &flag = parts[2];
  if (arguments_.value.empty()) return fail(kArgWrongSubCommand, "the value is missing: -V: names the file or folder");
  std::error_code unread;
  const auto files = filesFor(board, kind, unread);
  const auto unit = unitOfBoard(board);
  if (unread)
    return fail(kArgWrongSubCommand, "can't read the folder " + pathFrom(arguments_.value) + ": " + unread.message());
  if (files.empty()) return fail(kArgWrongSubCommand, "no file for " + board + " in " + arguments_.value);
  if (!unit) return fail(kArgWrongSubCommand, "there is no board " + board);
  if (!appears(*unit)) return kArgNoResponse;

  int result = kArgSuccess;
  for (const File& file : files) {
    const bool last = &file == &files.back();
    const int code = send(file, *unit, flag == "R" || (kind == "FOLDER" && (unit == kMainUnit || last)));
    result = std::max(result, code);
    if (code != kArgSuccess && flag != "F") break;
  }
  return result;
}

std::vector<ArgumentCommand::File> ArgumentCommand::filesFor(const std::string& board, const std::string& kind,
                                                             std::error_code& unread) const {
  const std::string path = pathFrom(arguments_.value);
  if (kind != "FOLDER") return {{path, board, kind}};
  std::set<std::string> names;
  for (fs::directory_iterator entry(path, unread), end; !unread && entry != end; entry.increment(unread))
    if (std::error_code ignored; !entry->is_directory(ignored)) names.insert(entry->path().filename());
  std::vector<File> files;
  for (const auto& name : names) {
    if (name.starts_with('.') || isNoImage(name)) continue;  // some systems leave a hidden companion beside each file
    // A checksum, a signature or an editor's copy: "x.bin.md5". In this order it stands behind its image.
    if (!files.empty() && (path + '/' + name).starts_with(files.back().path)) continue;
    const auto program = GetEPTypeFromFileName(name);
    auto target = board == "MAIN" ? GetBoardTypeFromFileName(name) : std::string_view(board == "BC" ? "BC" : "");
    if (target.empty() && board == "MAIN" && unitRowOf(arguments_.unit)->hasOneBoard) target = board;
    if (!program.empty() && !target.empty())
      files.push_back({path + '/' + name, std::string(target), std::string(program)});
  }
  return files;
}

// `unit` is the one that the run is for. In a folder for the main unit there may be files for the checker, too: after
// those nothing restarts.
int ArgumentCommand::send(const File& file, UnitNumber unit, bool restarts) {
  const bool toMain = unitOfBoard(file.board) == kMainUnit;
  doing_ = "the download of " + file.path;
  restartExpected_ = false;
  // The engine reads it within milliseconds, in which half a copy may well rest.
  const auto before = FileState::of(file.path);
  opens(unit, waits_.settling);
  readsVersion(unit);
  if (FileState::of(file.path) != before) return fail(kArgWrongSubCommand, file.path + " is still being written");
  const UnitNumber to = toMain ? kMainUnit : kSubUnit;
  if (to != unit) {  // its version tells which files it takes
    if (std::exchange(checkerRestarts_, false) && hasChecker_) staysBack(to);
    if (!engine_.IsConnected(to)) return fail(kDownloadNotConnected, notConnected(to) + ", for " + file.path);
    readsVersion(to);
    watched_ = unit;
  }

  forgetOpening(unit);
  restartExpected_ = toMain;  // a unit may leave as soon as it has answered
  if (toMain) forgetOpening(kSubUnit);
  std::string why;
  const int sent = engine_.DownloadBin(file.path, file.board, file.program, &why);
  if (sent != kDownloadSent || !accepted()) {
    restartExpected_ = false;
    switch (sent) {
      case kDownloadSent: return fail(kArgErrorResponse, refusal(file.path));
      case kDownloadRefused: return fail(kArgWrongSubCommand, why);
      case kDownloadNotConnected:
        return fail(to == unit ? int(kArgNoResponse) : sent, notConnected(to) + ", for " + file.path);
      default: return fail(kArgNoResponse, "no answer to " + file.path + because(to));
    }
  }

  if (unit == kSubUnit) return restarts ? restartChecker() : kArgSuccess;
  if (!toMain) return kArgSuccess;
  if (!restarts) {
    opens(unit, waits_.settling);
    return kArgSuccess;
  }
  checkerRestarts_ = unitRowOf(arguments_.unit)->checkerRestarts;
  const bool returned = opens(unit, waits_.returning) || engine_.IsConnected(unit);
  return returned && staysBack(unit) ? int(kArgSuccess)
                                     : fail(kArgNoResponse, "not back after " + file.path + because(unit));
}

int ArgumentCommand::restartChecker() {
  forgetOpening(kSubUnit);
  restartExpected_ = true;
  engine_.RebootCommandToTibrant();
  if (!accepted()) return fail(kArgErrorResponse, refusal("the restart of the bill checker"));
  if (!opens(kSubUnit, waits_.returning) || !staysBack(kSubUnit))
    return fail(kArgNoResponse, "the bill checker is not back after its restart" + because(kSubUnit));
  return kArgSuccess;
}

int ArgumentCommand::deleteDatabases() {
  const auto parts = partsOf(arguments_.subCommand, ':');
  const auto& currency = parts[0];
  const bool all = currency == "ALL";
  const std::string &type = all ? currency : parts[1], &flag = parts[all ? 1 : 2];
  if ((type != "ALL" && type != "REAL" && type != "TEST") || (!flag.empty() && flag != "R"))
    return fail(kArgWrongSubCommand, "no databases are named by " + arguments_.subCommand);
  if (!all && engine_.GetNationNameByCurrency(currency).empty()) return failCurrency(currency);
  if (!engine_.CanDeleteDBonBC()) return fail(kArgWrongSubCommand, "its bill checker can't delete databases");
  if (!appears(kSubUnit)) return kArgNoResponse;
  opens(kSubUnit, waits_.settling);
  if (!readsVersion(kSubUnit)) return fail(kArgErrorResponse, noVersion(kSubUnit));

  struct Database {
    int number;
    std::string currency, kind;
  };
  const auto listed = [&] {
    constexpr int kRows = 10;
    std::vector<Database> found;
    std::string nation, version, kind, of;
    int number = 0;
    for (int row = 0; row < kRows; ++row)
      if (engine_.GetStatusDBonBC(row, number, nation, version, kind, of)) found.push_back({number, of, kind});
    return found;
  };
  auto databases = listed();
  // The late answer to a killed program's download lists none, and may have passed for that to the version read.
  if (databases.empty() && readsVersion(kSubUnit)) databases = listed();

  int result = kArgSuccess;
  bool deleted = false;
  for (const auto& [number, of, kind] : databases) {
    if (!all && (of != currency || (type != "ALL" && kind != type))) continue;
    const std::string name = formatted("database %d, %s %s", number, of, kind);
    doing_ = "the deletion of " + name;
    if (!engine_.DeleteDBonBC(static_cast<Byte>(number)))
      return fail(kArgNoResponse, "no answer for " + name + because(kSubUnit));
    if (accepted())
      deleted = true;
    else
      result = fail(kArgErrorResponse, refusal("deleting " + name));
  }
  return deleted && flag == "R" ? std::max(result, restartChecker()) : result;
}

int ArgumentCommand::writeModules() {
  static constexpr std::pair<std::string_view, int> kColumns[] = {
      {"COUNTRY", kEepromCountry},  {"SERIAL", kEepromSerial},      {"VERSION", kEepromVersion},
      {"PRODUCE", kEepromProduced}, {"EXCHANGE", kEepromExchanged}, {"RCID", kEepromId}};
  const EepromRules* rules = unitRowOf(arguments_.unit)->eeprom;
  if (!rules) return fail(kArgWrongUnit, "its modules remember nothing");

  const auto parts = partsOf(arguments_.subCommand, ':');
  const auto* column = std::ranges::find(kColumns, parts[0], &std::pair<std::string_view, int>::first);
  if (column == std::end(kColumns) || !rules->has(column->second))
    return fail(kArgWrongSubCommand, "its modules have no field " + parts[0]);
  std::vector<int> rows;
  for (const auto& module : partsOf(parts[1], ',')) {
    if (module.empty()) continue;
    rows.push_back(rules->rowOf(module));
    if (rows.back() == 0) return fail(kArgWrongSubCommand, "there is no module " + module);
  }
  std::string value = arguments_.value;
  if (rows.empty()) return fail(kArgWrongSubCommand, "the module is missing");
  if (value.empty()) return fail(kArgWrongSubCommand, "the value is missing");
  if (column->second == kEepromCountry)
    value = value == "MULTI" ? std::string(kManyCountries) : engine_.GetNationNameByCurrency(value);
  if (value.empty()) return failCurrency(arguments_.value);

  if (!appears(kMainUnit)) return kArgNoResponse;
  opens(kMainUnit, waits_.beforeWriting);
  readsVersion(kMainUnit);
  doing_ = "the write";
  engine_.SetReadyForWriteEEPROM();
  for (const int row : rows) engine_.SetDataForWriteEEPROM(column->second, row, value);
  return engine_.WriteEEPROM() ? kArgSuccess
                               : fail(kArgWrongSubCommand, "no answer to what was written" + because(kMainUnit));
}

int ArgumentCommand::checkVersion() {
  const auto parts = partsOf(arguments_.subCommand, ':');
  const auto &board = parts[0], &program = parts[1];
  const int start = leadingNumber(parts[2]), length = leadingNumber(parts[3]);
  const bool wantsPart = !program.empty() && program != "BD";
  if (wantsPart && (parts[3].empty() || start < 0 || length < 0 || length > 2))
    return fail(kArgWrongSubCommand, "start and length of the version are missing or wrong");
  if (board != "BC" && board != "MAIN" && board != "RBU")
    return fail(kArgWrongSubCommand, "there is no version of " + board);
  const UnitNumber unit = *unitOfBoard(board);
  if (!appears(unit)) return kArgNoResponse;
  opens(unit, waits_.settling);
  if (!readsVersion(unit)) return fail(kArgErrorResponse, noVersion(unit));

  const bool ofChecker = board == "BC" && program.empty();
  std::string text = upperCase(engine_.GetVersionString(board, ofChecker ? "EPFP" : program, ""));
  if (ofChecker) text = partsOf(text, '.')[1];
  if (text.empty()) return fail(kArgWrongSubCommand, "there is no version of " + arguments_.subCommand);
  if (text == "X") return fail(kArgErrorResponse, "the kind of board is unknown");
  if (text == "TRUE") return kArgTrue;
  if (text == "FALSE") return kArgFalse;
  std::erase_if(text, [](char c) { return c == '.' || c == 'V' || c == 'T'; });
  if (wantsPart && length > 0)
    text = text.substr(std::min<std::size_t>(start, text.size()), static_cast<std::size_t>(length));
  return versionResult(text);
}

bool ArgumentCommand::appears(UnitNumber unit) {
  if (unit == kSubUnit && unitRowOf(arguments_.unit)->checker.empty()) {
    fail(kArgNoResponse, "it has no bill checker");
    return false;
  }
  target_ = unit;
  if (opens(unit, waits_.appearing)) return true;
  fail(kArgNoResponse, notConnected(unit));
  return false;
}

bool ArgumentCommand::opens(UnitNumber unit, std::chrono::milliseconds limit) {
  std::unique_lock lock(mutex_);
  return changed_.wait_for(lock, stop_.get_token(), limit, [&] { return std::exchange(opened_[unit], false); });
}

// After a restart. New firmware may need another one; if it restarts again and again, it doesn't run.
bool ArgumentCommand::staysBack(UnitNumber unit) {
  constexpr int kMostRestarts = 5;
  for (int i = 0; i < kMostRestarts; ++i) {
    if (!engine_.IsConnected(unit) && !opens(unit, waits_.returning)) return false;
    if (!opens(unit, waits_.settling) && engine_.IsConnected(unit)) return true;
  }
  return false;
}

// The first answer may only tell that the unit wants to be asked over the secure channel. And a unit whose last
// download was cut off, by a pulled cable or a killed program, restarts when its old answer is fetched.
bool ArgumentCommand::readsVersion(UnitNumber unit) {
  constexpr int kTries = 3;
  bool read = false;
  for (int i = 0; i < kTries && !read && !stop_.stop_requested(); ++i) {
    versionAnswered_ = engine_.VersionRead(static_cast<Byte>(unit));
    read = versionAnswered_ && accepted();
    if (read || !isGone(unit)) continue;
    if (!opens(unit, waits_.appearing)) break;
    opens(unit, waits_.settling);
  }
  watched_ = unit;
  return read;
}

// A loss is told a moment after the command that it made fail.
bool ArgumentCommand::isGone(UnitNumber unit) const {
  pause(stop_.get_token(), waits_.loss);
  return !engine_.IsConnected(static_cast<Byte>(unit));
}

bool ArgumentCommand::accepted() const { return isGoodStatus(engine_.GetLastStatusCode()); }

std::string ArgumentCommand::refusal(const std::string& what) const {
  if (engine_.GetLastStatusCode() == kSealed) return "the answer to " + what + " came enciphered";
  const auto code = engine_.GetLastErrorCode();
  return what + " was refused" + (code.empty() ? "" : " with " + code);
}

std::string ArgumentCommand::noVersion(UnitNumber unit) const {
  if (versionAnswered_) return refusal(formatted("the version read of the %s", nameOf(unit)));
  return formatted("the %s doesn't tell its version%s", nameOf(unit), because(unit));
}

std::string ArgumentCommand::notConnected(UnitNumber unit) const {
  return formatted("the %s is not connected%s", nameOf(unit), because(unit));
}

std::string ArgumentCommand::because(UnitNumber unit) const {
  const auto why = engine_.failureOf(static_cast<Byte>(unit));
  return why.empty() ? "" : " (" + why + ")";
}

// Without its table the engine knows no currency at all.
int ArgumentCommand::failCurrency(const std::string& currency) {
  const auto& model = *CTmDataModel::GetInstance();
  if (!model.notes.GetRecords().empty()) return fail(kArgWrongSubCommand, "the currency " + currency + " is unknown");
  const auto file = model.directory.GetTmFilePath(kNoteFile, arguments_.unit, model.config.language);
  const auto& error = model.notes.GetLastErrorString();
  return fail(kArgWrongSubCommand, formatted("the note table %s is empty or can't be read%s", file.string(),
                                             error.empty() ? "" : " (" + error + ")"));
}

int ArgumentCommand::fail(int code, const std::string& reason) {
  failure_ += (failure_.empty() ? "" : "; ") + reason;
  return code;
}

int runArgumentCommand(const char* commandLine) noexcept {
  const Arguments arguments = ParseArguments(commandLine).value();
  ArgumentCommand command(arguments);
  command.start();
  message_loop::runUntil([&] { return command.ended(); });
  const int result = command.result();
  if (result >= kArgFalse) {
    std::printf("%d\n", result);  // of a version: the system keeps 8 bits of an exit code only
  } else if (result != kArgSuccess) {
    const std::string reason = arguments.unit + ": " + command.reason();
    CTmDataModel::GetInstance()->log.Log("UnitLoader: %s: %s", argErrorText(result), reason);
    argFailed(result, reason);
  }
  return std::min(result, kLargestExitCode);
}
