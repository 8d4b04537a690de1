// What the device is told about serial numbers, and what it tells about its own.
#include <gmock/gmock.h>

#include "device-control/recycler/serials/register_list.h"
#include "device-control/recycler/testing/serials_rig.h"

namespace {

struct SerialSettings : testing::Test, SerialsRig {
  SerialSettings() : SerialsRig(40) {}

  static void set(std::string_view name, int value) { Qel_SetRegIntValue(keys::kBcConfig, name, value); }
  std::filesystem::path registerFile() const { return bench.root / "Oscavel/Exe/RegisterNumberList.list"; }
  // The size and the body of the 'H' that a new start sends.
  std::string registeredAtStart() {
    EXPECT_EQ(start().Initialize(true, false), 0);
    if (commandsOf("H").empty()) return "nothing";
    return hexText(std::span<const Byte>(bench.lastSent('H').data).subspan(2));
  }
};

TEST_F(SerialSettings, OptionsBecomeModes) {
  const struct {
    int serialNumber, registers, overlap;
    const char* expected;  // cash-in, dispense and retract; register; the six modes of overlap
  } cases[] = {
      {0x00, 0, 0x000000, "000 0 000000"}, {0x11, 1, 0x000022, "100 1 010000"}, {0x70, 2, 0x000222, "222 0 111000"},
      {0x26, 0, 0x000004, "011 0 222000"}, {0x07, 0, 0x000122, "111 0 000000"}, {0x07, 0, 0x000421, "111 0 002000"},
      {0x07, 0, 0x000242, "111 0 121000"}, {0x07, 0, 0x222000, "111 0 000211"}, {0x07, 0, 0x002000, "111 0 000000"},
      {0x07, 0, 0x114000, "111 0 000022"}, {0x07, 0, 0x021000, "111 0 000000"}, {0x07, 0, 0x420020, "111 0 010001"},
  };
  for (const auto& [serialNumber, registers, overlap, expected] : cases) {
    set("dwSerialNumber", serialNumber);
    set("dwRegister4SerialNumber", registers);
    set("dwControlOverlapSerialNumber", overlap);
    startReady();
    constexpr std::size_t kRecord = 5;
    std::string modes;
    for (const std::size_t place : {832, 835, 836, 0, 840, 0, 844, 845, 846, 847, 848, 849})
      modes += place == 0 ? " " : std::to_string(bench.sent('W', kRecord + place));
    EXPECT_EQ(modes, expected) << std::hex << overlap;
  }
}

TEST_F(SerialSettings, TheDeviceGetsTheWantedNumbersOnce) {
  switchOn(0);
  set("dwRegister4SerialNumber", 1);
  EXPECT_EQ(registeredAtStart(), "nothing");
  replaceFile(registerFile(), "0/1/AB12,7/2/CD3");
  bench.failNext('H');
  const std::string both =
      "1a00"
      "000200"
      "06010041423132"
      "050207434433"
      "b701"
      "0000000000000000";
  EXPECT_EQ(registeredAtStart(), both) << "and the start goes on without it";
  EXPECT_EQ(registeredAtStart(), both);
  EXPECT_EQ(registeredAtStart(), "nothing");

  bench.machine.giveSerials({"XX", "CD3"});
  ASSERT_EQ(pay({1}), 0);
  ASSERT_EQ(pay({1}), 0);
  EXPECT_EQ(transactions(), "OUT_001_O_0000000100______\r\nOUT_001_N_0000000100______\r\n");

  std::filesystem::remove(registerFile());
  EXPECT_EQ(registeredAtStart(), "0d00" + std::string(2 * 13, '0'));
  EXPECT_EQ(registeredAtStart(), "nothing");
}

TEST_F(SerialSettings, TheRegisterFileIsSiftedAndPartlySorted) {
  const auto numbersOf = [](const std::string& text) {
    std::string numbers;
    for (const auto& entry : RegisterList::of(text).entries) numbers += entry.serialNumber + ' ';
    return numbers;
  };
  EXPECT_EQ(numbersOf("0/1/A,\r\n\t0/4/B,0/1/C/D,0/1,,0/1/" + std::string(21, 'E') + ",0/3/F\r\n"), "A F ");
  EXPECT_EQ(numbersOf("0/1/CC,0/2/ZZ,0/1/B,0/1/AA,0/3/00,0/1/BB"), "AA ZZ B BB 00 CC ");
  EXPECT_EQ(hexText(RegisterList::of("257/1/").encode()),
            "020101"
            "0500"
            "0000000000000000");
  EXPECT_EQ(RegisterList::of("0/1/\xFF").checksum(), 4) << "characters count as signed";
  std::string many;
  for (int i = 0; i < 201; ++i) many += formatted("0/2/N%d,", i);
  EXPECT_THAT(numbersOf(many), testing::EndsWith(" N199 "));
}

TEST_F(SerialSettings, OnlyNotesOfOneValueKeepTheirReleases) {
  bench.machine.with([](marsk::State& state) { state.kinds.push_back({"USD", {1, 7, 2}, 50}); });
  startReady();
  std::string releases;
  const auto now = record();
  for (const auto& type : now->noteTypes) releases += std::to_string(type.usRelease);
  EXPECT_EQ(releases, "0200070");
}

TEST_F(SerialSettings, TheRecyclerTellsItsOwnNumbers) {
  startReady();
  const auto read = [&] {
    std::string own, unit;
    const int result = recycler->ReadEEPROM(own, unit);
    return formatted("%d %s %s", result, own, unit);
  };
  EXPECT_EQ(read(), "0 SIMMARSK01 SIMRBU0001");
  EXPECT_EQ(bench.sent('U', 4, 4), 0x6000'0052u);
  bench.machine.with([](marsk::State& state) { state.longMemoryBlocks = true; });
  EXPECT_EQ(read(), "0 SIMMARSK01 SIMRBU0001");
  EXPECT_EQ(recycler->WriteSerialNo("0123456789X", true), 0);
  EXPECT_EQ(recycler->WriteSerialNo("R2", false), 0);
  EXPECT_EQ(read(), "0 0123456789 R2");

  bench.afterCommand = [](char, DEV_RESP& response) { response.data.resize(7993); };
  EXPECT_EQ(read(), "-14  ");
}

}  // namespace
