#include "QelTestModule/framework/base/protocol/model_settings.h"

#include "platform/text.h"

namespace {

constexpr std::string_view kSection = "CONFIG";

}  // namespace

template <class Number>
void IniKeys::move(std::string_view key, Number& number, Number usual) {
  if (direction_ == Direction::Load)
    number = static_cast<Number>(leadingNumber(file_.get(kSection, key, std::to_string(usual))));
  else
    ok_ &= file_.set(kSection, key, std::to_string(number));
}

void IniKeys::operator()(std::string_view key, std::uint8_t& number, std::uint8_t usual) { move(key, number, usual); }
void IniKeys::operator()(std::string_view key, std::uint16_t& number) { move(key, number); }
void IniKeys::operator()(std::string_view key, std::int32_t& number) { move(key, number); }

void IniKeys::operator()(std::string_view key, std::string& text) {
  if (direction_ == Direction::Load) {
    text = file_.get(kSection, key, "");
  } else {
    ok_ &= file_.set(kSection, key, text);
  }
}

void IniKeys::logFolders(const std::string& word, std::string& path, std::string& days, std::string& backupPath,
                         std::string& backupDays) {
  (*this)(word + "_LOG_LOG_PATH", path);
  (*this)(word + "_LOG_LOG_DAYS", days);
  (*this)(word + "_LOG_BACKUP_PATH", backupPath);
  (*this)(word + "_LOG_BACKUP_DAYS", backupDays);
}

int ModelSettings::LoadIni(const std::string& file) {
  IniFile ini = IniFile::load(file);
  IniKeys reader(ini, IniKeys::Direction::Load);
  keys(reader);
  return 1;
}

int ModelSettings::SaveIni(const std::string& file) {
  bool allSet = false;
  const auto error = IniFile::update(file, [&](IniFile& ini) {
    IniKeys writer(ini, IniKeys::Direction::Save);
    keys(writer);
    allSet = writer.ok();
    return true;
  });
  return !error && allSet;
}
