// What the error codes of devices mean and what to do about them.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

// Members bear the names of their columns. Codes are in capital letters.
struct ERRINFO {
  std::string Unit;
  std::string Model;
  std::string ErrorCode;
  std::string ErrorCodeEx;
  std::string ErrorPartIndex;
  std::string Description;
  std::string Action;
  std::string ActionMovie;
};

class CErrDBHandler {
 public:
  bool LoadFile(const std::filesystem::path& database);
  const std::string& GetLastErrorString() const { return lastError_; }  // a load without a row changes only this

  // The rows whose code contains this one, in any case of letters; all of them for an empty code. When there is none, a
  // code of seven characters counts by its first five, and then rows with an 'X' for any character may fit.
  std::vector<ERRINFO> GetErrInfo(std::string_view code) const;
  std::vector<ERRINFO> GetErrInfoEx(std::string_view code) const;  // by the extended code, without the last step

  void SetUseSkipStringX(int use) { usesWildcards_ = use != 0; }
  bool GetUseSkipStringX() const { return usesWildcards_; }

 private:
  std::vector<ERRINFO> rowsWith(std::string ERRINFO::* field, const std::string& code) const;

  std::vector<ERRINFO> rows_;
  std::string lastError_;
  bool usesWildcards_ = false;
};
