// The engine: one device model at a time, a main unit and for most models the bill checker inside it.
//
// A client names a model (`Initialize`) and from then on asks for versions, downloads and restarts. What happens comes
// as messages to the window that it has set. The thread that calls `Initialize` and `Finalize` must handle messages
// meanwhile: answers are taken there. All other functions may be called from any thread.
//
// Results are 1 for done and 0 for not, unless it says otherwise. Units are numbers: 1 the main unit, 2 the checker.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <shared_mutex>
#include <string>
#include <string_view>
#include <vector>

#include "QelTestModule/engine/command_sender.h"
#include "QelTestModule/engine/transport.h"
#include "QelTestModule/engine/unit_table.h"
#include "platform/message_window.h"

// Messages to the client. First and second value: class and code of the command; for a reply code << 16 | class and
// the two types in the same way. Those of the checker are 1000 higher.
enum TestModuleMessage : std::uint32_t {
  WM_TM_MAIN_OPEN = 3025,
  WM_TM_MAIN_CLOSE = 3026,
  WM_TM_MAIN_SEND = 3027,
  WM_TM_MAIN_RECV = 3028,
  WM_TM_MAIN_MESSAGE = 3029,  // the secure channel was refused
  WM_TM_SUB_OPEN = 4025,
  WM_TM_SUB_CLOSE = 4026,
  WM_TM_SUB_SEND = 4027,
  WM_TM_SUB_RECV = 4028,
  WM_TM_SUB_MESSAGE = 4029,
  WM_TM_COMM_STATE = 10025,  // 0, 1: no answer came in time
};

enum DownloadResult : int {
  kDownloadSent = 0,  // in direct mode also answered; whether it was accepted, the answer tells
  kDownloadNotConnected = 1,
  kDownloadRefused = 4,  // no such file, or not for this board
  kDownloadUnanswered = 10,
};

// Some units, and all control requests of others, have no status: it is 0 then.
constexpr bool isGoodStatus(Byte status) { return status == 'O' || status == 0; }

struct Zendar_NOTE_INFO_TABLE;

class CQelTestModule_BL {
 public:
  static CQelTestModule_BL* CreateInstance();
  static CQelTestModule_BL* GetInstance() { return CreateInstance(); }
  static void ReleaseInstance();

  CQelTestModule_BL() = default;
  ~CQelTestModule_BL();

  int SetNotifyWnd(int window);  // 0: no messages
  int IsInitialized() const { return initialized_; }
  int IsConnected(Byte unit) const;
  // For people: why the unit is not connected, or why its last exchange failed. Empty when nothing is known.
  std::string failureOf(Byte unit) const;

  // With `queue` commands are sent one after another by a thread of the engine; else each call waits for its answer.
  // Port and rate are for serial units. After a failure `Finalize` comes before the next try. A process has one engine:
  // while it is initialised, another gives 0.
  int Initialize(const std::string& model, const std::string& serialNumber, int queue, int port, std::uint32_t rate);
  int Finalize();
  void Stop(int signalStop = 1);  // forgets queued commands; 1: ends the wait for the present answer, too

  // Gives a DownloadResult. Of a file that is refused, `why` tells the reason for people.
  int DownloadBin(const std::string& file, const std::string& board, const std::string& kind,
                  std::string* why = nullptr);
  int CheckBulkMI(Byte unit, int kind, Byte BulkMI, Byte SC0, Byte SC1) const;  // kind: ReplyKind
  int RebootCommandToTibrant();

  int VersionRead(Byte unit);
  // The line of all versions; of dispensers kind 1 is the note database's.
  std::string GetVersionString(Byte unit, int kind);
  // "MAIN", "EPAP" and the like, or "BD" for the kind of board.
  std::string GetVersionString(const std::string& board, const std::string& field, const std::string& database);

  // Note databases of the checker, as its last version answer tells them. Rows count from 0; 0: the row is empty.
  int GetStatusDBonBC(int row, int& database, std::string& nation, std::string& version, std::string& type,
                      std::string& currency) const;
  int CanDeleteDBonBC() const;  // whether this model can at all
  int DeleteDBonBC(Byte database);

  // The notes that a dispenser knows. Its answers to the inquiry and to the download of the table bring it enciphered;
  // parsing takes it from the last answer of this type, and leaves it empty when that fails.
  int InquiryDatabase(Byte unit);
  int ParseNoteTableForCDU(Byte SC0);
  // "USDA100", or an empty text; 0: there is no such entry. The last two are left as they are.
  int GetStatusDBonCDU(int entry, std::string& text, std::uint16_t&, Byte&) const;

  // What the modules of a recycler remember: eeprom.h tells columns and rows. A write collects cells, then sends them.
  int ReadEEPROM();
  int CheckReadEEPROM();  // 0: the answer can't be shown yet
  std::string GetDataFromEEPROM(int column, int row) const;
  void SetReadyForWriteEEPROM();
  void SetDataForWriteEEPROM(int column, int row, const std::string& text);
  int WriteEEPROM();

  int GetCountryNameByArray(std::vector<std::string>& countries) const;  // sorted; how many
  std::string GetNationNameByCurrency(const std::string& currency) const;

