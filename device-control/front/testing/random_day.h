// A day of a terminal: customers, an application and troubles as chance will have them. After each customer it compares
// what the service tells of him with what has happened to his notes, and sees that it tells the same as before of those
// who came earlier.
//
// The application is careful, but it may vanish at any time: it gives nobody what may be another one's, and pays in
// only when the service has agreed to it. That of an `AnyOrderDay` isn't. Both are hurried: a command comes right
// behind the customer's hand, or while it is in the slot. And the service may be stopped as planned before any command.
#pragma once

#include "device-control/front/testing/mortal_service.h"
#include "device-control/front/testing/note_owners.h"
#include "device-control/front/testing/terminal.h"

class RandomDay {
 public:
  RandomDay(const Site& site, unsigned seed);
  virtual ~RandomDay() { service_.stop(); }  // before those that it tells of its commands

  void run(int customers);  // ends early when something is wrong

 protected:
  using Json = Terminal::Json;
  using Result = std::optional<int>;  // nothing: the service was killed meanwhile, and runs again

  int below(int limit) { return static_cast<int>(random_() % static_cast<unsigned>(limit)); }
  bool oneIn(int many) { return below(many) == 0; }

  virtual void serve();
  void greet();      // the next customer comes
  Json newPayout();  // what 302 is asked for
  void payOut();
  void payIn();
  Result showNote();
  Result count();
  void clearSlot();
  void tidy();
  Result retract(int command);
  Result call(int command, const Json& in = nullptr, int timeout = 0);
  std::int64_t request(int command, const Json& in = nullptr, int timeout = 0);
  Result attend(std::int64_t id);
  void hear(const Json& line);
  void hearEarlier();  // what came before the last answer
  Json ask(int category, const Json& in = nullptr);
  void connect();
  void reviveIfDead();
  void restart();  // as planned
  void startService();

  static constexpr std::size_t kAll = SIZE_MAX;
  void act();  // what the customer does while the application waits
  void takeHis();
  void putIn();
  virtual void checkHanded();
  void trouble(std::string_view commands);
  void refuse(char command);  // once, by the device
  void goWrong();             // from now on events needn't come as they should
  void emptyEscrow();         // an operator does
  bool hasPaidOut() const;    // notes have left the cassettes for this customer
  NoteOwners::Kinds kindsIn(NoteOwners::Place place) const;

  // random_truth.cpp
  void checkEvent(const std::string& word);
  void awaitEvents();  // those of what the customers have done
  void checkPayout();
  void checkDenied(int state);  // category 309 tells it
  bool isPayoutCounted() const;
  void checkPayIn();
  void checkCounts();
  bool isHouseClear();        // nothing is left of earlier customers, and the device is in order
  Json toldBy(int category);  // of the last payout, or of the last pay-in
  void checkSettled(int category, const Json& before, int lossesBefore);
  void say(const std::string& what) { stories_.back() += " " + what; }
  using Kinds = NoteOwners::Kinds;
  static Kinds kindsOf(const Json& notes);
  static bool isPartOf(const Kinds& some, const Kinds& all);
  static std::string textOf(const Kinds& kinds);
  bool isOneReplaced(const Kinds& list, Kinds retracted) const;
  struct Over {};
  [[noreturn]] void wrong(const std::string& what);

  std::mt19937 random_;
  MortalService service_;
  NoteOwners owners_{service_.machine()};
  bool movesShutter_ = false;       // the service, in a pay-in
  bool retractsToStacker_ = false;  // the site has it
  const bool tellsMoves_;           // of its shutter: the device does
  Terminal terminal_{"nobody"};
  Json out_;                              // of the last command
  std::int64_t running_ = 0;              // the request of the command that runs
  std::vector<std::string> stories_{""};  // of the last customers

  std::vector<SimulatedMarsk::Bundle> toPutIn_;  // as soon as the customer can
  bool takes_ = true;                            // what he is given; else he leaves it there
  std::size_t most_ = kAll;                      // of them; then he goes
  int adds_ = 0;                                 // before he goes he puts in one of this value; 0: none
  bool isGiven_ = true;                          // what he can reach isn't what he has just put in
  // Events 309 and 1307: one for each time that a customer has emptied the slot. And 1311. While something goes wrong
  // nobody counts them.
  struct Due {
    int must = 0, may = 0;  // come, so many times
    void add(bool surely) { ++may, must += surely; }
  };
  Due taken_, inserted_;
  Due takenMeanwhile_;          // while the last command ran
  std::string endEvent_;        // the one that is to tell of the notes that were presented; empty: either may
  bool wasFree_ = false;        // before the last command the slot was shut and empty
  bool wereInside_ = false;     // and notes lay in the escrow or on the path
  int command_ = 0;             // the last one
  bool isAwaited_ = false;      // the slot is open for notes: whatever is put in is told
  bool isUnseen_ = false;       // what lies there was put in when it wasn't
  int payout_ = 0, payIn_ = 0;  // the customers that the service should tell of
  int denied_ = 0;              // of this payout 309 has said that nobody could reach it
  bool losesAnswers_ = false;   // the device, until it is mended
  bool hasDied_ = false;        // the service, since then
  int losses_ = 0;              // so often, on this day, has it been killed, or has lost sight of notes in the slot
  bool troubled_ = false;       // something has gone wrong since the device was last in order
};
