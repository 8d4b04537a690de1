#include "QelTestModule/framework/validation-protocols/cobrin/cobrin_module.h"

#include "QelTestModule/framework/validation-protocols/cobrin/cobrin_records.h"

namespace {

using namespace std::literals;
using namespace upload_titles;
using Util = CQelCobrin_Util;

constexpr LogRules kLog{.model = Util::kModel, .kinds = kCheckerKinds, .otherReceived = true, .shortened = "D"};

constexpr char kFineCheques[] = "IMAGE UPLOAD: 발취된 수표 MICR 번호 200dpi Image 전체 Upload";
constexpr UploadKind kAside{.folder = Shelf::None};  // the last folder stays

constexpr UploadRow kRows[] = {
    {'F', types(3, 0x13), saves<Cobrin_BULK_RECV_IMAGEUPLOAD1>, Util::GetEachPath, Util::GetEachFile, kNote},
    {'F', types(4), saves<Cobrin_BULK_RECV_IMAGEUPLOAD2>, Util::GetGetSnPath, Util::GetGetSnFile, kSerials},
    {'F', types(5), saves<Cobrin_BULK_RECV_IMAGEUPLOAD3>, Util::GetEachPath, Util::GetSnCogFile, kRecognition},
    {'F', types(6), saves<Cobrin_BULK_RECV_IMAGEUPLOAD_MICR_ALL>, Util::GetGetSnPath, Util::GetGetSnFile, kCheques,
     kAside},
    {'F', types(9), saves<Cobrin_BULK_RECV_IMAGEUPLOAD_MICR_ALL_200DPI>, Util::GetGetSnPath, Util::GetGetSn200DpiFile,
     kFineCheques, kAside},
    {'H', types(3, 0x13), saves<Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY1, &CobrinNote::uploadSupplied>, Util::GetEachPath,
     Util::GetEachFile, kSupplyNote, kAside},
    {'H', types(4), saves<Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY2>, Util::GetGetSnPath, Util::GetGetSnFile, kSupplySerials,
     kAside},
    {'H', types(5), saves<Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY3>, Util::GetEachPath, Util::GetSnCogFile,
     kSupplyRecognition, kAside},
    {'H', types(6), saves<Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY_MICR_ALL>, Util::GetGetSnPath, Util::GetGetSnFile,
     kSupplyCheques, kAside},
    {'H', types(9), saves<Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY_MICR_ALL_200DPI>, Util::GetGetSnPath,
     Util::GetGetSn200DpiFile, kFineCheques, kAside},
    {'L', types(0), saves<Cobrin_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetTraceLogFile, kTraceLog, kLogUpload},
    {'L', types(1), saves<Cobrin_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetSamplingLogFile, kSamplingLog,
     kLogUpload},
    {'L', types(2), saves<Cobrin_BULK_RECV_LOG_UPLOAD>, Util::GetLogPath, Util::GetEncoderLogFile, kEncoderLog,
     kLogUpload},
    {.code = 'Z',
     .types = {},
     .run = savesDump<Cobrin_BULK_RECV_MEMORY_DUMP, Util::GetMemoryDumpFile>,
     .folder = Util::GetMemoryDumpPath,
     .kind = kDumpUpload},
};
constexpr UploadRules kUploads{.rows = kRows, .logTimeEndsCallersFolder = true};

}  // namespace

CQelCobrin_Log::CQelCobrin_Log() : UploadLog(kLog, kUploads) {}
CQelCobrin_Log::CQelCobrin_Log(std::string_view word) : CQelCobrin_Log() { setModel(word); }

// Measurements are long too: of them only the beginning is logged.
int CQelCobrin_Log::received(const AnswerFrame& answer) {
  const bool isMeasurement = "DFHJLZ"sv.find(static_cast<char>(answer.code)) == std::string_view::npos;
  return isMeasurement ? logUpload(answer) : UploadLog::received(answer);
}
