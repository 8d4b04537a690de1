#include "QelTestModule/serial/serial_exchange.h"

#include <gtest/gtest.h>

#include <array>
#include <map>
#include <string>

#include "platform/text.h"

namespace {

const auto kX = serialFrame('O', std::array<Byte, 2>{1, 1}), kY = serialFrame('O', std::array<Byte, 2>{2, 2});

// Each word of `happens` is a command (V, or P for one that pays out), a time-out (.), or a burst: ACK (a), NAK (n),
// busy (b), a frame behind DLE (d), the answers x and y, a garbled x (z), one whose check byte looks like an ACK (c),
// the first and the second half of x (< and >). Gives what the host does for each: frame (F), ENQ (E), ACK (A), the
// reply that it takes (X, Y, Z), or the code that it tells.
std::string played(std::string_view happens, const SerialExchange::Link& link = {.knowsDle = true}) {
  std::map<char, std::vector<Byte>> bytes{{'a', {kAck}}, {'n', {kNak}}, {'b', {0xFE}}, {'x', kX}, {'y', kY}};
  bytes['d'] = kX;
  bytes['d'][0] = kDle;
  bytes['z'] = kX;
  bytes['z'].back() ^= 1;
  bytes['c'] = serialFrame('O', std::array<Byte, 2>{1, 0x48});
  bytes['<'].assign(kX.begin(), kX.begin() + 2);
  bytes['>'].assign(kX.begin() + 2, kX.end());

  SerialExchange exchange;
  std::string done;
  for (const auto& word : split(happens, " ")) {
    SerialExchange::Steps steps;
    if (word == "V" || word == "P") {
      steps = exchange.begin(word == "P");
    } else if (word == ".") {
      steps = exchange.hearNothing();
    } else {
      std::vector<Byte> burst;
      for (const char part : word) burst.insert(burst.end(), bytes.at(part).begin(), bytes.at(part).end());
      exchange.stir();
      steps = exchange.hear(link, burst);
    }
    done += done.empty() ? "" : " ";
    const auto before = done.size();
    for (const auto& step : steps) {
      using enum SerialStep::Do;
      if (step.what == SendFrame || step.what == SendFrameAgain) done += 'F';
      if (step.what == SendEnq) done += 'E';
      if (step.what == SendAck) done += 'A';
      if (step.what == TakeReply) done += step.bytes == kX ? 'X' : step.bytes == kY ? 'Y' : 'Z';
      if (step.what == Fail) done += std::to_string(step.error);
    }
    if (done.size() == before) done += '-';
  }
  return done;
}

TEST(SerialExchange, SaysWhatComesNext) {
  const struct {
    const char *happens, *done, *why = "";
  } cases[] = {
      {"V a x", "F E AX"},
      {"V a < > V a dx", "F E - AX F E AX"},
      {"V a b . b . . y", "F E - E - E E AY", "any byte starts the wait anew"},
      {"V . . .", "F F F 22"},
      {"V a . . .", "F E E E 22"},
      {"V n V a n V a < .", "F 11 F E 11 F E - 11"},
      {"V ax P ax V a< >", "F AX F AX F - AX", "it answers with its ACK"},
      {"P axa", "F AX", "the check byte came twice"},
      {"V . axay P ax", "F F AAY F AX", "and each copy of the frame with another"},
      {"V aa x V a y", "F E AX F E AY"},

      {"V a x P . y .", "F E AX F E A 22", "the ACK was lost, or the frame: then it tells what its sensors see"},
      {"V a x P y . y .", "F E AX F A E A 22", "also when it takes the frame's length for an ENQ"},
      {"V a x V y . a x", "F E AX F A F E AX"},
      {"V x . x P y", "F A F AX F AY", "it never sends an ACK"},
      {"V x . x P . . y", "F A F AX F - - AY", "nor is it asked while it pays"},
      {"V x . x P . . . y P x . . .", "F A F AX F - - 22 A F A - - 22", "the first one took too long"},
      {"V x . x P . . . V a x a y .", "F A F AX F - - 22 F E A E A Y", "it was only late with its ACK"},
      {"V a x P . a y", "F E AX F E E AY"},
      {"V a x P . ca y .", "F E AX F E AE A 22", "that is no ACK, but the check byte, come twice"},
      {"V a x P . za y .", "F E AX F E AE A 22", "or the check byte of an answer that has grown on its way"},
      {"P . y .", "F E A 22", "nobody knows what the device was asked before"},
      {"P . . .", "F E E 22"},
      {"P n P . n", "F 11 F E 22"},
      {"P n P a x", "F 11 F E AX"},
      {"V a x P . x .", "F E AX F E A 22", "the answer before comes again, since its ACK was lost"},
      {"V a z P . x .", "F E AZ F E A 22", "also when it was garbled"},
      {"P a . . . P . y .", "F E E E 22 F E A 22", "it may be the first one's"},
      {"P a < . P x . x .", "F E - 11 F A E A 22", "the first one's comes again"},

      {"P a . . . P x a y", "F E E E 22 F A E AY", "a late answer is acknowledged, so that it doesn't come again"},
      {"P a . . . P x x x x a y", "F E E E 22 F A A A A E AY", "those ACKs were lost"},
      {"P a . . . x P a y", "F E E E 22 A F E AY"},
      {"V a . x P y a x", "F E E AX F A E AX", "each enquiry has its answer"},
      {"V a . x P a y", "F E E AX F E AY", "or both have one"},
      {"P n V . . x a x a y", "F 11 F F F A E A E AY", "it comes before each ACK"},
      {"V a x V . a x", "F E AX F F E AX", "it may well say the same"},
      {"P n V . xa y", "F 11 F F AE AY", "and can't be the answer when the ACK follows it"},
      {"V . a . . . P a x a y .", "F F E E E 22 F E A E A 22", "the first ACK is that of the second copy"},
      {"V . . . P a x . P a x", "F F F 22 F E A 22 F E AX", "it may be the first one's, ACK and all"},
      {"P . . . V a x a y .", "F E E 22 F E A E A Y", "the payout's answer comes first"},
      {"P . . . V axa y .", "F E E 22 F AE A Y"},
      {"P . . . V a x . P a y", "F E E 22 F E A X F E AY", "the device was off, so no other follows"},
      {"V . . . V a x . P a y", "F F F 22 F E A X F E AY"},
      {"P . . . P ax . . . P ax", "F E E 22 F AE E E 22 F AE", "the second may still be paying"},
      {"P . . . V ax . P ax", "F E E 22 F A X F AX", "a poll clears it up"},
      {"V ax V . . . V ax ay P ax", "F AX F F F 22 F A A F AE", "each copy of a frame is answered"},
      {"V ax P . ax V x . y P ax", "F AX F E AX F A F AY F AE", "the line to it stood still"},
      {"V a x V . . . V a x P a y", "F E AX F F F 22 F E AX F E AY"},
      {"V a x V x a y", "F E AX F A E AY"},
      {"V a x V x . x V y", "F E AX F A F AX F AY", "it answers without an ACK, and sometimes the same"},
      {"V a x V . . . V x x x y . y", "F E AX F F F 22 F A A A A F AY", "and late"},
  };
  for (const auto& [happens, done, why] : cases) EXPECT_EQ(played(happens), done) << happens << ": " << why;
  EXPECT_EQ(played("V x x", {.unframed = true}), "F X X");
  EXPECT_EQ(played("V an x", {.noisyAck = true}), "F E AX");
  EXPECT_EQ(played("V an", {}), "F 11");
}

}  // namespace
