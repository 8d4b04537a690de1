// What the service tells, against what has happened.
#include <numeric>

#include "device-control/front/testing/random_day.h"

using Place = NoteOwners::Place;

void RandomDay::wrong(const std::string& what) {
  const auto lies = service_.machine().with([](const marsk::State& state) {
    return formatted("slot %d, escrow %d, path %d, the shutter is %s", state.slot.size(), state.escrow.size(),
                     state.path.size() + state.rejected.size(), state.shutterOpen ? "open" : "shut");
  });
  ADD_FAILURE() << what << std::accumulate(stories_.begin(), stories_.end(), std::string()) << "\n" << lies;
  throw Over();
}

RandomDay::Kinds RandomDay::kindsOf(const Json& notes) {
  constexpr int kValues[] = {100, 50, 20, 10, 5};  // of the note IDs from 1 on
  Kinds kinds;
  if (notes.is_array())
    for (const auto& note : notes) {
      const auto id = note["usNoteID"].get<std::size_t>();
      if (id >= 1 && id <= std::size(kValues)) kinds[kValues[id - 1]] += note["ulCount"].get<int>();
    }
  return kinds;
}

bool RandomDay::isPartOf(const Kinds& some, const Kinds& all) {
  return std::ranges::all_of(some, [&](const auto& kind) {
    const auto found = all.find(kind.first);
    return found != all.end() && kind.second <= found->second;
  });
}

std::string RandomDay::textOf(const Kinds& kinds) {
  std::string text;
  for (const auto& [value, count] : kinds) text += formatted("%s%d x %d", text.empty() ? "" : ", ", count, value);
  return text.empty() ? "nothing" : text;
}

// Each comes once: not never, not twice. Notes that event 313 has presented end with 309, and those of 1310 with 1307:
// so does a payout that 1306 has given out.
void RandomDay::checkEvent(const std::string& word) {
  if (word == "313") endEvent_ = "309 0";
  if (word == "1310") endEvent_ = "1307";
  Due* due = word == "309 0" || word == "1307" ? &taken_ : word == "1311" ? &inserted_ : nullptr;
  if (due || word == "313" || word == "1310") isUnseen_ = false;
  if (!due || troubled_) return;
  if (owners_.hasReachedIn()) takeHis();
  if (due->may == 0) wrong("event " + word + " comes once too often");
  if (due == &taken_)
    if (const auto expected = std::exchange(endEvent_, ""); !expected.empty() && word != expected)
      wrong("event " + word + " comes in place of " + expected);
  --due->may;
  due->must = std::max(0, due->must - 1);
}

void RandomDay::awaitEvents() {
  const auto patience = std::chrono::steady_clock::now() + Terminal::kPatience;
  while (taken_.must + inserted_.must != 0) {
    const Json line = terminal_.next(std::chrono::milliseconds(100));
    if (!line.is_null())
      hear(line);
    else if (std::chrono::steady_clock::now() > patience)
      wrong(taken_.must != 0 ? "the customer has taken his notes, and no event tells it"
                             : "notes were put in, and no event tells it");
  }
}

void RandomDay::checkPayout() {
  const Json told = ask(309, {{"fwPosition", 0}});
  const int state = told["wPresentState"], amount = told["lpDenomination"]["ulAmount"], now = owners_.customer();
  if (hasPaidOut()) payout_ = now;
  const auto isOfIt = [&](const auto& note) { return note.payout == payout_ && payout_ != 0; };
  const int reached = owners_.amountWhere([&](const auto& note) { return isOfIt(note) && note.reached; });
  // A note that was taken and has fallen back doesn't wait.
  const bool waits =
      owners_.countWhere([&](const auto& note) { return isOfIt(note) && !note.reached && note.place == Place::Slot; });
  if (state == 2 && amount == 0 && payout_ != now && !waits) payout_ = 0;  // a new one has begun
  if (payout_ == 0) return;
  if ((state == 1 && amount != reached) || (state == 2 && reached != 0 && isPayoutCounted()))
    wrong(formatted("309 tells state %d and %d, but %d lay within reach of customer %d", state, amount, reached,
                    payout_));
  checkDenied(state);
}

// However many tries it takes to put them away, or new starts: nobody has reached them. A count can't tell that of
// notes that lie beside others or in the escrow, unless those are on record, nor when its answer is lost.
void RandomDay::checkDenied(int state) {
  const auto isOfIt = [&](const auto& note) { return payout_ != 0 && note.payout == payout_; };
  const bool isCountable = !losesAnswers_ && owners_.countWhere([&](const auto& note) {
    return (note.place == Place::Inside && (troubled_ || note.payout != 0)) ||
           (note.place == Place::Slot && !isOfIt(note));
  }) == 0;
  const bool isOver = owners_.countWhere([&](const auto& note) {
    return isOfIt(note) && (note.reached || note.place == Place::Slot);
  }) == 0;
  if (!isCountable)
    denied_ = 0;
  else if (state == 2)
    denied_ = payout_;
  else if (denied_ != 0 && denied_ == payout_ && isOver)
    wrong(formatted("309 tells state %d of customer %d, who has reached nothing since it was 2", state, payout_));
}

