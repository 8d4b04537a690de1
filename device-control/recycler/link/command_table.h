// The commands of the main unit, one row each. What a row says the runner does, the same way for all.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "device-control/recycler/data/areas.h"
#include "device-control/recycler/link/command_bodies.h"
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
  std::size_t size;          // of the body, behind its head of 4 bytes and without a list
  std::string_view timeout;  // the setting "dw...Timeout"
  std::string_view name;     // in trace lines: "Failed to _Ready with ...", tag "CMarsk::_Ready"
  unsigned marks;
  std::size_t reply = 0;  // where the operation reply begins in the answer; 0: it has none
  CountKind kind = CountKind::None;
  Booking booking = Booking::Never;
  // The device forgets the notes of the command before. Its counts are in use from now on, unless it only initialises.
  bool movesNotes = false;
  bool fillsEscrow = false;  // without an answer nobody knows whether notes lie there now
  // Set by the sender, in its copy of the row.
  bool bypassesChecker = false;  // the bill checker keeps the notes that it has seen last
  Movement movement{};
  struct Wording {  // in place of `name`: for the tag, in "Failed to ..." and in "AuthFailure ..."
    std::string_view tag, failure, authentication;
  };
  std::optional<Wording> wording{};
};

// A row with the record that is its body. One whose size isn't the record's doesn't compile.
template <class Body>
struct RowOf : CommandRow {
  consteval explicit RowOf(const CommandRow& row) : CommandRow(row) {
    if (size != sizeof(Body)) throw "the body has another size";
  }
};

