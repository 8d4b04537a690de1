// Each status poll maps the units and copies the record. A mode in which two of them are made up for the services
// against the plain one.
#include "device-control/recycler/testing/operator_rig.h"
#include "platform/testing/ratio.h"

namespace {

// The units of a recycler that has started in this mode, without its device.
struct Units {
  Units(OperatorRig& rig, int mapping) : record(recordOf(rig, mapping)) { units.load(); }

  static std::filesystem::path recordOf(OperatorRig& rig, int mapping) {
    rig.set("dwConvPCU2LCU", mapping);
    rig.startReady();
    const auto folder = rig.bench.root / std::to_string(mapping);
    std::filesystem::create_directories(folder);
    std::filesystem::copy_file(rig.file(), folder / rig.file().filename());
    return folder;
  }
  void read() { units.copyRecord(*copy); }

  CQelVornProperty options;
  OperationRecord record;
  DeviceFacts device;
  InfoFiles files{options};
  CashUnits units{options, record, device, files};
  std::unique_ptr<OPERATIONINFO> copy = std::make_unique<OPERATIONINFO>();
};

}  // namespace

int main() {
  constexpr const char* kWhat = "GetOperationInfo with rejects on the cash-in cassette, in the plain mode";
  OperatorRig rig(128);
  rig.fitCassetteForAllNotes(4);
  Units plain(rig, 0), substituted(rig, 0x4000);
  const bool holds = ratioHolds(kWhat, 1.5, 50, 20, [&] { substituted.read(); }, [&] { plain.read(); });
  const auto rejects = Told{substituted.copy->cdmUnits}.ofType(kCdmReject).physicalUnits[0].szPositionName;
  return wasDone(kWhat, rejects == "CassetteE") && holds ? 0 : 1;
}
