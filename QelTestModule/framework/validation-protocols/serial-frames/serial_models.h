// The five models that speak in serial frames: their sizes and forms, their parsers, and the names of their records.
#pragma once

#include "QelTestModule/framework/validation-protocols/serial-frames/serial_parser.h"

namespace serial_frames {

inline constexpr Model kCobrin{.modeSet = {35, 40},
                               .dataWrite = {137, 140},
                               .ready = {15, 12},
                               .versionCommand = 16,
                               .version = Form::Short,
                               .power = false};
inline constexpr Model kFerow{.modeSet = {15, 19},
                              .dataWrite = {33, 36},
                              .ready = {14, 12},
                              .stop = Form::Short,
                              .version = Form::Short,
                              .service = false,
                              .power = false};
inline constexpr Model kHestle{.modeSet = {101, 105}, .dataWrite = {513, 516}, .ready = {16, 13}};
inline constexpr Model kGorvix{.modeSet = {101, 105}, .dataWrite = {513, 516}, .ready = {16, 17}, .multiNote = true};
inline constexpr Model kTolvar = kHestle;

}  // namespace serial_frames

struct CQelCobrin_Serial_Parser : serial_frames::Parser<serial_frames::kCobrin> {};
struct CQelFerow_Serial_Parser : serial_frames::Parser<serial_frames::kFerow> {};
struct CQelHestle_Serial_Parser : serial_frames::Parser<serial_frames::kHestle> {};
struct CQelGorvix_Serial_Parser : serial_frames::Parser<serial_frames::kGorvix> {};
struct CQelTolvar_Serial_Parser : serial_frames::Parser<serial_frames::kTolvar> {};

