// The last error code of each device that a program looks after. Names are compared exactly; of two records with one
// name the first counts. A device without a record has the empty code, which is normal.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class CLastErrorMgr {
 public:
  void AddToList(std::string device, std::string code, int option);
  void SetErrorCode(std::string_view device, std::string code);  // adds no record

  std::string GetErrorCode(std::string_view device) const;
  int GetErrInfoOption(std::string_view device) const;  // 0 without a record
  bool IsDeviceNormal(std::string_view device) const { return IsErrorCodeNormal(GetErrorCode(device)); }

  // The empty code is, and five or more zeros with or without blanks around them. "0000" is not, nor are blanks alone.
  static bool IsErrorCodeNormal(std::string_view code);
  // What the device's service has stored in the settings; empty when there is nothing.
  static std::string GetErrorCodeFromReg(std::string_view device);
  static std::string GetLastErrorCodeText(std::string_view device, std::string_view code);

 private:
  struct CLastError {
    std::string device, code;
    int option = 0;
  };

  std::vector<CLastError> records_;
};
