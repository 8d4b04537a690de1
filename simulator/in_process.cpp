#include "simulator/in_process.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <thread>

namespace {

constexpr std::size_t kCommandHead = 16, kAnswerHead = 24;
constexpr std::string_view kChecker = "qel Pindrel";
constexpr int kAsks = 3;               // for an answer that got lost or came broken
constexpr std::uint32_t kAskOnly = 1;  // for the last id, not for the answer

std::mutex mutex;
std::map<std::string, UsbEndpoint*, std::less<>> devices;

UsbEndpoint* deviceOf(const char* name) {
  const std::lock_guard lock(mutex);
  const auto found = devices.find(name ? name : "");
  return found == devices.end() ? nullptr : found->second;
}

// As in the library, a device has one command at a time.
std::mutex& turnOf(const char* name) {
  static std::map<std::string, std::mutex> turns;
  const std::lock_guard lock(mutex);
  return turns[name];
}

std::int32_t resultOf(Byte status) {
  return status == 'O' ? kResultSuccess : status == 'N' ? kResultNegative : kResultDeviceError;
}

// `middle`: bytes 3 to 5.
std::optional<UsbEndpoint::Reply> control(UsbEndpoint& device, char controlClass, std::uint32_t middle = 0) {
  Byte frame[8] = {0xC0, static_cast<Byte>(controlClass), 0, 0, 0, 0, 64};
  putNumber(frame, 3, 3, middle);
  auto reply = device.control(frame);
  if (reply && reply->bytes.size() != 64) return std::nullopt;
  return reply;
}

bool isWhole(std::span<const Byte> answer, Byte mi, Byte id) {
  return answer.size() >= kAnswerHead && answer[0] == mi && answer[7] == id &&
         numberAt(answer, 1, 3) == answer.size() && numberAt(answer, 4, 3) == answer.size() - 7 &&
         numberAt(answer, 18, 2) == crc16(answer.subspan(kAnswerHead));
}

std::int32_t answerTo(UsbEndpoint& device, Byte mi, Byte id, DEV_RESP& response) {
  response.result = kResultCommunication;
  for (int asked = 0; asked <= kAsks; ++asked) {
    while (auto piece = device.read(1 << 24)) {
      const auto& answer = piece->bytes;
      const bool whole = isWhole(answer, mi, id);
      if (whole) {
        response.result = resultOf(answer[8]);
        response.errorCode = textOf(std::span(answer).subspan(9, 6));
        response.declaredLength = numberAt(answer, 4, 3);
        response.data.assign(answer.begin() + kAnswerHead, answer.end());
      }
      if (piece->then) piece->then();
      if (whole) return kDevDone;
    }
    const auto last = control(device, 'B');
    if (!last || last->bytes[3] != id) break;
  }
  return kDevAnswerLost;
}

// The bill checker has short heads, and neither ids nor checksums nor a status that its host reads.
std::int32_t askChecker(UsbEndpoint& device, const DEV_CMD& command, DEV_RESP& response) {
  std::vector<Byte> frame{command.bulkMi, command.parameter[1], command.parameter[2], 0, 0, 0};
  putNumber(frame, 3, 3, static_cast<std::uint32_t>(command.data.size()));
  frame.insert(frame.end(), command.data.begin(), command.data.end());
  if (!control(device, 'A', static_cast<std::uint32_t>(frame.size()))) return kDevControlFailed;
  if (const auto taken = device.write(std::move(frame)); taken && taken->then) taken->then();

  response.result = kResultCommunication;
  auto piece = device.read(1 << 30);
  while (piece && !piece->then && !piece->bytes.empty() && piece->bytes[0] != command.bulkMi)
    piece = device.read(1 << 30);
  if (!piece) return kDevAnswerLost;
  if (piece->then) piece->then();
  const auto& answer = piece->bytes;
  const std::size_t width = command.bulkMi == 'F' ? 4 : 3, head = 3 + 2 * width;
  if (answer.size() < head || answer[0] != command.bulkMi || numberAt(answer, 3, width) != answer.size())
    return kDevAnswerLost;
  response = {kResultSuccess,
              "000000",
              {answer.begin() + static_cast<std::ptrdiff_t>(head), answer.end()},
              numberAt(answer, 3 + width, width)};
  return kDevDone;
}

}  // namespace

InProcessDevice::InProcessDevice(std::string name, UsbEndpoint& endpoint) : name_(std::move(name)) {
  const std::lock_guard lock(mutex);
  devices[name_] = &endpoint;
}

InProcessDevice::~InProcessDevice() {
  const std::lock_guard lock(mutex);
  devices.erase(name_);
}

namespace in_process {

std::int32_t GetDllInformation(DllInformation* information) {
  *information = {"V 03.00.09.00", "Simulated devices", {}};
  return kDevDone;
}

std::int32_t ConnectDevice(const char* name, const char*) {
  const auto* device = deviceOf(name);
  return device && device->present() ? kDevDone : kDevNotOpened;
}
std::int32_t DisconnectDevice(const char*) { return kDevDone; }
std::int32_t CancelCommand(const char*) { return kDevDone; }

std::int32_t ExecuteCommand(const char* name, const DEV_CMD* command, std::int32_t, DEV_RESP* response) {
  *response = {};
  UsbEndpoint* device = deviceOf(name);
  if (!device) return kDevNotConnected;
  if (command->bulkMi == 0) {
    const auto reply = control(*device, command->commandClass, command->parameter[3] << 16);
    if (!reply) return kDevControlFailed;
    response->result = resultOf(reply->bytes[1]);
    response->data.assign(reply->bytes.begin() + 3, reply->bytes.end());
    if (reply->then) reply->then();
    return kDevDone;
  }

  const std::lock_guard turn(turnOf(name));
  if (name == kChecker) return askChecker(*device, *command, *response);
  const auto last = control(*device, 'B', kAskOnly);
  std::vector<Byte> frame(kCommandHead);
  frame.insert(frame.end(), command->data.begin(), command->data.end());
  if (!last || !control(*device, 'A', static_cast<std::uint32_t>(frame.size()))) return kDevControlFailed;
  frame[0] = command->bulkMi;
  putNumber(frame, 1, 3, static_cast<std::uint32_t>(frame.size() - 4));
  frame[4] = static_cast<Byte>(last->bytes[3] % 127 + 1);
  std::ranges::copy(command->parameter, frame.begin() + 12);
  const Byte id = frame[4];
  const auto taken = device->write(std::move(frame));
  if (taken && taken->then) taken->then();
  return answerTo(*device, command->bulkMi, id, *response);
}

std::int32_t ExecuteCommand2(const char* name, const DEV_CMD* command, std::int32_t timeout, std::int32_t,
                             DEV_RESP* response) {
  return in_process::ExecuteCommand(name, command, timeout, response);
}

std::int32_t UpdateFirmware(const char* name, const DEV_CMD* command, std::int32_t timeout, DEV_RESP* response) {
  const auto returned = in_process::ExecuteCommand(name, command, timeout, response);
  if (returned != kDevDone) return returned;
  const auto& device = *deviceOf(name);
  for (auto away = device.away(); away != kNoLimit; away = device.away()) std::this_thread::sleep_for(away);
  return device.present() ? kDevDone : kDevAnswerLost;
}

}  // namespace in_process
