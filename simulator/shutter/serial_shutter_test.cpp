#include "simulator/shutter/serial_shutter.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

namespace {

constexpr std::chrono::milliseconds kLimit(2000);

TEST(SerialShutter, AnswersAfterAnEnquiry) {
  using Trouble = SerialShutter::Trouble;
  SimulatedShutter machine{SimulatedShutter::Face::Serial};
  SerialShutter shutter{machine};
  const Descriptor line(::open(shutter.path().c_str(), O_RDWR | O_NOCTTY));
  const auto exchange = [&](std::string_view frame, std::string_view expected) {
    const auto bytes = bytesFromHex(frame).value();
    EXPECT_EQ(::write(line.get(), bytes.data(), bytes.size()), static_cast<ssize_t>(bytes.size()));
    std::string reply;
    Byte byte = 0;
    while (reply.size() < expected.size() && waitForAny({line.get()}, kLimit) == 0 && ::read(line.get(), &byte, 1) == 1)
      reply += hexText({&byte, 1});
    EXPECT_EQ(reply, expected) << "to " << frame;
  };
  const char *good = "0207004f303030303001037a", *open = "0201004f034d";
  exchange("020100530351", "06");
  exchange("05", "0207004f303030303000037b");
  exchange("06", "");
  exchange("020100560354", "06");
  exchange("05", "020700563031303131310352");
  exchange("02010056", "");  // the rest comes later, with a wrong checksum
  exchange("0355", "15");

  shutter.trouble(Trouble::Nak);
  exchange(open, "15");
  shutter.trouble(Trouble::Refusal);
  exchange(open, "06");
  exchange("05", "020700463546463032000375");
  exchange(open, "06");
  shutter.trouble(Trouble::WrongChecksum);
  exchange("05", "0207004f3030303030010385");
  shutter.trouble(Trouble::TwoPieces);
  exchange("05", good);
  EXPECT_EQ(shutter.commands(), "SVOO");
  EXPECT_TRUE(machine.isOpen());
}

}  // namespace
