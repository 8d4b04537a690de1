#include "device-control/front/testing/any_order_day.h"

#include "device-control/support/xfs_codes.h"

using Place = NoteOwners::Place;

namespace {

constexpr int kShown = -1;  // the number of a pay-in: a note that was only shown counts for none

}  // namespace

void AnyOrderDay::serve() {
  greet();
  for (int steps = 1 + below(8); steps > 0; --steps) {
    step();
    act();
    check();
  }
  if (!troubled_) checkCounts();
  if (oneIn(2)) awaitEvents();
}

void AnyOrderDay::step() {
  constexpr int kShutterCommands[] = {303, 307, 1306, 308, 1307};
  isGiven_ = true;
  if (!isQuiet_) {
    meetTrouble();
    check();
  }
  if (oneIn(12)) {
    restart();
    if (oneIn(2)) reset();
    check();
  }
  switch (below(20)) {
    case 0:
    case 1:
    case 2: return payOut();
    case 3:
    case 4:
    case 5: return beginPayIn();
    case 6:
    case 7:
    case 8:
      if (ask(1307)["wStatus"] != 2 && !oneIn(3)) beginPayIn();
      isGiven_ = false;
      if (count() == xfs::kCimPositionNotEmpty && isOverNotes_) wrong("1301 has begun over notes that 1302 refuses");
      isOverNotes_ = false;
      return;
    case 9:
    case 10: return store();
    case 11: call(1304); return;
    case 12: call(304); return;
    case 13: return takeBack();
    case 14:
    case 15: return reset();
    case 16: call(322); return;
    case 17: return show();
    default: call(kShutterCommands[below(std::size(kShutterCommands))], {{"fwPosition", 0}});
  }
}

void AnyOrderDay::meetTrouble() {
  constexpr int kEnds[] = {1303, 1304, 1305};
  if (oneIn(6)) trouble("27EFKAB34I");
  if (oneIn(40)) {  // another count would make its list of what the escrow holds then, so the pay-in ends
    emptyEscrow();
    const int end = kEnds[below(std::size(kEnds))];
    end == 1305 ? retract(end) : call(end);
    if (ask(1307)["wStatus"] == 2) tidy();
  }
  if (troubled_ && oneIn(6)) tidy();
}

// To another customer each time, so that each payout has a number of its own.
void AnyOrderDay::payOut() {
  greet();
  call(302, newPayout());
  const Json told = ask(309, {{"fwPosition", 0}});
  const bool isForgotten = told["wPresentState"] == 2 && told["lpDenomination"]["ulAmount"] == 0;
  // What was taken, or taken back, waits no more: also when it lies in the slot again.
  const bool waits = owners_.countWhere([&](const auto& note) {
    return note.payout == payout_ && note.place == Place::Slot && !note.isBack && note.taker == 0;
  }) != 0;
  if (hasPaidOut()) {
    payout_ = owners_.customer();
  } else if (isForgotten && !waits) {
    payout_ = 0;
  }
}

void AnyOrderDay::beginPayIn() {
  const auto isBlank = [](const Json& told) { return told["wStatus"] == 4 && told["lpNoteNumberList"].empty(); };
  const Json last = ask(1307);
  const int state = last["wStatus"];
  const bool isOverNotes = movesShutter_ && service_.machine().with([](const marsk::State& device) {
    return !device.shutterOpen && !device.slot.empty() &&
           std::ranges::all_of(device.slot, [](const auto& note) { return note.from == marsk::kOutside; });
  });
  const auto result = call(1301, Json::object());
  // A service that is killed in it may have begun: then it has forgotten the list of the one before.
  const bool hasBegun = result ? *result == 0 : state != 2 && !isBlank(last) && isBlank(ask(1307));
  if (!hasBegun) return;
  // What somebody has put in before is counted, too. Of an interrupted pay-in nobody can tell the notes from those of a
  // payout that has come out of the escrow with them.
  const bool countsAgain = isLeftToBeCounted_ && !hasEnded_ && (state == 4 || state == 5);
  isOverNotes_ = isOverNotes;
  const int before = payIn_++;
  owners_.countFor(payIn_, [&](const auto& note) {
    if (note.payout != 0 || note.payIn == kShown) return countsAgain && note.isBack;
    return note.payIn == 0 || (countsAgain && note.payIn == before);
  });
  if (!result) owners_.countFor(0, [](const auto&) { return false; });  // it has ended again
  listed_.clear();
  isLeftToBeCounted_ = hasEnded_ = false;
}

