#include "platform/attached_usb.h"

#include <libusb.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <limits>
#include <mutex>
#include <optional>

#include "platform/bytes.h"
#include "platform/deadline.h"
#include "platform/text.h"

namespace fs = std::filesystem;
using std::chrono::milliseconds;

namespace attached_usb {
namespace {

constexpr unsigned kControlLimit = 5000;                     // ms
constexpr std::size_t kLargestWrite = std::size_t{1} << 20;  // the kernel takes 16 MB at a time from all devices

// One for all ports; its thread and descriptors go with the last of them.
std::shared_ptr<libusb_context> sharedContext() {
  static std::mutex mutex;
  static std::weak_ptr<libusb_context> current;
  const std::lock_guard lock(mutex);
  auto context = current.lock();
  if (libusb_context* fresh = nullptr; !context && libusb_init(&fresh) == 0) {
    context.reset(fresh, &libusb_exit);
    current = context;
  }
  return context;
}

// The interface that carries the bulk endpoints.
struct BulkInterface {
  int number = 0;
  Byte in = 0, out = 0;
  std::size_t packet = 0;  // of the endpoint `in`
};

std::optional<BulkInterface> bulkInterfaceOf(libusb_device* device) {
  libusb_config_descriptor* found = nullptr;
  if (libusb_get_active_config_descriptor(device, &found) != 0) return std::nullopt;
  const std::unique_ptr<libusb_config_descriptor, decltype(&libusb_free_config_descriptor)> config(
      found, &libusb_free_config_descriptor);
  for (const auto& interface : std::span(config->interface, config->bNumInterfaces)) {
    if (interface.num_altsetting == 0) continue;
    const auto& setting = interface.altsetting[0];
    BulkInterface bulk{setting.bInterfaceNumber};
    for (const auto& endpoint : std::span(setting.endpoint, setting.bNumEndpoints)) {
      if ((endpoint.bmAttributes & LIBUSB_TRANSFER_TYPE_MASK) != LIBUSB_TRANSFER_TYPE_BULK) continue;
      if (endpoint.bEndpointAddress & LIBUSB_ENDPOINT_IN)
        bulk.in = endpoint.bEndpointAddress, bulk.packet = endpoint.wMaxPacketSize;
      else
        bulk.out = endpoint.bEndpointAddress;
    }
    if (bulk.in && bulk.out && bulk.packet) return bulk;
  }
  return std::nullopt;
}

std::string nodeOf(libusb_device* device) {
  return formatted("/dev/bus/usb/%03d/%03d", libusb_get_bus_number(device), libusb_get_device_address(device));
}

bool writeAttribute(const fs::path& file, std::string_view value) {
  std::ofstream attribute(file);
  return attribute && attribute.write(value.data(), static_cast<std::streamsize>(value.size())).flush();
}

class Port final : public UsbPort {
 public:
  Port(std::shared_ptr<libusb_context> context, libusb_device_handle* handle, const BulkInterface& bulk)
      : context_(std::move(context)), handle_(handle, &libusb_close), bulk_(bulk), packet_(bulk.packet) {
    libusb_device* device = libusb_get_device(handle);
    node_ = nodeOf(device);
    std::array<Byte, 7> ports{};  // the deepest place behind hubs
    const int count = libusb_get_port_numbers(device, ports.data(), ports.size());
    place_ = std::to_string(libusb_get_bus_number(device));
    for (int i = 0; i < count; ++i) place_ += (i == 0 ? '-' : '.') + std::to_string(ports[i]);
  }

  // The frame is a set-up packet as it stands: type, request, value, index, length.
  ControlResult control(std::span<const Byte, 8> frame, std::span<Byte> answer) override {
    const auto field = [&](std::size_t place) { return static_cast<std::uint16_t>(numberAt(frame, place, 2)); };
    const auto room = std::min<std::size_t>(field(6), answer.size());
    const int got = libusb_control_transfer(handle_.get(), frame[0], frame[1], field(2), field(4), answer.data(),
                                            static_cast<std::uint16_t>(room), kControlLimit);
    if (got >= 0) return {ControlResult::State::Good, static_cast<std::size_t>(got)};
    return {got == LIBUSB_ERROR_NO_DEVICE ? ControlResult::State::Refused : ControlResult::State::Failed, 0};
  }

  bool claim() override { return libusb_claim_interface(handle_.get(), bulk_.number) == 0; }
  void release() override { libusb_release_interface(handle_.get(), bulk_.number); }

  // Parts of whole packets don't end the transfer, and no empty packet follows: the control frame told the length.
  Transfer write(std::span<const Byte> head, std::span<const Byte> data, milliseconds limit) override {
    const Deadline end(limit);
    kept_ = {};  // of an answer to an earlier frame
    if (data.empty()) return send(head, end);
    std::vector<Byte> first(head.begin(), head.end());
    const std::size_t fill = std::min(data.size(), packet_.size() - head.size() % packet_.size());
    first.insert(first.end(), data.begin(), data.begin() + static_cast<std::ptrdiff_t>(fill));
    Transfer sent = send(first, end);
    if (sent.end != Transfer::End::Full) return sent;
    sent = send(data.subspan(fill), end);
    return {first.size() + sent.count, sent.end};
  }

