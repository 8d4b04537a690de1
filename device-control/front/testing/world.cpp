#include "device-control/front/testing/world.h"

#include <numeric>
#include <optional>
#include <sstream>

#include "device-control/recycler/marsk.h"
#include "device-control/recycler/testing/marsk_settings.h"
#include "device-control/recycler/testing/simulated_bus.h"
#include "device-control/support/xfs_codes.h"
#include "platform/text.h"
#include "secure-channel/testing/known_session.h"
#include "simulator/devices.h"
#include "simulator/in_process.h"

namespace {

int valueOf(int noteId) { return std::array{0, 100, 50, 20, 10, 5}.at(noteId); }

int sum(const World::Notes& notes) {
  return std::accumulate(notes.begin(), notes.end(), 0, [](int all, const auto& note) { return all + note.second; });
}

CMarskSimulator::Setup setupWith(const Fittings& fittings) {
  CMarskSimulator::Setup setup{.cashInLimit = fittings.cashInLimit};
  if (fittings.cashInNotes) setup.cassettes[4] = {5, *fittings.cashInNotes, true};
  return setup;
}

class WithoutDevice : public World {
 public:
  WithoutDevice(const std::vector<Setting>& settings, const Fittings& fittings)
      : service_(settings, setupWith(fittings)) {}

  bool putIn(const Notes& notes) override {
    const int before = places().customer;
    service_.recycler().insertNotes(notes);
    return places().customer != before;
  }
  bool take() override {
    const int before = places().customer;
    service_.recycler().takeNotes();
    if (places().customer == before) return false;
    service_.recycler().showSkewedNote(0);
    return true;
  }
  void refuse(const Notes& notes) override { service_.recycler().refuseNext(notes); }
  void skew(int looks) override { service_.recycler().showSkewedNote(looks); }
  void fail(Movement movement, bool movesNotes) override {
    service_.recycler().failNext(movement, {.result = xfs::kHardwareError, .moves = movesNotes});
  }
  void stickShutter(int closes) override {
    service_.recycler().failNext(Movement::CloseShutter, {.result = xfs::kHardwareError}, closes);
  }
  void heal() override { service_.recycler().heal(); }
  Places places() override {
    const auto now = service_.recycler().places();
    return {sum(now.units), sum(now.escrow), sum(now.slot), sum(now.customer), now.shutterOpen};
  }
  void endService() override { service_.programs().stop(); }
  void restartService() override { service_.restart(); }
  void pull(int unit) override { setMissing(unit, true); }
  void putBack(int unit, int) override { setMissing(unit, false); }  // it holds what it is told to hold
  void shorten(int notes) override { service_.recycler().failCassette(0, notes); }
  std::string currency() const override { return "CNY"; }

 private:
  static void setMissing(int unit, bool missing) {
    const auto position = unit < 5    ? formatted("Cassette%c", 'A' + unit)
                          : unit == 5 ? "RejectCassette"
                                      : "RetractCassette";
    HostedRecycler::setSimulator(position, "dwMissing", missing);
  }

  HostedRecycler service_;
};

std::string wordFor(int unit) { return {"ABCDE567"[unit]}; }
std::string marskWith(int codes) { return codes == 128 ? "Marsk" : "Marsk-40"; }

class MarskInProcess : public MarskWorld {
 public:
  MarskInProcess(const std::vector<Setting>& settings, int codes, const Fittings& fittings)
      : device_(SimulatedDevice::named(marskWith(codes))) {
    writeMarskSettings(codes);
    for (const auto& setting : settings) HostedRecycler::set(setting);
    fit(fittings);
    MarskInProcess::startService();
  }

  std::string tell(const std::string& words) override { return device_->tell(words); }
  void startService() override {
    service_.emplace([&](Host& host) {
      auto recycler = std::make_unique<CMarsk>(host.options, host.extraValues, in_process::entries<DevCommEntries>());
      recycler_ = recycler.get();
      return recycler;
    });
  }
  void killService() override { service_.reset(); }
  void endService() override { service_->programs().stop(); }
  void heal() override {
    MarskWorld::heal();
    if (recycler_->GetStatusFlags() == 0) return;
    EXPECT_EQ(recycler_->Reset(kResetCashInDefault, 1, {.area = kToRetractUnit}), 0);
    recycler_->SetCashInStatus(kCashInReset, xfs::kCimReset);
  }

