#include "device-control/recycler/checker/bill_checker.h"

#include <thread>

#include "device-control/recycler/checker/waits.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/local_time.h"

struct BillChecker::Row {
  char mi;
  std::string_view timeout;  // the setting "dw...Timeout"
  std::string_view name;     // in trace lines

  std::string tag() const { return std::string("CMarsk::").append(name); }

  static const Row kVersion, kLog, kImage, kSignature, kDeleteDatabase, kUsbReset, kSerialNumber, kReboot;
};

constexpr BillChecker::Row BillChecker::Row::kVersion{'J', "BcVersion", "_GetBcVersion"},
    BillChecker::Row::kLog{'L', "BcLogRead", "_GetBcLogRead"},
    BillChecker::Row::kImage{'F', "BcImageRead", "_GetBcImageRead"},
    BillChecker::Row::kSignature{'F', "BcSignatureRead", "_GetBcSignatureRead"},
    BillChecker::Row::kDeleteDatabase{'D', "BcDownload", "_BcDeleteDB"},
    BillChecker::Row::kUsbReset{'W', "BcVersion", "_SetBcUSBReset"},
    BillChecker::Row::kSerialNumber{'U', "BcVersion", "_GetBcSerialNo"},
    BillChecker::Row::kReboot{0, "BcReboot", "_BcReboot"};

namespace {

// Where the first packet of 512 bytes ends in the data of an answer; that of a picture has a longer head.
constexpr std::size_t kLogBegin = 503, kImageBegin = 501;
constexpr std::size_t kPlanesAt = 136'072;  // in the payload of a note

using Body = Bytes<506>;

struct VersionAnswer {
  struct Database {
    Byte number, state;
    Bytes<6> version;
    Byte real, country;
  };

  Bytes<22> unused0;
  Byte databaseCount;
  std::array<Database, 10> databases;
  Bytes<7> boot;
  Bytes<16> unused130;
  Bytes<7> preLoader;
  Byte resetsUsb, tellsSerialNumber;
};
static_assert(sizeof(VersionAnswer) == 155);

bool isGood(const DEV_RESP& response) {
  return response.result == kResultSuccess || response.result == kResultNegative;
}

std::string versionFields() {
  return std::string(2, '\0') + std::string(10, ' ') + LocalTime::now().text("%04d%02d%02d%02d%02d%02d");
}

int codeOf(const std::optional<std::vector<Byte>>& answer) { return answer ? 0 : xfs::kHardwareError; }

}  // namespace

ImageKind noteImageKind(const CheckerModel& checker) {
  if (checker.IsBcVersion548()) return ImageKind::UvNote;
  return checker.model() == "54" && checker.application >= "V010015" ? ImageKind::SecondNote : ImageKind::Note;
}

// The tail that no file holds is shorter behind four or eight planes.
std::span<const Byte> Payload::file() const {
  const auto size = bytes().size();
  const auto planes = size > kPlanesAt ? (size - kPlanesAt) / kPlaneSize : 0;
  const std::size_t tail = planes == 4 || planes == 8 ? 120 : 376;
  return bytes().first(size - std::min(size, tail));
}

// With six planes each side has three.
std::vector<Byte> Payload::sides() const {
  const auto size = bytes().size();
  const auto planes = size > kPlanesAt ? (size - kPlanesAt - 1) / kPlaneSize : 0;
  std::vector<Byte> sides;
  if (planes < 2) return sides;
  for (const std::size_t plane : {0, planes == 6 ? 3 : 1}) {
    const auto pixels = bytes().subspan(kPlanesAt + plane * kPlaneSize, kPlaneSize);
    sides.insert(sides.end(), pixels.begin(), pixels.end());
  }
  return sides;
}

BillChecker::BillChecker(Host& host, CQelDevCommWrapper& link)
    : host_(host), link_(link), isFitted_(host.options.GetSysConfigValue("BillChecker", 1) != 0) {}

