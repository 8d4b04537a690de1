// A start with a full operation record against one with an empty one.
#include "device-control/recycler/record/operation_record.h"
#include "platform/testing/ratio.h"
#include "platform/testing/test_root.h"

namespace {

void fill(OPERATIONINFO& record) {
  const auto fillNotes = [](NOTENUMBERLIST& notes) {
    for (int id = 1; notes.append({id, 1000, 4}); ++id) {
    }
  };
  for (std::size_t i = 0; i < kUnits; ++i) {
    PCUINFO unit;
    unit.szPositionName = "CassetteA";
    fillNotes(unit.noteNumbers);
    record.physicalUnits.append(unit);
  }
  LCUINFO logical;
  logical.physicalUnits = record.physicalUnits;
  fillNotes(logical.noteNumbers);
  for (std::size_t i = 0; i < kUnits; ++i) record.cdmUnits.units.append(logical), record.cimUnits.units.append(logical);
  while (record.noteTypes.append({})) {
  }
}

}  // namespace

int main() {
  const TestRoot root;
  const auto start = [&](const char* name) { return OperationRecord(root / name).load({}); };
  start("empty");
  start("full");
  {
    OperationRecord full(root / "full");
    const auto record = full.access();
    fill(*record);
    record.commit();
  }
  const bool holds = ratioHolds(
      "load of a full operation record, of an empty one", 1.5, 50, 4, [&] { start("full"); }, [&] { start("empty"); });
  return holds ? 0 : 1;
}
