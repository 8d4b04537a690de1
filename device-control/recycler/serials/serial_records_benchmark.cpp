// The records of an operation must grow with its notes, and no faster.
#include "device-control/recycler/serials/serial_records.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "platform/ini_file.h"
#include "platform/testing/ratio.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

namespace {

constexpr NoteCode kCode{{1, 2, 1}};

PassedNotes payoutOf(int notes) {
  PassedNotes passed{.passage = Passage::Dispense, .time = LocalTime::now()};
  for (int i = 0; i < notes; ++i) passed.notes.push_back({{kCode, kGenuine, 0, {}}, 1, formatted("AB%08d", i)});
  return passed;
}

}  // namespace

int main() {
  const TestRoot root;
  Qel_SetRegIntValue(keys::kBcConfig, "dwEnableSerial4INIFile", 2);
  CQelVornProperty options;
  ExtraValues extraValues;
  Host host{options, extraValues};
  const DeviceFacts device;
  OperationState state(options);
  SerialRecords records(host, device, state);
  NoteTypes types;
  types.count = 2;
  types[0].usNoteID = 1;
  types[0].device.code = kCode;

  const auto many = payoutOf(200), few = payoutOf(20);
  const bool holds = ratioHolds(
      "Second INI format of 200 notes, of 20", 15, 30, 4, [&] { records.write(many, types, {}); },
      [&] { records.write(few, types, {}); });
  const auto written = IniFile::load(options.GetIniFile4SNDir() / "SNRInfo.ini").get("General-Info", "Total-Records");
  return holds && wasDone("SNRInfo.ini", written == "20") ? 0 : 1;
}