  // Of the last answer to a command: 'O' when it was done, 0 without an answer, 0xEE for one that came enciphered.
  Byte GetStatusCode(Byte unit, Byte CtrlMI, Byte BulkMI, Byte SC0, Byte SC1) const;
  std::string GetErrorCode(Byte unit, Byte CtrlMI, Byte BulkMI, Byte SC0, Byte SC1) const;
  Byte GetLastStatusCode() const { return lastStatus_; }
  std::string GetLastErrorCode() const;
  int IsTraceLogPacket(Byte CtrlMI, Byte BulkMI, Byte SC0) const;
  static void MakeBCC(const Byte* bytes, int length, Byte& bcc);  // the check byte of a serial frame: their XOR
  static void MakeBCC(void** bytes, int length, Byte& bcc) {      // the bytes lie at this address, too
    MakeBCC(reinterpret_cast<const Byte*>(bytes), length, bcc);
  }

  // Whether the link to the main unit is enciphered lies in the USB settings. The engine sets it after each answer by
  // itself; these two do it on request, and nothing for the checker.
  int CheckCryptoEP(Byte unit, Byte CtrlMI, Byte BulkMI);  // by the last answer to this command; always 1
  void ReleaseCrypto(Byte unit);

  // What the operator must see. It may ask the engine anything. Without it messages go to standard error; the toolkit
  // log has them in any case.
  std::function<void(const std::string&)> showMessage;
  SendWaits waits;  // for answers from the next command on, for restarts from the next `Initialize` on

 private:
  friend struct EngineClient;  // no operation sends to a unit on a serial line, but tests do

  struct Unit {
    const UnitRow* row = nullptr;
    std::string_view device;  // towards transport and settings
    long handle = 0;
    std::atomic<bool> connected = false;
    CommandStore* store = nullptr;
    std::unique_ptr<ModelLog> log;
    int unusable = 0;     // number of the last command whose answer came and told nothing
    std::string failure;  // what was wrong with it, until the next command begins; guarded by `textMutex_`
  };
  using Result = QelUSB_DLL_DATA_EX;

  // test_module.cpp: the life of the engine
  bool start(const std::string& model, const std::string& serialNumber, int port, std::uint32_t rate, std::string& why);
  void prepare(Unit& unit, const std::string& serialNumber);
  void release(Unit& unit);
  void tellOperator(const std::string& text) const;
  Unit* unitOf(int number);
  const Unit* unitOf(int number) const { return const_cast<CQelTestModule_BL*>(this)->unitOf(number); }

  // commands.cpp
  // `filling` is what the caller holds since it began to fill the record; it ends when the frame is built.
  bool send(int unit, const CommandKey& key, std::unique_lock<std::mutex> filling);
  std::optional<TRAN_DATA_EX> build(int unit, const CommandKey& key);
  bool write(TRAN_DATA_EX& command);
  bool isForVariant(const Unit& unit, const std::string& file) const;
  bool sendTraceLog();
  bool sendVersionRead(int unit);
  static const CommandStore::Row* versionAnswerOf(const Unit& unit);

  // databases.cpp, eeprom.cpp
  std::optional<NoteDatabase> databaseOfChecker(int row) const;
  std::string databaseVersion(std::string_view name) const;
  const EepromRules* eepromRules() const;  // null: the unit has no such memory
  bool beginEeprom(Byte mode);

  // replies.cpp: on the thread of the window
  std::int64_t handle(const Message& message);
  void takeResults(const Message& message);
  void endExchange(int number, bool answered);
  void tellUnanswered(int number);
  void take(int unit, const Result& result);
  void takeReply(int unit, const Result& reply);
  static bool leadsToAnotherRead(const Unit& from, const CommandKey& key);
  void setFailure(Unit& unit, std::string why);
  static std::string whyUnusable(const Unit& from, const CommandKey& key, std::span<const Byte> bytes, bool decoded);
  void detectEncryption(const CommandKey& key);
  void setEncryption(bool on, bool withHostIdentity);
  void notify(int unit, std::uint32_t message, std::uint64_t first, std::uint64_t second) const;
  Byte statusOfReply(int unit, const CommandKey& key) const;
  std::string errorOfReply(int unit, const CommandKey& key) const;

  // Held by calls that use units and stores; `Finalize` waits for them.
  mutable std::shared_mutex life_;
  std::mutex filling_;  // else a frame could take the image or the fields of another thread's command
  std::atomic<bool> initialized_ = false;
  bool queued_ = true;
  int givenUp_ = 0;  // the last queued command that the client was told to expect no answer to
  std::atomic<int> client_ = 0;
  Unit main_, checker_;
  std::unique_ptr<Transport> transport_;
  std::optional<MessageWindow> window_;
  std::unique_ptr<CommandSender> sender_;

  std::atomic<Byte> lastStatus_ = 0;
  std::atomic<Byte> eepromMode_ = 0;  // 'R' or 'W' of the last EEPROM command that went out
  mutable std::mutex textMutex_;
  std::string lastError_;
  std::shared_ptr<const Zendar_NOTE_INFO_TABLE> noteTable_;  // null: all zero; under `textMutex_` too
};
