#include "simulator/marsk/marsk.h"

#include <gtest/gtest.h>

#include "simulator/in_process.h"

using namespace marsk;

namespace {

constexpr std::size_t kOp = 12;  // where the shared part of most answers begins

// A recycler behind the entries of the communication library.
class Marsk : public testing::TestWithParam<int> {
 protected:
  DEV_RESP send(char mi, std::vector<Byte> fields = {}) {
    std::vector<Byte> body{1, static_cast<Byte>(mi), static_cast<Byte>(fields.size()), 0};
    body.insert(body.end(), fields.begin(), fields.end());
    const DEV_CMD command{.bulkMi = static_cast<Byte>(mi), .data = body};
    DEV_RESP response;
    EXPECT_EQ(in_process::ExecuteCommand("qel GVorn", &command, 1000, &response), kDevDone);
    EXPECT_TRUE(response.data.empty() || numberAt(response.data, 10, 2) + 12 == response.data.size());
    return response;
  }
  DEV_RESP payOut(std::array<Byte, kCassettes> notes, bool byUnit = true) {
    std::vector<Byte> fields(142);
    fields[3] = byUnit;
    for (std::size_t i = 0; i < notes.size(); ++i) fields[4 + 2 * i] = notes[i];
    return send('7', fields);
  }
  DEV_RESP move(char mi, std::uint32_t area) {
    std::vector<Byte> fields(17);
    putNumber(fields, 2, 4, area);
    return send(mi, fields);
  }
  Byte sensor(std::size_t number) { return machine.sensors().at(number); }
  int notesIn(int unit) {
    return machine.with([&](const State& state) { return countOf(state.units.at(unit).notes); });
  }
  bool isLarge() const { return GetParam() == 128; }

