#include "device-control/recycler/commands/system_info.h"

#include "device-control/config/unit_mapping.h"
#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/serials/serial_settings.h"
#include "device-control/recycler/units/cassette_ids.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::_GetSysInfo", kVersions = "SOFTWARE\\ATM\\EP_Version";

std::string bcConfigText(std::string_view name) {
  std::string text;
  Qel_GetRegStringValueEx(keys::kBcConfig, name, text);
  return text;
}

bool readsRealNotes(const CQelVornProperty& options) { return options.GetBCConfigValue("BCMode", 1) != 2; }

void storeVersion(std::string_view name, std::string_view text) { Qel_SetRegStringValue(kVersions, name, text); }

NOTETYPEINFO typeOf(const DeviceNote& note, std::size_t id) {
  NOTETYPEINFO type;
  type.usNoteID = id;
  type.currency = note.currency;
  type.ulValues = note.value;
  type.usRelease = note.code[1];
  type.configured = note.number;
  type.device = note;
  return type;
}

// The services may have switched note types off.
void keepConfigured(NoteTypes& types, const NoteTypes& before) {
  for (auto& type : types)
    for (const auto& old : before)
      if (isSameNote(old.device, type.device)) type.configured = old.configured;
}

bool sameNotes(const NoteTypes& before, const NoteTypes& now) {
  TraceNoteTypeList(kTag, "#OldNotes:", before);
  bool same = before.size() == now.size() && before.size() >= 2;
  for (std::size_t i = 0; same && i + 1 < now.size(); ++i)
    same = std::ranges::equal(bytesOf(before[i].device), bytesOf(now[i].device));
  if (same)
    TraceError(kTag, "Match NoteList!!");
  else
    TraceError(kTag, "Not match NoteList!!");
  return same;
}

const char* unitTypeName(const DeviceFacts::Facts& facts) {
  if (facts.cassettes < kCassettes) return facts.cassettes == 3 ? "Carvex" : "Dobrin";
  return facts.lacksRejectUnit ? "Fennick" : "Marsk";
}

const char* nameOf(SecureChannel channel) {
  constexpr const char* kNames[] = {"OLD", "NEW", "NONE"};
  return kNames[static_cast<int>(channel)];
}

}  // namespace

SystemInfo::SystemInfo(const Context& context, CQelDevCommWrapper& link)
    : host_(context.host),
      runner_(context.runner),
      link_(link),
      device_(context.facts),
      units_(context.units),
      eeprom_(context),
      currencies_(currenciesFrom(bcConfigText("Currency"))),
      rejectNotes_(rejectNotesFrom(bcConfigText("RejectNotes"))) {}

void SystemInfo::begin() { otherCurrencies_ = areOtherCurrencies(currencies_, *units_.record().access()); }

SystemInfoBody SystemInfo::request() const {
  const auto& options = host_.options;
  const auto option = [&](std::string_view name, int otherwise) {
    return static_cast<Byte>(options.GetSysConfigValue(name, otherwise));
  };
  const bool signedCounts = options.GetSysConfigValue("NegativeCountUse", 0) == 1;
  SystemInfoBody body{.csmStatus = option("CsmStatus", 0),
                      .dispenseStatus = option("DispenseStatus", 8),
                      .cleaningStatus = option("CleaningStatus", 1),
                      .counterStatus = static_cast<Byte>(option("CounterStatus", 55) & ~SystemInfoBody::kSignedCounts),
                      .inopStatus = option("InopStatus", 0),
                      .always1 = 1,
                      .downgrade = option("Downgrade", 7),
                      .autoCheckStatus = option("AutoCheckStatus", 0)};
  if (options.GetEnableDispense4CountZero()) body.dispenseStatus &= static_cast<Byte>(~SystemInfoBody::kStopsAtZero);
  if (signedCounts) body.counterStatus |= SystemInfoBody::kSignedCounts;
  TraceInformation(kTag, "NegativeCountUse=[%d] data.GETSYSINFO.UnitInfo.bCounterStatus[%02X]", signedCounts,
                   body.counterStatus);
  return body;
}