int BillChecker::readVersion() {
  const auto answer = send(Row::kVersion, 0, 0, versionFields());
  if (!answer || answer->size() < sizeof(VersionAnswer)) return codeOf(answer);
  VersionAnswer told;
  std::copy_n(answer->begin(), sizeof told, reinterpret_cast<Byte*>(&told));

  const auto tag = Row::kVersion.tag();
  TraceNormal(tag, "DBCount: %d bCapsUSBReset: 0x%02X bCapsBCSerial: 0x%02X", told.databaseCount, told.resetsUsb,
              told.tellsSerialNumber);
  for (int place = 0; const auto& database : told.databases)
    TraceNormal(tag, "%d: %d(%d) %s(%d)", place++, database.number, database.state,
                (database.real ? "V" : "T") + printable(database.version), database.country);
  const std::lock_guard lock(mutex_);
  loaders_ = {printable(told.boot), printable(told.preLoader)};
  tellsSerialNumber_ = told.tellsSerialNumber != 0;
  if (host_.options.GetReportExtraInfo() == 0) return 0;
  host_.extraValues.publish(xfs::kCdmCapabilities, "BCBoot", loaders_.boot);
  host_.extraValues.publish(xfs::kCdmCapabilities, "BCPreLoad", loaders_.preLoader);
  return 0;
}

int BillChecker::setUsbReset() {
  const auto option = [&](std::string_view name, Byte otherwise) {
    const auto value = host_.options.GetBCConfigValue(name, otherwise);
    return value > 255 ? otherwise : static_cast<Byte>(value);
  };
  const std::string fields{0, 0, static_cast<char>(option("USBResetInterval", 1))};
  const bool enables = host_.options.GetBCConfigValue("USBReset", 1) == 1;
  const auto answer = send(Row::kUsbReset, enables, option("USBResetTimeout", 6), fields);
  if (answer && answer->size() >= 8) {
    const auto& bytes = *answer;
    TraceNormal(Row::kUsbReset.tag(), "lpbBody:%02X %02X %02X %02X %02X %02X %02X %02X", bytes[0], bytes[1], bytes[2],
                bytes[3], bytes[4], bytes[5], bytes[6], bytes[7]);
  }
  return codeOf(answer);
}

int BillChecker::deleteDatabase(int number) {
  constexpr Byte kDeletes = 8;
  return codeOf(send(Row::kDeleteDatabase, kDeletes, static_cast<Byte>(number)));
}

int BillChecker::reboot() {
  const auto tag = Row::kReboot.tag();
  const Body body;
  auto command = commandOf(Row::kReboot.mi, 0, 0, body);
  command.commandClass = 'Q';
  command.timeout = static_cast<std::int32_t>(host_.options.GetTimeout(Row::kReboot.timeout));
  DEV_RESP response;
  const int returned = link_.UpdateFirmware(CQelDevCommWrapper::kBillChecker, command, response);
  if (isGood(response) && returned == kDevDone) {  // else it has taken the order, and not come back
    TraceWarning(tag, "BC rebooting completed");
    return 0;
  }
  if (response.result == kResultDeviceError) {
    TraceError(tag, "Failed to _BcReboot with error=[%s]", printable(response.errorCode));
  } else {
    TraceError(tag, "Failed to _BcReboot with return=[%d]", returned);
    std::this_thread::sleep_for(checkerWaits.afterFailedReboot);
  }
  return xfs::kHardwareError;
}

