#include "device-control/recycler/commands/retract_commands.h"

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kFromSlot = "CMarsk::_RetractFromCSM", kRetract = "CMarsk::_Retract";

std::int64_t genuineAmount(const NotePass& pass) {
  std::int64_t amount = 0;
  for (const auto& note : pass.notes)
    if (note.record.level == kGenuine || note.record.level == NoteRecord::kUnfit) amount += note.value;
  return amount;
}

}  // namespace

RetractCommands::RetractCommands(const Context& context, ControlCommands& control, SerialNumbers& serials,
                                 Collector& collector, const InfoFiles& files)
    : options_(context.host.options),
      runner_(context.runner),
      units_(context.units),
      state_(context.state),
      control_(control),
      serials_(serials),
      collector_(collector),
      files_(files) {}

SlotOutcome RetractCommands::retractFromSlot(const SlotRetract& order) {
  if (state_.recordsSerials) state_.items.clear();
  serials_.ResetSerialInfoFile(SerialReset::BeforeRetract);
  if (order.firstAttempt) collector_.unknownNotes().keep();
  const RetractFromSlotBody body{.motion = runner_.motion(),
                                 .firstAttempt = order.firstAttempt,
                                 .forgeryControl = static_cast<Byte>(options_.GetForgeryControl4Retract())};
  const auto answer = runner_.run(commands::kRetractFromSlot, body);
  if (!answer.arrived) return {answer.code};
  const auto reply = answer.reply();
  const auto pass = readNotes(reply, kFromSlot);
  noteLevels(pass, order.booksLevels);
  // On the disk before anything waits for the bill checker.
  const int code = order.stopsAtUnknown && stopAtUnknown(pass) ? xfs::kHardwareError : answer.code;
  collector_.signatures().saveRetracted(pass);
  const auto block = reply.escrow();
  TraceAlways(kFromSlot, "wInvalidNoteCount = %d wL2NoteCount = %d wL3NoteCount = %d", block.unknown(), block.level2(),
              block.level3());
  auto escrow = noteListOf(reply, block, units_.record().access()->noteTypes);
  escrow.add(0, block.unknown());
  serials_.step(serials_.passedNotes(Passage::FromSlot, answer, genuineAmount(pass)), {.any = state_.recordsSerials});
  collector_.collect(commands::kRetractFromSlot, answer, &pass);
  return {code, escrow};
}

NotePass RetractCommands::readNotes(const OperationReply& reply, std::string_view tag) const {
  auto pass = passNotes(reply, units_.record().access()->noteTypes, tag);
  files_.addRejects(pass.seen(), reply.rejectStatistics());
  return pass;
}

void RetractCommands::noteLevels(const NotePass& pass, bool books) {
  for (const auto& note : pass.notes) {
    if (note.noteId == 0) continue;
    const auto level = levelOfRetracted(note.record);
    if (books) state_.levels.AddLevelNoteCount(level, {note.noteId, note.position});
    if (level != kGenuine) state_.levels.setP6Event(true);
  }
}

bool RetractCommands::stopAtUnknown(const NotePass& pass) {
  if (!pass.hasNotesWithoutType() || state_.unknownNotes.areDetected() ||
      !xfs::isRetractOrReset(options_.GetCurrentCommand()))
    return false;
  TraceError(kFromSlot, "Unknown Note was Detected");
  state_.unknownNotes.detect();
  return true;
}

int RetractCommands::retract(std::uint32_t meant, bool toStacker, bool areRead) {
  auto row = commands::kRetract;
  row.movement = units_.movementTo(meant, toStacker ? Movement::Purpose::Reject : Movement::Purpose::Retract);
  const auto area = row.movement.area;

  // With this bit in their position, counterfeits go where the other notes of a retract go.
  constexpr std::uint32_t kLevel2GoesAlong = 0x10000;
  const auto position = options_.GetP6Level2StackPosition();
  const bool stacksLevel2 = position & kLevel2GoesAlong && (area == kAreaReject || area == kAreaRetract);
  if (stacksLevel2) stackLevel2(area, area, 0);

  if (area == kAreaCassettes) row.kind = CountKind::Ready;
  const bool passesChecker = expectsNotes(area);
  row.bypassesChecker = !passesChecker;
  const bool merged = mergesRetracts(units_.roles().mode());
  const RetractBody body{.motion = runner_.motion(),
                         .area = area,
                         .storeType = static_cast<Byte>(options_.GetSysConfigValue("RetractStoreType", 0)),
                         .toStacker = toStacker,
                         .level1Position = area == kAreaCassettes && !merged && options_.GetL1NotesPosIfRetract2RC(),
                         .forgeryControl = static_cast<Byte>(options_.GetForgeryControl4Retract())};
  const auto answer = runner_.run(row, body);
  if (answer.arrived && passesChecker) {
    const auto pass = readNotes(answer.reply(), kRetract);
    noteLevels(pass, !areRead);
    serials_.step(serials_.passedNotes(Passage::Retract, answer, genuineAmount(pass)));
    const bool passedAgain = areRead && answer.code == 0 && pass.seen() > 0;
    const auto earlier = collector_.unknownNotes().keep();
    collector_.collect(row, answer, &pass);
    if (passedAgain) collector_.unknownNotes().DeleteBeforeUnKnownImage(earlier, pass.unknown.size());
  } else if (answer.arrived) {
    collector_.collect(row, answer, nullptr);
  }
  int code = answer.code;
  if (answer.response.errorCode == "BANG00") {
    const int initialised = control_.initialise(ControlCommands::InitialiseKind::Normal, false);
    if (code == 0) code = initialised;
  }
  if (answer.response.result == kResultDeviceError) state_.lastFailures |= OperationState::kRetractFailed;
  if (stacksLevel2) stackLevel2(area, position, options_.GetP6Control());
  return code;
}

void RetractCommands::stackLevel2(std::uint32_t area, std::uint32_t position, std::uint32_t p6) {
  auto info = control_.initialInfo();
  info.head.p6Control = static_cast<Byte>(p6);
  info.tail.level2Position = position;
  if (const int code = control_.setInitialInfo(info))
    TraceError(kRetract, "SetInitialInfo Fail. hResult=%x dwRetractArea=%x dwP6Level2StackPosition=%x", code, area,
               position);
}

// On their way into the retract box notes pass the bill checker only when counterfeits have to go elsewhere.
bool RetractCommands::expectsNotes(std::uint32_t area) const {
  const auto isBox = [](std::uint32_t bits) { return bits == kAreaRetract || bits == kAreaForgery; };
  return !isBox(area) || (options_.GetP6Control() != 0 && !isBox(control_.initialInfo().tail.level2Position));
}
