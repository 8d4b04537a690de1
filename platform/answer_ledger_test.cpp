#include "platform/answer_ledger.h"

#include <gtest/gtest.h>

#include <sstream>

#include "platform/text.h"

using std::chrono::milliseconds;

namespace {

// Milliseconds, then what happened. ">V" a command went out, "<V" an answer came: with "x" it is dropped, with "!" it
// is the command's own, and with a number that is so unless another one comes by then. "-V" one came before the next
// command. "?D": when the next command may go out. Of all codes only D is grave.
struct Case {
  const char* what;
  const char* steps;
};

std::string run(bool namesCode, const std::string& steps) {
  AnswerLedger ledger(namesCode, {});
  ledger.opened();
  std::istringstream words(steps);
  std::string told;
  int at = 0;
  for (std::string word, expected; words >> at >> word;) {
    const AnswerLedger::Time now{milliseconds(at)};
    const auto code = static_cast<Byte>(word[1]);
    const AnswerLedger::Command command{code, code == 'D'};
    const auto inMs = [](AnswerLedger::Time time) {
      return std::to_string(std::chrono::duration_cast<milliseconds>(time.time_since_epoch()).count());
    };
    told += (told.empty() ? "" : "  ") + std::to_string(at) + ' ' + word;
    if (word[0] == '-') ledger.dropped(code, now);
    if (word[0] == '>') ledger.sent(command, now);
    if (word[0] == '?') words >> expected, told += ' ' + inMs(ledger.clearAt(command));
    if (word[0] != '<') continue;
    const auto [verdict, until] = ledger.heard(code, now);
    words >> expected;
    told += verdict == AnswerLedger::Verdict::DropIt  ? " x"
            : verdict == AnswerLedger::Verdict::Yours ? " !"
                                                      : ' ' + inMs(until);
  }
  return told;
}

TEST(AnswerLedger, OfADeviceThatNamesNothing) {
  const Case cases[] = {
      {"an earlier program may be owed the first one", "0 >V  10 <V 210  15 <V 215  300 >V  310 <V 315"},
      {"and the right one is as slow", "0 >V  700 <V 1400"},
      {"which a download waits for", "0 >V  10 <V 210  300 ?D 1010  1010 >D  2000 <D 2005  2100 ?D 0"},
      {"longer if the unit is slow", "0 >V  700 <V 1400  1400 ?D 2100"},
      {"the first was given up", "0 >V  10 <V 210  300 >V  400 >V  500 <V 1500  600 <V 605  700 >V  710 <V 715"},
      {"so was the second", "0 >V  10 <V 210  300 >V  400 >V  450 -V  460 >V  500 <V 1500  600 <V 605"},
      {"the second while it waited for a later one",
       "0 >V  9 <V 209  300 >V  400 >V  500 <V 1500  600 >V  700 <V 1700"},
      {"the first one's answer is lost", "0 >V  10 <V 210  300 >V  400 >V  500 <V 1500  1600 >V  1700 <V 1705"},
      {"a download waits for it", "0 >V  10 <V 210  300 >V  400 >V  500 <V 1500  1600 ?D 10500  1700 -V  1700 ?D 4300"},
      {"and believes none while one is owed", "0 >V  10 <V 210  300 >V  400 ?D 0  400 >D  500 <D x  90000 <D 90005"},
      {"a unit that is slow with each owes longer",
       "0 >V  10 <V 210  300 >V  10300 >V  13300 <V 14300  14300 ?D 39300"},
      {"silence settles it", "0 >V  10 <V 210  300 >V  400 >V  500 <V 1500  12000 >D  12100 <D 12105"},
  };
  for (const auto& [what, steps] : cases) EXPECT_EQ(run(false, steps), steps) << what;
}

TEST(AnswerLedger, OfADeviceThatNamesCodes) {
  const Case cases[] = {
      {"nothing is owed", "0 >V  10 <V 15  300 >V  310 <V 315  320 ?D 0"},
      {"nor in a series", "0 >V  10 <V 15  19 >V  90 <V !  94 >V  99 <V !  100 >D  150 <D 155"},
      {"an answer to another", "0 >V  10 <V 15  300 >L  400 >V  450 <L x  460 <V 465"},
      {"a late one to the same", "0 >V  10 <V 15  300 >V  400 >V  450 <V 1450  460 <V 465"},
      {"a refused download behind an old answer", "0 >V  10 <V 15  300 >D  310 <D 315  314 <D 319"},
      {"a download after one without an answer",
       "0 >V  10 <V 15  300 >D  400 >V  500 <V 505  510 ?D 0  510 >D  520 <D 525"},
      {"with nothing between them", "0 >V  10 <V 15  300 >D  400 ?D 0  400 >D  500 <D x  600 <D 605"},
  };
  for (const auto& [what, steps] : cases) EXPECT_EQ(run(true, steps), steps) << what;
}

}  // namespace
