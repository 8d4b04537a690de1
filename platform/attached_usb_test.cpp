// The libusb port against a device that umockdev pretends to the whole process: /dev, /sys and the ioctls of the
// kernel's USB file system, which `Device` answers.
#include <gtest/gtest.h>
#include <linux/usbdevice_fs.h>
#include <sys/ioctl.h>
#include <umockdev.h>
#include <unistd.h>

#include <cerrno>
#include <deque>
#include <filesystem>
#include <list>
#include <mutex>
#include <numeric>
#include <vector>

#include "platform/bytes.h"
#include "platform/files.h"
#include "platform/usb_port.h"

using std::chrono::milliseconds;

namespace {

constexpr std::size_t kPacket = 64;
constexpr milliseconds kSoon(50), kLong(2000);

// 1234:5678 with one interface: bulk in 0x81, bulk out 0x02, packets of 64 bytes.
constexpr char kDescription[] =
    "P: /devices/pci0000:00/0000:00:14.0/usb1/1-2\n"
    "N: bus/usb/001/007\n"
    "E: DEVTYPE=usb_device\nE: SUBSYSTEM=usb\nE: DEVNAME=/dev/bus/usb/001/007\nE: BUSNUM=001\nE: DEVNUM=007\n"
    "A: busnum=1\\n\nA: devnum=7\\n\nA: speed=480\\n\nA: idVendor=1234\\n\nA: idProduct=5678\\n\n"
    "A: bConfigurationValue=1\\n\nA: authorized=1\n"
    "H: descriptors="
    "1201000200000040341278560001000000010902200001010080320904000002ff0000000705810240000007050202400000\n";

class Device {
 public:
  explicit Device(UMockdevTestbed* testbed) {
    GError* error = nullptr;
    EXPECT_TRUE(umockdev_testbed_add_from_string(testbed, kDescription, &error)) << error->message;
    g_signal_connect(handler_, "handle-ioctl", G_CALLBACK(&Device::answer), this);
    EXPECT_TRUE(umockdev_testbed_attach_ioctl(testbed, "/dev/bus/usb/001/007", handler_, &error)) << error->message;
  }

  void give(std::vector<Byte> transfer) {
    const std::lock_guard lock(mutex_);
    for (std::size_t at = 0; at < transfer.size(); at += kPacket)
      packets_.emplace_back(transfer.begin() + at, transfer.begin() + std::min(transfer.size(), at + kPacket));
    if (transfer.size() % kPacket == 0) packets_.emplace_back();
  }
  void stall() {
    const std::lock_guard lock(mutex_);
    stalled_ = true;
  }
  std::string seen() {
    const std::lock_guard lock(mutex_);
    return std::exchange(seen_, {});
  }

 private:
  struct Urb {
    UMockdevIoctlData *data, *buffer;
  };

  static gboolean answer(UMockdevIoctlBase*, UMockdevIoctlClient* client, gpointer self) {
    return static_cast<Device*>(self)->handle(client);
  }

  bool handle(UMockdevIoctlClient* client) {
    const std::lock_guard lock(mutex_);
    const auto request = umockdev_ioctl_client_get_request(client);
    UMockdevIoctlData* argument = umockdev_ioctl_client_get_arg(client);
    const auto done = [&](long result = 0, int error = 0) {
      umockdev_ioctl_client_complete(client, result, error);
      return true;
    };
    switch (request) {
      case USBDEVFS_GET_CAPABILITIES: {
        auto* number = umockdev_ioctl_data_resolve(argument, 0, 4, nullptr);
        Byte none[4]{};
        umockdev_ioctl_data_update(number, 0, none, sizeof none);
        return done();
      }
      case USBDEVFS_CLAIMINTERFACE: seen_ += "claim "; return done();
      case USBDEVFS_RELEASEINTERFACE: seen_ += "release "; return done();
      case USBDEVFS_CLEAR_HALT: {
        auto* endpoint = umockdev_ioctl_data_resolve(argument, 0, 4, nullptr);
        seen_ += "clear " + hexText({endpoint->data, 1}) + " ";
        stalled_ = false;
        return done();
      }
      case USBDEVFS_RESET: seen_ += "reset "; return done();
      case USBDEVFS_SUBMITURB: {
        auto* urb = umockdev_ioctl_data_resolve(argument, 0, sizeof(usbdevfs_urb), nullptr);
        const auto* fields = reinterpret_cast<const usbdevfs_urb*>(urb->data);
        urbs_.push_back({urb, umockdev_ioctl_data_resolve(urb, offsetof(usbdevfs_urb, buffer),
                                                          static_cast<gsize>(fields->buffer_length), nullptr)});
        return done();
      }
      case USBDEVFS_DISCARDURB: discarded_ = true; return done();
      case USBDEVFS_REAPURBNDELAY:
      case USBDEVFS_REAPURB:
        for (auto urb = urbs_.begin(); urb != urbs_.end(); ++urb) {
          if (!complete(*urb)) continue;
          auto* place = umockdev_ioctl_data_resolve(argument, 0, sizeof(void*), nullptr);
          umockdev_ioctl_data_set_ptr(place, 0, urb->data);
          urbs_.erase(urb);
          return done();
        }
        return done(-1, EAGAIN);
      default: return done(-1, ENOTTY);
    }
  }

