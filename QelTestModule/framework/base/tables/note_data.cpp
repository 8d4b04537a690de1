#include "QelTestModule/framework/base/tables/note_data.h"

#include <algorithm>
#include <utility>

#include "QelTestModule/framework/base/tables/load_table.h"
#include "QelTestModule/framework/base/tables/lookup.h"
#include "platform/text.h"

namespace {

constexpr std::string_view kAll = "ALL";

std::string_view tableOf(std::string_view model) {
  if (sameText(model, "Fandor") || sameText(model, "Ruskel")) return "TB_NOTE_DATA_Fandor";
  return sameText(model, "Plonix") ? "TB_NOTE_DATA_Plonix" : "TB_NOTE_DATA";
}

}  // namespace

bool CTmNoteData::LoadFile(const std::filesystem::path& database, const CTmString& strings, Text model) {
  CTmNoteData read;
  const bool loaded =
      LoadTable(database, tableOf(model),
                {"ID", "Order", "CountryCode", "Currency", "CountryName", "Index", "Series", "Revision", "Denom", "Len",
                 "Wid", "Gap", "Thickness", "RecogTime", "RecogLevel", "PosY"},
                "NOTEDATA", lastError_, [&](auto text) {
                  read.AddRecord(leadingNumber(text[0]), leadingNumber(text[1]), text[2], text[3],
                                 strings.GetString(text[4]), text[5], text[6], text[7], text[8], leadingReal(text[9]),
                                 leadingReal(text[10]), leadingReal(text[11]), leadingReal(text[12]),
                                 leadingReal(text[13]), leadingReal(text[14]), leadingReal(text[15]));
                });
  if (loaded || !read.rows_.empty()) rows_ = std::move(read.rows_);
  return loaded;
}

void CTmNoteData::AddRecord(int id, int order, Text countryCode, Text currency, Text countryName, Text index,
                            Text series, Text revision, Text denomination, double length, double width, double gap,
                            double thickness, double recognitionTime, double recognitionLevel, double positionY) {
  using std::string;
  rows_.push_back({id, order, string(countryCode), string(currency), string(countryName), string(index), string(series),
                   string(revision), string(denomination), length, width, gap, thickness, recognitionTime,
                   recognitionLevel, positionY, ""});
}

bool CTmNoteData::Pattern::operator()(const Record& row) const {
  const auto same = [this](const std::optional<Text>& wanted, const std::string& text) {
    return !wanted || (anyCase ? sameText(*wanted, text) : *wanted == text);
  };
  if (name == "" || country == "") return false;  // such rows belong to no known country
  return (name == kAll || same(name, row.countryName)) && same(country, row.countryName) &&
         same(countryCode, row.countryCode) && same(currency, row.currency) && same(index, row.index) &&
         same(series, row.series) && same(denomination, row.denomination);
}

const NoteDataRecord& CTmNoteData::first(const Pattern& pattern) const { return firstWith(rows_, pattern); }
const NoteDataRecord& CTmNoteData::firstOf(Text currency) const {
  return first(currency == kAll ? Pattern{} : Pattern{.currency = currency});
}
CTmNoteData::Records CTmNoteData::all(const Pattern& pattern) const { return allWith(rows_, pattern); }

CTmNoteData::Texts CTmNoteData::distinct(std::string Record::* field, const Pattern& pattern) const {
  Texts texts;
  for (const Record& row : rows_)
    if (pattern(row) && std::ranges::find(texts, row.*field) == texts.end()) texts.push_back(row.*field);
  return texts;
}

Byte CTmNoteData::indexNumber(const Pattern& pattern) const {
  const auto row = std::ranges::find_if(rows_, pattern);
  return row == rows_.end() ? 255 : static_cast<Byte>(leadingNumber(row->index));
}

CTmNoteData::Records CTmNoteData::GetRecords(Text name, Text series, Text denomination) const {
  return all({.name = name, .series = series, .denomination = denomination});
}

CTmNoteData::Records CTmNoteData::GetRecords(unsigned id) const {
  const auto row = std::ranges::find(rows_, static_cast<int>(id), &Record::id);
  return row == rows_.end() ? Records() : Records{*row};
}

CTmNoteData::Records CTmNoteData::GetRecords(Byte countryCode, Byte series, Byte index) const {
  Records rows = all({.countryCode = decimal(countryCode), .index = decimal(index), .series = decimal(series)});
  if (rows.size() > 1) rows.resize(1);
  return rows;
}

CTmNoteData::Records CTmNoteData::GetRecords(Byte countryCode, Byte series, std::uint32_t denomination) const {
  return GetRecords(GetNationName(countryCode), decimal(series), decimal(denomination));
}

CTmNoteData::Records CTmNoteData::GetRecordsFandor(int index) const {
  return allWith(rows_, [index](const Record& row) { return leadingNumber(row.index) == index; });
}

std::string CTmNoteData::GetNationName(Byte countryCode, Byte index) const {
  return first({.countryCode = decimal(countryCode), .index = decimal(index)}).countryName;
}

std::string CTmNoteData::GetCurrency(Text name) const { return lastWith(rows_, Pattern{.name = name}).currency; }

std::string CTmNoteData::GetNote(Text name, Text series, Text index) const {
  return first({.name = name, .index = index, .series = series}).denomination;
}

std::string CTmNoteData::GetNote(Byte countryCode, Byte series, Byte index) const {
  return GetNote(GetNationName(countryCode), decimal(series), decimal(index));
}

std::string CTmNoteData::GetNoteSize(Text name, Text series, Text index) const {
  return first({.name = name, .index = index, .series = series}).noteSize;
}

std::string CTmNoteData::GetNote2Index(Text name, Text denomination) const {
  return first({.name = name, .denomination = denomination}).index;
}

std::string CTmNoteData::GetNote2Index(Text name, Text series, Text denomination) const {
  return first({.name = name, .series = series, .denomination = denomination}).index;
}

std::string CTmNoteData::GetIndex(Byte countryCode, Byte series, std::uint32_t denomination) const {
  return GetNote2Index(GetNationName(countryCode), decimal(series), decimal(denomination));
}

Byte CTmNoteData::GetIndexFandor(Text name, Text currency, Text denomination) const {
  return indexNumber({.country = name, .currency = currency, .denomination = denomination, .anyCase = true});
}

Byte CTmNoteData::GetIndexFandor(Text name, Text denomination) const {
  return indexNumber({.country = name, .denomination = denomination, .anyCase = true});
}

Byte CTmNoteData::GetIndexPlonix(Text currency, Text denomination) const {
  return indexNumber({.currency = currency, .denomination = denomination, .anyCase = true});
}

CTmNoteData::Texts CTmNoteData::GetCountries() const {
  Texts names = distinct(&Record::countryName, {});
  std::ranges::sort(names);
  return names;
}

CTmNoteData::Texts CTmNoteData::GetNoteList(Text name, Text series) const {
  return distinct(&Record::denomination, {.name = name, .series = series});
}

CTmNoteData::Texts CTmNoteData::GetSeriesList(Text name, Text denomination) const {
  return distinct(&Record::series, {.name = name, .denomination = denomination});
}

CTmNoteData::Texts CTmNoteData::GetSeriesListByIndex(Text name, Text index) const {
  return distinct(&Record::series, {.name = name, .index = index});
}

CTmNoteData::Texts CTmNoteData::GetRevisionList(Text currency, Text denomination) const {
  return distinct(&Record::revision, {.currency = currency, .denomination = denomination});
}
