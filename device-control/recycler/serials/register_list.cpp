#include "device-control/recycler/serials/register_list.h"

#include "device-control/recycler/serials/list_files.h"
#include "device-control/support/vorn_trace.h"
#include "platform/files.h"

namespace {

constexpr std::string_view kTag = "CMarsk::CheckSerialNumbers";
constexpr std::size_t kMostEntries = 200, kLongestSerial = 20;
constexpr std::size_t kAttributes = 2;  // bytes that the length of an entry counts beside its characters

// Unlike `split`, it leaves an empty field empty.
std::vector<std::string_view> fieldsOf(std::string_view text, char delimiter) {
  std::vector<std::string_view> fields;
  for (std::size_t end; (end = text.find(delimiter)) != text.npos; text.remove_prefix(end + 1))
    fields.push_back(text.substr(0, end));
  fields.push_back(text);
  return fields;
}

// Numbers of type 1 rise among those of their length; all others keep their places.
void order(std::vector<RegisterList::Entry>& entries) {
  for (auto low = entries.begin(); low != entries.end(); ++low)
    for (auto high = entries.end() - 1; high != low; --high)
      if (low->type == 1 && high->type == 1 && low->serialNumber.size() == high->serialNumber.size() &&
          low->serialNumber > high->serialNumber)
        std::iter_swap(low, high);
}

RegisterList readRegisterFile(const CQelVornProperty& options) {
  const auto file = options.GetRegisterSerialNumberListDir() /
                    (options.GetRegisterSerialNumberFileName() + '.' + options.GetRegisterSerialNumberFileExt());
  std::error_code why;
  const auto text = readFile(file, &why);
  if (!text) {
    if (why == std::errc::no_such_file_or_directory)
      TraceAlways(kTag, "## Non-existent Register file..");
    else
      TraceError(kTag, "## Failed to open file(%d) %s", why.value(), file.string());
    return {};
  }
  auto list = RegisterList::of(*text);
  TraceAlways(kTag, "## SerialNumber Total Count(%d) CRC Value(%d) ##", list.entries.size(), list.checksum());
  return list;
}

// The device answers with what it keeps now, from the count on.
void traceRegistered(std::span<const Byte> list) {
  constexpr std::string_view kRegisterTag = "CMarsk::_RegisterSerialNumber";
  TraceDump(kRegisterTag, "# Inquire SerialNumber:", list);
  const auto count = numberAt(list, 0, 2);
  std::size_t place = 2;
  for (std::uint32_t i = 1; i <= count; ++i) {
    const auto characters = std::max<std::size_t>(numberAt(list, place, 1), kAttributes) - kAttributes;
    const auto end = place + 1 + kAttributes + characters;
    if (end > list.size()) return;
    TraceNormal(kRegisterTag, "%d[%3d]: %d/%d/%d/%s", count, i, characters, list[place + 1], list[place + 2],
                FormatHexString(list.subspan(end - characters, characters), 260));
    place = end;
  }
}

}  // namespace

RegisterList RegisterList::of(std::string_view text) {
  std::string items(text);
  std::erase_if(items, [](char c) { return c == '\r' || c == '\n' || c == '\t'; });
  RegisterList list;
  for (const auto item : fieldsOf(items, ',')) {
    const auto fields = fieldsOf(item, '/');
    const int type = fields.size() == 3 ? leadingNumber(fields[1]) : 0;
    if (type < 1 || type > 3) continue;
    if (fields[2].size() > kLongestSerial) {
      TraceWarning(kTag, "## Exceed the maximum serial data will be ignored[%d] ##", fields[2].size());
    } else if (list.entries.size() == kMostEntries) {
      TraceWarning(kTag, "## Max Note Serial Numbers ##");
      break;
    } else {
      list.entries.push_back(
          {static_cast<Byte>(type), static_cast<Byte>(leadingNumber(fields[0])), std::string(fields[2])});
    }
  }
  order(list.entries);
  return list;
}

std::uint16_t RegisterList::checksum() const {
  auto sum = entries.size();
  for (const auto& [type, attribute, serialNumber] : entries)
    sum += serialNumber.size() + kAttributes + type + attribute + signedSum(serialNumber);
  return static_cast<std::uint16_t>(sum);
}

std::vector<Byte> RegisterList::encode() const {
  std::vector<Byte> bytes;
  for (const auto& [type, attribute, serialNumber] : entries) {
    bytes.insert(bytes.end(), {static_cast<Byte>(serialNumber.size() + kAttributes), type, attribute});
    bytes.insert(bytes.end(), serialNumber.begin(), serialNumber.end());
  }
  const auto end = bytes.size();
  bytes.resize(end + sizeof(U16) + sizeof(EmptyBody));
  putNumber(bytes, end, sizeof(U16), checksum());
  return bytes;
}

int CheckSerialNumbers(const Context& context) {
  constexpr std::uint32_t kAnyPassage = 0x77;  // bits of dwSerialNumber
  const auto facts = context.facts.get();
  if (!facts.readsSerialNumbers) return TraceAlways(kTag, "## Do not support serial number!!"), 0;
  if (!(context.host.options.GetSerialNumber() & kAnyPassage))
    return TraceAlways(kTag, "## Do not configured serial number!!"), 0;
  const auto list = readRegisterFile(context.host.options);
  if (std::ssize(list.entries) == facts.registeredSerials && list.checksum() == facts.registerChecksum) return 0;
  const auto answer = context.runner.run(commands::kRegisterSerials, {.count = list.entries.size()}, list.encode());
  if (answer.code == 0) traceRegistered(answer.from(12));
  return answer.code;
}