  bool complete(const Urb& urb) {
    auto fields = *reinterpret_cast<const usbdevfs_urb*>(urb.data->data);
    const std::span buffer(urb.buffer->data, static_cast<std::size_t>(fields.buffer_length));
    if (fields.type == USBDEVFS_URB_TYPE_CONTROL) {
      seen_ += "control " + hexText(buffer.first(8)) + " ";
      Byte answer[] = {0, 'O', buffer[1]};
      fields.actual_length = sizeof answer;
      umockdev_ioctl_data_update(urb.buffer, 8, answer, sizeof answer);
    } else if (stalled_) {
      fields.status = -EPIPE;
    } else if (fields.endpoint & 0x80) {
      std::size_t count = 0;
      bool ended = false;
      while (!packets_.empty() && !ended && count < buffer.size()) {
        auto packet = std::move(packets_.front());
        packets_.pop_front();
        EXPECT_LE(count + packet.size(), buffer.size()) << "data would be lost";
        umockdev_ioctl_data_update(urb.buffer, count, packet.data(), static_cast<gint>(packet.size()));
        count += packet.size();
        ended = packet.size() < kPacket;
      }
      if (!ended && count < buffer.size()) {
        if (!discarded_) return false;
        discarded_ = false;
        fields.status = -ENOENT;
      }
      fields.actual_length = static_cast<int>(count);
    } else {
      seen_ += "out " + hexText(buffer) + " ";
      fields.actual_length = fields.buffer_length;
    }
    umockdev_ioctl_data_update(urb.data, 0, reinterpret_cast<Byte*>(&fields), sizeof fields);
    return true;
  }

  UMockdevIoctlBase* handler_ = umockdev_ioctl_base_new();
  std::mutex mutex_;
  std::list<Urb> urbs_;
  std::deque<std::vector<Byte>> packets_;
  std::string seen_;
  bool discarded_ = false;
  bool stalled_ = false;  // the bulk endpoints, until one is cleared
};

class AttachedUsb : public testing::Test {
 protected:
  AttachedUsb() { ::unsetenv("QEL_USB_BUS"); }
  ~AttachedUsb() override { g_object_unref(testbed); }

  static std::shared_ptr<UsbPort> open() {
    std::string why;
    return UsbPort::open("qel GVorn", usbIdsFrom("1234:5678"), why);
  }

