// The bits of the option dwConvPCU2LCU: how the physical units of the device become the cash units that the services
// see. Whoever wants to know where notes lie asks `UnitRoles` of the recycler's rules instead.
#pragma once

#include <cstdint>

namespace unit_mapping {

using Bits = std::uint32_t;

// The order of the logical units. The reject and the retract unit stand behind the cassettes unless these say else.
constexpr Bits kJoinEqual = 0x1;  // cassettes with the same notes form one logical unit
constexpr Bits kRetractInFront = 0x2;
constexpr Bits kRejectInFront = 0x4;
constexpr Bits kRetractBeforeReject = 0x8;

// Which units take the rejected and the retracted notes. These exclude each other.
constexpr Bits kRejectAsRetract = 0x40;  // the reject unit is shown as the retract unit
constexpr Bits kSharedRetract = 0x80;    // reject and retract unit share their notes
constexpr Bits kStandInRetract = 0x200;  // the all-notes cassette stands in for the retract unit,
constexpr Bits kStandInBoth = 0x400;     // for reject and retract unit,
constexpr Bits kStandInReject = 0x800;   // for the reject unit
constexpr Bits kAnyStandIn = kStandInRetract | kStandInBoth | kStandInReject;
constexpr Bits kCassetteEForRejects = 0x2000;
constexpr Bits kRejectOnCashInUnit = 0x4000;  // rejects are counted on the cash-in unit

constexpr Bits kHidesPhysicalCounts = 0x1000;   // the dispenser's physical units show only their names
constexpr Bits kRejectMirrorsCashIn = 0x10000;  // the reject unit shows the all-notes cassette

}  // namespace unit_mapping
