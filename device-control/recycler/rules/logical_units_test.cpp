#include "device-control/recycler/rules/logical_units.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// Two cassettes of 100, three of 50, and the three other units.
struct Units {
  PhysicalUnits physical;
  NoteTypes types;

  Units() {
    for (const auto& [id, currency, value] : {std::tuple(1, "CNY", 100), {2, "CNY", 50}, {3, "EUR", 50}, {0, "", 0}}) {
      NOTETYPEINFO type;
      type.usNoteID = id;
      type.currency = currency;
      type.ulValues = value;
      types.append(type);
    }
    for (const auto* name : {"CassetteA", "CassetteB", "CassetteC", "CassetteD", "CassetteE"}) {
      PCUINFO unit;
      unit.szPositionName = name;
      unit.fwType = 3;
      unit.ulCount = 10;
      const int id = physical.size() < 2 ? 1 : 2;
      unit.ulValues = id == 1 ? 100 : 50;
      unit.CstType = id == 1 ? "10001" : "10010";
      unit.noteNumbers.append({id, 10, 0});
      physical.append(unit);
    }
    for (const auto& [name, type] : {std::pair("RejectCassette", 8), {"RetractCassette", 4}, {"ForgeryCassette", 1}}) {
      PCUINFO unit;
      unit.szPositionName = name;
      unit.fwType = type;
      physical.append(unit);
    }
  }

  std::string positions(Service service, const MappingOptions& options) const {
    LogicalUnits logical;
    mapUnits(service, physical, types, options, logical);
    std::string text;
    for (const auto& unit : logical.units) {
      for (const auto& each : unit.physicalUnits) {
        const auto name = each.szPositionName.view();
        text += name.starts_with("Cassette") ? name.substr(8) : name.substr(0, 3);
      }
      text += ' ';
    }
    return text;
  }
};

TEST(LogicalUnits, OrderAndJoiningFollowTheMappingBits) {
  const Units units;
  const auto cdm = [&](std::uint32_t bits) { return units.positions(Service::Cdm, {.mapping = UnitMapping(bits)}); };
  EXPECT_EQ(cdm(0x0), "A B C D E Rej Ret ");
  EXPECT_EQ(cdm(0x4), "Rej A B C D E Ret ");
  EXPECT_EQ(cdm(0xE), "Ret Rej A B C D E ");
  EXPECT_EQ(cdm(0x7), "Rej Ret AB CDE ");
  EXPECT_EQ(units.positions(Service::Cim, {}), "A B C D E Ret ");
  EXPECT_EQ(units.positions(Service::Cim, {.p6 = true, .serviceVersion = 16}), "A B C D E For Rej Ret ");
}

TEST(LogicalUnits, AJoinedUnitSumsUpAndFollowsItsCassettes) {
  Units units;
  const MappingOptions options{.mapping = UnitMapping(0x1)};
  units.physical[0].usPStatus = kUnitFull;
  LogicalUnits logical;
  mapUnits(Service::Cdm, units.physical, units.types, options, logical);
  const auto& first = logical.units[0];
  EXPECT_EQ(first.ulCount, 20);
  EXPECT_EQ(first.usStatus, kUnitOk);
  EXPECT_EQ(first.szCurrencyID, "CNY");
  EXPECT_EQ(first.szUnitID, "LCU00");

  // Other notes in a cassette: the unit keeps what the service knows, but for the status and the counts.
  units.physical[1].ulCount = 3;
  units.physical[0].noteNumbers[0].usNoteID = 3;
  units.physical[0].ulCount = 7;
  units.physical[0].usPStatus = kUnitMissing;
  mapUnits(Service::Cdm, units.physical, units.types, options, logical);
  EXPECT_EQ(logical.units.size(), 4u);
  EXPECT_EQ(first.ulCount, 10);
  EXPECT_EQ(first.noteNumbers.find(3), nullptr);
  EXPECT_EQ(first.physicalUnits[0].usPStatus, kUnitMissing);

  // A table that holds units takes no new ones.
  units.physical[1].szPositionName = "CassetteX";
  mapUnits(Service::Cdm, units.physical, units.types, options, logical);
  EXPECT_EQ(logical.units.size(), 4u);
  EXPECT_EQ(first.physicalUnits.size(), 2u);
}

TEST(LogicalUnits, SeveralCurrenciesAreThreeBlanks) {
  Units units;
  units.physical[2].noteNumbers.append({3, 1, 0});
  LogicalUnits logical;
  mapUnits(Service::Cdm, units.physical, units.types, {}, logical);
  EXPECT_EQ(logical.units[2].szCurrencyID, "   ");
}

TEST(LogicalUnits, AMinimumDecidesBetweenOkLowAndEmpty) {
  const auto status = [](int count, int sensors, const MappingOptions& options) {
    Units units;
    units.physical[0].ulMinimum = 5;
    units.physical[0].ulCount = count;
    units.physical[0].usPStatus = sensors;
    LogicalUnits logical;
    mapUnits(Service::Cdm, units.physical, units.types, options, logical);
    return static_cast<int>(logical.units[0].usStatus);
  };
  EXPECT_EQ(status(4, kUnitHigh, {}), kUnitLow);
  EXPECT_EQ(status(5, kUnitHigh, {}), kUnitOk);
  EXPECT_EQ(status(0, kUnitOk, {}), kUnitLow);
  EXPECT_EQ(status(-1, kUnitOk, {.emptyByCount = true}), kUnitEmpty);
  EXPECT_EQ(status(9, kUnitFull, {.fullAndHighAreOk = false}), kUnitFull);
  EXPECT_EQ(status(9, kUnitInoperative, {}), kUnitInoperative);
}

TEST(LogicalUnits, StatusOfTwoCassettes) {
  std::vector<std::string> table;
  for (int current = kUnitOk; current <= kUnitManipulated; ++current) {
    std::string row;
    for (int next = kUnitOk; next <= kUnitManipulated; ++next) row += std::to_string(combinedStatus(current, next));
    table.push_back(row);
  }
  // Columns: next status 0 to 9.
  EXPECT_THAT(table, ElementsAre("0000000000", "0120011111", "0222222222", "0003333333", "0003444444", "0123455555",
                                 "0123456789", "0123457789", "0123458789", "0123459789"));
}

}  // namespace
