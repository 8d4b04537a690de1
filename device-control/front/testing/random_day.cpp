#include "device-control/front/testing/random_day.h"

#include <thread>

#include "device-control/support/xfs_codes.h"

using Place = NoteOwners::Place;

namespace {

constexpr std::size_t kStories = 12;
constexpr int kValues[] = {100, 50, 20, 10, 5};

// A program beside the application.
void askOn(const std::stop_token& stop) {
  Terminal terminal("nobody");
  while (pause(stop, std::chrono::milliseconds(5))) {
    if (!terminal) terminal = Terminal("Test");
    if (!terminal || terminal.open() != 0) continue;
    while (pause(stop, std::chrono::milliseconds(5))) {
      const auto answer = terminal.info(1301);
      // It has died, or is being stopped.
      if (answer.is_null() || answer.value("result", 0) == xfs::kCancelled || answer.value("error", "") == "not open")
        break;
      EXPECT_EQ(answer.value("result", -1), 0) << answer;
    }
    terminal.leave();
  }
}

}  // namespace

RandomDay::RandomDay(const Site& site, unsigned seed) : random_(seed), service_(site), tellsMoves_(site.codes == 128) {
  service_.machine().with([&](marsk::State& state) { state.countsRetractsApart = seed % 2 != 0; });
  service_.afterMovement = [this] { owners_.look(); };
  service_.start();
  const CQelVornProperty options;
  movesShutter_ = CustomerPosition::isShutterOurs(options);
  retractsToStacker_ = options.GetRetractToCSM() != 0;
  connect();
}

void RandomDay::run(int customers) try {
  // On some days another program always asks. On the others the service is alone when the application has vanished.
  std::jthread other;
  if (oneIn(2)) other = std::jthread(&askOn);
  for (int i = 0; i < customers; ++i) serve();
} catch (const Over&) {
}

void RandomDay::greet() {
  owners_.nextCustomer();
  if (stories_.size() == kStories) stories_.erase(stories_.begin());
  stories_.push_back(formatted("\ncustomer %d:", owners_.customer()));
  takes_ = !oneIn(5);
  most_ = oneIn(4) ? static_cast<std::size_t>(below(3)) : kAll;
  adds_ = oneIn(2) ? 0 : kValues[below(std::size(kValues))];
}

void RandomDay::serve() {
  const int lossesBefore = losses_;
  greet();
  if (oneIn(15) && kindsIn(Place::Slot).empty()) {
    showNote();
    greet();
  }
  if (oneIn(15)) call(322);
  const bool paysOut = oneIn(2);
  const int settled = paysOut ? 1307 : 309;  // what it tells of earlier customers is none of his business
  const Json before = isHouseClear() ? toldBy(settled) : Json();
  paysOut ? payOut() : payIn();
  takes_ = false;
  toPutIn_.clear();
  checkPayout();
  checkPayIn();
  const bool isUnfinished = hasDied_ || ask(1307)["wStatus"] == 2;
  if ((troubled_ && oneIn(2)) || (isUnfinished && !std::getenv("QEL_CARELESS"))) tidy();
  if (!troubled_) checkCounts();
  if (!before.is_null()) checkSettled(settled, before, lossesBefore);
  if (oneIn(2)) awaitEvents();
  if (oneIn(10)) connect();
}

RandomDay::Json RandomDay::newPayout() {
  const Json money{{"cCurrencyID", "USD"}, {"ulAmount", 5 * (1 + below(60))}};
  return {{"usMixNumber", 1}, {"bPresent", !oneIn(4)}, {"lpDenomination", money}};
}