// Some devices don't tell that a shutter has moved: only the count of what is left does.
bool RandomDay::isPayoutCounted() const {
  return tellsMoves_ ||
         owners_.countWhere([&](const auto& note) { return note.payout == payout_ && note.place == Place::Slot; }) == 0;
}

void RandomDay::checkPayIn() {
  if (payIn_ == 0) return;
  const Json told = ask(1307);
  const int state = told["wStatus"];
  const Kinds list = kindsOf(told["lpNoteNumberList"]);
  const auto his = [&](std::initializer_list<Place> places) {
    return owners_.kindsWhere(
        [&](const auto& note) { return note.isOf(payIn_) && std::ranges::count(places, note.place) != 0; });
  };
  const Kinds stored = his({Place::Unit}), inside = his({Place::Inside}),
              all = owners_.kindsWhere([&](const auto& note) { return note.isOf(payIn_) || note.giver == payIn_; }),
              retracted = retractsToStacker_ ? his({Place::Unit, Place::Inside, Place::Slot}) : stored;
  if (state == 1 && payIn_ != owners_.customer()) return;  // what he has left there was put away
  const bool open = state == 2 || state == 4;              // else the pay-in is over
  const bool isTrue = state == 0   ? list == stored && inside.empty()
                      : state == 1 ? stored.empty() && inside.empty()
                      : state == 3 ? list == retracted || isOneReplaced(list, retracted)
                                   : isPartOf(list, all);
  if (!isTrue || (!inside.empty() && !open && !retractsToStacker_))
    wrong(formatted("1307 tells state %d and %s; of customer %d there are %s in the units, %s inside, %s in all", state,
                    textOf(list), payIn_, textOf(stored), textOf(inside), textOf(all)));
}

// One of the notes that he was given back was taken, and the next customer has put in one of the same kind. Nobody can
// tell that from all of his.
bool RandomDay::isOneReplaced(const Kinds& list, Kinds retracted) const {
  const Kinds taken =
      owners_.kindsWhere([&](const auto& note) { return note.giver == payIn_ && note.place == Place::Hand; });
  const Kinds added = owners_.kindsWhere([&](const auto& note) {
    return note.giver == payIn_ + 1 && (note.place == Place::Unit || (retractsToStacker_ && note.place < Place::Unit));
  });
  if (taken.size() != 1 || taken.begin()->second != 1 || !isPartOf(taken, added)) return false;
  ++retracted[taken.begin()->first];
  return list == retracted;
}

void RandomDay::checkCounts() {
  const Json units = ask(303)["lppList"];
  for (std::size_t unit = 0; unit < 6; ++unit)
    if (const int there = service_.notesIn(unit); units.at(unit).at("ulCount") != there)
      wrong(formatted("303 tells %d for unit %d, not %d", units.at(unit).at("ulCount").get<int>(), unit + 1, there));
}

bool RandomDay::isHouseClear() {
  return owners_.countWhere([](const auto& note) { return note.place < Place::Unit; }) == 0 && !troubled_ &&
         ask(1307)["wStatus"] != 2;
}

RandomDay::Json RandomDay::toldBy(int category) {
  return category == 309 ? ask(309, {{"fwPosition", 0}})["wPresentState"] : ask(category);
}

// Once the house is clear, no payout changes what is told of an earlier pay-in, and the other way round. But nobody
// knows whose notes a new start finds in the slot, and one that was given back may fall into it again.
void RandomDay::checkSettled(int category, const Json& before, int lossesBefore) {
  const Json now = toldBy(category);
  const bool hasFallenBack = owners_.countWhere([&](const auto& note) {
    return note.giver == payIn_ && note.finder == owners_.customer();
  }) != 0;
  Json unclear = before;
  if (category == 309)
    unclear = 3;
  else if (before["wStatus"] == 1 || (retractsToStacker_ && before["wStatus"] == 3))
    unclear["wStatus"] = 4;
  const bool mayBeUnclear = losses_ != lossesBefore || (category == 1307 && hasFallenBack);
  if (now != before && !(mayBeUnclear && now == unclear))
    wrong(formatted("%d tells %s of an earlier customer, and before it was %s", category, now.dump(), before.dump()));
}