int SystemInfo::negotiate() {
  constexpr std::string_view kChannelTag = "CMarsk::_GetSysInfoEx";
  if (channelSettled_) {
    TraceAlways(kChannelTag, "## CyptoType : [%s]", nameOf(link_.secureChannel()));
    return 0;
  }
  const auto body = request();
  const auto answer = runner_.runPlain(body);
  if (!answer.arrived) return answer.code;
  if (answer.code != 0) {
    learn(SystemReply(answer.response.data), body.hasSignedCounts(), true);
    return answer.code;
  }

  // A device that answers by its secure channel tells the kind of it in the message head.
  const auto& data = answer.response.data;
  const int mi = static_cast<int>(numberAt(data, 0, 1)), kind = static_cast<int>(numberAt(data, 15, 1));
  auto channel = kind == 1 ? SecureChannel::New : SecureChannel::Old;
  bool testVersion = false;
  if (mi != 0xEE) {
    const SystemReply system(data);
    if (!learn(system, body.hasSignedCounts(), false)) return xfs::kHardwareError;
    testVersion = system.mainVersion.starts_with('D');
    TraceAlways(kChannelTag, "## CryptoInformation : [%02X][EP: %s] ##", system.crypto, system.mainVersion);
    channel = channelOf(system);
  }
  TraceAlways(kChannelTag, "## BulkMI : [%02X], CyptoType : [%s], Reserved : [%02X] ##", mi, nameOf(channel), kind);
  link_.setSecureChannel(channel);
  channelSettled_ = !testVersion;
  return 0;
}

SecureChannel SystemInfo::channelOf(const SystemReply& system) const {
  const auto& options = host_.options;
  const auto use = options.GetUseSystemInfo();
  if (!(system.crypto & 0x10)) return system.mainVersion.starts_with('D') ? SecureChannel::None : SecureChannel::Old;
  const bool isNew = (system.crypto & 0x0F) > 1 || (use == 2 ? !device_.isAtLeast("011014") : use != 0);
  return isNew ? SecureChannel::New : SecureChannel::Old;
}

std::optional<SensorRecord> SystemInfo::sealedSensors() {
  if (!isSealed()) return std::nullopt;
  const auto answer = runner_.run(commands::kSystemInfo, request());
  const SystemReply system(answer.response.data);
  return answer.code == 0 && !system.mainVersion.empty() ? std::optional(system.sensors) : std::nullopt;
}

int SystemInfo::read(Occasion occasion) {
  const auto body = request();
  const auto answer = runner_.run(commands::kSystemInfo, body);
  if (!answer.arrived) return answer.code;
  const SystemReply system(answer.response.data);
  if (!learn(system, body.hasSignedCounts(), answer.code != 0))
    return answer.code != 0 ? answer.code : xfs::kHardwareError;
  storeVersions(system);
  if (answer.code != 0) return answer.code;
  // The first answer came in the clear. Over the old channel a device may run a command again that somebody repeats.
  if (link_.secureChannel() == SecureChannel::Old && channelOf(system) == SecureChannel::New) {
    TraceWarning(kTag, "The device speaks the new secure channel, whatever its first answer has told");
    link_.setSecureChannel(SecureChannel::New);
  }
  storeDatabases(system);
  adjustMapping(system);
  followUnits(told_.emplace(withCassetteIds(system)), occasion);
  checkCassetteIds();
  host_.extraValues.publish(xfs::kCimCapabilities, "UNIT_TYPE_NAME", unitTypeName(device_.get()));
  return 0;
}

// With dwForceWriteCstID a cassette without a letter gets that of its place, and the device is asked again.
SystemReply SystemInfo::withCassetteIds(const SystemReply& system) {
  if (!host_.options.IsForceWriteCstID() || !device_.isAtLeast("011112")) return system;
  const auto blank = cassettesWithoutLetter(system);
  if (blank.none() || eeprom_.UpdateEPRom(blank) != 0) return system;
  const auto answer = runner_.run(commands::kSystemInfo, request());
  const SystemReply again(answer.response.data);
  return answer.code == 0 && !again.mainVersion.empty() ? again : system;
}

