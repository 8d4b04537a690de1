// For tests of the cash units: the recycler as an operator and an application see it.
#pragma once

#include "device-control/recycler/testing/pay_in_rig.h"

// A logical table, to be read or to be sent back with changes.
struct Told : LogicalUnits {
  // A physical unit, and the logical one that holds it: by position name, or a cassette by its letter.
  PCUINFO& at(std::string_view position) { return *find(position).second; }
  LCUINFO& unitOf(std::string_view position) { return *find(position).first; }
  LCUINFO& ofType(int type) {
    return *std::find_if(units.begin(), units.end(), [&](const LCUINFO& unit) { return unit.fwType == type; });
  }
  Told& count(std::string_view position, std::int64_t notes) { return at(position).ulCount = notes, *this; }

 private:
  std::pair<LCUINFO*, PCUINFO*> find(std::string_view position) {
    const auto name = (position.size() == 1 ? "Cassette" : "") + std::string(position);
    for (auto& unit : units)
      for (auto& physical : unit.physicalUnits)
        if (physical.szPositionName == name) return {&unit, &physical};
    throw std::out_of_range("the service doesn't see " + name);
  }
};

struct OperatorRig : MarskRig {
  // With a firmware that knows every mode, also with 40 codes.
  explicit OperatorRig(int codes) : MarskRig(codes) {
    bench.machine.with([](marsk::State& state) { state.versions.main = "D011112"; });
  }

  static void set(std::string_view name, int value) { Qel_SetRegIntValue(keys::kCommon, name, value); }
  template <class Change>
  void changeUnit(std::size_t unit, Change change) {
    bench.machine.with([&](marsk::State& state) { change(state.units.at(unit)); });
  }
  // An empty one, before the first start.
  void fitCassetteForAllNotes(int cassette) {
    bench.machine.fill(cassette, 0);
    changeUnit(cassette, [](marsk::UnitState& unit) { unit.nation = 251; });
  }

  // As after a status poll.
  Told read(Service service) {
    status();
    return {tableOf(service, *record())};
  }
  Told cdm() { return read(Service::Cdm); }
  Told cim() { return read(Service::Cim); }
  int inhibited() {
    return bench.machine.with([](marsk::State& state) { return numberAt(state.record.bytes(), 7, 2); });
  }

  // Status polls see it gone, and back.
  void pull(int unit, int notes, const std::string& serial = "") {
    bench.machine.removeCassette(unit);
    status();
    if (!serial.empty()) bench.machine.swapCassette(unit, serial);
    bench.machine.load(unit, notes);
    bench.machine.insertCassette(unit);
    status();
  }
  int exchange(Service service, const Told& told, std::vector<std::uint16_t> named = {}) {
    recycler->StartExchange(named);
    return recycler->EndExchange(service, told);
  }

  // Notes of cassette A that a customer leaves in the slot.
  int leaveAndRetract(std::uint32_t notes) {
    EXPECT_EQ(recycler->Dispense({notes}, false, delivered), 0);
    EXPECT_EQ(recycler->Present(), 0);
    return recycler->Retract({.area = kToRetractUnit});
  }
  int deposit(std::uint32_t value, int notes) {
    pay_in::begin(*this);
    pay_in::count(*this, {{value, notes}});
    return pay_in::store(*this);
  }
  int retractIntoCassettes(std::uint32_t value, int notes) {
    EXPECT_EQ(recycler->OpenShutter(kPlainMove, false), 0);
    EXPECT_EQ(bench.machine.insertNotes(value, notes), notes);
    return recycler->Retract({.area = kToCassette});
  }
};
