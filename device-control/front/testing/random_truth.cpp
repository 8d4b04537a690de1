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

int RandomDay::amountOf(const Json& notes) {
  constexpr int kValues[] = {100, 50, 20, 10, 5};  // of the note IDs from 1 on
  int amount = 0;
  if (notes.is_array())
    for (const auto& note : notes) {
      const auto id = note["usNoteID"].get<std::size_t>();
      if (id >= 1 && id <= std::size(kValues)) amount += kValues[id - 1] * note["ulCount"].get<int>();
    }
  return amount;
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
  if ((state == 1 && amount != reached) || (state == 2 && reached != 0))
    wrong(formatted("309 tells state %d and %d, but %d lay within reach of customer %d", state, amount, reached,
                    payout_));
}

void RandomDay::checkPayIn() {
  if (payIn_ == 0) return;
  const Json told = ask(1307);
  const int state = told["wStatus"], amount = amountOf(told["lpNoteNumberList"]);
  const auto his = [&](std::initializer_list<Place> places) {
    return owners_.amountWhere(
        [&](const auto& note) { return note.isOf(payIn_) && std::ranges::count(places, note.place) != 0; });
  };
  const int stored = his({Place::Unit}), inside = his({Place::Inside}), slot = his({Place::Slot});
  const int all = stored + inside + slot + his({Place::Hand, Place::Away});
  const int retracted = stored + (retractsToStacker_ ? inside + slot : 0);
  if (state == 1 && payIn_ != owners_.customer()) return;  // what he has left there was put away
  const bool open = state == 2 || state == 4;              // else the pay-in is over
  const bool isTrue = state == 0   ? amount == stored && inside == 0
                      : state == 1 ? stored + inside == 0
                      : state == 3 ? amount == retracted
                                   : amount <= all;
  if (!isTrue || (inside != 0 && !open && !retractsToStacker_))
    wrong(formatted("1307 tells state %d and %d; of customer %d %d lie in the units, %d inside, %d in all", state,
                    amount, payIn_, stored, inside, all));
}

void RandomDay::checkCounts() {
  const Json units = ask(303)["lppList"];
  for (std::size_t unit = 0; unit < 6; ++unit)
    if (const int there = service_.notesIn(unit); units.at(unit).at("ulCount") != there)
      wrong(formatted("303 tells %d for unit %d, not %d", units.at(unit).at("ulCount").get<int>(), unit + 1, there));
}
