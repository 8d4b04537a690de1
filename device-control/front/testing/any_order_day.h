// A day on which the application uses every way that the pages name, in any order, over whatever lies there. It may
// hand one customer what another has left, so three rules are enough:
// - Nobody is credited with a note that he hasn't put in. Only an interrupted pay-in is counted again by the next one.
// - A payout that somebody has is neither denied nor told as less.
// - A pay-in that is stored, given back or retracted tells just what it has cost its customer.
#pragma once

#include "device-control/front/testing/random_day.h"

class AnyOrderDay : public RandomDay {
 public:
  AnyOrderDay(const Site& site, unsigned seed) : RandomDay(site, seed), isQuiet_(oneIn(2)) {}

 private:
  void serve() override;
  void step();
  void payOut();
  void beginPayIn();
  void store();
  void takeBack();
  void reset();
  void show();
  void meetTrouble();
  void checkHanded() override {}

  void check();
  void checkPresented();
  void checkCredited();

  const bool isQuiet_;              // nothing goes wrong on this day
  bool isOverNotes_ = false;        // the last pay-in has begun over notes that were paid in, behind the shut shutter
  bool isLeftToBeCounted_ = false;  // what lies in the slot: a reset was told so
  bool hasEnded_ = false;           // the last pay-in was stored, given back or retracted, whatever came later
  Kinds listed_;                    // of the last pay-in, when it was last looked at
};
