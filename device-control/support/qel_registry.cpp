#include "device-control/support/qel_registry.h"

#include <cerrno>

#include "device-control/support/qel_trace.h"
#include "platform/settings.h"

namespace {

constexpr unsigned kRegistryLevel = 4, kAlways = 0;

Settings& settings() { return Settings::ofInstallation(); }

// One access: who asked for what, for its trace lines. The root key and the registry view are always empty here.
struct Access {
  const char* operation;
  std::string_view key, name;
  const SourceLocation& caller;

  void succeeded(const char* data, const std::string& value) const {
    if (isTraced())
      trace(kRegistryLevel, "INFORMATION", std::string("\tlpszKey = %s, \tlpszName = %s,") + data + value + ", ", "");
  }
  int failed(unsigned level, const char* what, int error) const {
    trace(level, "ERROR", std::string(what) + "\tlpszKey = %s, \tlpszName = %s, \t",
          formatted("\tGetLastError()=%d, ", error));
    return 0;
  }
  int notRead() const {
    return isTraced() ? failed(kRegistryLevel, settings().hasKey(key) ? "Query Failed " : "Open Failed ", ENOENT) : 0;
  }
  // Few callers can do more about a failed write than go on, so its line comes at any level.
  int written(const std::error_code& error, const char* data, const std::string& value) const {
    if (error) return failed(kAlways, "Write Failed ", error.value());
    succeeded(data, value);
    return 1;
  }

 private:
  static bool isTraced() { return Qel_IsTraced(kRegistryLevel); }
  void trace(unsigned level, const char* levelWord, const std::string& begin, const std::string& error) const {
    const std::string_view path = caller.file_name();
    Qel_TraceText(level, "COMMON", "SP", levelWord, operation,
                  formatted(begin + "\tszsrcFile = [%s], \tnSrcLine = %d, ", std::string(key), std::string(name),
                            std::string(path.substr(path.rfind('/') + 1)), caller.line()) +
                      error + "\tRootKey = [], \tWOWMODE = []");
  }
};

std::string shown(std::string_view name, std::string_view value) {
  if (sameText(name, "KeyManagement")) return formatted("(%d characters)", value.size());
  std::string text(value);
  for (std::size_t at = 0; (at = text.find('%', at)) != text.npos; at += 2) text.insert(at, 1, '%');
  return text;
}

}  // namespace

int Qel_GetRegIntValueEx(std::string_view key, std::string_view name, int& value, SourceLocation caller) {
  const Access access{"Qel_GetRegIntValueEx", key, name, caller};
  const auto stored = settings().number(key, name);
  if (!stored) return access.notRead();
  value = static_cast<int>(*stored);
  access.succeeded(" \tnData = ", std::to_string(value));
  return 1;
}

int Qel_GetRegStringValueEx(std::string_view key, std::string_view name, std::string& value, SourceLocation caller) {
  const Access access{"Qel_GetRegStringValueEx", key, name, caller};
  const auto stored = settings().text(key, name);
  if (!stored) return access.notRead();
  if (!stored->empty()) value = *stored;
  access.succeeded(" \tszValue = ", shown(name, *stored));
  return 1;
}

int Qel_SetRegIntValue(std::string_view key, std::string_view name, int value, SourceLocation caller) {
  const Access access{"Qel_SetRegIntValue", key, name, caller};
  return access.written(settings().setNumber(key, name, value), "\tnValue = ", std::to_string(value));
}

int Qel_SetRegStringValue(std::string_view key, std::string_view name, std::string_view value, SourceLocation caller) {
  const RegValue one(name, value);
  return Qel_SetRegStringValues(key, {&one, 1}, Flush::Yes, caller);
}

int Qel_SetRegStringValues(std::string_view key, std::span<const RegValue> values, Flush flush, SourceLocation caller) {
  const auto error = settings().setTexts(key, values, flush);
  for (const auto& [name, value] : values)
    Access{"Qel_SetRegStringValue", key, name, caller}.written(error, " \tszValue = ", shown(name, value));
  return !error;
}

int Qel_GetRegIntValue(std::string_view key, std::string_view name, int otherwise, bool writeDefault,
                       SourceLocation caller) {
  int value = otherwise;
  if (!Qel_GetRegIntValueEx(key, name, value, caller) && writeDefault) Qel_SetRegIntValue(key, name, value, caller);
  return value;
}

std::string Qel_GetRegStringValue(std::string_view key, std::string_view name, std::string_view otherwise,
                                  bool writeDefault, SourceLocation caller) {
  std::string value;
  Qel_GetRegStringValueEx(key, name, value, caller);
  if (!value.empty()) return value;
  if (writeDefault && !otherwise.empty()) Qel_SetRegStringValue(key, name, otherwise, caller);
  return std::string(otherwise);
}

int Qel_GetRegIntValues(std::string_view key, std::span<const std::string> names, std::span<int> values) {
  for (std::size_t i = 0; i < names.size() && i < values.size(); ++i)
    if (const auto stored = settings().number(key, names[i])) values[i] = static_cast<int>(*stored);
  return settings().hasKey(key);
}

int Qel_GetRegStringValues(std::string_view key, std::span<const std::string> names, std::span<std::string> values) {
  for (std::size_t i = 0; i < names.size() && i < values.size(); ++i)
    if (auto stored = settings().text(key, names[i])) values[i] = std::move(*stored);
  return settings().hasKey(key);
}

int Qel_GetRegBinaryValueEx(std::string_view key, std::string_view name, std::vector<std::uint8_t>& value,
                            SourceLocation caller) {
  const Access access{"Qel_GetRegBinaryValueEx", key, name, caller};
  auto stored = settings().binary(key, name);
  if (!stored) return access.notRead();
  value = std::move(*stored);
  access.succeeded(" \tnSize = ", std::to_string(value.size()));
  return 1;
}

int Qel_SetRegBinaryValue(std::string_view key, std::string_view name, std::span<const std::uint8_t> value,
                          SourceLocation caller) {
  const Access access{"Qel_SetRegBinaryValue", key, name, caller};
  return access.written(settings().setBinary(key, name, value), " \tnSize = ", std::to_string(value.size()));
}

bool Qel_RegKeyExists(std::string_view key) { return settings().hasKey(key); }

bool Qel_DeleteRegValue(std::string_view key, std::string_view name) {
  return settings().hasKey(key) && !settings().remove(key, name);
}

std::string Qel_GetSPath(SourceLocation caller) {
  const std::string folder = (installationRoot() / "").string();
  Qel_TraceLog(kRegistryLevel, "COMMON", "SP", "INFORMATION", "Qel_GetSPath()",
               "## SPath [%s], \t\t\t\tszsrcFile = [%s], \tnSrcLine = %d", folder, caller.file_name(), caller.line());
  return folder;
}
