// UnitLoader: downloads firmware and note databases to a recycler, by script. Its exit code tells what happened;
// docs/unit-loader.md lists the codes.
#include <algorithm>
#include <cstdio>
#include <string>

#include "QelTestModule/unit-loader/argument_command.h"
#include "QelTestModule/unit-loader/model_list.h"
#include "platform/files.h"
#include "platform/named_lock.h"

namespace {

int failed(int code, const std::string& reason) {
  std::fprintf(stderr, "%s: %s\n", argErrorText(code).c_str(), reason.c_str());
  return code;
}

int runArguments(const std::string& line) {
  DecryptModelFile();
  const auto models = LoadModelList();
  if (models.empty()) return failed(kArgLoadingFail, "there is no model list, or it names no unit");
  const auto arguments = ParseArguments(line);
  if (!arguments) return failed(kArgLoadingFail, "usage: UnitLoader -U:UNIT -C:COMMAND -S:SUBCOMMAND [-V:VALUE]");

  ArgumentCommand command(*arguments);
  command.start(models);
  message_loop::runUntil([&] { return command.ended(); });
  const int result = command.result();
  if (result >= kArgFalse)
    std::printf("%d\n", result);  // of a version: the system keeps 8 bits of an exit code only
  else if (result != kArgSuccess)
    failed(result, arguments->unit + ": " + command.reason());
  return std::min(result, 255);
}

}  // namespace

int main(int count, char** arguments) {
  std::string line;
  for (int i = 1; i < count; ++i) line += (i > 1 ? " " : "") + std::string(arguments[i]);

  NamedLock only("UnitLoader");
  if (!only.lock(std::chrono::milliseconds(0)))
    return failed(kArgLoadingFail,
                  "another UnitLoader runs, or its lock can't be made in " + installationRoot().string());
  if (line == "MAKE_MODEL_FILE") return EncryptModelFile() ? kArgSuccess : kArgLoadingFail;
  if (line == "MAKE_MODEL_FILE_DECRYPT") return DecryptModelFile() ? kArgSuccess : kArgLoadingFail;
  if (line == "SHOW_USER_INTERFACE") return failed(kArgLoadingFail, "this build has no windows");
  return runArguments(line);
}
