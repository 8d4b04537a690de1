#include "QelTestModule/framework/dispenser-protocols/deposit_log.h"

#include "QelTestModule/framework/base/protocol/file_names.h"
#include "platform/files.h"
#include "platform/text.h"

std::string micrFolder(std::string_view model, std::time_t time, std::string_view unit) {
  return uploadFolder(model, time, unit, "_MICR");
}

std::string micrFile(std::string_view model, std::time_t time, const MicrWords& words) {
  std::string name = std::string(model) + stamp(time, "_MICR_000000000000_%04d%02d%02d_%02d%02d%02d");
  for (const std::string& word : words) name += "_" + word;
  return safeName(name + ".log");  // the error code is the device's
}

void DepositLog::saveMicr(const TM_BULK_RECV_HEAD& head, const DepositChecking& cheque, std::time_t arrival) {
  if (cheque.micr.empty()) return;
  const std::string error = printable(head.error);
  const bool knownSide = cheque.side >= 1 && cheque.side <= sides_.size();
  const MicrWords words = {"5",
                           error.empty() ? "" : "I" + error,
                           "E13B",
                           "",
                           micrSpeed_ == 0 ? "" : formatted("%dx", int{micrSpeed_}),
                           std::to_string(cheque.number),
                           std::string(knownSide ? sides_[cheque.side - 1] : ""),
                           ""};
  const std::time_t time = micrTime_ ? micrTime_ : arrival;
  std::string path = micrFolder(model(), time, unit()) + "/" + micrFile(model(), time, words);
  if (UploadLog::write(path, cheque.micr)) micrFiles_.push_back(std::move(path));
}
