#include "QelTestModule/framework/validation-protocols/ferow/ferow_module.h"

#include "QelTestModule/framework/validation-protocols/ferow/ferow_records.h"
#include "platform/text.h"

namespace {

using namespace std::literals;
using Util = CQelFerow_Util;

constexpr LogKind kKinds[] = {
    {'C', "COM", "_Comm", "COM"},
    {'T', "TRACE", "_BCLog", "TR"},
    {'S', "SENSOR", "_BCLog", "SS"},
    {'E', "ENCODER", "_BCLog", "EC"},
};
constexpr LogRules kLog{.model = "Ferow", .kinds = kKinds, .polls = true, .otherReceived = true, .shortened = "D"};

constexpr char kNote[] = "IMAGE UPLOAD: Image 개별 Upload";

constexpr UploadRow kUploads[] = {
    {'F', "\3", saves<Ferow_BULK_RECV_IMAGEUPLOAD1>, Util::GetEachPath, Util::GetEachFile, kNote},
    {'F', "\x8\x13", saves<Ferow_BULK_RECV_IMAGEUPLOAD1>, Util::GetEachPath, Util::GetEachFileBcd, kNote},
    {'F', "\4", saves<Ferow_BULK_RECV_IMAGEUPLOAD2>, Util::GetGetSnPath, Util::GetGetSnFile,
     "IMAGE UPLOAD: 발취된 지폐번호 Image 전체 Upload"},
    {'F', "\5", saves<Ferow_BULK_RECV_IMAGEUPLOAD3>, Util::GetEachPath, Util::GetSnCogFile,
     "IMAGE UPLOAD: 지폐번호 인식용 Image 개별 Upload"},
    {'L', "\0"sv, saves<Ferow_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetTraceLogFile,
     "LOG UPLOAD: TRACE LOG UPLOAD"},
    {'L', "\1", saves<Ferow_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetSamplingLogFile,
     "LOG UPLOAD: SAMPLING LOG UPLOAD"},
    {'L', "\2", saves<Ferow_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetEncoderLogFile,
     "LOG UPLOAD: ENCODER LOG UPLOAD"},
};

}  // namespace

CQelFerow_Log::CQelFerow_Log() : UploadLog(kLog, kUploads, false) {}

std::string CQelFerow_Util::picture(std::time_t time, int number, std::string_view extension) {
  return stamp(time, "Ferow_IM_%04d%02d%02d%02d%02d%02d") + formatted("_%03d.%s", number, extension);
}

std::string CQelFerow_Util::log(std::time_t time, std::string_view kind) {
  return "Ferow_" + std::string(kind) + stamp(time, "_%04d%02d%02d%02d%02d%02d.log");
}
