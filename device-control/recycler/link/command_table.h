// The commands of the main unit, one row each. What a row says the runner does, the same way for all.
#pragma once

#include <string_view>
#include <vector>

#include "device-control/recycler/units/inoperable_counts.h"
#include "platform/bytes.h"

// When the counts of the operation reply are booked.
enum class Booking { Never, OnError, Always };

// What a failure leaves behind.
enum Marks : unsigned {
  kErrorMarks = 1,      // a device error sets the error bit of the status flags
  kLinkMarks = 2,       // so does a link that broke or didn't authenticate
  kLinkLost = 4,        // a missing answer is remembered until the next good status
  kAuthentication = 8,  // a failed authentication has a trace text of its own
  kAllMarks = 15,
  kQuietLink = 16,  // a broken link is no error line
};

struct CommandRow {
  char mi;
  std::size_t size;          // of the body, behind its head of 4 bytes
  std::string_view timeout;  // the setting "dw...Timeout"
  std::string_view name;     // in trace lines: "Failed to _Ready with ...", tag "CMarsk::_Ready"
  unsigned marks;
  std::size_t reply = 0;  // where the operation reply begins in the answer; 0: it has none
  CountKind kind = CountKind::None;
  Booking booking = Booking::Never;
};

namespace commands {

inline constexpr CommandRow kSystemInfo{'V', 16, "GetSysInfo", "_GetSysInfo", kAllMarks},
    kGetInitialInfo{'R', 9, "GetInitialInfo", "_GetInitialInfo", kLinkLost},
    kSetInitialInfo{'W', 2489, "SetInitialInfo", "_SetInitialInfo", kAllMarks},
    kResetUnits{'P', 12, "ResetCashUnitInfo", "_ResetCashUnitInfo", kLinkLost},
    kAdjustSensor{'J', 10, "AdjustSensor", "_AdjustSensor", 0}, kOperationLog{'M', 12, "GetOpLog", "_GetOpLogRead", 0},
    kUnitTest{'Z', 14, "UnitTest", "_UnitTest", 0},

    kInitialise{'I', 26, "Initialize", "_Initialize", kAllMarks, 268, CountKind::Ready, Booking::Always},
    kReady{'9', 11, "Ready", "_Ready", kAllMarks, 284, CountKind::Ready, Booking::Always},
    kStopReady{'0', 8, "StopReady", "_StopReady", kAllMarks | kQuietLink, 12},
    kOpenShutter{'E', 11, "OpenShutter", "_OpenShutter", kAllMarks, 12},
    kCloseShutter{
        'F', 14, "CloseShutter", "_CloseShutter", kAllMarks | kQuietLink, 12, CountKind::None, Booking::Always},

    kReadyDispense{'6', 12, "ReadyDispense", "_ReadyDispense", kAllMarks | kQuietLink, 12},
    // Booked by its sender, in one commit with the presented cash.
    kDispense{'7', 142, "Dispense", "Dispense", kAllMarks, 12, CountKind::Dispense},
    kDispenseReject{'K', 14, "Reject", "_DispenseReject", kAllMarks, 12, CountKind::Retract, Booking::Always},
    kPresent{'8', 10, "Present", "_Present", kAllMarks, 12},
    kRetractFromSlot{'A', 11, "Retract", "_RetractFromCSM", kAllMarks, 12, CountKind::None, Booking::OnError},
    kRetract{'B', 17, "Retract", "_Retract", kAllMarks, 12, CountKind::Retract, Booking::Always};

}  // namespace commands

// The data of a command. Places count from its head on: 1, MI, 16-bit size, then the fields from 4.
class CommandBody {
 public:
  explicit CommandBody(const CommandRow& row) : bytes_(4 + row.size) {
    bytes_[0] = 1;
    bytes_[1] = static_cast<Byte>(row.mi);
    put(2, 2, static_cast<std::uint32_t>(row.size));
  }
  Byte& operator[](std::size_t place) { return bytes_.at(place); }
  void put(std::size_t place, std::size_t size, std::uint32_t number) { putNumber(bytes_, place, size, number); }
  void put(std::size_t place, std::span<const Byte> bytes) {
    std::copy_n(bytes.begin(), std::min(bytes.size(), bytes_.size() - place), bytes_.begin() + place);
  }
  std::span<const Byte> bytes() const { return bytes_; }

 private:
  std::vector<Byte> bytes_;
};