// A payout, and what an application tries when it doesn't go as it should.
void RandomDay::payOut() {
  const Json payout = newPayout(), &money = payout["lpDenomination"];
  const bool presents = payout["bPresent"];
  isGiven_ = true;
  if (oneIn(3)) trouble("7EFKAB");
  const auto id = request(302, payout);
  if (oneIn(25)) return connect();
  if (oneIn(15)) terminal_.request({{"do", "cancel"}, {"request", id}});
  auto result = attend(id);
  if (result == 0 && presents) {
    const Json told = ask(309, {{"fwPosition", 0}});
    const auto isReturned = [&](int value) {
      return leadingNumber(told["lpszExtra"].value(std::to_string(value), "0")) != 0;
    };
    if (told["wPresentState"] != 1 || told["lpDenomination"]["ulAmount"] != money["ulAmount"] ||
        (!troubled_ && std::ranges::any_of(kValues, isReturned)))
      wrong("302 answers 0, and 309 tells " + told.dump());
  }
  bool holdsOthers = false;  // the slot: a retract has left there what it has found in the escrow
  for (int tries = 0; result && (*result != 0 || !presents || tries > 0) && tries < 3; ++tries) {
    checkPayout();
    if (denied_ != 0 && oneIn(3)) refuse('A');
    // What lies there may be another customer's: nobody gives it to this one.
    const int next = hasPaidOut() && !holdsOthers ? below(8) : 3 + below(5);
    if (oneIn(8)) restart();
    if (next == 0) result = call(303, {{"fwPosition", 0}});
    if (next == 1) result = call(307);
    if (next == 2) result = call(308);
    if (next == 3) result = call(304);
    if (next == 4) {
      holdsOthers |= retractsToStacker_ && owners_.countWhere([now = owners_.customer()](const auto& note) {
        return note.place == Place::Inside && note.payout != now;
      }) != 0;
      result = retract(oneIn(2) ? 305 : 1305);
    }
    if (next == 5) result = call(321);
    if (next == 6) call(322);  // after that, what lies there may be the bank's
    if (next >= 6) break;
    act();
  }
  act();
  if (!takes_ && oneIn(2)) retract(305);
  if (!takes_ && oneIn(3)) call(308);
}

void RandomDay::payIn() {
  isGiven_ = false;
  auto result = call(1301, Json::object());
  if (result.value_or(0) != 0) {
    tidy();
    result = call(1301, Json::object());
    if (result.value_or(0) != 0) wrong("1301 is refused although nothing lies in the way");
  }
  if (!result) return;
  payIn_ = owners_.customer();
  owners_.beginPayIn();
  if (oneIn(3)) trouble("234EFAB");
  for (int bundles = 1 + below(2); bundles > 0; --bundles) {
    result = count();
    if (!result) return;
    if (*result == xfs::kCimNoCashInActive) return tidy();  // the service has been stopped
  }
  if (oneIn(30)) emptyEscrow();
  switch (below(8)) {
    case 0: return connect();
    case 1: retract(1305); return;
    case 2: return;
    case 3:
    case 4:
      if (call(1304) == 0 && takes_) clearSlot();
      if (!takes_ && oneIn(2)) retract(1305);
      return;
    default: call(1303);
  }
}

// The service reads the signature of a note, and gives it back.
RandomDay::Result RandomDay::showNote() {
  toPutIn_ = {{static_cast<std::uint32_t>(kValues[below(std::size(kValues))]), 1}};
  isGiven_ = false;
  const auto result = call(1316, nullptr, 100);
  toPutIn_.clear();
  return result;
}

// One bundle. Nothing: the service was killed.
RandomDay::Result RandomDay::count() {
  std::vector<SimulatedMarsk::Bundle> notes;
  for (const int value : kValues)
    if (oneIn(3)) notes.push_back({static_cast<std::uint32_t>(value), 1 + below(3)});
  if (oneIn(6)) notes.push_back({0, 1});  // it comes back
  if (notes.empty()) notes.push_back({100, 2});
  toPutIn_ = notes;
  auto gained = kindsIn(Place::Inside);
  Result result;
  if (movesShutter_) {
    result = call(1302, nullptr, 300);
  } else {
    if (!call(1306)) return {};
    act();
    if (!call(1307)) return {};
    result = call(1302);
  }
  toPutIn_.clear();
  if (!result) return {};
  const auto told = kindsOf(out_), now = kindsIn(Place::Inside);
  for (const auto& [value, count] : told) gained[value] += count;
  if (!isPartOf(gained, now) || (*result == 0 && gained != now))
    wrong(formatted("1302 tells %s, and the escrow holds %s", textOf(told), textOf(now)));
  if (takes_ && !movesShutter_ && owners_.countWhere([](const auto& note) { return note.place == Place::Slot; }) != 0)
    clearSlot();
  return result;
}

// The application gives back what lies there.
void RandomDay::clearSlot() {
  if (!movesShutter_) call(1306);
  isGiven_ = true;
  act();
  isGiven_ = false;
  if (!movesShutter_) call(1307);
}

// With dwRetractToCSM some notes are to stay in the slot or in the escrow.
RandomDay::Result RandomDay::retract(int command) {
  return call(command, {{"usRetractArea", retractsToStacker_ && oneIn(2) ? kToEscrow : kToRetractUnit}});
}

