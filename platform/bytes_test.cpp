#include "platform/bytes.h"

#include <gtest/gtest.h>

#include "platform/text.h"

namespace {

struct Head {
  Byte id = 0;
  U24 length;
  U32 value;
  Bytes<3> rest;
};
static_assert(sizeof(Head) == 11 && alignof(Head) == 1);

TEST(Bytes, NumbersAreLittleEndianAndSignedEnough) {
  Head head;
  head.length = 0x0A0B0C;
  head.value = 0xFFFFFFFFu;
  EXPECT_EQ(hexText(bytesOf(head)), "000c0b0affffffff000000");
  EXPECT_EQ(head.value, 4294967295);
  head.length = 5;
  EXPECT_EQ(head.length - 16, -11);
  EXPECT_EQ(numberAt(bytesOf(head), 1, 3), 5u);
  EXPECT_EQ(numberAt(bytesOf(head), 9, 3), 0u) << "not wholly there";
}

TEST(Bytes, Checksums) {
  EXPECT_EQ(crc16(bytesOf("123456789")), 0xBB3D);
  EXPECT_EQ(crc8(bytesOf("123456789")), 0xA1);
}

TEST(Bytes, HexRows) {
  std::vector<Byte> bytes(17, 0x0A);
  const std::string row = "0000h: 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A 0A \r\n";
  EXPECT_EQ(hexRows(std::span(bytes).first(16)), row);
  EXPECT_EQ(hexRows(bytes), row + "0010h: 0A ");
  EXPECT_EQ(hexRows(bytes, 16), "");
  EXPECT_EQ(hexRows(bytes, 27), "0000h: 0A 0A ");
  const auto long_ = hexRows(std::vector<Byte>(0x10001));
  EXPECT_NE(long_.find("fff0h: "), long_.npos);
  EXPECT_NE(long_.find("\n10000h: 00 "), long_.npos);
}

TEST(Bytes, FromHex) {
  EXPECT_EQ(bytesFromHex("0a 0B0c"), (std::vector<Byte>{10, 11, 12}));
  EXPECT_FALSE(bytesFromHex("0a0"));
  EXPECT_FALSE(bytesFromHex("xx"));
}

TEST(Text, FormattedNeverThrows) {
  EXPECT_EQ(formatted("%04d%02d%02d %s%c", 2026, 3, 14, std::string("x"), 'y'), "20260314 xy");
  EXPECT_EQ(formatted("100%"), "100%");
  EXPECT_EQ(formatted("%s %s", "one"), "%s %s");
  EXPECT_EQ(formatted("%d", "text"), "%d");
}

TEST(Text, SplitNamesEmptyFieldsNull) {
  using List = std::vector<std::string>;
  EXPECT_EQ(split("a,,b", ","), (List{"a", "null", "b"}));
  EXPECT_EQ(split("a,b,", ","), (List{"a", "b", "null"}));
  EXPECT_EQ(split("a::b", "::"), (List{"a", "b"}));
  EXPECT_EQ(split("", ","), (List{""}));
}

TEST(Text, Numbers) {
  EXPECT_EQ(numberFrom("0x1F"), 31u);
  EXPECT_EQ(numberFrom(" -1 "), 0xFFFFFFFFu);
  EXPECT_EQ(numberFrom("4294967295"), 0xFFFFFFFFu);
  for (const char* text : {"", "12x", "4294967296", "0x", "one"}) EXPECT_FALSE(numberFrom(text)) << text;
  EXPECT_EQ(leadingNumber("250ms"), 250);
  EXPECT_EQ(leadingNumber("ms"), 0);
}

TEST(Text, PrintableEndsAtZero) { EXPECT_EQ(printable(std::string_view("a\x01\x80z\0b", 6)), "a??z"); }

}  // namespace