  // Only whole packets are asked for, since data that doesn't fit is lost. What the caller has no room for waits
  // in `packet_` for the next read.
  Transfer read(std::span<Byte> room, milliseconds limit) override {
    const Deadline end(limit);
    std::size_t count = takeKept(room);
    while (count < room.size()) {
      if (count > 0 && ended_) return {count, Transfer::End::OfTransfer};
      const auto left = room.subspan(count);
      const std::size_t whole = left.size() / packet_.size() * packet_.size();
      const auto target = whole ? left.first(whole) : std::span(packet_);
      const auto [got, error] = transfer(bulk_.in, target, end);
      ended_ = !error && got < target.size();
      if (whole) {
        count += got;
      } else {
        kept_ = std::span(packet_).first(got);
        count += takeKept(left);
      }
      if (error && count < room.size()) return {count, endOf(error)};
      if (count == 0 && end.passed()) return {0, Transfer::End::TimeOut};  // only empty transfers came
    }
    return {count, Transfer::End::Full};
  }

  bool present() const override { return ::access(node_.c_str(), F_OK) == 0; }

  bool recover(int step) override {
    const fs::path device = fs::path("/sys/bus/usb/devices") / place_;
    switch (step) {
      case 1: {
        const int in = libusb_clear_halt(handle_.get(), bulk_.in);
        return libusb_clear_halt(handle_.get(), bulk_.out) == 0 && in == 0;
      }
      case 2: {
        const int error = libusb_reset_device(handle_.get());
        return error == 0 || error == LIBUSB_ERROR_NOT_FOUND;  // it came back as a new device
      }
      case 3: return writeAttribute(device / "authorized", "0") && writeAttribute(device / "authorized", "1");
      case 4: {
        std::error_code error;
        const fs::path driver = fs::canonical(device / "driver", error);
        return !error && writeAttribute(driver / "unbind", place_) && writeAttribute(driver / "bind", place_);
      }
      default: return false;
    }
  }

 private:
  struct Result {
    std::size_t count;
    int error;
  };

  Transfer send(std::span<const Byte> bytes, const Deadline& end) {
    std::size_t sent = 0;
    while (sent < bytes.size()) {
      const auto part = bytes.subspan(sent, std::min(kLargestWrite, bytes.size() - sent));
      const auto [count, error] = transfer(bulk_.out, {const_cast<Byte*>(part.data()), part.size()}, end);
      sent += count;
      if (error || count < part.size()) return {sent, endOf(error)};
    }
    return {sent, Transfer::End::Full};
  }

  Result transfer(Byte endpoint, std::span<Byte> bytes, const Deadline& end) {
    int count = 0;
    const auto limit = std::min<std::int64_t>(end.left().count(), std::numeric_limits<unsigned>::max());
    const int error = libusb_bulk_transfer(handle_.get(), endpoint, bytes.data(), static_cast<int>(bytes.size()),
                                           &count, static_cast<unsigned>(limit));
    if (error == LIBUSB_ERROR_PIPE) libusb_clear_halt(handle_.get(), endpoint);  // else it stalls for good
    return {static_cast<std::size_t>(count), error};
  }

  std::size_t takeKept(std::span<Byte> room) {
    const std::size_t count = std::min(room.size(), kept_.size());
    std::copy_n(kept_.begin(), count, room.begin());
    kept_ = kept_.subspan(count);
    return count;
  }

  // A stall counts as a time-out: the device is there and didn't take or give the data.
  static Transfer::End endOf(int error) {
    return error == LIBUSB_ERROR_NO_DEVICE ? Transfer::End::Gone : Transfer::End::TimeOut;
  }

  std::shared_ptr<libusb_context> context_;
  std::unique_ptr<libusb_device_handle, decltype(&libusb_close)> handle_;
  BulkInterface bulk_;
  std::string node_;   // exists as long as this device is on the bus: a device that returns gets a new number
  std::string place_;  // its name in sysfs, "1-2.3"
  std::vector<Byte> packet_;
  std::span<const Byte> kept_;  // of `packet_`
  bool ended_ = true;           // the transfer that was read last
};

}  // namespace

std::shared_ptr<UsbPort> open(std::span<const UsbId> ids, std::string& why) {
  auto context = sharedContext();
  libusb_device** found = nullptr;
  const auto count = context ? libusb_get_device_list(context.get(), &found) : -1;
  if (count < 0) {
    why = "USB can't be used on this system";
    return nullptr;
  }
  why = "no attached USB device is";
  for (const auto& id : ids) why += formatted(" %04x:%04x", id.vendor, id.product);
  if (ids.empty()) why = "no USB ids are set for this device";

  std::shared_ptr<UsbPort> port;
  for (libusb_device* device : std::span(found, static_cast<std::size_t>(count))) {
    libusb_device_descriptor descriptor{};
    if (port || libusb_get_device_descriptor(device, &descriptor) != 0) continue;
    if (std::none_of(ids.begin(), ids.end(), [&](const UsbId& id) {
          return id.vendor == descriptor.idVendor && id.product == descriptor.idProduct;
        }))
      continue;
    const auto bulk = bulkInterfaceOf(device);
    libusb_device_handle* handle = nullptr;
    const int error = bulk ? libusb_open(device, &handle) : LIBUSB_ERROR_NOT_SUPPORTED;
    if (error == 0)
      port = std::make_shared<Port>(context, handle, *bulk);
    else if (error == LIBUSB_ERROR_ACCESS)
      why = formatted("no permission for %s: a udev rule must give %04x:%04x to this user, as in 70-qel.rules",
                      nodeOf(device), descriptor.idVendor, descriptor.idProduct);
    else
      why = formatted("%04x:%04x can't be opened: %s", descriptor.idVendor, descriptor.idProduct,
                      libusb_strerror(static_cast<libusb_error>(error)));
  }
  libusb_free_device_list(found, 1);
  return port;
}

}  // namespace attached_usb
