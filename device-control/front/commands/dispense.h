// The steps of a payout that the split payout shares with the plain one.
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
