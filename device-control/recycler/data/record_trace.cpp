#include "device-control/recycler/data/record_trace.h"

#include <span>

#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::size_t kRowRoom = 511, kTableRoom = 3838;  // characters

bool traced() { return GetTraceViewer().level >= 2; }

template <class Unit>
struct Row {
  std::string_view label;
  std::string (*cell)(const Unit&);
};

std::string cell(std::int64_t number) { return formatted("%5d\t", number); }
std::string cell(const U32& number) { return cell(std::int64_t{counted(number)}); }
std::string cell(std::string_view text) { return formatted("%5s\t", printable(text)); }
std::string cell(const NOTENUMBERLIST& notes) {
  std::string text;
  for (const auto& note : notes) text += formatted("[%d]%d", note.usNoteID, counted(note.ulCount));
  return text + '\t';
}

template <class Unit>
std::string columns(std::span<const Unit> units, std::span<const Row<Unit>> rows, int labelWidth) {
  std::string table;
  for (const auto& row : rows) {
    std::string line = formatted("%-*s", labelWidth, row.label);
    for (const auto& unit : units) line += row.cell(unit);
    line.resize(std::min(line.size(), kRowRoom));
    if (table.size() + line.size() + 2 > kTableRoom) break;
    table += line + "\r\n";
  }
  return table;
}

#define CELL(field) {#field ":", [](const auto& unit) { return cell(unit.field); }}

constexpr Row<PCUINFO> kPhysicalRows[] = {
    CELL(szPositionName),
    CELL(szUnitID),
    CELL(ulCashInCount),
    CELL(ulCount),
    CELL(ulMaximum),
    CELL(usPStatus),
    CELL(bHardwareSensors),
    CELL(ulInitialCount),
    CELL(ulDispensedCount),
    CELL(ulPresentedCount),
    CELL(ulRetractedCount),
    CELL(ulRejectCount),
    CELL(ulValues),
    CELL(fwType),
    {"fwItemTyp:", [](const auto& unit) { return cell(unit.fwItemType); }},
    CELL(ulMinimum),
    {"usNumOfNoteNumber:", [](const auto& unit) { return cell(unit.noteNumbers.count); }},
    {"NoteNumbers:", [](const auto& unit) { return cell(unit.noteNumbers); }},
};

constexpr Row<PCUINFO> kMarkRows[] = {CELL(szUnitID), CELL(bManipulated), CELL(bINOP), CELL(bNotConfiged)};

// Of the physical units of a logical one, the first stands for all in numbers.
std::string positionNames(const LCUINFO& unit) {
  std::string names;
  for (const auto& physical : unit.physicalUnits)
    names.append(names.empty() ? "" : ",").append(physical.szPositionName);
  return cell(names);
}

constexpr Row<LCUINFO> kLogicalRows[] = {
    CELL(usNumber),
    CELL(fwType),
    CELL(fwItemType),
    CELL(szUnitID),
    CELL(szCurrencyID),
    CELL(ulValues),
    CELL(ulCashInCount),
    CELL(ulCount),
    CELL(ulMaximum),
    CELL(usStatus),
    CELL(bAppLock),
    CELL(usCDMType),
    CELL(ulInitialCount),
    CELL(ulDispensedCount),
    CELL(ulPresentedCount),
    CELL(ulRetractedCount),
    CELL(ulRejectCount),
    CELL(ulMinimum),
    {"usNumPhysicalCUs:", [](const auto& unit) { return cell(unit.physicalUnits.count); }},
    {"szPositionName:", positionNames},
    {"usPStatus:", [](const auto& unit) { return cell(unit.physicalUnits[0].usPStatus); }},
    {"bHardwareSensors:", [](const auto& unit) { return cell(unit.physicalUnits[0].bHardwareSensors); }},
    {"fwItemTyp:", [](const auto& unit) { return cell(unit.physicalUnits[0].fwItemType); }},
    {"usNumOfNoteNumber:", [](const auto& unit) { return cell(unit.noteNumbers.count); }},
    {"NoteNumbers:", [](const auto& unit) { return cell(unit.noteNumbers); }},
};
#undef CELL

