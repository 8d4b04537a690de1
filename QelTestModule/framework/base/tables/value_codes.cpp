#include "QelTestModule/framework/base/tables/value_codes.h"

#include <algorithm>
#include <utility>

#include "QelTestModule/framework/base/tables/load_table.h"
#include "QelTestModule/framework/base/tables/lookup.h"
#include "platform/text.h"

int CTmValueCodeItem::number() const { return leadingNumber(code); }

bool ValueCodes::LoadFile(const std::filesystem::path& database, std::string_view model) {
  items_.clear();
  const bool loaded =
      LoadTable(database, "TB_VALUE_CODE", {"VALUE", "FORDER", model}, title_, lastError_, [this](auto text) {
        const std::string_view cell = text[2];
        const auto close = cell.find(']');
        if (text[0] != group_ || close == cell.npos) return;
        std::string code(cell.substr(0, close));
        std::erase(code, '[');
        const auto name = cell.substr(close + 1);
        if (!code.empty() && !name.empty()) items_.push_back({leadingNumber(text[1]), std::string(name), code});
      });
  std::ranges::stable_sort(items_, {}, &CTmValueCodeItem::order);
  return loaded;
}

std::string CTmModuleInfo::GetModuleName(std::string_view code) const {
  return lastWith(items(), [&](const auto& item) { return item.code == code; }).name;
}

std::string CTmModuleInfo::GetModuleID(std::string_view name) const {
  return lastWith(items(), [&](const auto& item) { return item.name == name; }).code;
}

bool CTmBankInfo::LoadFile(const std::filesystem::path& database) {
  items_.clear();
  return LoadTable(database, "TB_BANK_CODE", {"ID", "VALUE"}, "BANKINFO", lastError_,
                   [this](auto text) { items_.push_back({leadingNumber(text[0]), std::move(text[1])}); });
}
