#include "platform/files.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <thread>
#include <utility>

#include "platform/bytes.h"
#include "platform/ini_file.h"
#include "platform/local_socket.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

namespace {

TEST(Files, NamesFromOutsideStayInTheirFolder) {
  EXPECT_EQ(safeName("../x"), "___x");
  EXPECT_EQ(safeName("A/../B"), "A_.._B");
  EXPECT_EQ(safeName("Marsk_A0.LOG"), "Marsk_A0.LOG");
  EXPECT_EQ(safeName(""), "_");
  EXPECT_EQ(safeName(std::string(119, 'a') + "\xEB\xAA\xA8"), std::string(119, 'a'));
  EXPECT_EQ(nativePath("C:\\WSAP\\DATA"), "/WSAP/DATA");
}

TEST(Files, AFullDiskLeavesTheOldFile) {
  TestRoot root;
  const auto file = root / "new/record";
  ASSERT_FALSE(replaceFile(file, "old"));
  const pid_t child = fork();
  if (child == 0) {
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit limit{100, 100};
    ::setrlimit(RLIMIT_FSIZE, &limit);
    const std::string tooLong(200, 'x');
    ::_exit(replaceFile(file, tooLong) && !appendToFile(file, tooLong) ? 0 : 1);
  }
  int status = 0;
  ::waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(readFile(file), "old");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(root / "new"), {}), 1);
}

TEST(Files, TwoContentsTakeTurnsInAFile) {
  TestRoot root;
  const auto file = root / "new/record", copy = root / "copy";
  for (const char* content : {"first", "the second is longer", "third", "4"}) {
    EXPECT_FALSE(replaceBySwap(file, content));
    EXPECT_EQ(readFile(file), content);
    EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0640));
  }
  std::filesystem::create_hard_link(file, copy);
  for (const char* content : {"5", "6", "7"}) EXPECT_FALSE(replaceBySwap(file, content));
  EXPECT_EQ(readFile(copy), "4") << "a copy by name stays as it is";
  removeLeftovers(file);
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(root / "new"), {}), 1);
}

TEST(IniFile, AChangeTakesNothingFromAHandThatKnowsNoLock) {
  TestRoot root;
  const auto file = root / "a.ini", prepared = root / "a.ini.new";
  for (const auto& each : {file, prepared}) ASSERT_FALSE(replaceFile(each, "[A]\nx=1\n"));
  bool saved = false;
  const auto change = [&](IniFile& ini) {
    if (!std::exchange(saved, true)) replaceFile(file, "[A]\nx=2\n");
    return ini.set("A", "y", "3");
  };
  EXPECT_FALSE(IniFile::update(file, change));
  EXPECT_EQ(readFile(file), "[A]\nx=2\ny=3\n");
  EXPECT_TRUE(std::filesystem::exists(prepared));
}

TEST(IniFile, ReadsAsTechniciansWrite) {
  const IniFile ini(
      "; comment\r\n[Key\\Path]\r\n Name = \" a b \" \r\nname=second\r\n\r\n[key\\path]\r\nname=third\r\nx=1\r\n");
  EXPECT_EQ(ini.get("KEY\\path", "NAME"), " a b ");
  EXPECT_EQ(ini.get("key\\path", "x"), std::nullopt) << "only the first section of a name counts";
  EXPECT_EQ(ini.entries("Key\\Path").size(), 2u);
  EXPECT_EQ(ini.sections(), std::vector<std::string>{"Key\\Path"});
}

TEST(IniFile, ChangesNothingElse) {
  const std::string before = "; comment\r\n[A]\r\n x = 1 \r\n; more\r\ny=2\r\n\r\n[B]\r\nz=3";
  IniFile ini(before);
  EXPECT_TRUE(ini.set("a", "X", "5"));
  EXPECT_TRUE(ini.set("A", "new", " blank"));
  EXPECT_TRUE(ini.set("C", "k", "v"));
  EXPECT_TRUE(ini.set("C", "l", "w"));
  EXPECT_EQ(ini.text(),
            "; comment\r\n[A]\r\n x =5\r\n; more\r\ny=2\r\nnew=\" blank\"\r\n\r\n[B]\r\nz=3\r\n[C]\r\nk=v\r\nl=w\r\n");
  EXPECT_EQ(IniFile(ini.text()).get("A", "new"), " blank");
  EXPECT_TRUE(ini.remove("A", "x"));
  EXPECT_EQ(ini.get("A", "new"), " blank");
  EXPECT_TRUE(ini.removeSection("A"));
  EXPECT_EQ(ini.get("C ", " l"), "w") << "as `set` takes them";
  for (const auto& [section, key, value] : std::initializer_list<std::array<const char*, 3>>{{"a]b", "k", "v"},
                                                                                             {"a", "k=l", "v"},
                                                                                             {"a", "k", "v\n[B]"},
                                                                                             {"a", "", "v"},
                                                                                             {"a", ";k", "v"},
                                                                                             {"a", "k", "\xB8"}})
    EXPECT_FALSE(ini.set(section, key, value)) << section << key;
}

