#include "QelTestModule/unit-loader/model_list.h"

#include <cstdio>
#include <map>
#include <system_error>

#include "platform/files.h"
#include "platform/ini_file.h"
#include "platform/password_cipher.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

constexpr auto kPlain = "UnitLoader.ini", kEnciphered = "UnitLoader.dat", kKey = "keys/model-list.key";
constexpr mode_t kOwnerOnly = 0600;

bool told(const fs::path& file, const std::error_code& why) {
  if (why) std::fprintf(stderr, "%s: %s\n", file.c_str(), why.message().c_str());
  return !why;
}

// The cipher is its own reverse.
bool recipher(const char* from, const char* to, mode_t mode) {
  const fs::path root = installationRoot();
  std::error_code why;
  const auto password = readFile(root / kKey, &why);
  if (!told(root / kKey, why)) return false;
  const auto content = readFile(root / from, &why);
  if (!told(root / from, why)) return false;
  return told(root / to, replaceFile(root / to, withPassword(*content, trimmed(*password)), mode));
}

}  // namespace

bool EncryptModelFile() { return recipher(kPlain, kEnciphered, 0640); }
bool DecryptModelFile() { return recipher(kEnciphered, kPlain, kOwnerOnly); }

std::vector<std::string> LoadModelList() {
  const fs::path file = installationRoot() / kPlain;
  const IniFile list = IniFile::load(file);
  std::error_code ignored;
  fs::remove(file, ignored);

  const int count = leadingNumber(list.get("MODEL", "COUNT", ""));
  std::map<int, std::string> byNumber;
  for (const auto& [key, name] : list.entries("MODEL"))
    if (const int number = leadingNumber(key); std::to_string(number) == key && number >= 0 && number < count)
      byNumber.try_emplace(number, name);
  std::vector<std::string> names;
  for (auto& [number, name] : byNumber)
    if (!name.empty()) names.push_back(std::move(name));
  return names;
}
