// Where notes go that are taken back, and by which way: decided once, before the first of them moves.
#pragma once

#include <optional>

#include "device-control/recycler/data/areas.h"
#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/reply_view.h"
#include "device-control/recycler/rules/unit_mode.h"
#include "device-control/recycler/rules/unit_status.h"

struct RetractPlan {
  enum class Way {
    ToArea,
    BackToSlot,    // through the bill checker, and behind the shutter again
    StayInEscrow,  // through the bill checker, and no further
  };

  Way way = Way::ToArea;
  std::uint32_t area = 0;        // for the notes of the slot; 0 on the other ways
  std::uint32_t escrowArea = 0;  // for those that lay in the escrow before
  bool toStacker = false;        // an initialise puts notes on the path into the reject unit
  int attempts = 2;

  bool operator==(const RetractPlan&) const = default;
};

struct RetractOptions {
  std::uint32_t command = 0;  // the XFS command that runs
  UnitMode mode = UnitMode::Plain;
  bool p6 = false;
  bool readsSerialNumbers = false;    // dwSerialNumber: there is one attempt only
  bool backToSlot = false;            // dwRetractToCSM 1
  bool staysInEscrow = false;         // dwRetractToCSM 2
  bool resetSparesCassettes = false;  // dwStackOptionOnReset
  bool fillsEqually = false;          // dwEqualStack4RT
  bool rejectsIfFull = false;         // dwRtToRjcIfBinFull
};

// The box that holds the retract and the forgery unit.
struct RetractBox {
  const PhysicalUnits& units;
  UnitMaxima maxima;
  std::optional<SensorRecord> sensors;  // nothing: they couldn't be read
};

RetractPlan planReject(const RetractOptions& options);
RetractPlan planRetract(std::uint16_t code, const RetractBox& box, const RetractOptions& options);

// Without P6 mode the forgery unit is the second half of the retract unit: which half is next.
std::uint32_t MakeRetractArea(const RetractBox& box, bool fillsEqually);
bool IsRetractFull(const RetractBox& box, bool p6);
