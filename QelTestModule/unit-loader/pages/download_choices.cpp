#include "QelTestModule/unit-loader/pages/download_choices.h"

#include <algorithm>

#include "platform/text.h"

namespace {

using Board = DownloadChoices::Board;
using enum DatabaseForm;

constexpr char kUnknown[] = "Unknown";

constexpr Board kMain{"MAIN", "EPAP EPBT EPFP EPPL"}, kSmallMain{"MAIN", "EPAP EPBT EPFP"};
constexpr Board kRbu{"RBU", "EPAP EPBT EPFP EPPL"}, kSmallRbu{"RBU", "EPAP EPBT EPFP"}, kWholeRbu{"RBU", ""};
constexpr Board kCsm{"CSM", "EPAP EPBT"};
constexpr Board kChecker{"BC", "EPAP EPBT EPFP EPDB EPPL"};
constexpr std::array<Board, 4> kTrilsaBoards{{{"MAIN", "EPAP EPFP EPDB"}, {"CST", "EPAP EPFP"}}};

constexpr std::string_view kDispenserFiles =
    "CDU Download Files (*.bin, *.ndb) (*CDU*.bin *cdu*.bin *CDU*.ndb *cdu*.ndb)";
constexpr std::string_view kAnyFiles =
    "Download Files (*.bin;*.dat) (*.bin *.dat *.ndb *.mr *.ir *.denom);;All Files (*.*) (*.*)";

constexpr DownloadChoices kChoices[] = {
    {"Sorvel",
     {{{"MAIN", "EPAP EPBT EPFP EPPRT EPPL"}, kRbu, kCsm, kChecker}},
     "Sorvel Download Files (*.bin, *.dat) "
     "(*Pavrin*.bin *pavrin*.bin *Tolmek*.bin *tolmek*.bin *Tolmek*.dat *tolmek*.dat)"},
    {"Kintra",
     {{kSmallMain, kSmallRbu, kChecker}},
     "Kintra Download Files (*.bin, *.dat) "
     "(*Hurlen*.bin *hurlen*.bin *Tolmek*.bin *tolmek*.bin *Tolmek*.dat *tolmek*.dat)"},
    {"Jespar",
     {{{"MAIN", "EPAP EPBT EPFP EPPL EPFT"}, kRbu, kCsm, kChecker}},
     "Jespar Download Files (*.bin, *.dat) "
     "(*Drumbel*.bin *drumbel*.bin *Wistar*.bin *wistar*.bin *Wistar*.dat *wistar*.dat)"},
    {"Marsk",
     {{kMain, kWholeRbu, kChecker}},
     "Marsk Download Files (*.bin, *.dat) (*Marsk*.bin *marsk*.bin *Tolmek*.bin *tolmek*.bin "
     "*Ombrel*.bin *ombrel*.bin *Tolmek*.dat *tolmek*.dat *Ombrel*.dat *ombrel*.dat)"},
    {"Pelvo",
     {{{"MAIN", "EPAP EPBT EPFP EPPRT"}, kSmallRbu, kChecker}},
     "Pelvo Download Files (*.bin, *.dat) (*Pelvo*.bin *pelvo*.bin *Tolmek*.bin *tolmek*.bin "
     "*Ombrel*.bin *ombrel*.bin *Tolmek*.dat *tolmek*.dat *Ombrel*.dat *ombrel*.dat)"},
    {"Tazel",
     {{kMain, kWholeRbu, kChecker}},
     "Tazel Download Files (*.bin, *.dat) "
     "(*Tazel*.bin *tazel*.bin *Kessup*.bin *kessup*.bin *Kessup*.dat *kessup*.dat)",
     Listed},
    {"Quillo",
     {{kMain, kWholeRbu, kChecker}},
     "Quillo Download Files (*.bin, *.dat) (*Quillo*.bin *quillo*.bin)",
     Listed},
    {"Harlune", {{kMain, {"BC", "EPAP EPBT EPDL EPDB EPDBIR EPDBMR EPDBUV EPDBDD EPPL"}}}, kAnyFiles, Listed},
    {"Obrix",
     {{kMain, {"BC", "EPAP EPBT EPFP EPDB EPDL"}}},
     "Obrix Download Files (*.bin, *.dat) "
     "(*Obrix*.bin *obrix*.bin *Lorvat*.bin *lorvat*.bin *Lorvat*.dat *lorvat*.dat *Lorvat*.ais *lorvat*.ais)",
     Listed},
    {"Melvic",
     {{kMain, kChecker}},
     "Melvic Download Files (*.bin, *.dat) (*Melvic*.bin *melvic*.bin *Glimber*.bin *glimber*.bin)"},
    {"Krellan",
     {{kSmallMain, kChecker}},
     "Krellan Download Files (*.bin, *.dat) (*Krellan*.bin *krellan*.bin *Glimber*.bin *glimber*.bin)"},
    {.word = "Drosk",
     .boards = {{{"MAIN", ""}}},
     .fileFilter = "Drosk Download Files (*.bin, *.dat) (*Yorvish*.bin *yorvish*.bin)",
     .typeless = true},
    {"Trilsa", kTrilsaBoards, kDispenserFiles, NoteTable},
    {"Wemble", kTrilsaBoards, kDispenserFiles, NoteTable},
    {"Zendar", {{{"MAIN", "EPAP EPBT EPFP EPDB"}}}, kDispenserFiles, NoteTable},
};
constexpr DownloadChoices kNoChoices{.word = "", .fileFilter = kAnyFiles};

const Board* boardOf(const DownloadChoices& choices, std::string_view name) {
  const auto board = std::ranges::find(choices.boards, name, &Board::name);
  return name.empty() || board == choices.boards.end() ? nullptr : &*board;
}

}  // namespace

std::vector<std::string> DownloadChoices::boardNames() const {
  std::vector<std::string> names;
  for (const Board& board : boards)
    if (!board.name.empty()) names.emplace_back(board.name);
  return names;
}

std::vector<std::string> DownloadChoices::typesOf(std::string_view board) const {
  const Board* known = boardOf(*this, board);
  if (typeless || (known && known->types.empty())) return {};
  return split(known ? known->types : kUnknown, " ");
}

std::string DownloadChoices::typeFor(std::string_view board, std::string_view told) const {
  if (typeless) return {};
  return std::string(boardOf(*this, board) ? told : kUnknown);
}

std::span<const DownloadChoices> allDownloadChoices() { return kChoices; }

const DownloadChoices& downloadChoicesOf(std::string_view word) {
  const auto* row = std::ranges::find(kChoices, word, &DownloadChoices::word);
  return row == std::end(kChoices) ? kNoChoices : *row;
}
