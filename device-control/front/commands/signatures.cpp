// Whose note was it? The signature of a note that a customer shows, and the search for it among those of a pay-in.
#include <algorithm>

#include "device-control/front/commands/giving.h"
#include "device-control/front/commands/insertion.h"
#include "device-control/front/commands/removal.h"
#include "device-control/front/device.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/support/qel_files.h"
#include "device-control/support/xfs_codes.h"
#include "platform/files.h"

namespace {

constexpr auto kCreateTag = Insertion::kForSignature.tag;
constexpr auto kCompareTag = "CQelVornDev::OnCimCompareP6Signature";

// Nothing: a note lies behind the shutter. Else the answer of the command.
std::optional<int> awaitNote(const FrontParts& parts, bool movesShutter) {
  Insertion insertion(parts, Insertion::kForSignature);
  if (movesShutter) {
    if (const auto answer = insertion.awaitNotes()) return answer;
  } else if (parts.recycler.CashInSkewNote(0)) {
    insertion.tellSkewed();
    return 0;
  }
  if (!isEmpty(parts.view.refresh().status.input)) return {};
  if (movesShutter) parts.events.attachAtSlot(kCimNotesTaken);
  return refuse(kCreateTag, xfs::kCimNoItems, "No items to cash-in");
}

int giveNoteBack(const FrontParts& parts) {
  if (const int result = handBack(parts, kCreateTag); result != 0) return result;
  return waitForRemoval(parts, {.tag = kCreateTag, .reopenWith = kHandBack, .guarded = false});
}

// Of two with the same orientation the later one counts.
std::optional<SignatureLibrary::References> referencesOf(const std::vector<WFSCIMP6SIGNATURE>& signatures) {
  constexpr const char* kNames[] = {"WFS_CIM_ORFRONTTOP", "WFS_CIM_ORFRONTBOTTOM", "WFS_CIM_ORBACKTOP",
                                    "WFS_CIM_ORBACKBOTTOM"};
  SignatureLibrary::References references;
  for (std::size_t i = 0; i < signatures.size(); ++i) {
    const std::uint32_t place = signatures[i].dwOrientation - 1;
    if (place >= references.size()) continue;
    TraceNormal(kCompareTag, "%s %d", kNames[place], i);
    references[place] = bytesFromHex(signatures[i].lpSignature).value_or(std::vector<Byte>());
  }
  TraceNormal(kCompareTag, "inserted %d refP6Signatures", signatures.size());
  if (std::ranges::any_of(references, &std::vector<Byte>::empty)) return {};
  return references;
}

// The library searches the whole folder, so it must hold these candidates and no others.
int writeCandidates(const std::filesystem::path& folder, const std::vector<WFSCIMP6SIGNATURE>& candidates) {
  constexpr std::size_t kMostCandidates = 0x10000;  // their index has 16 bits
  if (candidates.size() > kMostCandidates) return refuse(kCompareTag, xfs::kInvalidData, "Too many signatures");
  Qel_MakeDirectories(folder);
  Qel_DeleteAllFiles(folder);
  if (std::error_code error; !std::filesystem::is_empty(folder, error))
    return refuse(kCompareTag, xfs::kInternalError, "Failed to empty " + folder.string());
  for (std::size_t i = 0; i < candidates.size(); ++i) {
    const auto bytes = bytesFromHex(candidates[i].lpSignature);
    if (!bytes) return refuse(kCompareTag, xfs::kInvalidData, formatted("Signature %d has no hexadecimal digits", i));
    const auto file = folder / formatted("p6compare_%05d.gbc", i);
    if (const auto error = replaceFile(file, textOf(*bytes), 0640, Flush::No))
      return refuse(kCompareTag, xfs::kInternalError,
                    formatted("Failed to write %s: %s", file.string(), error.message()));
  }
  return 0;
}

WFSCIMP6SIGNATURESINDEX indexOf(const SignatureLibrary::Match& match) {
  const auto underscore = match.file.rfind('_');
  const int index = underscore == std::string::npos ? 0 : leadingNumber(match.file.substr(underscore + 1));
  return {static_cast<std::uint16_t>(index), static_cast<std::uint16_t>(match.score / 10)};
}

}  // namespace

ServiceReply CQelVornDev::OnCimCreateP6Signature() {
  if (const int result = refusalOutsideCashIn(parts_, kCreateTag); result != 0) return result;
  if (!view_.now().isOnline()) return refuse(kCreateTag, xfs::kHardwareError, "device inoperable!");
  if (holdsNotes(view_.now().status.cashInStacker))
    return refuse(kCreateTag, xfs::kCimTooManyItems, "cash-in stacker full");
  const bool movesShutter = CustomerPosition::isShutterOurs(options_) || !events_.isLaterVersion();
  // The shutter would open over notes that lie there.
  if (movesShutter && holdsNotes(view_.now().status.output) && !expectGiven(parts_, position_.owner()))
    return xfs::kInternalError;
  if (const auto answer = awaitNote(parts_, movesShutter)) return *answer;

  position_.takeOver();
  const auto due = expectPutAway(parts_);  // notes that were given back may be read along with it
  P6Signature signature;
  int result = recycler_->CreateP6Signature(signature);
  settlePutAway(parts_, due);
  if (holdsNotes(view_.now().status.output) && (result == 0 || result == xfs::kCimTooManyItems)) {
    if (signature.data.empty()) events_.attach(kCimInputRefused, JsonOut{{"usReason", kRefusedInvalidNote}});
    if (const int given = movesShutter ? giveNoteBack(parts_) : 0; given != 0) result = given;
  }
  return {result, toJson(signatureOf(signature))};
}

ServiceReply CQelVornDev::OnCimCompareP6Signature(const WFSCIMP6COMPARESIGNATURE& request) {
  if (!signatures_.isLoaded()) return refuse(kCompareTag, xfs::kUnsupportedCommand, "Fail to load gbrs.dll");
  if (const int result = refusalOutsideCashIn(parts_, kCompareTag); result != 0) return result;
  const auto references = referencesOf(request.lppP6ReferenceSignatures);
  if (!references) return refuse(kCompareTag, xfs::kInvalidData, "There are not 4-Orientation signatures");
  std::vector<WFSCIMP6SIGNATURESINDEX> matches;
  if (!signatures_.setReferences(*references)) return {0, toJson(matches)};
  const auto folder = options_.GetLogDir() / "Tibrant" / "P6COMPARE";
  if (const int result = writeCandidates(folder, request.lppP6Signatures); result != 0) return result;
  for (const auto& match : signatures_.findMatches(folder)) matches.push_back(indexOf(match));
  return {0, toJson(matches)};
}