void SystemInfo::checkCassetteIds() {
  const bool hadError = units_.hasCassetteIdError();
  if (!units_.checkCassetteIds()) {
    runner_.addStatusFlags(kCassetteIdFlag);
    reportCassetteIdError(host_.errors, link_.GetErrorCode());
  } else if (hadError) {
    runner_.clearStatusFlags(kCassetteIdFlag);
  }
}

// False, and nothing learnt: an error without a word about the device. Later answers would be read in its form.
bool SystemInfo::learn(const SystemReply& system, bool signedCounts, bool isRefusal) {
  if (system.mainVersion.empty()) return false;
  TraceAlways(kTag, "#Need Initialize:%d ##Support 128 currency:%s", system.needsInitialise,
              system.codes == 128 ? "YES" : "NO");
  if (system.newMainCpu || system.newRecyclingCpu)
    TraceAlways(kTag, "#New CPU Vorn[%d] BRU[%d] - %sReply", system.newMainCpu, system.newRecyclingCpu,
                isRefusal ? "Negative" : "Positive");
  TraceAlways(kTag, "#Support SetCstByNoteId:%d ", system.setsCountsByNoteId);
  TraceAlways(kTag, "#Support TestCashToTe : %d ", system.testsToTransport);
  TraceAlways(kTag, "#Support CheckShutter4Count : %d ", system.checksShutterForCount);
  TraceDump(kTag, "##bBCBootVer1:", system.checkerBoot);
  TraceDump(kTag, "##bBcAlgoVer1:", system.checkerAlgorithm);
  TraceAlways(kTag, "##bSupportSerialNumber:%d", system.readsSerialNumbers);
  TraceAlways(kTag, "##bRegSerialNumber:%d", system.checksRegister);
  TraceAlways(kTag, "##wTotalRegNoteNumber:%d", system.registeredSerials);
  TraceAlways(kTag, "##wCRC:%d", system.registerChecksum);
  TraceDump("CMarsk::IsReferenceBcFPGA", "<-----FPGA Version:", bytesOf(std::string_view(system.checkerBoard)));
  if (system.referenceBoard) {
    TraceAlways(kTag, "##Support FPGA Download:%d", system.allowsFpgaDownload);
    TraceDump(kTag, "##Reference FPGA Version:", bytesOf(std::string_view(*system.referenceBoard)));
  }
  if (isRefusal)
    versions_.takeRefusal(system);
  else
    versions_ = Versions::of(system, currencies_, host_.options.GetBCConfigValue("BCMode", 1));
  needsInitialise_ = system.needsInitialise;
  // A refusal comes in the clear even over the secure channel. With another form somebody at the cable could have later
  // answers read as those of empty units.
  if (isRefusal && isToldSealed_) return true;
  isToldSealed_ = !isRefusal && isSealed();
  device_.set({.form = {system.codes, signedCounts},
               .mainVersion = system.mainVersion,
               .recyclingUnitVersion = system.recyclingUnitVersion,
               .extendedClose = system.extendedClose,
               .checksShutterForCount = system.checksShutterForCount,
               .billCheckerType = static_cast<Byte>(system.dipSwitches[1] & 1),
               .cassettes = system.cassettesFitted(),
               .lacksRejectUnit = system.lacksRejectUnit() && isVersionAtLeast(system.mainVersion, "011014"),
               .setsCountsByNoteId = system.setsCountsByNoteId,
               .testsToEscrow = system.testsToTransport,
               .readsSerialNumbers = system.readsSerialNumbers,
               .registeredSerials = system.registeredSerials,
               .registerChecksum = system.registerChecksum,
               .checkerBoard = versions_.checker.board,
               .checkerVersion = system.checkerVersion});
  return true;
}

void SystemInfo::storeVersions(const SystemReply& system) const {
  const auto& options = host_.options;
  storeVersion(options.GetCDM(), spacedVersion(system.mainVersion));
  storeVersion(options.GetCIM(), spacedVersion(system.mainVersion));
  storeVersion("Vorn_RBU", spacedVersion(system.recyclingUnitVersion));
  storeVersion("BC", spacedVersion(system.checkerVersion));
  storeVersion("Vorn_BCFPGA", system.checkerBoard);
  if (options.GetReportExtraInfo() == 0) return;
  for (const auto& [name, version] : {std::pair<std::string_view, std::string_view>{"EP", system.mainVersion},
                                      {"RBU", system.recyclingUnitVersion},
                                      {"BC", system.checkerVersion},
                                      {"BC Algorithm", system.algorithmVersion},
                                      {"Main B/D", system.mainBoard},
                                      {"RBU B/D", system.recyclingUnitBoard},
                                      {"BC B/D", system.checkerBoard}})
    host_.extraValues.publish(xfs::kCdmCapabilities, name, version);
}