template <class Unit>
std::span<const Unit> spanOf(const auto& table) {
  return {table.begin(), table.size()};
}

}  // namespace

void TraceCdmCashUnitInfo(std::string_view tag, std::string_view message, const PhysicalUnits& units) {
  if (!traced()) return;
  const auto table = columns<PCUINFO>(spanOf<PCUINFO>(units), kPhysicalRows, 19);
  TraceNormal(tag, "%s\r\nusCount=%d\r\n%s", message, units.size(), table);
  TraceExtraPcuInfo(tag, units);
}

void TraceExtraPcuInfo(std::string_view tag, const PhysicalUnits& units) {
  if (traced()) TraceNormal(tag, "## Extra PCUInfo\r\n%s", columns<PCUINFO>(spanOf<PCUINFO>(units), kMarkRows, 18));
}

void TraceCimCashInfo(std::string_view tag, std::string_view message, const LogicalUnits& units) {
  if (!traced()) return;
  const auto table = columns<LCUINFO>(spanOf<LCUINFO>(units.units), kLogicalRows, 18);
  TraceNormal(tag, "%s\r\nusCount=%d\r\n%s", message, units.units.size(), table);
}

void TraceCashInStatus(std::string_view tag, std::string_view message, const OPERATIONINFO& record) {
  if (!traced()) return;
  const auto& cashIn = record.cashIn;
  TraceNormal(tag, "%s CashInStatus:[%d],NumOfRefused[%d],NoteNumberList: %s", message, cashIn.status, cashIn.refused,
              cell(cashIn.notes));
  std::string values;
  for (const auto& count : record.presented.counts) values += formatted("[%d]", count);
  auto currency = std::string(record.presented.currency.view());
  currency.resize(3, '_');
  TraceNormal(tag, "%s PresentStatus:[%d],Currency:[%s],Amount=%d,Values:%s", message, record.presentState,
              printable(currency), record.presented.amount, values);
}

void TraceNoteTypeList(std::string_view tag, std::string_view message, const NoteTypes& types) {
  if (!traced()) return;
  std::string text = "     -----------------------------\r\n";
  int number = 0;
  for (const auto& type : types) {
    const auto& code = type.device.code;
    text += formatted("%3d:%3d[%s]%8d%3d(%3d) %d/%d/%d\r\n", ++number, type.usNoteID, printable(type.currency),
                      type.ulValues, type.usRelease, type.configured, code[0], code[1], code[2]);
  }
  TraceNormal(tag, "%s\r\n%s", message, text);
}

void TraceNoteNumberList(std::string_view tag, std::string_view message, const NOTENUMBERLIST& notes) {
  if (!traced()) return;
  std::string text;
  for (const auto& note : notes) text += formatted("[%d]%d ", note.usNoteID, note.ulCount);
  TraceNormal(tag, "%s %s", message, text);
}

void TraceInitialInfo(std::string_view tag, std::string_view message, const InitialInfo& info) {
  if (!traced()) return;
  std::string modes;
  for (const auto mode : info.tail.modes) modes += formatted("[%d] ", mode);
  TraceNormal(tag, " --------------------------------");
  TraceNormal(tag, "RCMode:%s, SetCstInop:0x%04X, NumOfNation:%d", modes, info.head.inhibited, info.head.currencies);
  TraceNationIndexTable(tag, message, info);
}

void TraceNationIndexTable(std::string_view tag, std::string_view message, const InitialInfo& info) {
  if (!traced()) return;
  std::string text;
  int number = 0;
  for (const auto& list : info.accepted) {
    text += formatted("%d: NumOfIndex=[%2d] ", number++, list.size());
    for (const auto& code : list) text += formatted("%d/%d/%d,", code[0], code[1], code[2]);
    text += "\r\n";
  }
  TraceNormal(tag, "%s %s", message, text);
}