  UMockdevTestbed* testbed = umockdev_testbed_new();
  Device device{testbed};
};

TEST_F(AttachedUsb, CarriesFrames) {
  std::string why;
  EXPECT_FALSE(UsbPort::open("qel GVorn", {}, why));
  EXPECT_EQ(why, "no USB ids are set for this device");
  EXPECT_FALSE(UsbPort::open("qel GVorn", usbIdsFrom("1234:0001"), why));
  EXPECT_EQ(why, "no attached USB device is 1234:0001");
  const auto port = UsbPort::open("qel GVorn", usbIdsFrom("0001:5678, 1234:5678"), why);
  ASSERT_TRUE(port) << why;

  EXPECT_TRUE(port->claim());
  std::vector<Byte> answer(64);
  const auto request = bytesFromHex("c041ff1600004000").value();
  const auto got = port->control(std::span(request).first<8>(), answer);
  EXPECT_EQ(got.state, ControlResult::State::Good);
  EXPECT_EQ(hexText(std::span(answer).first(got.count)), "004f41");
  EXPECT_EQ(port->write(bytesFromHex("5612000001").value(), kLong).count, 5u);
  port->release();
  EXPECT_EQ(device.seen(), "claim control c041ff1600004000 out 5612000001 release ");
}

TEST_F(AttachedUsb, LosesNothingBetweenReads) {
  const auto port = open();
  const auto pattern = [](std::size_t size, Byte first) {
    std::vector<Byte> bytes(size);
    std::iota(bytes.begin(), bytes.end(), first);
    return bytes;
  };
  struct Read {
    std::size_t room, count;
    Transfer::End end;
    Byte first;
  };
  using End = Transfer::End;
  device.give(pattern(90, 0));
  device.give(pattern(300, 100));  // 300 bytes in five packets
  device.give(pattern(128, 50));   // followed by an empty packet
  device.give(pattern(3, 7));
  for (const auto& [room, count, end, first] : {
           Read{24, 24, End::Full, 0},
           {66, 66, End::Full, 24},
           {24, 24, End::Full, 100},
           {100, 100, End::Full, 124},
           {1000, 176, End::OfTransfer, 224},
           {128, 128, End::Full, 50},
           {64, 3, End::OfTransfer, 7},
           {64, 0, End::TimeOut, 0},
       }) {
    std::vector<Byte> bytes(room);
    const auto got = port->read(bytes, kSoon);
    EXPECT_EQ(got.count, count);
    EXPECT_EQ(got.end, end) << "room " << room;
    if (count == 0) continue;
    EXPECT_EQ(bytes[0], first);
    EXPECT_EQ(bytes[count - 1], static_cast<Byte>(first + count - 1));
  }
}

// Or it would begin the next one.
TEST_F(AttachedUsb, TheRestOfAnAnswerGoesWithTheNextFrame) {
  const auto port = open();
  device.give(std::vector<Byte>(50, 1));
  std::vector<Byte> room(24);
  EXPECT_EQ(port->read(room, kSoon).count, 24u);
  EXPECT_EQ(port->write(std::vector<Byte>(16), kLong).count, 16u);
  device.give(std::vector<Byte>(50, 2));
  EXPECT_EQ(port->read(room, kSoon).count, 24u);
  EXPECT_EQ(room[0], 2);
}

TEST_F(AttachedUsb, AnEndpointThatStalledWorksAgain) {
  const auto port = open();
  device.stall();
  std::vector<Byte> room(64);
  EXPECT_EQ(port->read(room, kSoon).end, Transfer::End::TimeOut);
  device.give({7});
  EXPECT_EQ(port->read(room, kSoon).count, 1u);
  device.stall();
  EXPECT_EQ(port->write(std::vector<Byte>(1), kLong).count, 0u);
  EXPECT_EQ(port->write(std::vector<Byte>(1), kLong).count, 1u);
  EXPECT_EQ(device.seen(), "clear 81 clear 02 out 00 ");
}

TEST_F(AttachedUsb, RecoversAndLeaves) {
  const auto port = open();
  for (int step = 1; step <= 3; ++step) EXPECT_TRUE(port->recover(step)) << step;
  EXPECT_FALSE(port->recover(4));  // no driver is bound
  EXPECT_EQ(device.seen(), "clear 81 clear 02 reset ");
  EXPECT_EQ(readFile("/sys/bus/usb/devices/1-2/authorized"), "1");
  EXPECT_TRUE(port->present());
  const std::unique_ptr<char, decltype(&g_free)> root(umockdev_testbed_get_root_dir(testbed), &g_free);
  std::filesystem::remove(root.get() + std::string("/dev/bus/usb/001/007"));
  EXPECT_FALSE(port->present());
}

}  // namespace

// The pretence is a preloaded library, so the program starts itself once more with it.
int main(int argc, char** argv) {
  if (!::getenv("LD_PRELOAD")) {
    ::setenv("LD_PRELOAD", "libumockdev-preload.so.0", 1);
    ::setenv("ASAN_OPTIONS", "verify_asan_link_order=0", 1);
    ::setenv("TSAN_OPTIONS", "ignore_noninstrumented_modules=1", 1);  // the pretence has threads of its own
    ::execv("/proc/self/exe", argv);
  }
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