void SystemInfo::storeDatabases(const SystemReply& system) const {
  constexpr int kPlaces = 10;
  TraceAlways(kTag, "#BCDBCount:%d", system.databases.size());
  std::array<std::string, kPlaces> versions;
  for (int count = 1; const auto& database : system.databases) {
    TraceNormal(kTag, "DB id: %04X", database.id);
    TraceNormal(kTag, "DB Length: %d", database.length);
    TraceNormal(kTag, "DB index: %d", database.number);
    TraceAlways(kTag, "DBKind of %d=%s", database.number, database.real ? "REAL" : "TEST");
    for (int i = 0; const auto& note : database.notes)
      TraceNormal(kTag, "%d[%3d]: %d/%d/%d/%d", count, i++, note.code[0], note.code[1], note.code[2], note.value);
    ++count;
    if (database.number < kPlaces)
      versions[database.number] = spacedVersion((database.real ? "V" : "T") + database.version);
    else
      TraceWarning(kTag, "Invalid db index.");
  }
  for (int i = 0; i < kPlaces; ++i) storeVersion(formatted("Vorn_BCDB%d", i + 1), versions[i]);
  TraceNormal(kTag, "Configed currency: %d", currencies_.size());
}

// Some unit mappings need a firmware that knows them.
void SystemInfo::adjustMapping(const SystemReply& system) const {
  using namespace unit_mapping;
  auto& options = host_.options;
  const auto before = options.GetConvPCU2LCU();
  auto mapping = before;
  if (!device_.isAtLeast("011111")) mapping &= ~kRejectMirrorsCashIn;
  if (!device_.isAtLeast("011014")) {
    mapping &= ~(kRejectMirrorsCashIn | kStandInBoth | kStandInReject);
    TraceAlways(kTag, "### [Fennick->Marsk] Not Support RJC Disable Mode PCU2LCU(0x%x => 0x%x)", before, mapping);
  } else if (system.lacksRejectUnit() && !(mapping & kRejectMirrorsCashIn)) {
    mapping |= kStandInReject;  // the switches turn the reject unit off
    if (mapping != before)
      TraceAlways(kTag, "### [Marsk->Fennick] Support RJC Disable Mode PCU2LCU(0x%x => 0x%x)", before, mapping);
  }
  options.SetConvPCU2LCU(mapping);
}

NoteTypes SystemInfo::noteTypesOf(const SystemReply& system) const {
  const bool realNotes = readsRealNotes(host_.options);
  NoteTypes types;
  for (const auto& database : system.databases) {
    if (database.real != realNotes) continue;
    for (const auto& note : database.notes) {
      const bool wanted =
          currencies_.empty() || std::find(currencies_.begin(), currencies_.end(), note.currency) != currencies_.end();
      if (!wanted) continue;
      if (types.size() + 1 == types.rows.size()) {
        TraceError(kTag, "More than %d note types: the others are left out", types.size());
        return types;
      }
      types.append(typeOf(note, types.size() + 1));
    }
  }
  for (int i = 0; const auto& currency : currencies_)
    TraceNormal(kTag, "%d: configured: %d", i++,
                std::ranges::any_of(types, [&](const NOTETYPEINFO& type) { return type.currency == currency; }));
  return types;
}

