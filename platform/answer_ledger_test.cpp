#include "platform/answer_ledger.h"

#include <gtest/gtest.h>

#include <deque>
#include <random>
#include <sstream>

#include "platform/text.h"

using std::chrono::milliseconds;

namespace {

// Milliseconds, then what happened. ">V" a command went out, "<V" an answer came: with "x" it is dropped, with "!" it
// is the command's own, and with a number that is so unless another one comes by then. "=V" says the same as the one
// before. "/V": the last one was cut. "-V" one came before the next command. "?D": when the next command may go out. Of
// all codes only D is grave.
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
    if (word[0] == '/') ledger.brokeOff(now);
    if (word[0] == '>') ledger.sent(command, now);
    if (word[0] == '?') words >> expected, told += ' ' + inMs(ledger.clearAt(command));
    if (word[0] != '<' && word[0] != '=') continue;
    const auto [verdict, until] = ledger.heard(code, now, word[0] == '=');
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
       "0 >V  10 <V 210  300 >V  10300 >V  13300 <V 14300  14300 ?D 33300"},
      {"it comes twice", "0 >V  10 <V 210  300 >V  400 >V  500 <V 1500  501 =V 1501  600 <V 1600"},
      {"a download waits for that", "0 >V  10 <V 210  300 >V  400 -V  400 ?D 1400"},
      {"and takes the copy last of all", "0 >V  10 <V 210  300 >V  400 >D  500 <D x  501 =D 10501  9000 <D 19000"},
      {"silence settles it", "0 >V  10 <V 210  300 >V  400 >V  500 <V 1500  12000 >D  12100 <D 12105"},
  };
  for (const auto& [what, steps] : cases) EXPECT_EQ(run(false, steps), steps) << what;
}

TEST(AnswerLedger, OfADeviceThatNamesCodes) {
  const Case cases[] = {
      {"nothing is owed", "0 >V  10 <V 15  300 >V  310 <V 315  320 ?D 0"},
      {"nor in a series", "0 >V  10 <V 15  64 >V  90 <V !  139 >V  150 <V !  160 >D  200 <D 205  260 >V  270 <V 275"},
      {"nor in one behind half an answer, which comes again",
       "0 >V  10 <V 15  30 >V  40 <V !  41 /V  42 ?D 1040  45 >V  70 <V 1070  72 <V 77"},
      {"an answer to another", "0 >V  10 <V 15  300 >L  400 >V  450 <L x  460 <V 465"},
      {"a late one to the same", "0 >V  10 <V 15  300 >V  400 >V  450 <V 1450  460 <V 465"},
      {"a refused download behind an old answer", "0 >V  10 <V 15  300 >D  310 <D 315  314 <D 319"},
      {"a download after one without an answer",
       "0 >V  10 <V 15  300 >D  400 >V  500 <V 505  510 ?D 0  510 >D  520 <D 525"},
      {"with nothing between them", "0 >V  10 <V 15  300 >D  400 ?D 0  400 >D  500 <D x  600 <D 605"},
  };
  for (const auto& [what, steps] : cases) EXPECT_EQ(run(true, steps), steps) << what;
}

// A client, a device that does one command after another, and the pipe between them, on a clock that only jumps.
class Exchanges {
 public:
  Exchanges(bool namesCode, unsigned seed) : random_(seed), namesCode_(namesCode), ledger_(namesCode, {}) {
    ledger_.opened();
    if (random_() % 2) answer(0, 'V', 3);  // to an earlier program
  }

  // What the client takes for the answer to this command: its number, 0 for none.
  int run(int number, Byte code, int latency, int copies, int patience) {
    const AnswerLedger::Command command{code, code == 'D'};
    clear(command);
    ledger_.sent(command, time());
    busy_ = std::max(busy_, now_) + latency;
    for (; copies > 0; --copies) answer(number, code, busy_);
    int taken = 0, last = 0;
    const int givenUp = now_ + patience;
    for (int until = givenUp;;) {
      if (pipe_.empty() || pipe_.front().at > until) return now_ = until, until < givenUp ? taken : 0;
      const auto [at, of, name] = next();
      const auto verdict = ledger_.heard(namesCode_ ? std::optional(name) : std::nullopt, time(), of == last);
      last = of;
      if (verdict.what != AnswerLedger::Verdict::DropIt) taken = of;
      if (taken != 0) until = std::min(givenUp, inMs(verdict.until));
      if (verdict.what == AnswerLedger::Verdict::Yours) return taken;
    }
  }
  bool isLate() const { return now_ < busy_; }
  int below(int limit) { return static_cast<int>(random_() % static_cast<unsigned>(limit)); }

 private:
  struct Answer {
    int at, number;
    Byte code;
  };

  AnswerLedger::Time time() const { return AnswerLedger::Time(milliseconds(now_)); }
  static int inMs(AnswerLedger::Time time) {
    return static_cast<int>(std::chrono::duration_cast<milliseconds>(time.time_since_epoch()).count());
  }
  void answer(int number, Byte code, int at) { pipe_.push_back({at, number, code}); }
  Answer next() {
    const Answer answer = pipe_.front();
    pipe_.pop_front();
    now_ = std::max(now_, answer.at);
    return answer;
  }
  void clear(const AnswerLedger::Command& command) {
    for (;;) {
      const int end = std::max(inMs(ledger_.clearAt(command)), now_ + 5);
      if (pipe_.empty() || pipe_.front().at > end) return void(now_ = end);
      const auto answer = next();
      ledger_.dropped(answer.code, time());
    }
  }

  std::mt19937 random_;
  const bool namesCode_;
  AnswerLedger ledger_;
  std::deque<Answer> pipe_;
  int now_ = 0, busy_ = 0;
};

TEST(AnswerLedger, GivesNoCommandAnotherAnswer) {
  for (unsigned seed = 0; seed < 2'000 && !testing::Test::HasFailure(); ++seed)
    for (const bool namesCode : {false, true}) {
      std::string log = formatted("seed %d %d:", seed, namesCode);
      Exchanges exchanges(namesCode, seed);
      bool wasAnswered = false, wasTwice = false;
      for (int number = 1; number < 30 && !testing::Test::HasFailure(); ++number) {
        const bool isDownload = exchanges.below(8) == 0;
        const Byte code = isDownload ? 'D' : exchanges.below(3) == 0 ? 'L' : 'V';
        // Behind a late answer the right one comes. If it doesn't, nobody can tell.
        const bool isLost = exchanges.below(6) == 0 && !exchanges.isLate();
        const int latency = exchanges.below(isDownload ? 5'000 : 900),
                  patience = isDownload || wasTwice || exchanges.below(4) ? 30'000 : exchanges.below(1'500);
        const int copies = isLost ? 0 : exchanges.below(6) == 0 ? 2 : 1;
        const int taken = exchanges.run(number, code, latency, copies, patience);
        log += formatted(" %c%d*%d/%d=%d", char(code), latency, copies, patience, taken);
        // A download behind a command without an answer may find none that is surely its own.
        const bool mustCome = patience == 30'000 && !isLost && (!isDownload || wasAnswered);
        EXPECT_TRUE(taken == number || (taken == 0 && !mustCome)) << log;
        wasAnswered = taken != 0;
        wasTwice = copies > 1;
      }
    }
}

}  // namespace
