#include "QelTestModule/framework/testing/model_checks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <sstream>

#include "platform/testing/test_root.h"
#include "platform/text.h"

namespace {

// A device that says anything, but counts no further than three.
class RandomDevice final : public IDeSerializer {
 public:
  using IDeSerializer::GetData;
  int GetData(void* target, int count) override {
    auto* bytes = static_cast<Byte*>(target);
    const bool number = count <= 4;
    std::generate_n(bytes, count, [&] { return static_cast<Byte>(number ? 0 : random_()); });
    if (number) bytes[0] = random_() % 4;
    if (count >= 6 && count <= 20) std::fill_n(bytes + 1, 5, Byte{0});  // the lengths in heads
    place_.addBytes(count);
    return 1;
  }
  int GetData(bool*) override { return 0; }
  int GetMaxSize() const override { return place_.bytes + 32 * 1024; }  // more than any fixed command

 private:
  std::minstd_rand random_{7};
};

template <class Move>
Sizes sizesOf(std::initializer_list<Codes> keys, const Move& move) {
  Sizes sizes;
  for (const auto& [codes, type] : keys) {
    for (const char code : codes) {
      const int size = move(static_cast<Byte>(code), type);
      sizes.total += size;
      sizes.each += formatted("%c %d: %d\n", code, int{type}, size);
    }
  }
  return sizes;
}

std::vector<Byte> written(CommandStore& store, const CommandStore::Row& row, Byte type) {
  const auto group = static_cast<Byte>(row.group), code = static_cast<Byte>(row.code);
  CCountingSerializer counter;
  EXPECT_TRUE(store.Parse_Send(&counter, group, code, type));
  std::vector<Byte> frame(static_cast<std::size_t>(counter.GetSerializedBytes()));
  CSerializer to(frame.data(), counter.GetSerializedBytes());
  EXPECT_TRUE(store.Parse_Send(&to, group, code, type));
  EXPECT_EQ(to.GetSerializedBytes(), counter.GetSerializedBytes());
  return frame;
}

}  // namespace

Sizes commandSizes(CommandStore& store, std::initializer_list<Codes> keys) {
  return sizesOf(keys, [&](Byte code, Byte type) {
    CCountingSerializer counter;
    EXPECT_TRUE(store.Parse_Send(&counter, 'A', code, type));
    return counter.GetSerializedBytes();
  });
}

Sizes answerSizes(CommandStore& store, std::initializer_list<Codes> keys) {
  const std::vector<Byte> zeros(300'000);
  return sizesOf(keys, [&](Byte code, Byte type) {
    CDeSerializer from(zeros.data(), static_cast<int>(zeros.size()));
    EXPECT_TRUE(store.Parse_Recv(&from, 'A', code, type)) << code;
    return from.GetDeSerializedBytes();
  });
}

int taken(CommandStore& store, Byte code, Byte type, const std::vector<Byte>& frame, Byte group) {
  CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
  return store.Parse_Recv(&from, group, code, type) ? from.GetDeSerializedBytes() : -1;
}

void expectCommandsComeBack(CommandStore& store) {
  RandomDevice device;
  const int layout = store.layout();
  for (const auto& row : store.commands()) {
    const Byte type = row.types.empty() ? 0 : row.types[0];
    if (row.layout >= 0) store.setLayout(row.layout);
    const std::string key = formatted("class %d, code %d, type %d", row.group, row.code, int{type});
    ASSERT_TRUE(store.Parse_Send(&device, static_cast<Byte>(row.group), static_cast<Byte>(row.code), type)) << key;
    const auto frame = written(store, row, type);
    CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
    ASSERT_TRUE(store.Parse_Send(&from, static_cast<Byte>(row.group), static_cast<Byte>(row.code), type)) << key;
    EXPECT_EQ(written(store, row, type), frame) << key;
    if (row.layout >= 0) store.setLayout(layout);
  }
}

void expectAnyFrame(CommandStore& store, std::size_t statusPlace, std::initializer_list<std::size_t> sizes,
                    std::size_t absent) {
  for (const std::size_t size : sizes) {
    for (const Byte value : {0x00, 0x01, 0x7F, 0x80, 0xFF}) {
      std::vector<Byte> frame(size, value);
      if (statusPlace < size) frame[statusPlace] = 'O';
      for (const auto& row : store.answers()) {
        if (row.layout >= 0) store.setLayout(row.layout);
        for (const Byte type : row.types.empty() ? std::vector<Byte>{0, 1, 7} : row.types) {
          CDeSerializer from(frame.data(), static_cast<int>(size));
          store.Parse_Recv(&from, static_cast<Byte>(row.group), static_cast<Byte>(row.code), type);
          EXPECT_LE(row.bytes().size(), size + absent);
        }
      }
    }
  }
}

void expectSettingsComeBack(ModelSettings& settings, std::size_t keys) {
  TestRoot root;
  const std::string file = root / "Config/a.ini", copy = root / "Config/b.ini";
  ASSERT_EQ(settings.SaveIni(file), 1);
  const auto entries = IniFile::load(file).entries("CONFIG");
  EXPECT_EQ(entries.size(), keys);
  IniFile::update(file, [&](IniFile& ini) {
    for (std::size_t i = 0; i < entries.size(); ++i) ini.set("CONFIG", entries[i].first, std::to_string(i + 1));
    return true;
  });
  EXPECT_EQ(settings.LoadIni(file), 1);
  EXPECT_EQ(settings.SaveIni(copy), 1);
  EXPECT_EQ(readFile(copy), readFile(file));
  EXPECT_EQ(settings.SaveIni(root / "Config"), 0);
}

std::string toolkitLog() {
  std::string lines;
  std::error_code none;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(installationRoot() / "TMLog", none)) {
    std::istringstream text(readFile(entry.path()).value_or(""));
    for (std::string line; std::getline(text, line);) lines += line.substr(line.find("] ") + 2) + "\n";
  }
  return lines;
}

std::time_t localTime(int year, int month, int day, int hour, int minute, int second) {
  std::tm time{};
  time.tm_year = year - 1900, time.tm_mon = month - 1, time.tm_mday = day;
  time.tm_hour = hour, time.tm_min = minute, time.tm_sec = second, time.tm_isdst = -1;
  return std::mktime(&time);
}