  SimulatedMarsk machine{GetParam()};
  UsbEndpoint endpoint{machine};
  InProcessDevice device{"qel GVorn", endpoint};
};

INSTANTIATE_TEST_SUITE_P(Codes, Marsk, testing::Values(40, 128));

std::uint32_t word(const DEV_RESP& response, std::size_t place) { return numberAt(response.data, place, 2); }

TEST_P(Marsk, PaysTenNotes) {
  const auto paid = payOut({10});
  EXPECT_EQ(paid.result, kResultSuccess);
  EXPECT_EQ(paid.data.size(), isLarge() ? 34'477u : 12'829u);
  EXPECT_EQ(word(paid, isLarge() ? 5033 : 3449), 10u) << "picked from A";
  EXPECT_EQ(word(paid, isLarge() ? 14'305 : 6385), 10u) << "delivered from A";
  EXPECT_EQ(word(paid, kOp + (isLarge() ? 20'461 : 8317)), 990u) << "left in A";
  EXPECT_EQ(numberAt(paid.data, kOp + (isLarge() ? 34'345 : 12'697) + 12, 4), 10u) << "given out in all";
  EXPECT_EQ(hexText(std::span(paid.data).subspan(311 + 9 * 8, 16)), "01010104000000000000000000000000");
  EXPECT_EQ(sensor(5) & 1, 1);

  EXPECT_EQ(machine.takeNotes(), 0) << "the shutter is shut";
  EXPECT_EQ(send('E').data[kOp + 6] & 0x40, 0x40);
  EXPECT_EQ(sensor(26), 0x40);
  EXPECT_EQ(machine.takeNotes(), 10);
  EXPECT_EQ(sensor(5), 0);
  send('F');
  EXPECT_EQ(sensor(26), 0);
}

TEST_P(Marsk, LetsANoteFallBackOnlyAsItsShutterCloses) {
  payOut({2});
  send('E');
  machine.takeNotes();
  send('F');
  machine.dropNote();
  send('F');
  EXPECT_EQ(sensor(5), 0) << "it was shut";
  send('E');
  send('F');
  EXPECT_EQ(sensor(5) & 1, 1);
}

TEST_P(Marsk, PutsRejectedAndForgottenNotesAway) {
  machine.rejectNext(1);
  const auto paid = payOut({2});
  EXPECT_EQ(word(paid, isLarge() ? 5033 : 3449), 3u);
  EXPECT_EQ(paid.data[kOp + 2], 0x05);
  EXPECT_NE(paid.data[311 + 4], 0) << "reject code of the first note";
  move('K', 0);
  EXPECT_EQ(notesIn(kRejectUnit), 1);

  const auto taken = send('A');
  EXPECT_EQ(word(taken, isLarge() ? 15'847 : 6871), 2u) << "in the escrow";
  move('B', 0x400);
  EXPECT_EQ(notesIn(kRetractUnit), 2);
  EXPECT_EQ(sensor(6), 0x07);
}

TEST_P(Marsk, LosesANoteThatACustomerHoldsFast) {
  machine.with([](State& state) { state.namesNotes = false; });
  EXPECT_EQ(word(payOut({3}), kOp + 2), 0u);
  machine.setShutter(SimulatedMarsk::Shutter::FallsShut);
  send('E');
  machine.holdNotes(1);
  const auto taken = send('A');
  EXPECT_EQ(word(taken, isLarge() ? 15'847 : 6871), 2u) << "in the escrow";
  EXPECT_EQ(word(taken, kOp + 2), 0u);
  EXPECT_EQ(sensor(1), 0x13);
  EXPECT_EQ(machine.takeNotes(), 1);
}

TEST_P(Marsk, StopsShortWithAndWithoutAnError) {
  machine.jamAfter(7);
  const auto shortOne = payOut({10});
  EXPECT_EQ(shortOne.result, kResultSuccess);
  EXPECT_EQ(word(shortOne, isLarge() ? 14'305 : 6385), 7u);
  EXPECT_EQ(word(shortOne, kOp + 2), 0x01u);

  machine.jamAfter(2, "123456");
  const auto failed = payOut({10});
  EXPECT_EQ(failed.result, kResultDeviceError);
  EXPECT_EQ(failed.errorCode, "123456");
  EXPECT_EQ(word(failed, kOp + 2), 0x81u) << "a note is stuck on its way";
  EXPECT_EQ(sensor(0), 0x02);
}

// Two notes lie in the escrow and three in the slot, one is on the path and a rejected one waits.
TEST(MarskInitialise, MovesNotesByItsKind) {
  const struct {
    Byte kind, toReject;
    bool sweeps;
    std::size_t slot, escrow;
    int rejected;
  } kCases[] = {{3, 1, false, 3, 2, 2}, {3, 0, false, 3, 4, 0}, {2, 1, false, 7, 0, 0}, {3, 0, true, 0, 4, 3}};
  for (const auto& each : kCases) {
    SimulatedMarsk machine;
    const auto send = [&](char mi, std::initializer_list<std::pair<std::size_t, Byte>> fields) {
      std::vector<Byte> body(150);
      for (const auto& [place, value] : fields) body[place] = value;
      machine.command(static_cast<Byte>(mi), std::array<Byte, 4>{}, body);
    };
    send('7', {{8, 2}});
    send('A', {});
    machine.rejectNext(1);
    machine.jamAfter(3, "123456");
    send('7', {{8, 9}});
    machine.with([&](State& state) { state.sweeps = each.sweeps; });
    send('I', {{6, each.kind}, {21, each.toReject}});
    machine.with([&](const State& state) {
      EXPECT_EQ(std::tuple(state.slot.size(), state.escrow.size(), countOf(state.units[kRejectUnit].notes)),
                std::tuple(each.slot, each.escrow, each.rejected));
    });
  }
}

TEST_P(Marsk, SortsRetractedNotesIntoTheirCassettes) {
  machine.with([](State& state) { state.countsRetractsApart = true; });
  payOut({2, 1});
  send('E');
  machine.insertNotes(0, 1);
  send('A');
  EXPECT_EQ(move('B', 0x1000).result, kResultDeviceError) << "no such area";
  EXPECT_EQ(sensor(1), 0x13);
  EXPECT_EQ(word(move('B', 0x10000), kOp + 2), 0u);
  EXPECT_EQ(std::tuple(notesIn(0), notesIn(1), notesIn(kRetractUnit)), std::tuple(1000, 1000, 1));
  const auto counters = machine.with([](const State& state) { return state.units[0].counters; });
  EXPECT_EQ(std::tuple(counters.takenIn, counters.retracted), std::tuple(0u, 2u));
}

TEST_P(Marsk, GivesOnlyWhatItsRecordAllows) {
  auto record = send('R').data;
  ASSERT_EQ(record.size(), isLarge() ? 2508u : 924u);
  record.erase(record.begin(), record.begin() + 12);
  record.resize(record.size() - 16);
  record[7] = 0x02;                    // nothing out of A
  record[isLarge() ? 2372 : 788] = 1;  // B only takes in
  std::vector<Byte> fields{1};
  fields.insert(fields.end(), record.begin(), record.end());
  const auto stored = send('W', fields);
  EXPECT_TRUE(std::equal(record.begin(), record.end(), stored.data.begin() + 12));
  payOut({1, 1, 1});
  EXPECT_EQ(notesIn(0) + notesIn(1), 2000);
  EXPECT_EQ(notesIn(2), 999);
  machine.removeCassette(2);
  payOut({0, 0, 1});
  EXPECT_EQ(notesIn(2), 999);
  EXPECT_EQ(sensor(20), 0x04);
}

TEST_P(Marsk, HelpsAnEmptyCassetteOut) {
  machine.with([](State& state) { state.record.setNoteList(3, state.record.noteList(0)); });
  machine.fill(0, 3);
  machine.fill(3, 100);
  payOut({5}, false);
  EXPECT_EQ(notesIn(0), 0);
  EXPECT_EQ(notesIn(3), 98);
}

TEST_P(Marsk, TellsItself) {
  const auto told = send('V');
  const std::size_t cassettes = 76, block = isLarge() ? 2219 : 723, databases = isLarge() ? 11'211 : 3731;
  EXPECT_EQ(textOf(std::span(told.data).subspan(12, 7)), isLarge() ? "D011112" : "D010600");
  EXPECT_EQ(told.data[73], isLarge());
  EXPECT_EQ(told.data[cassettes + block + 14], 'B');
  EXPECT_EQ(hexText(std::span(told.data).subspan(cassettes + block + 15, 4)), "01020100");
  EXPECT_EQ(told.data[databases], 1);
  EXPECT_EQ(textOf(std::span(told.data).subspan(databases + 1 + 20 + 1, 3)), "USD");
  EXPECT_EQ(numberAt(told.data, databases + 1 + 20 + 8, 4), 100u);
  machine.with([](State& state) { state.kinds.clear(); });
  EXPECT_EQ(send('V').data.size() + 24, isLarge() ? 11'265u : 3785u);
}

TEST_P(Marsk, HasAShutterThatSticks) {
  using Shutter = SimulatedMarsk::Shutter;
  payOut({1});
  const struct {
    Shutter shutter;
    bool moved, open;
  } kCases[] = {
      {Shutter::StaysShut, false, false}, {Shutter::FallsShut, true, false}, {Shutter::StaysOpen, true, true}};
  for (const auto& [shutter, moved, open] : kCases) {
    machine.setShutter(shutter);
    const auto answer = send('E');
    EXPECT_EQ(answer.result, kResultDeviceError);
    EXPECT_EQ(answer.data[kOp + 6] & 0x40, moved ? 0x40 : 0);
    EXPECT_EQ(sensor(26), open ? 0x40 : 0);
  }
}

// The module memory is read in another order than it is written.
TEST_P(Marsk, RemembersWhatItsModulesAre) {
  std::vector<Byte> fields(347);
  fields[0] = 'W';
  fields[1] = 0x02;                                         // serial numbers
  fields[3] = 0x02;                                         // of the reject unit
  for (Byte i = 0; i < 10; ++i) fields[240 + i] = 'a' + i;  // byte 260 of the frame
  EXPECT_EQ(send('U', fields).data[2], 'F');
  const auto read = send('U', {'R'});
  EXPECT_EQ(read.data.size() + 24, 9774u);
  EXPECT_EQ(textOf(std::span(read.data).subspan(6238 - 24, 10)), "abcdefghij");
}

TEST_P(Marsk, TakesFirmwareAndRestarts) {
  const auto image = bytesOf(std::string_view("FIRMWARE"));
  const DEV_CMD command{.bulkMi = 'D', .data = image};
  DEV_RESP response;
  EXPECT_EQ(in_process::ExecuteCommand("qel GVorn", &command, 1000, &response), kDevDone);
  EXPECT_EQ(textOf(machine.image('D')), "FIRMWARE");
  EXPECT_FALSE(endpoint.present());
}

TEST_P(Marsk, RefusesWhatItDoesNotKnow) {
  EXPECT_EQ(send('q').result, kResultDeviceError);
  machine.failNext('9', "5F1234");
  EXPECT_EQ(send('9').errorCode, "5F1234");
  EXPECT_EQ(send('9').result, kResultSuccess);
}

// Frames as a service program sends them, and the beginnings of their answers.
TEST(MarskFrames, AnswerAServiceProgram) {
  SimulatedMarsk machine;
  machine.with([](State& state) {
    state.versions.main = "V011112";
    state.kinds.clear();
  });
  UsbEndpoint endpoint{machine};
  const std::string zeros(700, '0');
  const struct {
    const char* control;
    std::string frame;
    std::size_t size;
    const char* answer;
  } kExchanges[] = {
      {"c041002400004000", "562000000100000000000000 00000000 01561000" + zeros.substr(0, 32), 11'265,
       "56012c00fa2b00014f303030303030"},
      {"c041001e00004000", "4c1a00000200000000000000 00000000 014c0a00" + zeros.substr(0, 20), 66,
       "4c4200003b0000024f303030303030"},
      {"c041006f01004000",
       "556b01000300000000000000 00000000 01555b01 57020200 00000000 41424344453132333435" + zeros.substr(0, 658), 36,
       "552400001d0000034f303030303030"},
      {"c041006f01004000", "556b01000400000000000000 00000000 01555b01 52" + zeros.substr(0, 692), 9774,
       "552e260027260004"},
      {"c041001800004000", "441400000500000000000000 00540000 4649524d57415245", 24, "44180000110000054f303030303030"},
  };
  for (const auto& [control, frame, size, answer] : kExchanges) {
    const auto request = bytesFromHex(control).value();
    EXPECT_EQ(hexText(endpoint.control(std::span(request).first<8>())->bytes), "004f41" + zeros.substr(0, 122));
    endpoint.write(bytesFromHex(frame).value())->then();
    const auto got = endpoint.read(1 << 24)->bytes;
    EXPECT_EQ(got.size(), size);
    EXPECT_EQ(hexText(got).substr(0, std::string_view(answer).size()), answer);
    EXPECT_TRUE(size != 9774 || textOf(std::span(got).subspan(43, 10)) == "ABCDE12345");
  }
  EXPECT_EQ(textOf(machine.image('D')), "FIRMWARE");
}

}  // namespace
