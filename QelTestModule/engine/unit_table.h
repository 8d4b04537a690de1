// All that the engine knows of a model: one row for each word that names a main unit or a bill checker inside one. No
// other file compares such a word. Codes are those of class 'A' commands unless it says otherwise.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

#include "QelTestModule/engine/databases.h"
#include "QelTestModule/engine/eeprom.h"
#include "QelTestModule/engine/stores/store_row.h"
#include "QelTestModule/engine/version_table.h"
#include "platform/bytes.h"

constexpr Byte kSealed = 0xEE;             // first byte of an answer that came enciphered
constexpr Byte kSealedOfDispenser = 0xFE;  // dispensers say it in this way, too

struct CodeAndType {
  Byte code = 0;  // 0: the unit has no such command
  Byte type = 0;
};

// Where a file goes. "*" stands for any board or kind.
struct DownloadRow {
  std::string_view board;
  std::string_view kind;
  Byte code;
  Byte program;
  bool told = true;  // the command carries the program code
};

// What a file must be called, in capital letters.
struct FileNameRule {
  std::string_view holds = {}, lacks = {};
  bool namesBoard = false;  // "MAIN" for code 'D', "RBU" for 'd'
};

// How the answer to a version read tells that the link is enciphered from now on.
struct EncryptionSign {
  std::size_t capability = 0;   // a byte whose low half is 1, or 2 with the host identity; 0: none
  bool identityAlways = false;  // an enciphered answer, 0xEE or 0xFE, asks for the host identity
  std::size_t textPlace = 0;    // "TC" there means the same
};

struct UnitRow {
  std::string_view word;
  std::string_view checker = {};   // the bill checker inside
  std::string_view settings = {};  // names towards settings and transport, when they aren't the word
  std::string_view device = {};
  bool isChecker = false;
  bool serial = false;
  int layout = 0;  // of the records, where two words share a store; 0: as the store begins

  std::size_t dataHead = 0;          // filled before sending: 8 bytes at 12, or 7 at 6
  std::string_view slow = {};        // codes whose answer may take 30 s
  std::string_view restarting = {};  // codes after which the unit restarts
  bool checkerRestarts = false;      // with it
  bool partlyRestarts = false;       // types 0x20 and 0x21 are other boards: the unit only opens again
  Byte restartRequest = 0;           // control class that restarts a checker

  CodeAndType version = {};
  CodeAndType trace = {};              // the unit's own log
  Byte traceByte = 0;                  // at 12 of that command
  std::array<Byte, 2> noteTable = {};  // types of code 'D' that write and read a note table
  EncryptionSign encryption = {};

  bool hasOneBoard = false;  // files that name no board are for it
  std::span<const DownloadRow> downloads = {};
  std::span<const Filling> downloadFill = {};
  Byte downloadSC1 = 0;
  FileNameRule fileName = {};
  std::string_view variantFile = {};  // what it holds when the last version answer has "24" at 25

  DatabaseRules databases = {};
  const EepromRules* eeprom = nullptr;  // null: the unit has none

  std::string_view logKinds = {};  // declared with SetLogType
  const VersionRules* versions = nullptr;
  const StoreRow* store = nullptr;
};

std::span<const UnitRow> unitRows();
const UnitRow* unitRowOf(std::string_view word);  // null for another word

// What the rows decide.
bool isSlow(const UnitRow& unit, const CommandKey& key);
bool isSealed(const UnitRow& unit, int first);  // of an answer that begins with this byte
bool isTraceLog(const UnitRow& unit, const CommandKey& key);

struct Restart {
  bool unit = false, checker = false;
  bool opensOnly = false;  // the unit doesn't leave the bus first
};
Restart restartAfter(const UnitRow& unit, const CommandKey& key);

// Board and kind in capital letters. Null: there is no such program.
const DownloadRow* downloadRowOf(const UnitRow& unit, std::string_view board, std::string_view kind);
// `name` is the file's, without its folder. The rest of a sentence that begins with it; empty for a name that fits.
std::string faultOfName(const UnitRow& unit, Byte code, std::string_view name);

enum ReplyKind { kDownloadReply, kVersionReply, kEepromWritten, kEepromRead, kNoteTableReply };
bool isReplyOf(const UnitRow& unit, int kind, Byte code, Byte type, Byte eepromMode);