// Somebody mends the device, and a reset puts all notes away.
void RandomDay::tidy() {
  say("\n   (mended)");
  service_.mend();
  if (ask(1307)["wStatus"] == 2) call(1305, {{"usRetractArea", kToRetractUnit}});
  Result result;
  for (int tries = 0; result != 0 && tries < 3; ++tries) result = call(321);
  if (result != 0) wrong("a mended device can't be reset");
  if (owners_.countWhere([](const auto& note) { return note.place < Place::Unit; }) != 0)
    wrong("a good reset leaves notes on their way");
  troubled_ = losesAnswers_ = hasDied_ = false;
}

std::int64_t RandomDay::request(int command, const Json& in, int timeout) {
  if (oneIn(40)) restart();
  if (oneIn(3)) act();
  if (takes_ && isGiven_ && taken_.must + inserted_.must == 0 && oneIn(6) && owners_.reachIn(most_))
    say("(reaches in)");
  owners_.payOut(command == 302);
  command_ = command;
  takenMeanwhile_ = {};
  wasFree_ =
      service_.machine().with([](const marsk::State& state) { return !state.shutterOpen && state.slot.empty(); });
  wereInside_ = owners_.countWhere([](const auto& note) { return note.place == Place::Inside; }) != 0;
  isAwaited_ = wasFree_ && (command == 1316 || command == (movesShutter_ ? 1302 : 1306));
  if (command == 1316) inserted_.add(false);  // it also tells of notes that it finds
  say(std::to_string(command) + (in.empty() ? "" : in.dump()));
  const bool opens = command == 303 || command == 307 || command == 1306 || command == 1316 ||
                     (command == xfs::kCimReset && movesShutter_);
  if (opens) denied_ = 0;  // he may reach it now
  // 1304 may bring back more into a slot that stands open: no event presents that.
  if (opens || wasFree_ || command == xfs::kCimRollBack) endEvent_.clear();
  return running_ = terminal_.request({{"do", "execute"}, {"command", command}, {"in", in}, {"timeout", timeout}});
}

RandomDay::Result RandomDay::call(int command, const Json& in, int timeout) {
  return attend(request(command, in, timeout));
}

RandomDay::Result RandomDay::attend(std::int64_t id) {
  const auto patience = std::chrono::steady_clock::now() + Terminal::kPatience;
  while (std::chrono::steady_clock::now() < patience) {
    const Json line = terminal_.next(std::chrono::milliseconds(1));
    if (service_.isDead()) return reviveIfDead(), std::nullopt;
    if (line.is_null()) {
      act();
    } else if (line.value("id", Json()) == id) {
      out_ = line.value("out", Json());
      const int result = line.value("result", 1);
      say(formatted("= %d", result));
      if (owners_.hasReachedIn()) takeHis();
      running_ = 0;
      if (result == xfs::kItemsTaken || result == xfs::kCimItemsTaken) taken_.must = 0;  // that tells it, too
      // The slot couldn't be shut over a hand: from now on it is watched for those whose notes lie there.
      if (result == xfs::kShutterNotClosed || result == xfs::kCimShutterNotClosed || result == xfs::kHardwareError)
        endEvent_.clear();
      if (result == xfs::kHardwareError) inserted_.must = 0;  // it has ended before he put them in
      // A good reset that has put others' notes away ends it without a word, and 1304 may have brought more before
      // anybody saw the slot empty.
      const bool mayBeUnseen = (result == 0 && xfs::isReset(command_) && wereInside_) ||
                               (command_ == xfs::kCimRollBack && !kindsIn(Place::Slot).empty());
      if (mayBeUnseen) taken_.must -= std::min(taken_.must, takenMeanwhile_.must);
      // What was over before it is told before its answer. One that is cancelled may have had no turn.
      if (wasFree_ && result != xfs::kCancelled) taken_.may = std::min(taken_.may, takenMeanwhile_.may);
      if (taken_.must > taken_.may) wrong("the customer had taken his notes before, and no event has told it");
      if (command_ == 322 && result != 0) denied_ = 0;  // its own notes may lie beside the payout
      isAwaited_ = isAwaited_ && command_ == 1306 && result == 0;
      return result;
    } else {
      hear(line);
    }
  }
  wrong("no answer");
}

RandomDay::Json RandomDay::ask(int category, const Json& in) {
  reviveIfDead();
  const Json answer = terminal_.ask(category, in);
  hearEarlier();
  if (!service_.isDead()) return answer;
  reviveIfDead();
  return terminal_.ask(category, in);
}

