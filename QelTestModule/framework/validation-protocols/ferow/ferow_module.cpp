#include "QelTestModule/framework/validation-protocols/ferow/ferow_module.h"

#include "QelTestModule/framework/validation-protocols/ferow/ferow_records.h"

namespace {

using namespace std::literals;
using namespace upload_titles;
using Util = CQelFerow_Util;

constexpr LogKind kKinds[] = {
    {'C', "COM", "_Comm", "COM"},
    {'T', "TRACE", "_BCLog", "TR"},
    {'S', "SENSOR", "_BCLog", "SS"},
    {'E', "ENCODER", "_BCLog", "EC"},
};
constexpr LogRules kLog{.model = "Ferow", .kinds = kKinds, .polls = true, .otherReceived = true, .shortened = "D"};

constexpr UploadRow kRows[] = {
    {'F', {3}, saves<Ferow_BULK_RECV_IMAGEUPLOAD1>, Util::GetEachPath, Util::GetEachFile, kNote},
    {'F', {8, 0x13}, saves<Ferow_BULK_RECV_IMAGEUPLOAD1>, Util::GetEachPath, Util::GetEachFileBcd, kNote},
    {'F', {4}, saves<Ferow_BULK_RECV_IMAGEUPLOAD2>, Util::GetGetSnPath, Util::GetGetSnFile, kSerials},
    {'F', {5}, saves<Ferow_BULK_RECV_IMAGEUPLOAD3>, Util::GetEachPath, Util::GetSnCogFile, kRecognition},
    {'L', {0}, saves<Ferow_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetTraceLogFile, kTraceLog, kLogUpload},
    {'L', {1}, saves<Ferow_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetSamplingLogFile, kSamplingLog, kLogUpload},
    {'L', {2}, saves<Ferow_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetEncoderLogFile, kEncoderLog, kLogUpload},
};
constexpr UploadRules kUploads{.rows = kRows};

}  // namespace

CQelFerow_Log::CQelFerow_Log() : UploadLog(kLog, kUploads) {}