 private:
  TestRoot root_;
  const std::unique_ptr<SimulatedDevice> device_;
  InProcessDevice reached_{"qel GVorn", device_->endpoint()};
  IBillRecycler* recycler_ = nullptr;
  std::optional<HostedService> service_;
};

std::vector<std::string> devicesFor(int codes, bool outerShutter, const Fittings& fittings) {
  std::vector devices{marskWith(codes)};
  if (outerShutter) devices.push_back("Shutter");
  if (fittings.billChecker) devices.push_back("Ferow");
  return devices;
}

class MarskOnBus : public MarskWorld {
 public:
  MarskOnBus(const std::vector<Setting>& settings, int codes, bool outerShutter, const Fittings& fittings)
      : bus_(devicesFor(codes, outerShutter, fittings)) {
    writeMarskSettings(codes);
    known::writeKeys(root_.path());
    HostedRecycler::set({keys::kSysConfig, "dwOutterShutter", outerShutter});
    HostedRecycler::set({keys::kSysConfig, "dwBillChecker", fittings.billChecker});
    for (const auto& setting : settings) HostedRecycler::set(setting);
    EXPECT_EQ(bus_.tell("heal"), "done");
    fit(fittings);
    MarskOnBus::startService();
  }

  std::string tell(const std::string& words) override { return bus_.tell(words); }
  void startService() override {
    service_.emplace(Program::folder() / "QelVorn", std::vector<std::string>{"SERVICE:Test"});
  }
  void killService() override { service_->end(SIGKILL); }
  void endService() override { EXPECT_EQ(service_->end(SIGTERM), 0); }

 private:
  TestRoot root_;
  SimulatedBus bus_;
  std::optional<Program> service_;
};

}  // namespace

std::unique_ptr<World> World::of(Kind kind, const std::vector<Setting>& settings, const Fittings& fittings) {
  if (kind == kWithoutDevice) return std::make_unique<WithoutDevice>(settings, fittings);
  return MarskWorld::of(kind, settings, 128, fittings);
}

void PrintTo(World::Kind kind, std::ostream* out) {
  *out << std::array{"WithoutDevice", "MarskInProcess", "MarskOnBus", "MarskBehindShutter"}.at(kind);
}

std::unique_ptr<MarskWorld> MarskWorld::of(Kind kind, const std::vector<Setting>& settings, int codes,
                                           const Fittings& fittings) {
  if (kind == kMarskInProcess) return std::make_unique<MarskInProcess>(settings, codes, fittings);
  return std::make_unique<MarskOnBus>(settings, codes, kind == kMarskBehindShutter, fittings);
}

void MarskWorld::fit(const Fittings& fittings) {
  if (fittings.cashInLimit) tell("cash-in-limit on");
  if (!fittings.cashInNotes) return;
  const auto key = std::string(keys::kCassette) + "\\CassetteE";
  HostedRecycler::set({key, "fwType", kTakesCashIn});
  HostedRecycler::set({key, "ulValues", 0});
  tell(formatted("fill E %d", *fittings.cashInNotes));
  tell("cassette E nation 251");
}

void MarskWorld::restartService() {
  killService();
  startService();
}

void MarskWorld::pull(int unit) {
  tell("undock");
  tell("remove-cassette " + wordFor(unit));
}

void MarskWorld::putBack(int unit, int notes) {
  tell(formatted("load %s %d", wordFor(unit), notes));
  tell("insert-cassette " + wordFor(unit));
  tell("dock");
}

void MarskWorld::shorten(int notes) { tell(formatted("jam-after %d", notes)); }

bool MarskWorld::putIn(const Notes& notes) {
  std::string bundles;
  for (const auto& [id, count] : notes)
    bundles += formatted("%s %d %d", bundles.empty() ? "" : " and", valueOf(id), count);
  const int given = leadingNumber(tell("insert-notes" + bundles));
  customer_ -= given;
  return given != 0;
}

bool MarskWorld::take() {
  const int taken = leadingNumber(tell("take-notes"));
  customer_ += taken;
  return taken != 0;
}

void MarskWorld::refuse(const Notes& notes) {
  for (const auto& [id, count] : notes) tell(formatted("refuse-next %d %d", valueOf(id), count));
}

void MarskWorld::skew(int) { tell("skew on"); }

void MarskWorld::fail(Movement movement, bool movesNotes) {
  const std::map<Movement, char> kCommands{
      {Movement::OpenShutter, 'E'}, {Movement::CashIn, '2'},   {Movement::CashInEnd, '3'}, {Movement::RollBack, '4'},
      {Movement::Retract, 'B'},     {Movement::Dispense, '7'}, {Movement::Reset, 'I'}};
  tell(movesNotes ? "jam-after 2 123456" : formatted("fail-next %c 123456", kCommands.at(movement)));
}

void MarskWorld::stickShutter(int) { tell("shutter wont-close"); }
void MarskWorld::heal() { tell("mend"); }

// "A=1000 ... forgery=0 escrow=0 path=0 slot=0 shutter=shut"
World::Places MarskWorld::places() {
  Places places{.customer = customer_};
  std::istringstream contents(tell("contents"));
  for (std::string name, value; std::getline(contents >> std::ws, name, '=') >> value;) {
    if (name == "shutter")
      places.shutterOpen = value == "open";
    else
      (name == "slot"                       ? places.slot
       : name == "escrow" || name == "path" ? places.escrow
                                            : places.units) += leadingNumber(value);
  }
  return places;
}