int BillChecker::GetTibrantSerialNo(std::string& serialNumber) {
  constexpr std::size_t kPlace = 7, kSize = 10;
  const auto canBeAsked = [this] {
    const std::lock_guard lock(mutex_);
    return tellsSerialNumber_;
  };
  if (isFitted_ && !canBeAsked().has_value()) readVersion();
  if (canBeAsked() != true) return xfs::kUnsupportedCommand;
  const auto answer = send(Row::kSerialNumber, 1);
  if (!answer) TraceError("CMarsk::GetTibrantSerialNo", "Fail!! GetBcSerialNo!");
  if (!answer || answer->size() < kPlace + kSize) return 0;
  serialNumber = printable(std::span(*answer).subspan(kPlace, kSize));
  TraceNormal(Row::kSerialNumber.tag(), "BC SerialNumber[%10.10s]", serialNumber);
  return 0;
}

BillChecker::Loaders BillChecker::loaders() const {
  const std::lock_guard lock(mutex_);
  return loaders_;
}

std::optional<Payload> BillChecker::readLog(Byte kind) {
  auto answer = send(Row::kLog, kind);
  if (!answer) return std::nullopt;
  return Payload(std::move(*answer), kLogBegin);
}

std::optional<int> BillChecker::countImages(Use use, Byte position) {
  const auto& row = use == Use::Picture ? Row::kImage : Row::kSignature;
  const auto answer = send(row, static_cast<Byte>(ImageKind::Summary), position);
  if (!answer) return std::nullopt;
  const auto total = static_cast<int>(numberAt(*answer, 5, 2));
  TraceNormal(row.tag(), "TotalCount=%d, Count=%d, RejectedCount=%d", total, numberAt(*answer, 7, 2),
              numberAt(*answer, 9, 2));
  return std::min(total, kLastPosition);
}

std::optional<Payload> BillChecker::readImage(ImageKind kind, int position, Use use) {
  const auto& row = use == Use::Picture ? Row::kImage : Row::kSignature;
  if (position > kLastPosition) {  // its low byte would name another note
    TraceError(row.tag(), "The picture of note %d can't be asked for", position);
    return std::nullopt;
  }
  const unsigned disowned = disowned_;
  auto answer = send(row, static_cast<Byte>(kind), static_cast<Byte>(position));
  if (!answer) return std::nullopt;
  if (disowned != disowned_) {
    TraceError(row.tag(), "The picture of note %d came too late to be sure whose it is", position);
    return std::nullopt;
  }
  return Payload(std::move(*answer), kImageBegin);
}

DEV_CMD BillChecker::commandOf(char mi, Byte first, Byte second, std::span<const Byte> data) {
  return {.bulkMi = static_cast<Byte>(mi),
          .parameter = {0, first, second, 0},
          .controlAnswerLength = 15,
          .bulkHeadReadLength = 512,
          .data = data};
}

// Answers bear the letter of their command, and no number. One that comes too late would pass for that of the next
// command, and from then on each picture would be that of the note before. On its way to a version the link skips them.
std::optional<std::vector<Byte>> BillChecker::send(const Row& row, Byte first, Byte second, std::string_view fields) {
  const std::lock_guard turn(turn_);
  if (owesAnswer_ && row.mi != Row::kVersion.mi && !exchange(Row::kVersion, 0, 0, versionFields())) return std::nullopt;
  auto answer = exchange(row, first, second, fields);
  owesAnswer_ = !answer;
  return answer;
}

// `fields` are the first bytes of the body.
std::optional<std::vector<Byte>> BillChecker::exchange(const Row& row, Byte first, Byte second,
                                                       std::string_view fields) {
  Body body;
  std::ranges::copy(fields, body.begin());
  auto command = commandOf(row.mi, first, second, body);
  command.timeout = static_cast<std::int32_t>(host_.options.GetTimeout(row.timeout));
  DEV_RESP response;
  const int returned = link_.ExecuteCommand(CQelDevCommWrapper::kBillChecker, command, response);
  if (isGood(response)) return std::move(response.data);
  if (response.result == kResultDeviceError)
    TraceError(row.tag(), "Failed to %s with error=[%s]", row.name, printable(response.errorCode));
  else
    TraceError(row.tag(), "Failed to %s with return=[%d]", row.name, returned);
  return std::nullopt;
}
