// What the bank sets without moving a note: its mixes, the notes that are taken in, and whose transaction runs.
#include <algorithm>

#include "device-control/front/device.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/support/xfs_codes.h"

namespace {

// The account number stays out of the trace.
int setTransaction(const FrontParts& parts, const char* tag, const TransactionInput& request) {
  constexpr std::size_t kMostJournalBytes = 31, kMostAccountBytes = 47;  // as the rows of the database have them
  TraceNormal(tag, "AccountNo len [%d] JournalNo len [%d]", request.AccountNo.size(), request.JournalNo.size());
  if (!parts.options.IsUseSnMdb()) return xfs::kUnsupportedCommand;
  if (request.JournalNo.size() > kMostJournalBytes || request.AccountNo.size() > kMostAccountBytes)
    return refuse(tag, xfs::kInvalidData, "JournalNo or AccountNo is too long.");
  return parts.recycler.SetTransInfo({request.JournalNo, request.AccountNo});
}

}  // namespace

ServiceReply CQelVornDev::OnCdmSetMixTable(const WFSCDMMIXTABLE& table) {
  if (const int result = refusal(parts_, kCdm); result != 0) return result;
  return mix_.SetMixTable(table);
}

ServiceReply CQelVornDev::OnCimConfigureCashInUnits(const std::vector<WFSCIMCASHINTYPE>& request) {
  constexpr auto kTag = "CQelVornDev::OnCimConfigureCashInUnits";
  if (const int result = refusal(parts_, kCim); result != 0) return result;
  const auto record = view_.refresh().record;
  for (const auto& entry : request) {
    const auto refused = [&](int result, const char* format) {
      return refuse(kTag, result, formatted(format, entry.usNumber));
    };
    const auto* unit = unitOfNumber(kCim, entry.usNumber, *record);
    if (!unit) return refused(xfs::kCimInvalidCashUnit, "application passed in an invalid usNumber(%d).");
    if (unit->fwType != kCimCashIn) return refused(xfs::kCimInvalidCashUnit, "Invalid cash unit(usNumber=%d).");
    if (unit->usStatus < kUnitEmpty) return refused(xfs::kCimUnitNotEmpty, "Not empty cash unit(usNumber=%d).");
  }
  for (const auto& entry : request) {
    const auto place = unitOfNumber(kCim, entry.usNumber, *record) - kCim.units(*record).begin();
    const int result =
        recycler_->ConfigureCashInUnit(static_cast<int>(place), static_cast<int>(entry.dwType), entry.lpusNoteIDs);
    if (result != 0) return TraceFailure(kTag, "Failed to ConfigureCashInUnit with return %d.", result);
  }
  return 0;
}

ServiceReply CQelVornDev::OnCimConfigureNoteTypes(const std::vector<std::uint16_t>& noteIds) {
  constexpr auto kTag = "CQelVornDev::OnCimConfigureNoteTypes";
  if (const int result = refusalOutsideCashIn(parts_, kTag); result != 0) return result;
  auto types = view_.now().record->noteTypes;
  for (auto& type : types) type.configured = 0;
  for (const int id : noteIds) {
    TraceNormal(kTag, "#Configured: usNoteID=%d", id);
    const auto type = std::ranges::find_if(types, [&](const NOTETYPEINFO& each) { return each.usNoteID == id; });
    if (type == types.end())
      return refuse(kTag, xfs::kInvalidData, formatted("application passed in an invalid usNoteID(%d)", id));
    type->configured = 1;
  }
  return recycler_->SetAllNoteType(types);
}

// The limit isn't one of notes: by how much it exceeds dwMaxAcceptCount it names one of the recycler's three kinds.
ServiceReply CQelVornDev::OnCimSetCashInLimit(const WFSCIMCASHINLIMIT& request) {
  constexpr auto kTag = "CQelVornDev::OnCimSetCashInLimit";
  constexpr int kOneNote = 1, kLastKind = 3;
  if (const int result = refusal(parts_, kCim); result != 0) return result;
  const auto picture = view_.refresh();
  if (!(picture.record->deviceType & kHasCashInLimit))
    return refuse(kTag, xfs::kUnsupportedCommand, "Not supported command.");
  if (picture.record->cashIn.status != kCashInActive)
    return refuse(kTag, xfs::kCimNoCashInActive, "No cash-in transaction active");
  const std::int64_t kind = std::int64_t{request.ulTotalItemsLimit} - options_.GetMaxAcceptCount();
  if (kind < kOneNote || kind > kLastKind) return refuse(kTag, xfs::kUnsupportedData, "invaild count");
  if (!(picture.capabilities.cashInLimit & 1)) return xfs::kUnsupportedData;
  if (kind != kOneNote)
    return recycler_->SetCashInLimit(static_cast<int>(kind), Currency("   "), 0) ? 0 : xfs::kUnsupportedData;

  const auto& note = request.lpAmountLimit;
  if (!note) return refuse(kTag, xfs::kUnsupportedData, "CurrencyID for force count is empty");
  TraceNormal(kTag, "%s %d will be stored", printable(note->cCurrencyID), note->ulAmount);
  const Currency currency(note->cCurrencyID);
  if (currency == note->cCurrencyID && recycler_->SetCashInLimit(kOneNote, currency, note->ulAmount)) return 0;
  return refuse(kTag, xfs::kUnsupportedData, "unsupport currency");
}

ServiceReply CQelVornDev::OnCdmSetTransifno(const TransactionInput& request) {
  return setTransaction(parts_, "CQelVornDev::OnCdmSetTransifno", request);
}

ServiceReply CQelVornDev::OnCimSetTransifno(const TransactionInput& request) {
  return setTransaction(parts_, "CQelVornDev::OnCimSetTransifno", request);
}
