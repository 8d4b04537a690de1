// Which units are out of service, why, and until when. Nothing else reads or writes the four fields in which the record
// keeps that for each unit: bManipulated, bINOP, usInopMark and bNotConfiged.
//
// Several reasons may hold at once, and each has an end of its own:
//
//   it was out of the device                                  until an exchange; no reason where cassettes don't wait
//                                                             for one
//   another cassette has come, which nobody has counted       until an exchange, unless the options let it go on, or
//                                                             until the one that was counted last is back
//   it is for notes of another value now                      until an exchange
//   it is broken: the device says so, too many of its notes   until an exchange after it was out, or until another try
//   were rejected, or its ID stands twice                     goes well. If cassettes don't wait, it is enough that it
//                                                             was out
//   it has no value: its setting names no kind of note        until it names one
//
// out_of_service_test.cpp tells each of them as a story.
#pragma once

#include <cstdint>
#include <optional>

#include "device-control/recycler/data/records.h"

class OutOfService {
 public:
  // dwEnableChangeCashUnitInfo: other cassettes that go on without an exchange. `Moved`: from another place.
  enum class Follows : std::uint32_t { None = 0, Any = 1, Moved = 2 };
  struct Options {
    bool waits = true;  // dwCuMANIPIfPCUMiss: whatever was out of the device waits for an exchange
    Follows follows = Follows::None;
    bool noValueIsInoperative = false;  // as its status tells it
  };

  OutOfService() = default;
  explicit OutOfService(const Options& options) : options_(options) {}
  const Options& options() const { return options_; }

  // What keeps it out of service, as its status tells it. Nothing: it may work.
  std::optional<UnitStatus> statusOf(const PCUINFO& unit) const;
  static bool wasOut(const PCUINFO& unit) { return unit.bManipulated != 0; }
  static bool isInoperative(const PCUINFO& unit) { return unit.bINOP != 0; }  // uncounted or broken
  static bool isUncounted(const PCUINFO& unit);                               // it may be broken, too
  static bool hasNoValue(const PCUINFO& unit) { return unit.bNotConfiged != 0; }

  // What happens to it.
  static void pulled(PCUINFO& unit);
  // By another cassette. `before`: the place that this one comes from; null when it wasn't in the device.
  void replaced(PCUINFO& unit, const PCUINFO* before) const;
  static void uncounted(PCUINFO& unit);  // it is the same, but its count was for other notes
  static void broken(PCUINFO& unit);
  void unaccountable(PCUINFO& unit) const;  // nobody knows whose notes it holds: as broken, though it was out
  static void valued(PCUINFO& unit, bool hasValue) { unit.bNotConfiged = !hasValue; }

  // What brings it back.
  static void counted(PCUINFO& unit);                          // the one that was counted last is there again
  bool seenAgain(PCUINFO& unit) const;                         // by a start or a reset. True: it was out, and goes on
  static void exchanged(PCUINFO& unit, bool isEmpty);          // an empty one may go on whatever was the matter
  static void tried(PCUINFO& unit) { unit.bINOP = 0; }         // the device may use it again,
  static void judged(PCUINFO& unit, bool wasTried);            // and hasn't called it broken since
  static void works(PCUINFO& unit) { unit.bManipulated = 0; }  // after it was out
  static bool released(PCUINFO& unit);                         // whatever was the matter; false: nothing was

 private:
  Options options_;
};
