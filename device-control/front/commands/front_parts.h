// What the handlers of commands and their helpers work with, and the steps that several of them share.
#pragma once

#include <string_view>

#include "device-control/front/host/service_host.h"
#include "device-control/front/mix/mix.h"
#include "device-control/front/monitor/customer_position.h"
#include "device-control/support/vorn_trace.h"

// It belongs to the command lock.
struct CommandState {
  bool exchange = false;          // an operator has begun one
  int failedResets = 0;           // in a row
  bool isMeantForEscrow = false;  // what lies there: a retract was told to leave it (dwRetractToCSM 2)

  // Of the command that runs.
  bool unitErrorTold = false;        // it has told which cash unit failed
  bool resetsIntoCassettes = false;  // what the cassettes gain by it counts as retracted
};

struct FrontParts {
  ServiceHost& programs;
  Host& host;
  CQelVornProperty& options;
  IBillRecycler& recycler;
  const CSimpleMix& mix;
  EventQueue& events;
  DeviceView& view;
  CustomerPosition& position;
  const FrontWaits& waits;
  CommandState& state;
};

// Gives `result`, with a line in the trace.
int refuse(std::string_view tag, int result, std::string_view why);

template <class Input>
bool isReadable(const JsonIn& in, Input& input) {
  const auto wrong = readJson(in, input);
  if (!wrong.empty()) TraceError("CQelVornDev::Execute", "Invalid input: %s", wrong);
  return wrong.empty();
}

// What every handler asks first: 0, or that an exchange is active or the position isn't there.
int refusal(const FrontParts& parts, const Side& side, int position = 0);
// The same for a command of the cash-in service that can't run within a pay-in either. It refreshes the view.
int refusalOutsideCashIn(const FrontParts& parts, std::string_view tag);

// Of a retract or reset to `area`, where kToSlot and, with dwRetractToCSM 1, the stacker gather all notes in the slot:
// see `mayGather`.
constexpr int kToSlot = 0;
int refusalToGather(const FrontParts& parts, std::string_view tag, int area);

// Of the command that runs: -4 when it was cancelled, -48 when its time is up, else 0.
int endingOf(const ServiceHost& programs);
// Before each further try of a command: the recycler counts a unit's failures once for each command.
void countAsNewCommand(CQelVornProperty& options);

// Information that commands answer or tell, too.
ServiceReply cashUnitInfo(const FrontParts& parts, const Side& side);
ServiceReply p6Info(const FrontParts& parts);

// Notes from the cassettes lie in the slot, and nobody could reach them yet: a payout waits for its 303.
bool areUnreached(const FrontParts& parts);

// Notes in the slot that the customer of the active pay-in may have put in: no count has told of them yet. Those of a
// payout that waits were out of his reach.
bool mayHoldUncounted(const FrontParts& parts, const DeviceView::Picture& picture);

// What lies in the slot before a movement that puts it away, or may do so.
struct PutAwayDue {
  DeviceView::Picture picture;
  bool mayHoldUncounted;
};
// Of notes that a pay-in has given back, the record must not say any more that the customer has them: the service may
// be killed.
PutAwayDue expectPutAway(const FrontParts& parts);
// After the movement, by what lies in the slot then: a pay-in is unclear only if its notes may have stayed inside.
void settlePutAway(const FrontParts& parts, const PutAwayDue& due);

// Events about the notes of the last operation, by their levels.
void tellItemInfo(const FrontParts& parts);
void tellNotesTakenBack(const FrontParts& parts);