TEST(IniFile, OldEncodingsStayUntilAWriteNeedsUtf8) {
  TestRoot root;
  struct Case {
    const char* file;
    std::string content, name;
  };
  const std::string korean = "\xEB\xAA\xA8\xEB\x93\x88";
  const Case cases[] = {{"old.ini", "[A]\r\nx=\xB8\xF0\xB5\xE2\r\n", korean},
                        {"new.ini", "[A]\r\nx=" + korean + "\r\n", korean},
                        {"marked.ini", "\xEF\xBB\xBF[A]\r\nx=" + korean + "\r\n", korean},
                        {"wide.ini", {"\xFF\xFE[\0A\0]\0\r\0\n\0x\0=\0\xA8\xBA\xC8\xB4\r\0\n\0", 24}, korean},
                        {"Reject_Chn.ini", "[A]\r\nx=\xC4\xA3\xBF\xE9\r\n", "\xE6\xA8\xA1\xE5\x9D\x97"},
                        {"Reject_Rus.ini", "[A]\r\nx=\xCC\r\n", "\xD0\x9C"}};
  for (const auto& [name, content, value] : cases) {
    const auto file = root / name;
    ASSERT_FALSE(replaceFile(file, content));
    EXPECT_EQ(IniFile::load(file).get("A", "x"), value) << name;
    EXPECT_FALSE(IniFile::write(file, "A", "y", "1"));
    const std::string mark = content.starts_with('\xEF') ? "\xEF\xBB\xBF" : "";
    const std::string inUtf8 = mark + "[A]\r\nx=" + value + "\r\ny=1\r\n";
    EXPECT_EQ(readFile(file), content.starts_with('\xFF') ? inUtf8 : content + "y=1\r\n") << name;
    EXPECT_FALSE(IniFile::write(file, "A", "z", korean));
    EXPECT_EQ(readFile(file), inUtf8 + "z=" + korean + "\r\n") << name;
  }
}

TEST(IniFile, WhatNoEncodingCanReadWholeStaysAsItIs) {
  TestRoot root;
  const auto file = root / "settings.ini";
  const std::string name = "M\xC3\xBCnster", korean = "\xEC\xB9\xB4\xED\x8A\xB8";
  struct Case {
    const char* what;
    std::string content, text;
    std::vector<IniFile::Entry> entries;
  };
  const Case cases[] = {
      {"two editors, one in Western European and one in UTF-8",
       "; M\xFCnster? \xC4nderung\n[A]\nold=M\xFCnster\nnew=" + name + "\nlast=\xFC\n",
       name,
       {{"old", name}, {"new", name}, {"last", "\xC3\xBC"}}},
      {"one damaged character, and a value that is valid UTF-8, too",
       "; \x80\n[A]\nx=\xB8\xF0\xB5\xE2\ny=\xC4\xAB\xC6\xAE\n",
       korean,
       {{"x", "\xEB\xAA\xA8\xEB\x93\x88"}, {"y", korean}}},
      {"a mark before a damaged character", "\xEF\xBB\xBF[A] ; \xFC\nx=" + name + "\n", name, {{"x", name}}},
      {"a name", "[A]\n M\xFCnster =1\n", name, {{name, "1"}}}};
  for (auto [what, content, text, entries] : cases) {
    ASSERT_FALSE(replaceFile(file, content));
    for (const std::string& value : {std::string("1"), text}) {
      EXPECT_EQ(IniFile::load(file).entries("A"), entries) << what;
      EXPECT_FALSE(IniFile::write(file, "A", "new" + value, value));
      EXPECT_EQ(readFile(file), content += "new" + value + "=" + value + "\n") << what;
      entries.emplace_back("new" + value, value);
    }
    for (auto& [key, value] : entries) EXPECT_FALSE(IniFile::write(file, "A", key, value = text));
    EXPECT_EQ(IniFile::load(file).entries("A"), entries) << what;
  }
}

TEST(Text, WhatHasNoCounterpartIsShown) {
  EXPECT_EQ(converted("a\xEB\xAA\xA8z", "UTF-8", "CP1251"), "a?z");
  EXPECT_EQ(converted("a\xFFz\xEB", "UTF-8", "CP949"), "a?z?");
  EXPECT_EQ(textOfOldFile("\xEF\xBB\xBF\xEB\xAA\xA8\xFFz", "marked"), "\xEF\xBB\xBF\xEB\xAA\xA8?z");
  EXPECT_EQ(converted("a\xA2\xE8", "CP949", "UTF-8"), "a?");
  for (const char* text : {"\xC0\x80", "\xED\xA0\x80", "\xF5\x80\x80\x80", "\xE0\x80\x80", "\xEB\xAA"})
    EXPECT_FALSE(isUtf8(text));
  EXPECT_TRUE(isUtf8("\xF4\x8F\xBF\xBF"));
}

TEST(LocalSocket, PathsMayBeLong) {
  TestRoot root;
  const auto folder = root / std::string(150, 'd');
  std::filesystem::create_directories(folder);
  auto server = LocalSocket::listen(folder / "qel GVorn");
  ASSERT_TRUE(server);
  std::jthread echo([&] {
    const auto peer = server.accept();
    Byte byte = 0;
    if (peer.read({&byte, 1})) peer.write({&byte, 1});
  });
  const auto client = LocalSocket::connect(folder / "qel GVorn");
  Byte byte = 7;
  EXPECT_TRUE(client.write({&byte, 1}));
  byte = 0;
  EXPECT_TRUE(client.read({&byte, 1}));
  EXPECT_EQ(byte, 7);
  EXPECT_FALSE(client.read({&byte, 1})) << "the other side is gone";
  echo.join();
  server.close();
  EXPECT_TRUE(LocalSocket::listen(folder / "qel GVorn")) << "a file left behind is replaced";
}

}  // namespace