namespace commands {

constexpr bool kMovesNotes = true, kFillsEscrow = true;

inline constexpr RowOf<SystemInfoBody> kSystemInfo({'V', 16, "GetSysInfo", "_GetSysInfo", kAllMarks});
inline constexpr RowOf<GetInitialInfoBody> kGetInitialInfo({'R', 9, "GetInitialInfo", "_GetInitialInfo", kLinkLost});
inline constexpr RowOf<SetInitialInfoBody> kSetInitialInfo({'W', 1, "SetInitialInfo", "_SetInitialInfo", kAllMarks});
inline constexpr RowOf<AdjustSensorBody> kAdjustSensor({'J', 10, "AdjustSensor", "_AdjustSensor", 0});
inline constexpr RowOf<OperationLogBody> kOperationLog({'M', 12, "GetOpLog", "_GetOpLogRead", 0});
inline constexpr RowOf<LogBody> kLog({'L', 10, "GetLog", "_GetLogRead", 0});
inline constexpr RowOf<UnitTestBody> kUnitTest({'Z', 14, "UnitTest", "_UnitTest", 0});

inline constexpr RowOf<InitialiseBody> kInitialise({'I', 26, "Initialize", "_Initialize", kAllMarks, 268,
                                                    CountKind::Ready, Booking::Always, kMovesNotes});
inline constexpr RowOf<ReadyBody> kReady({'9', 11, "Ready", "_Ready", kAllMarks, 284, CountKind::Ready,
                                          Booking::Always});
inline constexpr RowOf<EmptyBody> kStopReady({'0', 8, "StopReady", "_StopReady", kAllMarks | kQuietLink, 12});
inline constexpr RowOf<OpenShutterBody> kOpenShutter({'E', 11, "OpenShutter", "_OpenShutter", kAllMarks, 12});
inline constexpr RowOf<CloseShutterBody> kCloseShutter({'F', 14, "CloseShutter", "_CloseShutter",
                                                        kAllMarks | kQuietLink, 12, CountKind::None, Booking::Always});

inline constexpr RowOf<ResetUnitsBody> kResetUnits({'P', 12, "ResetCashUnitInfo", "_ResetCashUnitInfo", kLinkLost});
inline constexpr RowOf<SetCountsBody> kSetCounts({'T', 152, "SetCashUnitInfo", "_SetCashUnitInfo", kLinkLost});
inline constexpr RowOf<SetByNoteIdBody> kSetByNoteId({'t', 5, "SetCashUnitInfobyNoteID", "_SetCashUnitInfobyNoteId",
                                                      kLinkLost});
inline constexpr RowOf<EmptyBody> kGetCounts({'N', 8, "GetCashUnitInfo", "_GetCashUnitCount", kLinkLost});
inline constexpr RowOf<EepromBody> kEeprom({'U', 360, "EPROM", "_EEPROM", 0});
inline constexpr RowOf<EmptyBody> kSerialNumbers({'G', 8, "GetNoteSerialNumber", "_GetNoteSerialNumber", 0});
inline constexpr RowOf<RegisterBody> kRegisterSerials({'H', 3, "RegisterSerialNumber", "_RegisterSerialNumber", 0});

inline constexpr RowOf<DispenseBody> kTakeUp({'7', 142, "Takeup", "_Takeup", kAllMarks, 12, CountKind::Dispense,
                                              Booking::Always, kMovesNotes});
inline constexpr RowOf<AccountBody> kAccountDispense({'X', 148, "Account", "_Account", kAllMarks, 12, CountKind::None,
                                                      Booking::Always, kMovesNotes, kFillsEscrow});
inline constexpr RowOf<AccountBody> kAccountStore({'Y', 148, "Account", "_Account", kAllMarks, 12, CountKind::None,
                                                   Booking::Always, kMovesNotes, kFillsEscrow});
// Booked by its sender, as a dispense is.
inline constexpr RowOf<AccountBody> kTestCash({'X', 148, "Account", "_TestCash", kAllMarks, 12, CountKind::Dispense,
                                               Booking::Never, kMovesNotes, kFillsEscrow});

inline constexpr RowOf<ReadyCashInBody> kReadyCashIn({'1', 11, "ReadyCashIn", "_ReadyCashIn", kAllMarks, 12});
inline constexpr RowOf<CountBody> kCount({'2', 455, "Count", "CashIn", kAllMarks, 20, CountKind::None, Booking::Never,
                                          kMovesNotes, kFillsEscrow});
inline constexpr RowOf<StoreBody> kStore({'3', 498, "Store", "_Store", kAllMarks, 12, CountKind::Store, Booking::Always,
                                          kMovesNotes});
inline constexpr RowOf<RollBackBody> kRollBack({'4', 11, "Rollback", "_Rollback", kAllMarks, 12, CountKind::None,
                                                Booking::Always, kMovesNotes});

inline constexpr RowOf<ReadyDispenseBody> kReadyDispense({'6', 12, "ReadyDispense", "_ReadyDispense",
                                                          kAllMarks | kQuietLink, 12});
// Booked by its sender, in one commit with the presented cash.
inline constexpr RowOf<DispenseBody> kDispense({'7', 142, "Dispense", "Dispense", kAllMarks, 12, CountKind::Dispense,
                                                Booking::Never, kMovesNotes});
inline constexpr RowOf<DispenseRejectBody> kDispenseReject({'K', 14, "Reject", "_DispenseReject", kAllMarks, 12,
                                                            CountKind::Retract, Booking::Always, kMovesNotes});
inline constexpr RowOf<PresentBody> kPresent({'8', 10, "Present", "_Present", kAllMarks, 12});
inline constexpr RowOf<RetractFromSlotBody> kRetractFromSlot({'A', 11, "Retract", "_RetractFromCSM", kAllMarks, 12,
                                                              CountKind::None, Booking::OnError, kMovesNotes,
                                                              kFillsEscrow});
inline constexpr RowOf<RetractBody> kRetract({'B', 17, "Retract", "_Retract", kAllMarks, 12, CountKind::Retract,
                                              Booking::Always, kMovesNotes});

}  // namespace commands

// The data of a command as it is sent: a head with 1, the MI and the size of the rest; the body; a list.
inline std::vector<Byte> commandData(char mi, std::span<const Byte> body, std::span<const Byte> list = {}) {
  const struct {
    Byte always1, mi;
    U16 size;
  } head{1, static_cast<Byte>(mi), body.size() + list.size()};
  std::vector<Byte> data;
  for (const auto part : {bytesOf(head), body, list}) data.insert(data.end(), part.begin(), part.end());
  return data;
}
