// The steps of a payout that the split payout and the present command share with the plain one.
#pragma once

#include <optional>

#include "device-control/front/commands/front_parts.h"
#include "device-control/front/mix/denomination.h"

// `denominate` by the last view. Units that the application has locked are told.
Denomination chooseNotes(const FrontParts& parts, std::uint16_t mixNumber,
                         const std::optional<WFSCDMDENOMINATION>& wanted, bool checkCounts);

struct Bundle {
  WFSCDMDENOMINATION notes;
  std::optional<WFSCDMDENOMINATION> earlier{};  // what the bundles before it have given; nothing for the first
};
struct Payment {
  int result = 0;
  std::optional<WFSCDMDENOMINATION>
      delivered{};  // together with the earlier bundles; nothing when no note was asked for
  std::optional<WFSCDMDENOMINATION> ofBundle{};  // what this one has added to that
};
ServiceReply replyOf(Payment payment);

// One way from the cassettes to the slot, with its retries: the notes of the bundle, or else those of the request.
Payment payOut(const FrontParts& parts, const WFSCDMDISPENSE& request, const std::optional<Bundle>& bundle);

// Before the shutter opens over notes of this owner. Should the process end meanwhile, the record must neither deny him
// a payout, nor say that he has lost a pay-in that lies there (dwRetractToCSM). False: it can't be written, and the
// shutter must stay closed.
bool expectGiven(const FrontParts& parts, NoteOwner owner);
// What category 309 tells once the shutter has opened over notes that `mayBePayout`. `before`: its state until then.
void tellPresented(const FrontParts& parts, NoteOwner owner, PresentState before);
// The same when the shutter has failed and is shut over them.
void tellOutOfReach(const FrontParts& parts, NoteOwner owner, PresentState before);
// The notes that lie behind the shutter are given, and whatever came of it is on record. `isPayout`: those of a payout
// that has just worked.
int presentNotes(const FrontParts& parts, bool isPayout = false);
// With dwAutoRetract the recycler retracts what it couldn't present. Nothing is within the customer's reach then.
bool isTakenBack(const FrontParts& parts, int result);