void RandomDay::connect() {
  reviveIfDead();
  say("(connects)");
  terminal_ = Terminal("Test");
  if (owners_.hasReachedIn()) takeHis();
  taken_.must = inserted_.must = 0;  // somebody else has heard it, or nobody
  if (terminal_.open() != 0) wrong("open fails");
  hearEarlier();
}

void RandomDay::reviveIfDead() {
  if (!service_.isDead()) return;
  say("\n   (killed)");
  hasDied_ = true;
  ++losses_;
  denied_ = 0;
  startService();
}

void RandomDay::restart() {
  reviveIfDead();
  say("\n   (stops, and starts again)");
  if (ask(309, {{"fwPosition", 0}})["wPresentState"] != 2) denied_ = 0;  // what is unclear then stays so
  taken_ = inserted_ = {};
  service_.stop();
  if (service_.isDead()) return reviveIfDead();
  startService();
  // A note may also have fallen back as its start has closed the shutter.
  if (owners_.countWhere([](const auto& note) { return note.place == Place::Slot; }) != 0) ++losses_;
}

void RandomDay::startService() {
  owners_.countFor(0, [](const auto&) { return false; });  // no pay-in outlives its service
  service_.start();
  connect();
}

// Events of a command come before its answer.
void RandomDay::hear(const Json& line) {
  const auto word = Terminal::wordOf(line);
  if (word == "1310") isGiven_ = true;
  if (word == "313" || word == "1310" || word == "309 0" || word == "1307" || word == "1311") say("[" + word + "]");
  checkEvent(word);
  if (line.contains("request") && line["request"] != running_) wrong("too late: " + line.dump());
}

void RandomDay::hearEarlier() {
  for (const auto& event : std::exchange(terminal_.events, {})) hear(event);
}

// What lies there may be another one's only if the service gives it to him.
void RandomDay::act() {
  if (taken_.must + inserted_.must != 0) return;  // nobody is so quick that the slot isn't seen between two movements
  if (!toPutIn_.empty()) return putIn();
  if (takes_ && isGiven_) takeHis();
}

void RandomDay::putIn() {
  const auto [notes, isWhole] = owners_.putIn(toPutIn_);
  if (notes == 0) return;
  say(formatted("(puts %d in)", notes));
  toPutIn_.clear();
  if (isWhole) isUnseen_ = !isAwaited_;
  if (!troubled_) inserted_.add(isWhole && isAwaited_);
}

void RandomDay::takeHis() {
  const bool isThere = !kindsIn(Place::Slot).empty();
  const auto [notes, isWhole] = owners_.take(most_);
  // Nobody could tell a note from another of its kind that he has taken.
  const bool hasSame = owners_.countWhere([&](const auto& note) {
    return note.place == Place::Hand && note.taker == owners_.customer() && note.value == adds_;
  }) != 0;
  const bool adds = isThere && !isWhole && most_ != kAll && adds_ != 0 && !hasSame &&
                    owners_.putIn({{static_cast<std::uint32_t>(adds_), 1}}).notes != 0;
  if (notes == 0 && !adds) return;
  say(formatted("(takes %d%s)", notes, adds ? formatted(", adds a %d", adds_) : ""));
  if (!troubled_ && isWhole) {
    taken_.add(!isUnseen_);
    if (running_ != 0) takenMeanwhile_.add(!isUnseen_);
  }
  if (!troubled_ && adds) inserted_.add(false);
  takes_ = most_ == kAll;
  checkHanded();
}

void RandomDay::checkHanded() {
  const int others = owners_.amountWhere([now = owners_.customer()](const auto& note) {
    return note.place == Place::Hand && note.taker == now && !note.isOf(now);
  });
  if (others != 0) wrong(formatted("he is handed %d of another customer", others));
}

void RandomDay::trouble(std::string_view commands) {
  const auto what = service_.makeTrouble(random_, commands);
  say("{" + what + "}");
  goWrong();
  losesAnswers_ |= what.ends_with("is lost");
}

void RandomDay::emptyEscrow() {
  say("(the escrow is emptied by hand)");
  owners_.emptyEscrow();
  goWrong();
}

void RandomDay::refuse(char command) {
  say(formatted("{%c fails}", command));
  service_.refuseNext(command);
  goWrong();
}

void RandomDay::goWrong() {
  troubled_ = true;
  taken_ = inserted_ = {};
}

bool RandomDay::hasPaidOut() const {
  return owners_.countWhere([now = owners_.customer()](const auto& note) { return note.payout == now; }) != 0;
}

NoteOwners::Kinds RandomDay::kindsIn(Place place) const {
  return owners_.kindsWhere([&](const auto& note) { return note.place == place; });
}