void AnyOrderDay::store() {
  if (call(1303) != 0) return;
  Kinds credited;
  for (const auto& unit : out_)
    for (const auto& [value, count] : kindsOf(unit["lpNoteNumberList"])) credited[value] += count;
  if (const auto list = kindsOf(ask(1307)["lpNoteNumberList"]); credited != list)
    wrong(formatted("1303 tells %s, and 1307 %s", textOf(credited), textOf(list)));
}

void AnyOrderDay::takeBack() {
  constexpr int kAreas[] = {kToRetractUnit, kToCassette, kToEscrow};  // to 305 the second one is the reject unit
  call(oneIn(2) ? 305 : 1305, {{"usRetractArea", kAreas[below(retractsToStacker_ ? 3 : 2)]}});
}

void AnyOrderDay::reset() {
  const int command = oneIn(2) ? 321 : 1313;
  if (oneIn(5)) {
    call(command);
    return;
  }
  const bool intoSlot = oneIn(2);
  const int unit = !intoSlot ? 1 + below(7) : command == 1313 && oneIn(2) ? 99 : 0;
  isLeftToBeCounted_ |= intoSlot;
  call(command, {{"usNumber", unit}});
}

// Only a note that was refused unseen counts for a pay-in.
void AnyOrderDay::show() {
  owners_.countFor(kShown, [](const auto&) { return false; });
  const auto result = showNote();
  owners_.settle();
  const bool isRefused = result && *result != 0 && *result != xfs::kTimeOut;
  owners_.countFor(ask(1307)["wStatus"] == 2 ? payIn_ : 0,
                   [&](const auto& note) { return isRefused && note.payIn == kShown; });
}

void AnyOrderDay::check() {
  if (kindsIn(Place::Slot).empty()) isLeftToBeCounted_ = false;
  checkPresented();
  checkCredited();
}

void AnyOrderDay::checkPresented() {
  const Json told = ask(309, {{"fwPosition", 0}});
  const int state = told["wPresentState"], amount = told["lpDenomination"]["ulAmount"];
  const int taken = owners_.amountWhere(
      [&](const auto& note) { return payout_ != 0 && note.payout == payout_ && note.place == Place::Hand; });
  if ((state == 1 && amount < taken) || (state == 2 && taken != 0 && isPayoutCounted()))
    wrong(formatted("309 tells state %d and %d, but somebody has %d of payout %d", state, amount, taken, payout_));
  checkDenied(state);
}

void AnyOrderDay::checkCredited() {
  const Json told = ask(1307);
  const int state = told["wStatus"];
  const Kinds list = kindsOf(told["lpNoteNumberList"]);
  hasEnded_ |= state == 0 || state == 1 || state == 3;
  // What lies in the slot behind a store was put in too late for it.
  if (state != 2) owners_.countFor(0, [&](const auto& note) { return state == 0 && note.payIn == payIn_; });
  const auto his = [&](const auto& isThere, bool surely = false) {
    return owners_.kindsWhere([&](const auto& note) {
      return payIn_ != 0 && note.payIn == payIn_ && isThere(note.place) && !(surely && note.payout != 0);
    });
  };
  // What may be a payout's needn't be listed.
  const auto names = [&](const auto& atLeast, const auto& atMost) {
    return isPartOf(his(atLeast, true), list) && isPartOf(list, his(atMost));
  };
  const auto isStored = [](Place place) { return place == Place::Unit; };
  const auto isKept = [](Place place) { return place <= Place::Unit; };
  const auto isLost = [](Place place) { return place != Place::Hand; };  // an operator may have it
  const auto isAny = [](Place) { return true; };
  const bool isWhole = isPartOf(listed_, list);
  const bool isTrue = state == 0   ? names(isStored, isStored)
                      : state == 1 ? his(isStored, true).empty()
                      : state == 2 ? isPartOf(list, his(isAny))
                      : state == 3 ? names(isKept, isLost) && isWhole
                                   : isWhole;
  if (!isTrue)
    wrong(formatted("1307 tells state %d and %s, before it was %s; of pay-in %d there are %s in the units, %s in all",
                    state, textOf(list), textOf(listed_), payIn_, textOf(his(isStored)), textOf(his(isAny))));
  listed_ = list;
}
