#include "QelTestModule/framework/validation-protocols/nadrin/nadrin_module.h"

#include "QelTestModule/framework/validation-protocols/nadrin/nadrin_records.h"

namespace {

using namespace std::literals;
using Util = CQelNadrin_Util;

constexpr LogRules kLog{
    .model = Util::kModel, .kinds = kCheckerKinds, .polls = true, .otherReceived = true, .shortened = "D"};

constexpr UploadRow kRows[] = {
    {'F', {3}, saves<Nadrin_BULK_RECV_IMAGEUPLOAD1>, Util::GetEachPath, Util::GetEachFile},
    {'F', {4}, saves<Nadrin_BULK_RECV_IMAGEUPLOAD2>, Util::GetGetSnPath, Util::GetGetSnFile},
    {'F', {5}, saves<Nadrin_BULK_RECV_IMAGEUPLOAD3>, Util::GetEachPath, Util::GetSnCogFile},
    {'H',
     {3},
     saves<Nadrin_BULK_RECV_IMAGEUPLOAD_SUPPLY1, &NadrinNote::uploadSupplied>,
     Util::GetEachPath,
     Util::GetEachFile},
    {'H', {4}},
    {'L', {0}, saves<Nadrin_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetTraceLogFile, "", kLogUpload},
    {'L', {1}, saves<Nadrin_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetSamplingLogFile, "", kLogUpload},
    {'L', {2}, saves<Nadrin_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetEncoderLogFile, "", kLogUpload},
};
constexpr UploadRules kUploads{.rows = kRows};

}  // namespace

CQelNadrin_Log::CQelNadrin_Log() : UploadLog(kLog, kUploads) {}