void SystemInfo::followUnits(const SystemReply& system, Occasion occasion) {
  auto types = noteTypesOf(system);
  NOTETYPEINFO unknownNotes;
  const auto& invalid = host_.options.GetInvalidCurrency();
  unknownNotes.currency = invalid.empty() || invalid[0] == '0' ? "   " : std::string_view(invalid).substr(0, 3);

  const auto record = units_.record().access();
  otherNoteTypes_ = false;
  if (types.empty()) {
    types = record->noteTypes;  // the checker has no database now
  } else {
    types.append(unknownNotes);
    ResetUniqueRelease(types);
    keepConfigured(types, record->noteTypes);
    // It may get its first one in this very start: the units were then built without any note.
    otherNoteTypes_ = record->noteTypes.empty() || !sameNotes(record->noteTypes, types);
  }
  TraceNoteTypeList(kTag, readsRealNotes(host_.options) ? "#RealNotes:" : "#TestNotes:", types);
  TraceAlways(kTag, "NumOfNoteTypes: %d", types.size());

  const auto toCashIn = static_cast<RejectsToCashIn>(host_.options.GetRjToCashInIfBinFull());
  const std::uint32_t deviceType = (system.mainBoard >= "11011006" ? 1u : 0u) | (system.dipSwitches[1] & 1u) << 1 |
                                   (toCashIn == RejectsToCashIn::Always ? kAlwaysRejectsToCashIn : 0) |
                                   (toCashIn == RejectsToCashIn::WhenFull ? kRejectsToCashInWhenFull : 0);
  TraceAlways(kTag, "## Device Type %X", deviceType);

  UnitNews news{.told = system,
                .types = types,
                .deviceType = deviceType,
                .currencies = currencies_.size(),
                .changedUnits = occasion == Occasion::ChangedUnits,
                .isTest = occasion == Occasion::TestMode};
  if (record->physicalUnits.size() != kUnits) {
    if (host_.options.GetDisableClearAllCount()) record->lastAccess = SystemTime::now();  // no clear to wait for
    news.mapsAnew = true;
  } else if (deviceType != record->deviceType || !isConfigured(*record, system, types.size())) {
    TraceAlways(kTag, "## Change configuration ##");
    otherCurrencies_ = false;
    news.mapsAnew = news.takesLimits = true;
  } else if (otherNoteTypes_) {
    TraceAlways(kTag, "## Changed Bank Note Type ##");
    news.mapsAnew = true;
  }
  units_.follow(*record, news);
  record.commit();
}

// The terminal works without it, so a refusal isn't an error of the device.
void SystemInfo::clearOldCounts() {
  if (!units_.record().access()->isNew()) return;
  constexpr std::string_view kWhat = "clear the device's old counts, which dwDisableClearAllCount 1 would keep,";
  auto row = commands::kResetUnits;
  row.wording = {row.name, kWhat, kWhat};
  const auto codeBefore = link_.GetErrorCode(), storedBefore = host_.errors.stored();
  const auto answer = runner_.run(row, {.units = 0xFFFF, .cashIn = 0xFF});
  if (answer.response.result == kResultSuccess) return forgetOldCounts();
  if (answer.code == 0) TraceError(kTag, "The device refuses to %s", kWhat);
  if (!answer.arrived) return;
  link_.SetErrorCode(codeBefore);
  host_.errors.store(storedBefore);
}

// When the device has refused before, the record has taken its old counts over, and some marks may follow from them. So
// the units lose all marks.
void SystemInfo::forgetOldCounts() {
  {
    const auto record = units_.record().access();
    record->lastAccess = SystemTime::now();
    record->physicalUnits = {};
    record->rejectOperations = record->retractOperations = record->forgeryOperations = 0;
  }
  followUnits(*told_, Occasion::Usual);
  checkCassetteIds();
}

bool SystemInfo::isConfigured(const OPERATIONINFO& record, const SystemReply& system, std::size_t noteTypes) const {
  const auto& options = host_.options;
  return record.recycleMode == options.GetRecycleMode() && record.unitMapping == options.GetConvPCU2LCU() &&
         record.p6Control == options.GetP6Control() &&
         record.currencies == static_cast<std::int64_t>(currencies_.size()) &&
         record.serviceVersion == (options.GetServiceVersion() & 0xFF) &&
         (record.noteTypes.empty() || record.noteTypes.size() == noteTypes) && !otherCurrencies_ &&
         sharesCassetteE(options, system) == (UnitRoles(record).mode() == UnitMode::CassetteEForRejects);
}
