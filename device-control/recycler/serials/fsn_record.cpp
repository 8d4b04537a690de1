#include "device-control/recycler/serials/fsn_record.h"

#include "device-control/support/vorn_trace.h"

static_assert(sizeof(FsnHead) == 32 && sizeof(FsnRecord) == 1644);
static_assert(offsetof(FsnRecord, serialNumber) == 26 && offsetof(FsnRecord, machineNumber) == 50 &&
              offsetof(FsnRecord, reserve) == 98 && offsetof(FsnRecord, glyph) == 108);

namespace {

constexpr std::size_t kMachineNumber = 24;

// Gives how many characters had room.
template <std::size_t room>
std::size_t putText(std::array<U16, room>& words, std::string_view text) {
  const auto characters = bytesOf(text.substr(0, room));
  std::ranges::copy(characters, words.begin());
  return characters.size();
}

int digitOf(std::size_t length) { return static_cast<int>(std::min<std::size_t>(length, 0xF)); }

}  // namespace

FsnOrigin FsnOrigin::of(const CQelVornProperty& options, const LocalTime& time, std::string_view checkerBoard,
                        bool paysOut) {
  const auto configured = std::string_view(options.GetFsnMachineSNo()).substr(0, kMachineNumber);
  const auto slash = configured.rfind('/');
  const auto ownNumber = slash == configured.npos ? 0 : configured.size() - slash - 1;
  return {.time = time,
          .machineNumber = GetFsnMachineSNo(options.GetFsnMachineSNo(), options.GetFsnBankCodeLength(), time.year),
          .lengths = digitOf(options.GetFsnMachineLength()) << 4 | digitOf(ownNumber),
          .tellsErrorWords = checkerBoard.size() >= 4 && checkerBoard.substr(2, 2) == "54",
          .paysOut = paysOut};
}

FsnRecord BuildFSNRecord(const ListedNote& note, const FsnOrigin& origin) {
  constexpr int kPaidOut = 0x1200, kTakenIn = 0x2200, kSortedOut = 0x3200, kGlyphSide = 32;
  const auto& passed = *note.passed;
  const auto& time = origin.time;
  const bool fit = isFit(passed.record);
  const int series = passed.record.code[1];

  FsnRecord record;
  record.date = (time.year - 1980) << 9 | time.month << 5 | time.day;
  record.time = time.hour << 11 | time.minute << 5 | time.second >> 1;
  record.genuine = fsnFlagOf(passed.record);
  if (origin.tellsErrorWords && passed.errorWords != Bytes<6>()) {
    for (std::size_t i = 0; i < record.errorWords.size(); ++i)
      record.errorWords[i] = numberAt(passed.errorWords, 2 * i, 2);
  } else if (!fit) {
    std::ranges::copy(errorWordsOf(passed.record.rejectCode), record.errorWords.begin());
  }
  putText(record.currency, note.currency);
  record.version = series >= 1 && series <= 3 ? series : 9999;
  record.value = note.value;
  record.characters = record.images = putText(record.serialNumber, note.serialNumber);
  putText(record.machineNumber, origin.machineNumber);
  record.reserve = (!fit ? kSortedOut : origin.paysOut ? kPaidOut : kTakenIn) | origin.lengths;
  record.height = record.width = kGlyphSide;
  return record;
}

std::string GetFsnMachineSNo(std::string_view configured, std::size_t bankCodeLength, int year) {
  constexpr auto kNone = std::string_view::npos;
  auto number = formatted("%s%02d/", configured.substr(0, bankCodeLength), year % 100);
  const auto last = configured.rfind('/', kMachineNumber);
  const auto beforeLast = last == kNone || last == 0 ? kNone : configured.rfind('/', last - 1);
  if (beforeLast != kNone && beforeLast != 0) {
    number += configured.substr(beforeLast + 1);
  } else {
    number += configured.substr(std::min(bankCodeLength + 3, configured.size()));
    TraceError("CMarsk::GetFsnMachineSNo", "### MachineSNo [%s]", number.substr(0, kMachineNumber));
  }
  return number.substr(0, kMachineNumber);
}