namespace serial_frames::names {

using Cobrin_SERI_COMMON_HEADER = Header;
using Cobrin_SERI_SEND_DATA_HEADER = CommandHeader;
using Cobrin_SERI_RECV_DATA_HEADER = ReplyHeader;
using Cobrin_SERI_COMMON_FOOTER = Footer;
using Cobrin_SERI_SEND_FRAME = AnyCommand;
using Cobrin_SERI_SEND_INIT = Command<kPlain.command>;
using Cobrin_SERI_RECV_INIT = Reply<kPlain.reply>;
using Cobrin_SERI_SEND_MODESET = Command<kCobrin.modeSet.command>;
using Cobrin_SERI_RECV_MODESET = Reply<kCobrin.modeSet.reply>;
using Cobrin_SERI_SEND_DATAWRITE = Command<kCobrin.dataWrite.command>;
using Cobrin_SERI_RECV_DATAWRITE = Reply<kCobrin.dataWrite.reply>;
using Cobrin_SERI_SEND_BCREADY = Command<kCobrin.ready.command>;
using Cobrin_SERI_RECV_BCREADY = Reply<kCobrin.ready.reply>;
using Cobrin_SERI_SEND_CALIBRATION = Command<kCalibration.command>;
using Cobrin_SERI_RECV_CALIBRATION = Reply<kCalibration.reply>;
using Cobrin_SERI_RECV_CALIBRATION_STATUS = CalibrationStatus;
using Cobrin_SERI_RECV_CALIBRATION_STATUS_SPEC = CalibrationStatus;
using Cobrin_SERI_SEND_BCSTOP = Command<kPlain.command>;
using Cobrin_SERI_RECV_BCSTOP = StopReply<kCobrin.stop>;
using Cobrin_SERI_RECV_BCSTOP_NOTE_INFO = NoteResults;
using Cobrin_SERI_RECV_BCSTOP_NOTE_INFO_SPEC = NoteResult;
using Cobrin_SERI_SEND_VERSION = Command<kCobrin.versionCommand>;
using Cobrin_SERI_RECV_VERSION = VersionReply<kCobrin.version>;
using Cobrin_SERI_RECV_VERSION_DB_INFO = Database<kCobrin.version>;
using Cobrin_SERI_RECV_VERSION_C_INF = Currency;
using Cobrin_SERI_SEND_BCENCODER = Command<kPlain.command>;
using Cobrin_SERI_RECV_BCENCODER = Reply<kPlain.reply>;
using Cobrin_SERI_SEND_BCNOTE = Command<kPlain.command>;
using Cobrin_SERI_RECV_BCNOTE = Reply<kPlain.reply>;
using Cobrin_SERI_SEND_BCTRACELOG = Command<kTraceLog.command>;
using Cobrin_SERI_RECV_BCTRACELOG = Reply<kTraceLog.reply>;
using Cobrin_SERI_SEND_SERIALNOWRITE = ForgedNumbersCommand;
using Cobrin_SERI_RECV_SERIALNOWRITE = NumbersReply<ForgedNumbers>;
using Cobrin_SERI_SEND_SERIALNOWRITE_FORGE = ForgedNumbers;
using Cobrin_SERI_SEND_SERIALNOWRITE_FORGE_SPEC = ForgedNumber;
using Cobrin_SERI_SEND_CHECKNOWRITE = ChequeNumbersCommand;
using Cobrin_SERI_RECV_CHECKNOWRITE = NumbersReply<ChequeNumbers>;
using Cobrin_SERI_SEND_CHECKNOWRITE_CHECK = ChequeNumbers;
using Cobrin_SERI_SEND_CHECKNOWRITE_CHECK_SPEC = ChequeNumber;
using Cobrin_SERI_BC_SETUP_INFO = Bytes<1>;

using Ferow_SERI_COMMON_HEADER = Header;
using Ferow_SERI_SEND_DATA_HEADER = CommandHeader;
using Ferow_SERI_RECV_DATA_HEADER = ReplyHeader;
using Ferow_SERI_COMMON_FOOTER = Footer;
using Ferow_SERI_SEND_FRAME = AnyCommand;
using Ferow_SERI_SEND_INIT = Command<kPlain.command>;
using Ferow_SERI_RECV_INIT = Reply<kPlain.reply>;
using Ferow_SERI_SEND_MODESET = Command<kFerow.modeSet.command>;
using Ferow_SERI_RECV_MODESET = Reply<kFerow.modeSet.reply>;
using Ferow_SERI_SEND_DATAWRITE = Command<kFerow.dataWrite.command>;
using Ferow_SERI_RECV_DATAWRITE = Reply<kFerow.dataWrite.reply>;
using Ferow_SERI_SEND_BCREADY = Command<kFerow.ready.command>;
using Ferow_SERI_RECV_BCREADY = Reply<kFerow.ready.reply>;
using Ferow_SERI_SEND_CALIBRATION = Command<kCalibration.command>;
using Ferow_SERI_RECV_CALIBRATION = Reply<kCalibration.reply>;
using Ferow_SERI_RECV_CALIBRATION_STATUS = CalibrationStatus;
using Ferow_SERI_RECV_CALIBRATION_STATUS_SPEC = CalibrationStatus;
using Ferow_SERI_SEND_BCSTOP = Command<kPlain.command>;
using Ferow_SERI_RECV_BCSTOP = StopReply<kFerow.stop>;
using Ferow_SERI_RECV_BCSTOP_NOTE_INFO = NoteResults;
using Ferow_SERI_RECV_BCSTOP_NOTE_INFO_SPEC = NoteResult;
using Ferow_SERI_SEND_VERSION = Command<kFerow.versionCommand>;
using Ferow_SERI_RECV_VERSION = VersionReply<kFerow.version>;
using Ferow_SERI_RECV_VERSION_DB_INFO = Database<kFerow.version>;
using Ferow_SERI_RECV_VERSION_C_INF = Currency;

using Hestle_SERI_COMMON_HEADER = Header;
using Hestle_SERI_SEND_DATA_HEADER = CommandHeader;
using Hestle_SERI_RECV_DATA_HEADER = ReplyHeader;
using Hestle_SERI_COMMON_FOOTER = Footer;
using Hestle_SERI_SEND_FRAME = AnyCommand;
using Hestle_SERI_SEND_INIT = Command<kPlain.command>;
using Hestle_SERI_RECV_INIT = Reply<kPlain.reply>;
using Hestle_SERI_SEND_MODESET = Command<kHestle.modeSet.command>;
using Hestle_SERI_RECV_MODESET = Reply<kHestle.modeSet.reply>;
using Hestle_SERI_SEND_DATAWRITE = Command<kHestle.dataWrite.command>;
using Hestle_SERI_RECV_DATAWRITE = Reply<kHestle.dataWrite.reply>;
using Hestle_SERI_SEND_BCREADY = Command<kHestle.ready.command>;
using Hestle_SERI_RECV_BCREADY = Reply<kHestle.ready.reply>;
using Hestle_SERI_SEND_CALIBRATION = Command<kCalibration.command>;
using Hestle_SERI_RECV_CALIBRATION = Reply<kCalibration.reply>;
using Hestle_SERI_RECV_CALIBRATION_STATUS = CalibrationStatus;
using Hestle_SERI_RECV_CALIBRATION_STATUS_SPEC = CalibrationStatus;
using Hestle_SERI_SEND_BCSTOP = Command<kPlain.command>;
using Hestle_SERI_RECV_BCSTOP = StopReply<kHestle.stop>;
using Hestle_SERI_RECV_BCSTOP_NOTE_INFO = NoteResults;
using Hestle_SERI_RECV_BCSTOP_NOTE_INFO_SPEC = NoteResult;
using Hestle_SERI_SEND_VERSION = Command<kHestle.versionCommand>;
using Hestle_SERI_RECV_VERSION = VersionReply<kHestle.version>;
using Hestle_SERI_RECV_VERSION_DB_INFO = Database<kHestle.version>;
using Hestle_SERI_RECV_VERSION_C_INF = Currency;
using Hestle_SERI_SEND_BCENCODER = Command<kPlain.command>;
using Hestle_SERI_RECV_BCENCODER = Reply<kPlain.reply>;
using Hestle_SERI_SEND_BCNOTE = Command<kPlain.command>;
using Hestle_SERI_RECV_BCNOTE = Reply<kPlain.reply>;
using Hestle_SERI_SEND_BCTRACELOG = Command<kTraceLog.command>;
using Hestle_SERI_RECV_BCTRACELOG = Reply<kTraceLog.reply>;
using Hestle_SERI_SEND_SERIALNOWRITE = ForgedNumbersCommand;
using Hestle_SERI_RECV_SERIALNOWRITE = NumbersReply<ForgedNumbers>;
using Hestle_SERI_SEND_SERIALNOWRITE_FORGE = ForgedNumbers;
using Hestle_SERI_SEND_SERIALNOWRITE_FORGE_SPEC = ForgedNumber;
using Hestle_SERI_SEND_CHECKNOWRITE = ChequeNumbersCommand;
using Hestle_SERI_RECV_CHECKNOWRITE = NumbersReply<ChequeNumbers>;
using Hestle_SERI_SEND_CHECKNOWRITE_CHECK = ChequeNumbers;
using Hestle_SERI_SEND_CHECKNOWRITE_CHECK_SPEC = ChequeNumber;
using Hestle_SERI_SEND_BCNOTIFY = Command<kPlain.command>;
using Hestle_SERI_RECV_BCNOTIFY = Reply<kPlain.reply>;
using Hestle_SERI_SEND_BCPOWER = Command<kPower.command>;
using Hestle_SERI_RECV_BCPOWER = Reply<kPower.reply>;
using Hestle_SERI_BC_LEVEL_TABLE = Bytes<48>;

using Gorvix_SERI_COMMON_HEADER = Header;
using Gorvix_SERI_SEND_DATA_HEADER = CommandHeader;
using Gorvix_SERI_RECV_DATA_HEADER = ReplyHeader;
using Gorvix_SERI_COMMON_FOOTER = Footer;
using Gorvix_SERI_SEND_FRAME = AnyCommand;
using Gorvix_SERI_SEND_INIT = Command<kPlain.command>;
using Gorvix_SERI_RECV_INIT = Reply<kPlain.reply>;
using Gorvix_SERI_SEND_MODESET = Command<kGorvix.modeSet.command>;
using Gorvix_SERI_RECV_MODESET = Reply<kGorvix.modeSet.reply>;
using Gorvix_SERI_SEND_DATAWRITE = Command<kGorvix.dataWrite.command>;
using Gorvix_SERI_RECV_DATAWRITE = Reply<kGorvix.dataWrite.reply>;
using Gorvix_SERI_SEND_BCREADY = Command<kGorvix.ready.command>;
using Gorvix_SERI_RECV_BCREADY = Reply<kGorvix.ready.reply>;
using Gorvix_SERI_SEND_CALIBRATION = Command<kCalibration.command>;
using Gorvix_SERI_RECV_CALIBRATION = Reply<kCalibration.reply>;
using Gorvix_SERI_RECV_CALIBRATION_STATUS = CalibrationStatus;
using Gorvix_SERI_RECV_CALIBRATION_STATUS_SPEC = CalibrationStatus;
using Gorvix_SERI_SEND_BCSTOP = Command<kPlain.command>;
using Gorvix_SERI_RECV_BCSTOP = StopReply<kGorvix.stop>;
using Gorvix_SERI_RECV_BCSTOP_NOTE_INFO = NoteResults;
using Gorvix_SERI_RECV_BCSTOP_NOTE_INFO_SPEC = NoteResult;
using Gorvix_SERI_SEND_VERSION = Command<kGorvix.versionCommand>;
using Gorvix_SERI_RECV_VERSION = VersionReply<kGorvix.version>;
using Gorvix_SERI_RECV_VERSION_DB_INFO = Database<kGorvix.version>;
using Gorvix_SERI_RECV_VERSION_C_INF = Currency;
using Gorvix_SERI_SEND_BCENCODER = Command<kPlain.command>;
using Gorvix_SERI_RECV_BCENCODER = Reply<kPlain.reply>;
using Gorvix_SERI_SEND_BCNOTE = Command<kPlain.command>;
using Gorvix_SERI_RECV_BCNOTE = Reply<kPlain.reply>;
using Gorvix_SERI_SEND_BCTRACELOG = Command<kTraceLog.command>;
using Gorvix_SERI_RECV_BCTRACELOG = Reply<kTraceLog.reply>;
using Gorvix_SERI_SEND_SERIALNOWRITE = ForgedNumbersCommand;
using Gorvix_SERI_RECV_SERIALNOWRITE = NumbersReply<ForgedNumbers>;
using Gorvix_SERI_SEND_SERIALNOWRITE_FORGE = ForgedNumbers;
using Gorvix_SERI_SEND_SERIALNOWRITE_FORGE_SPEC = ForgedNumber;
using Gorvix_SERI_SEND_CHECKNOWRITE = ChequeNumbersCommand;
using Gorvix_SERI_RECV_CHECKNOWRITE = NumbersReply<ChequeNumbers>;
using Gorvix_SERI_SEND_CHECKNOWRITE_CHECK = ChequeNumbers;
using Gorvix_SERI_SEND_CHECKNOWRITE_CHECK_SPEC = ChequeNumber;
using Gorvix_SERI_SEND_BCNOTIFY = Command<kPlain.command>;
using Gorvix_SERI_RECV_BCNOTIFY = Reply<kPlain.reply>;
using Gorvix_SERI_SEND_BCPOWER = Command<kPower.command>;
using Gorvix_SERI_RECV_BCPOWER = Reply<kPower.reply>;
using Gorvix_SERI_BC_LEVEL_TABLE = Bytes<48>;
using Gorvix_SERI_SEND_BCREADY_Lumeth = Command<kLumethReady>;
using Gorvix_SERI_SEND_MULTINOTE_INFO = MultiNoteCommand;
using Gorvix_SERI_RECV_MULTINOTE_INFO = Reply<kMultiNoteReply>;
using Gorvix_SERI_SEND_WITHD_MULTI_TABLE = DenominationTable;
using Gorvix_SERI_DENOM = Denomination;
using Gorvix_SERI_BC_SUPPORT_INFO = Bytes<1>;
using Gorvix_SERI_TRANSACTION_TYPE = Bytes<4>;
using Gorvix_SERI_SP_SET_ITEM = Bytes<6>;
using Gorvix_SERI_SP_SET = Bytes<64>;
using Gorvix_SERI_BC_LEVEL_TABLE_FOR_Kintra = Bytes<21>;
using Gorvix_SERI_SEND_MODESET_FOR_Kintra = Command<122>;

using Tolvar_SERI_COMMON_HEADER = Header;
using Tolvar_SERI_SEND_DATA_HEADER = CommandHeader;
using Tolvar_SERI_RECV_DATA_HEADER = ReplyHeader;
using Tolvar_SERI_COMMON_FOOTER = Footer;
using Tolvar_SERI_SEND_FRAME = AnyCommand;
using Tolvar_SERI_SEND_INIT = Command<kPlain.command>;
using Tolvar_SERI_RECV_INIT = Reply<kPlain.reply>;
using Tolvar_SERI_SEND_MODESET = Command<kTolvar.modeSet.command>;
using Tolvar_SERI_RECV_MODESET = Reply<kTolvar.modeSet.reply>;
using Tolvar_SERI_SEND_DATAWRITE = Command<kTolvar.dataWrite.command>;
using Tolvar_SERI_RECV_DATAWRITE = Reply<kTolvar.dataWrite.reply>;
using Tolvar_SERI_SEND_BCREADY = Command<kTolvar.ready.command>;
using Tolvar_SERI_RECV_BCREADY = Reply<kTolvar.ready.reply>;
using Tolvar_SERI_SEND_CALIBRATION = Command<kCalibration.command>;
using Tolvar_SERI_RECV_CALIBRATION = Reply<kCalibration.reply>;
using Tolvar_SERI_RECV_CALIBRATION_STATUS = CalibrationStatus;
using Tolvar_SERI_RECV_CALIBRATION_STATUS_SPEC = CalibrationStatus;
using Tolvar_SERI_SEND_BCSTOP = Command<kPlain.command>;
using Tolvar_SERI_RECV_BCSTOP = StopReply<kTolvar.stop>;
using Tolvar_SERI_RECV_BCSTOP_NOTE_INFO = NoteResults;
using Tolvar_SERI_RECV_BCSTOP_NOTE_INFO_SPEC = NoteResult;
using Tolvar_SERI_SEND_VERSION = Command<kTolvar.versionCommand>;
using Tolvar_SERI_RECV_VERSION = VersionReply<kTolvar.version>;
using Tolvar_SERI_RECV_VERSION_DB_INFO = Database<kTolvar.version>;
using Tolvar_SERI_RECV_VERSION_C_INF = Currency;
using Tolvar_SERI_SEND_BCENCODER = Command<kPlain.command>;
using Tolvar_SERI_RECV_BCENCODER = Reply<kPlain.reply>;
using Tolvar_SERI_SEND_BCNOTE = Command<kPlain.command>;
using Tolvar_SERI_RECV_BCNOTE = Reply<kPlain.reply>;
using Tolvar_SERI_SEND_BCTRACELOG = Command<kTraceLog.command>;
using Tolvar_SERI_RECV_BCTRACELOG = Reply<kTraceLog.reply>;
using Tolvar_SERI_SEND_SERIALNOWRITE = ForgedNumbersCommand;
using Tolvar_SERI_RECV_SERIALNOWRITE = NumbersReply<ForgedNumbers>;
using Tolvar_SERI_SEND_SERIALNOWRITE_FORGE = ForgedNumbers;
using Tolvar_SERI_SEND_SERIALNOWRITE_FORGE_SPEC = ForgedNumber;
using Tolvar_SERI_SEND_CHECKNOWRITE = ChequeNumbersCommand;
using Tolvar_SERI_RECV_CHECKNOWRITE = NumbersReply<ChequeNumbers>;
using Tolvar_SERI_SEND_CHECKNOWRITE_CHECK = ChequeNumbers;
using Tolvar_SERI_SEND_CHECKNOWRITE_CHECK_SPEC = ChequeNumber;
using Tolvar_SERI_SEND_BCNOTIFY = Command<kPlain.command>;
using Tolvar_SERI_RECV_BCNOTIFY = Reply<kPlain.reply>;
using Tolvar_SERI_SEND_BCPOWER = Command<kPower.command>;
using Tolvar_SERI_RECV_BCPOWER = Reply<kPower.reply>;
using Tolvar_SERI_BC_LEVEL_TABLE = Bytes<48>;

}  // namespace serial_frames::names

using namespace serial_frames::names;  // they bear their models' words, and meet no others
