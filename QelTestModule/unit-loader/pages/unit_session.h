// All that UnitLoader's window shows and does, without a widget: the unit that was chosen, whether it and its bill
// checker are there, who keeps the window busy, and the three pages.
//
// The widgets pass clicks on and paint the state; a click that the state doesn't allow does nothing. Everything runs on
// the thread that made the session, which handles messages meanwhile. The engine works off its queue, so no call here
// waits for a unit.
//
// Busy has an owner. It ends when the owner has its last answer, or when the engine gives its queue up, and by nothing
// else: no click cuts a download off, and no lost answer leaves the window locked.
#pragma once

#include <array>
#include <chrono>
#include <deque>
#include <functional>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "QelTestModule/engine/test_module.h"
#include "QelTestModule/unit-loader/argument_command.h"
#include "QelTestModule/unit-loader/pages/database_list.h"
#include "QelTestModule/unit-loader/pages/download_list.h"
#include "QelTestModule/unit-loader/pages/module_table.h"
#include "platform/message_window.h"

constexpr char kToolName[] = "UnitLoader";

class UnitSession {
 public:
  // They are called in the midst of the session's work: none may wait for the operator, or handle messages.
  struct Hooks {
    std::function<void()> changed;
    std::function<void(const std::string& caption, const std::string& text)> tell;
    // The call does no harm when the session is gone.
    std::function<void(std::chrono::milliseconds time, std::function<void()> call)> after;
  };

  UnitSession(std::vector<std::string> models, Hooks hooks, const ArgumentWaits& argumentWaits = {});
  ~UnitSession();

  // The units of the model list that this program knows. Rows count from 1, here and on the pages.
  const std::vector<std::string>& units() const { return units_; }
  int chosenRow() const { return chosenRow_; }  // 0: none yet
  bool isConnected(UnitNumber unit) const { return connected_[unit]; }
  bool isBusy() const { return owner_ != Owner::Nobody; }
  int result() const { return result_; }  // ArgErrorCode: of the last "Arg. Test", or of a refused secure channel
  void chooseUnit(int row);               // the same one starts anew, and keeps its pages

  // "DB/EP Download"
  const DownloadList& files() const { return files_; }
  bool canLoad() const { return !isBusy() && (isConnected(kMainUnit) || isConnected(kSubUnit)); }
  bool canUseFiles() const { return canLoad() && files_.anyChecked(); }  // to remove or to download them
  void load(std::span<const std::string> paths);
  void toggleFile(int row);
  void chooseBoard(int row, const std::string& board);
  void chooseType(int row, const std::string& type);
  void removeFiles();
  void download();

  // "DB Delete"
  const DatabaseList& databases() const { return databases_; }
  bool canDeleteDatabases() const { return !isBusy() && isConnected(kSubUnit) && databases_.anyChecked(); }
  void toggleDatabase(int row);
  void deleteDatabases();

  // "EEPROM Write"
  const ModuleTable& modules() const { return modules_; }
  bool canEditModule(int column, int row) const { return !isBusy() && modules_.isChosen(column, row); }
  bool canWriteModules() const { return !isBusy() && isConnected(kMainUnit) && modules_.rowCount() > 0; }
  void toggleModule(int column, int row);
  void editModule(int column, int row, const std::string& text);
  void writeModules();

  // "Arg. Test". What to ask before the line is run; nothing for a malformed one, of which the operator is told.
  std::optional<std::string> argTestQuestion(const std::string& line) const;
  void runArgTest(const std::string& line);  // afterwards no unit is connected, until one is chosen

 private:
  enum class Owner { Nobody, Download, Deletion, ModuleWrite, ArgTest };
  struct Reply {
    UnitNumber unit;
    Byte code, SC0, SC1;  // of a bulk command
  };
  struct QueuedFile {
    std::string path;  // rows may move up meanwhile
    UnitNumber unit;
  };

  DownloadList filesFor(const DownloadChoices& choices);
  void disconnect();
  void begin(Owner owner);
  void end();
  void endDownload();
  void giveUp();
  std::string whatFailed() const;
  void endArgTest(int result, const std::string& reason);

  void handleEngine(const Message& message);
  void handleOwn(const Message& message);
  void setConnected(UnitNumber unit, bool connected);
  void askAgain(std::uint32_t read);

  void take(UnitNumber unit, const Message& message);
  bool is(const Reply& reply, ReplyKind kind) const;
  Byte statusOf(const Reply& reply) const;
  std::string errorOf(const Reply& reply) const;
  std::string refusalIn(const Reply& reply) const;
  bool answers(Owner owner, const Reply& reply) const { return owner_ == owner && sent_[reply.unit]; }
  void takeDownload(const Reply& reply);
  void takeMainVersion();
  void takeCheckerVersion(const Reply& reply);
  void takeNoteTable(const Reply& reply);
  void takeModules();
  void takeWrite(const Reply& reply);

  const std::vector<std::string> models_;
  const Hooks hooks_;
  const ArgumentWaits argumentWaits_;
  CQelTestModule_BL& engine_ = *CQelTestModule_BL::GetInstance();

  std::vector<std::string> units_;
  int chosenRow_ = 0;
  std::array<bool, 3> connected_{}, appeared_{};  // by unit number; the second stays when the unit leaves
  int result_ = kArgSuccess;
  DownloadList files_ = filesFor(downloadChoicesOf(""));
  DatabaseList databases_{DatabaseForm::Deletable};
  ModuleTable modules_{nullptr};

  Owner owner_ = Owner::Nobody;
  // By unit number: a command has gone out since the owner began. An answer before that is a late one, to a command
  // that was given up.
  std::array<bool, 3> sent_{};
  std::deque<QueuedFile> queuedFiles_;       // of the download, unanswered: the next answer belongs to the first
  std::deque<std::string> queuedDeletions_;  // the same for databases, by their texts
  std::optional<ArgumentCommand> argTest_;

  unsigned downloads_ = 0;                // how many have ended: only the timer of the last one counts
  std::set<std::uint32_t> waitingReads_;  // to be repeated
  // A new one for each start of the engine: what was posted for the unit before vanishes with the old one.
  std::optional<MessageWindow> engineWindow_;
  MessageWindow ownWindow_{[this](const Message& message) { return handleOwn(message), 0; }};
};
