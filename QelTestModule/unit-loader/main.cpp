// UnitLoader: downloads firmware and note databases to a recycler, by script or in a window. Its exit code tells what
// happened; docs/unit-loader.md lists the codes.
//
// Scripts call it for each unit that a site might have. What speaks to devices is a library of its own, loaded once it
// is clear that the unit is served here: all other calls cost little more than the start of a program. The window is
// another one, so scripts need neither a display nor a window library.
#include <string>
#include <vector>

#include "QelTestModule/unit-loader/arguments.h"
#include "QelTestModule/unit-loader/model_list.h"
#include "platform/dynamic_library.h"
#include "platform/files.h"
#include "platform/named_lock.h"

namespace {

std::vector<std::string> readModels() {
  DecryptModelFile();
  auto models = LoadModelList();
  if (models.empty()) argFailed(kArgLoadingFail, "there is no model list, or it names no unit");
  return models;
}

int showWindow() {
  const auto models = readModels();
  if (models.empty()) return kArgLoadingFail;
  std::vector<const char*> names;
  for (const std::string& model : models) names.push_back(model.c_str());

  DynamicLibrary library("UserInterface");
  const auto run = library.symbol<decltype(runUserInterface)>("runUserInterface");
  return run ? run(names.data(), static_cast<int>(names.size())) : argFailed(kArgLoadingFail, library.why());
}

int runArguments(const std::string& line) {
  const auto models = readModels();
  const auto arguments = ParseArguments(line);
  if (!arguments) argFailed(kArgLoadingFail, "usage: UnitLoader -U:UNIT -C:COMMAND -S:SUBCOMMAND [-V:VALUE]");
  if (models.empty() || !arguments) return kArgLoadingFail;
  if (const auto why = refusalOfUnit(arguments->unit, models); !why.empty()) return argFailed(kArgWrongUnit, why);

  DynamicLibrary library("ArgumentCommand");
  const auto run = library.symbol<decltype(runArgumentCommand)>("runArgumentCommand");
  return run ? run(line.c_str()) : argFailed(kArgConnectFail, library.why());
}

}  // namespace

int main(int count, char** arguments) {
  std::string line;
  for (int i = 1; i < count; ++i) line += (i > 1 ? " " : "") + std::string(arguments[i]);

  NamedLock only("UnitLoader");
  if (!only.lock(std::chrono::milliseconds(0)))
    return argFailed(kArgLoadingFail,
                     "another UnitLoader runs, or its lock can't be made in " + installationRoot().string());
  if (line == "MAKE_MODEL_FILE") return EncryptModelFile() ? kArgSuccess : kArgLoadingFail;
  if (line == "MAKE_MODEL_FILE_DECRYPT") return DecryptModelFile() ? kArgSuccess : kArgLoadingFail;
  if (line == "SHOW_USER_INTERFACE") return showWindow();
  return runArguments(line);
}
