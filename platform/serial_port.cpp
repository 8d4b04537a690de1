#include "platform/serial_port.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <iterator>
#include <string>

#include "platform/deadline.h"
#include "platform/text.h"

using std::chrono::milliseconds;

namespace {

struct Speed {
  int baud;
  speed_t code;
};
constexpr Speed kSpeeds[] = {
    {1200, B1200},   {2400, B2400},   {4800, B4800},     {9600, B9600},     {19200, B19200},
    {38400, B38400}, {57600, B57600}, {115200, B115200}, {230400, B230400}, {460800, B460800},
};
constexpr tcflag_t kSizes[] = {CS5, CS6, CS7, CS8};

bool configure(int fd, const SerialPort::Line& line) {
  const auto speed = std::ranges::find(kSpeeds, line.baud, &Speed::baud);
  termios settings{};
  if (speed == std::end(kSpeeds) || line.dataBits < 5 || line.dataBits > 8) return errno = EINVAL, false;
  if (::tcgetattr(fd, &settings) != 0) return false;
  ::cfmakeraw(&settings);
  settings.c_cflag &= ~(CSIZE | PARENB | PARODD | CSTOPB | CRTSCTS);
  settings.c_cflag |= CREAD | CLOCAL | kSizes[line.dataBits - 5];
  if (line.parity != SerialPort::Line::kNone) settings.c_cflag |= PARENB;
  if (line.parity == SerialPort::Line::kOdd) settings.c_cflag |= PARODD;
  if (line.stopBits == SerialPort::Line::kTwo) settings.c_cflag |= CSTOPB;
  ::cfsetispeed(&settings, speed->code);
  ::cfsetospeed(&settings, speed->code);
  return ::tcsetattr(fd, TCSANOW, &settings) == 0;
}

// Waits until the line can be read or written. False: errno is 0 when the time is over.
bool await(int fd, short what, const Deadline& end, const Event* stop = nullptr) {
  if (fd < 0) return errno = EBADF, false;
  pollfd waits[] = {{fd, what, 0}, {stop ? stop->descriptor() : -1, POLLIN, 0}};
  for (;;) {
    const int ready = ::poll(waits, std::size(waits), static_cast<int>(end.left().count()));
    if (ready > 0 && waits[1].revents) return errno = ECANCELED, false;
    if (ready > 0 && (waits[0].revents & what)) return true;
    if (ready < 0 && errno == EINTR) continue;
    if (ready >= 0) errno = ready ? EIO : 0;
    return false;
  }
}

}  // namespace

std::filesystem::path SerialPort::pathOf(std::string_view name) {
  if (name.starts_with('/')) return name;
  if (upperCase(name.substr(0, 3)) != "COM") return {};
  const int number = leadingNumber(name.substr(3));
  if (number <= 0) return {};
  const char* bus = std::getenv("QEL_USB_BUS");
  if (bus && *bus) return std::filesystem::path(bus) / ("COM" + std::to_string(number));
  return "/dev/ttyS" + std::to_string(number - 1);
}

bool SerialPort::open(std::string_view name, const Line& line, Sharing sharing) {
  close();
  Descriptor opened(::open(pathOf(name).c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
  if (!opened) return false;
  // Before the line is set and flushed: whoever is refused must not have thrown the holder's bytes away.
  if (sharing == Sharing::Alone && ::flock(opened.get(), LOCK_EX | LOCK_NB) != 0) return errno = EBUSY, false;
  if (!configure(opened.get(), line)) return false;
  descriptor_ = std::move(opened);
  ::tcflush(descriptor_.get(), TCIOFLUSH);
  return true;
}

bool SerialPort::write(std::span<const std::uint8_t> bytes, milliseconds limit, const Event* stop) {
  const Deadline end(limit);
  while (!bytes.empty()) {
    if (!await(descriptor_.get(), POLLOUT, end, stop)) return false;
    const ssize_t count = ::write(descriptor_.get(), bytes.data(), bytes.size());
    if (count < 0 && errno != EAGAIN && errno != EINTR) return false;
    bytes = bytes.subspan(static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
  }
  return true;
}

std::size_t SerialPort::read(std::span<std::uint8_t> room, milliseconds limit) {
  if (!await(descriptor_.get(), POLLIN, Deadline(limit))) return 0;
  const ssize_t count = ::read(descriptor_.get(), room.data(), room.size());
  if (count == 0) errno = EIO;
  return static_cast<std::size_t>(std::max<ssize_t>(count, 0));
}

void SerialPort::dropInput() { ::tcflush(descriptor_.get(), TCIFLUSH); }
void SerialPort::dropOutput() { ::tcflush(descriptor_.get(), TCOFLUSH); }
