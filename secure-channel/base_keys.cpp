#include "secure-channel/base_keys.h"

#include <algorithm>
#include <charconv>
#include <string>

#include "platform/files.h"
#include "platform/ini_file.h"
#include "platform/text.h"
#include "platform/trace.h"

namespace {

std::filesystem::path keyFile() { return installationRoot() / "keys/secure-channel.ini"; }

std::optional<BaseKey> readKey(int variant, std::string& why) {
  std::error_code error;
  const auto digits = IniFile::load(keyFile(), &error).get("base keys", std::to_string(variant));
  const auto bytes = digits ? bytesFromHex(*digits) : std::nullopt;
  BaseKey key{};
  if (!bytes || bytes->size() != key.size()) {
    const std::string cause = error ? error.message() : digits ? "not 32 hex digits" : "no such line";
    why = formatted("No base key %d in %s: %s", variant, keyFile().string(), cause);
    return std::nullopt;
  }
  std::ranges::copy(*bytes, key.begin());
  return key;
}

}  // namespace

Bytes<3> engineVersion() {
  Bytes<3> version;
  const auto numbers = split(IniFile::load(keyFile()).get("engine", "version", ""), ".");
  if (numbers.size() != version.size()) return version;
  std::ranges::transform(numbers, version.begin(), [](const auto& text) { return Byte(leadingNumber(text)); });
  return version;
}

std::optional<BaseKey> baseKey(int variant) {
  std::string why;
  const auto key = readKey(variant, why);
  if (!key) traceLine("SecureChannel", "SP", "ERROR", "baseKey", why);
  return key;
}

std::string whyNoBaseKey() {
  std::string why;
  readKey(engineVersion().back(), why);
  return why;
}
