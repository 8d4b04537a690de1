#include "QelTestModule/unit-loader/model_list.h"

#include <filesystem>
#include <map>

#include "platform/files.h"
#include "platform/ini_file.h"
#include "platform/password_cipher.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

fs::path enciphered() { return installationRoot() / "UnitLoader.dat"; }
fs::path plain() { return installationRoot() / "UnitLoader.ini"; }

// The cipher is its own reverse. No `formatted` here: it would load one more library at each start of the program.
bool recode(const fs::path& from, const fs::path& to, mode_t mode, Flush flush, std::string* why) {
  std::error_code error;
  const auto failed = [&](const char* what, const fs::path& file) {
    if (why) *why = std::string("can't ") + what + " " + file.string() + ": " + error.message();
    return false;
  };
  const auto content = readFile(from, &error);
  if (!content) return failed("read", from);
  const fs::path key = installationRoot() / "keys/model-list.key";
  const auto password = readFile(key, &error);
  if (!password) return failed("read", key);
  error = replaceFile(to, withPassword(*content, trimmed(*password)), mode, flush);
  return !error || failed("write", to);
}

}  // namespace

bool EncryptModelFile(std::string* why) { return recode(plain(), enciphered(), 0640, Flush::Yes, why); }
bool DecryptModelFile(std::string* why) { return recode(enciphered(), plain(), 0600, Flush::No, why); }

std::vector<std::string> LoadModelList() {
  const IniFile list = IniFile::load(plain());
  const int count = leadingNumber(list.get("MODEL", "COUNT", ""));
  std::map<int, std::string> byNumber;
  for (const auto& [key, name] : list.entries("MODEL"))
    if (const int number = leadingNumber(key); number >= 0 && number < count && std::to_string(number) == key)
      byNumber.try_emplace(number, name);

  std::error_code ignored;
  fs::remove(plain(), ignored);
  removeLeftovers(plain());

  std::vector<std::string> names;
  for (const auto& [number, name] : byNumber)
    if (!name.empty()) names.push_back(name);
  return names;
}
