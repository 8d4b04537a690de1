#include "QelTestModule/framework/base/helpers/functions.h"

#include <arpa/inet.h>
#include <dlfcn.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <signal.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cmath>
#include <cstring>
#include <memory>
#include <numeric>
#include <system_error>
#include <utility>
#include <vector>

#include "host-identity/adapters.h"
#include "host-identity/disk_serial.h"
#include "platform/files.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kDecimalDigits = "0123456789", kHexDigits = "0123456789ABCDEFabcdef";

std::string_view withoutHexMark(std::string_view text) {
  return sameText(text.substr(0, 2), "0x") ? text.substr(2) : text;
}

// The name of a process's program. `comm` would cut it after 15 characters.
std::string programOf(const fs::path& process) {
  std::error_code hidden;
  std::string program = fs::read_symlink(process / "exe", hidden).filename();
  // Another user's process shows only its command line, which a zero byte ends behind the program.
  if (hidden) return fs::path(readFile(process / "cmdline").value_or("").c_str()).filename();
  constexpr std::string_view kReplaced = " (deleted)";  // by an update, while it runs
  if (program.ends_with(kReplaced)) program.resize(program.size() - kReplaced.size());
  return program;
}

struct Process {
  pid_t id;
  std::string program;
};
std::vector<Process> processes() {
  std::vector<Process> all;
  std::error_code error;
  for (fs::directory_iterator entry("/proc", error), end; !error && entry != end; entry.increment(error))
    if (const auto id = numberFrom(entry->path().filename().native()))
      if (auto program = programOf(entry->path()); !program.empty())  // the system's own threads have none
        all.push_back({static_cast<pid_t>(*id), std::move(program)});
  std::ranges::sort(all, {}, &Process::id);
  return all;
}

double sumOf(std::span<const std::uint32_t> values) { return std::accumulate(values.begin(), values.end(), 0.0); }

std::int64_t milliseconds(const LocalTime& time) {
  const std::int64_t days = time.date().time_since_epoch().count();
  return (((days * 24 + time.hour) * 60 + time.minute) * 60 + time.second) * 1000 + time.millisecond;
}

}  // namespace

std::optional<Bytes<20>> CxFunc::GetHddSerialNumberOnSP(int drive, int type) {
  std::string serial = drive == 0 ? diskSerial() : "";
  if (serial.empty()) return std::nullopt;
  Bytes<20> result;
  serial.resize(result.size(), type == 2 || type == 3 ? ' ' : '\0');
  std::ranges::copy(type == 1 || type == 3 ? serial : SwapSerialNumber(serial), result.begin());
  return result;
}

std::string CxFunc::GetHddSerialNumber() { return diskSerial(); }

std::optional<Bytes<6>> CxFunc::GetMacAddress(unsigned adapter) {
  const auto addresses = adapterAddresses();
  return adapter < addresses.size() ? std::optional(addresses[adapter]) : std::nullopt;
}

std::string CxFunc::GetLocalIPAddress() {
  const auto address = GetLocalIPAddressBytes();
  return address ? formatted("%d.%d.%d.%d", (*address)[0], (*address)[1], (*address)[2], (*address)[3]) : "";
}

std::optional<Bytes<4>> CxFunc::GetLocalIPAddressBytes() {
  ifaddrs* list = nullptr;
  if (::getifaddrs(&list) != 0) return std::nullopt;
  const std::unique_ptr<ifaddrs, decltype(&::freeifaddrs)> owner(list, &::freeifaddrs);
  for (; list; list = list->ifa_next) {
    if (!list->ifa_addr || list->ifa_addr->sa_family != AF_INET || list->ifa_flags & IFF_LOOPBACK) continue;
    Bytes<4> address;
    std::memcpy(address.data(), &reinterpret_cast<const sockaddr_in*>(list->ifa_addr)->sin_addr, address.size());
    return address;
  }
  return std::nullopt;
}

pid_t CxFunc::GetProcessHandle(std::string_view program) {
  for (const Process& process : processes())
    if (sameText(process.program, program)) return process.id;
  return -1;
}

bool CxFunc::ProcessAllKill(std::string_view program) {
  for (const Process& process : processes())
    if (process.program == program && ::kill(process.id, SIGKILL) != 0 && errno != ESRCH) return false;
  return true;
}

char CxFunc::BCD2ASC(Byte digit) { return kHexDigits[digit & 0xF]; }

std::string CxFunc::GetHex(std::span<const Byte> bytes) {
  std::string text;
  for (const Byte byte : bytes) (text += BCD2ASC(byte >> 4)) += BCD2ASC(byte), text += ' ';
  return text;
}

int CxFunc::HexaStringToInteger(std::string_view text) {
  text = withoutHexMark(text);
  std::uint32_t number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number, 16);
  return static_cast<int>(number);
}

bool CxFunc::IsDecimalString(std::string_view text) { return text.find_first_not_of(kDecimalDigits) == text.npos; }
bool CxFunc::IsHexaString(std::string_view text) {
  return withoutHexMark(text).find_first_not_of(kHexDigits) == text.npos;
}

std::string CxFunc::ConvertUnicodeToMultibyte(std::string_view utf8) { return converted(utf8, "UTF-8", "CP949"); }
std::string CxFunc::ConvertMultibyteToUnicode(std::string_view text) { return converted(text, "CP949", "UTF-8"); }
std::string CxFunc::WIN1251ToSTR(std::string_view text) { return converted(text, "CP1251", "UTF-8"); }

double CxFunc::GetAverage(std::span<const std::uint32_t> values) {
  return values.empty() ? 0 : sumOf(values) / static_cast<double>(values.size());
}

double CxFunc::GetStandardDeviation(std::span<const std::uint32_t> values) {
  if (values.empty()) return 0;
  const double mean = GetAverage(values);
  double squares = 0;
  for (const double value : values) squares += (value - mean) * (value - mean);
  return std::sqrt(squares / static_cast<double>(values.size()));
}

std::uint32_t CxFunc::GetMaximumDeviation(std::span<const std::uint32_t> values) {
  if (values.empty()) return 0;
  const double mean = GetAverage(values);
  const auto [least, most] = std::ranges::minmax(values);
  return static_cast<std::uint32_t>(std::max(mean - least, most - mean));
}

std::int64_t CxFunc::DiffTime(const LocalTime& later, const LocalTime& earlier) {
  return milliseconds(later) - milliseconds(earlier);
}

std::string CxFunc::GetCurrentTimeString() { return LocalTime::now().text("[%04d-%02d-%02d][%02d:%02d:%02d.%03d]"); }

fs::path CxFunc::GetCurrentModulePath(bool ofProgram) {
  std::error_code error;
  if (ofProgram) return fs::read_symlink("/proc/self/exe", error).parent_path();
  Dl_info library{};
  static const char here = 0;
  const bool found = ::dladdr(&here, &library) != 0 && library.dli_fname;
  return found ? fs::weakly_canonical(library.dli_fname, error).parent_path() : fs::current_path(error);
}
