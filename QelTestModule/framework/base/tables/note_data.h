// The notes that a device can handle: country, currency, denomination, and the index under which the device knows each.
//
// Lookups compare exactly, take rows in table order, and give an empty text or list when nothing matches. A country is
// asked for by its name or its code; the name "ALL" means every row. An unknown country has no rows.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "QelTestModule/framework/base/tables/screen_strings.h"
#include "platform/bytes.h"

struct NoteDataRecord {
  int id = 0;
  int order = 0;
  std::string countryCode;
  std::string currency;
  std::string countryName;
  std::string index;
  std::string series;
  std::string revision;
  std::string denomination;
  double length = 0;
  double width = 0;
  double gap = 0;
  double thickness = 0;
  double recognitionTime = 0;
  double recognitionLevel = 0;
  double positionY = 0;
  std::string noteSize;  // no table has it
};

class CTmNoteData {
 public:
  using Text = std::string_view;
  using Texts = std::vector<std::string>;
  using Record = NoteDataRecord;
  using Records = std::vector<Record>;

  // Fandor, Ruskel and Plonix have tables of their own.
  bool LoadFile(const std::filesystem::path& database, const CTmString& strings, Text model);
  void AddRecord(const Record& record) { rows_.push_back(record); }
  void AddRecord(int id, int order, Text countryCode, Text currency, Text countryName, Text index, Text series,
                 Text revision, Text denomination, double length, double width, double gap, double thickness,
                 double recognitionTime, double recognitionLevel, double positionY);
  const std::string& GetLastErrorString() const { return lastError_; }  // a load without a row changes only this

  const Records& GetRecords() const { return rows_; }
  Records GetRecords(Text name) const { return all({.name = name}); }
  Records GetRecords(Text name, Text denomination) const { return all({.name = name, .denomination = denomination}); }
  Records GetRecords(Text name, Text series, Text denomination) const;
  Records GetRecords(unsigned id) const;                                // the first one alone
  Records GetRecords(Byte countryCode, Byte series, Byte index) const;  // the first one alone
  Records GetRecords(Byte countryCode, Byte series, std::uint32_t denomination) const;
  Records GetRecordsFandor(int index) const;

  std::string GetNationName(Text countryCode) const { return first({.countryCode = countryCode}).countryName; }
  std::string GetNationName(Byte countryCode) const { return GetNationName(decimal(countryCode)); }
  std::string GetNationName(Byte countryCode, Byte index) const;
  std::string GetNationName2IndexCode(Byte index) const { return first({.index = decimal(index)}).countryName; }
  std::string GetNationName2Code(Text name) const { return first({.country = name}).countryCode; }

  std::string GetCurrency(Text name) const;  // of the country's last row
  std::string GetCurrency(Byte countryCode) const { return GetCurrency(GetNationName(countryCode)); }
  std::string GetCurrency2NationCode(Text currency) const { return firstOf(currency).countryCode; }
  std::string GetCurrency2NationName(Text currency) const { return firstOf(currency).countryName; }
  std::string GetCurrency2IndexCode(Text index) const { return first({.index = index}).currency; }
  std::string GetCurrency2IndexCode(Byte index) const { return GetCurrency2IndexCode(decimal(index)); }

  // The denomination.
  std::string GetNote(Text index) const { return first({.index = index}).denomination; }
  std::string GetNote(Byte index) const { return GetNote(decimal(index)); }
  std::string GetNote(Text name, Text index) const { return first({.name = name, .index = index}).denomination; }
  std::string GetNote(Text name, Text series, Text index) const;
  std::string GetNote(Byte countryCode, Byte series, Byte index) const;
  std::string GetNoteSize(Text name, Text series, Text index) const;

  std::string GetNote2Index(Text name, Text denomination) const;
  std::string GetNote2Index(Text name, Text series, Text denomination) const;
  std::string GetIndex(Byte countryCode, Byte series, std::uint32_t denomination) const;
  // In the tables of the dispensers, in any case of letters; 255 when there is none.
  Byte GetIndexFandor(Text name, Text currency, Text denomination) const;
  Byte GetIndexFandor(Text name, Text denomination) const;
  Byte GetIndexPlonix(Text currency, Text denomination) const;

  // Each text once.
  Texts GetCountries() const;  // sorted
  Texts GetCurrencyList() const { return distinct(&Record::currency, {}); }
  Texts GetNoteList(Text name) const { return distinct(&Record::denomination, {.name = name}); }
  Texts GetNoteList(Text name, Text series) const;
  Texts GetNoteListByCurrency(Text currency) const { return distinct(&Record::denomination, {.currency = currency}); }
  Texts GetIndexList(Text name) const { return distinct(&Record::index, {.name = name}); }
  Texts GetSeriesList(Text name) const { return distinct(&Record::series, {.name = name}); }
  Texts GetSeriesList(Text name, Text denomination) const;
  Texts GetSeriesListByIndex(Text name, Text index) const;
  Texts GetRevisionList(Text currency, Text denomination) const;

 private:
  // What a row must have. A field that isn't set doesn't matter.
  struct Pattern {
    std::optional<Text> name{};  // "ALL" fits every row
    std::optional<Text> country{};
    std::optional<Text> countryCode{};
    std::optional<Text> currency{};
    std::optional<Text> index{};
    std::optional<Text> series{};
    std::optional<Text> denomination{};
    bool anyCase = false;

    bool operator()(const Record& row) const;
  };

  static std::string decimal(std::uint32_t number) { return std::to_string(number); }
  const Record& first(const Pattern& pattern) const;
  const Record& firstOf(Text currency) const;  // "ALL": of the whole table
  Records all(const Pattern& pattern) const;
  Texts distinct(std::string Record::* field, const Pattern& pattern) const;
  Byte indexNumber(const Pattern& pattern) const;

  Records rows_;
  std::string lastError_;
};
