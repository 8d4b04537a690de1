// For tests of serial numbers: a recycler that reads them in every passage, and the files that it leaves.
#pragma once

#include <regex>

#include "device-control/recycler/testing/pay_in_rig.h"
#include "platform/files.h"

struct SerialsRig : MarskRig {
  static constexpr int kRecords = 0x36, kByWorker = 0x200, kPlain = 0x1000;  // bits of dwNoteSerialImage

  explicit SerialsRig(int codes) : MarskRig(codes) {}

  static void switchOn(int iniFormat, int images = kRecords | kPlain) {
    Qel_SetRegIntValue(keys::kBcConfig, "dwSerialNumber", 0x07);
    Qel_SetRegIntValue(keys::kBcConfig, "dwEnableSerial4INIFile", iniFormat);
    Qel_SetRegIntValue(keys::kCommon, "dwNoteSerialImage", images);
    Qel_SetRegIntValue(keys::kSysConfig, "dwBillChecker", 1);
  }
  static void setBank(int code) { Qel_SetRegIntValue(keys::kSerialNumber, "dwBankCode", code); }

  // Each runs as its XFS command.
  int pay(const NoteCounts& notes) {
    options->SetCurrentCommand(xfs::kCdmDispense);
    return recycler->Dispense(notes, false, delivered);
  }
  std::string count(const std::vector<pay_in::Bundle>& bundles) {
    options->SetCurrentCommand(xfs::kCimCashIn);
    return pay_in::count(*this, bundles);
  }
  int store() {
    options->SetCurrentCommand(xfs::kCimCashInEnd);
    return pay_in::store(*this);
  }
  int retract() {
    options->SetCurrentCommand(xfs::kCdmRetract);
    return recycler->Retract({.area = kToRetractUnit});
  }

  // The commands since the last call that are among these.
  std::string commandsOf(std::string_view letters) {
    auto commands = bench.takeCommands();
    std::erase_if(commands, [&](char letter) { return letters.find(letter) == letters.npos; });
    return commands;
  }
  std::string extra(std::string_view name, int category = xfs::kCimStatus) const {
    const auto values = extraValues.of(category);
    return values.contains(name) ? values.find(name)->second : "none";
  }
  // "2:AB1 1:AB2": note ID and serial number of each note of a level.
  std::string items(std::uint16_t level) {
    std::string text, number;
    std::vector<LevelNotes> levels;
    recycler->GetItemInfoLevels(levels);
    const auto found = std::ranges::find(levels, level, &LevelNotes::level);
    for (std::uint16_t i = 0, noteId; found != levels.end() && i < found->notes.total(); ++i) {
      P6Signature signature;
      recycler->GetItemInfo({level, i, 1}, noteId, number, signature);
      text += formatted("%s%d:%s", i ? " " : "", noteId, number);
    }
    return text;
  }

  // All files of the installation whose path matches, in its order.
  std::string contentOf(const std::string& pattern) const {
    const std::regex wanted(pattern);
    std::map<std::filesystem::path, std::string> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(bench.root.path()))
      if (entry.is_regular_file() && std::regex_search(entry.path().native(), wanted))
        files[entry.path()] = readFile(entry.path()).value_or("");
    std::string content;
    for (const auto& [path, text] : files) content += text;
    return content;
  }
  // Without their times.
  std::string transactions() const {
    return std::regex_replace(contentOf(R"(/\d\d/TransactionInfo_\d\d\.txt$)"), std::regex(R"(\b\d{6}_)"), "");
  }
  std::filesystem::path iniFile() const { return bench.root / "WSAP/DATA/SNRInfo.ini"; }
  IniFile ini() const { return IniFile::load(iniFile()); }
  // Of its sections, in their order.
  std::string inIni(std::string_view key) const {
    const auto file = ini();
    std::string values;
    for (const auto& section : file.sections())
      if (const auto value = file.get(section, key)) values += *value + ' ';
    return values;
  }
};
