// The log of Melvic and Obrix. Besides the frames it writes the code line of each cheque to a file of its own.
#pragma once

#include <array>
#include <ctime>
#include <optional>
#include <string>
#include <vector>

#include "QelTestModule/framework/base/protocol/upload_log.h"
#include "QelTestModule/framework/dispenser-protocols/deposit_family.h"
#include "QelTestModule/framework/dispenser-protocols/dispenser_logs.h"

// Command, error code, font, nothing, speed, number of the cheque, side, nothing.
using MicrWords = std::array<std::string, 8>;

std::string micrFolder(std::string_view model, std::time_t time, std::string_view unit);
std::string micrFile(std::string_view model, std::time_t time, const MicrWords& words);

class DepositLog : public SingleFileLog<> {
 public:
  // It names folder and files. While none is set, the arrival of the answer does.
  void SetMicrSaveTime(std::time_t time) { micrTime_ = time; }
  std::vector<std::string> GetMicrSaveFile() const { return micrFiles_; }  // those that were written
  void InitMicrSaveFile() { micrFiles_.clear(); }
  Byte GetMicrSpeed() const { return micrSpeed_; }  // 1 or 4; 0 before a version answer

 protected:
  using Sides = std::array<std::string_view, 4>;  // the words for sides 1 to 4

  DepositLog(const LogRules& rules, const Sides& sides) : SingleFileLog(rules), sides_(sides) {}

  // What `received` does, with the records of a model.
  template <class Version, class Check>
  int take(const AnswerFrame& answer) {
    if (answer.code == 'V') {
      Version version{};
      if (readAnswer(answer, version) && version.fixed.head.status == 'O') micrSpeed_ = version.fastMicr == 'Y' ? 4 : 1;
    } else if (answer.code == '5') {
      CDeSerializer from(answer.bytes.data(), static_cast<int>(answer.bytes.size()));
      Check check{};
      DepositChecking cheque{};
      if (RecordReader().DeSerialize(&from, &check) && !check.ends() && readBehindCheck(from, cheque))
        saveMicr(check.fixed.head, cheque, answer.arrival);
    }
    return DeviceLog::received(answer);
  }

 private:
  void saveMicr(const TM_BULK_RECV_HEAD& head, const DepositChecking& cheque, std::time_t arrival);

  const Sides sides_;
  Byte micrSpeed_ = 0;
  std::time_t micrTime_ = 0;
  std::vector<std::string> micrFiles_;
};
