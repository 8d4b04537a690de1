// What a Melvic sorting module and the toolkit say to each other.
#pragma once

#include "QelTestModule/framework/dispenser-protocols/deposit_family.h"

struct Melvic_SENSOR_INFO : Bytes<23> {};
struct Melvic_PASS_INFO : Bytes<17> {};
struct Melvic_BULK_RECV_SENDDATA {
  Melvic_SENSOR_INFO sensors;
  Melvic_PASS_INFO passes;
};
using MelvicAnswer = PlainAnswer<Melvic_BULK_RECV_SENDDATA>;

// Blocks of commands and answers

using Melvic_SEND_DEPOSITOK_RPTDATA = DepositReport;
using Melvic_RECV_DEPOSITOK_RPTDATA = DepositReportResult;
using Melvic_INDEXSET_CSTSET = DepositIndexEntry;
using Melvic_RECV_VERSIONREAD_CASHKIND = DepositCashKind;
using Melvic_ACC_LOG_RECV_OPERATION = DepositAccumulatedLog::Operation;
using Melvic_ACC_LOG_RECV_LIFE1 = DepositAccumulatedLog::Life1;
using Melvic_ACC_LOG_RECV_LIFE2 = DepositAccumulatedLog::Life2;
using Melvic_ACC_LOG_RECV_LIFE3 = DepositAccumulatedLog::Life3;
using Melvic_ACC_LOG_RECV_MRR = DepositAccumulatedLog::Mrr;
using Melvic_ACC_LOG_RECV_MICR = DepositAccumulatedLog::Micr;
using Melvic_ACC_LOG_RECV_REJECT = DepositAccumulatedLog::Reject;
using Melvic_ACC_LOG_RECV_Melvic = DepositAccumulatedLog::Unit;
struct Melvic_RECV_VERSIONREAD_ALGO : Bytes<10> {};
struct Melvic_RECV_VERSIONREAD_DBVER : Bytes<10> {};
struct Melvic_ACC_LOG_RECV_OPERATION_ERROR : Bytes<13> {};
using Melvic_RECV_DEPOSIT_CHECKEND_NOTE = DepositCheckedNote;
struct Melvic_SERIALNUMBER : Bytes<18> {};
struct Melvic_RECV_DEPOSITINIIT_INFO : Bytes<1301> {};
struct Melvic_RECV_DEPOSITINIT_NOTEINFO : Bytes<10> {};

// Control requests

struct Melvic_CTRL_SEND_RETRY : TM_CTRL_SEND_HEAD {};
struct Melvic_CTRL_SEND_SENSORPOLLING : TM_CTRL_SEND_HEAD {};
struct Melvic_CTRL_RECV_RETRY : TM_CTRL_RECV_HEAD {};
struct Melvic_CTRL_RECV_SENSORPOLLING : FrameOfSize<TM_CTRL_RECV_HEAD, 64> {};

// Commands

struct Melvic_SEND_SHUTTEROPEN : DepositCommand {};
struct Melvic_SEND_SHUTTERCLOSE : DepositCommand {};
struct Melvic_SEND_ENTRYIN : DepositCommand {};
struct Melvic_SEND_DEPOSITCOUNT : DepositCommand {};
struct Melvic_SEND_DEPOSITCHECK : DepositCommand {};
struct Melvic_SEND_DEPOSITREJECT : DepositCommand {};
struct Melvic_SEND_DEPOSITCANCEL : DepositCommand {};
struct Melvic_SEND_DEPOSITEND : DepositCommand {};
struct Melvic_SEND_DEPOSITINITIALIZE : DepositCommand {};
struct Melvic_SEND_DEPOSITRETRACT : DepositCommand {};
struct Melvic_SEND_ACTIONLOG : DepositCommand {};
struct Melvic_SEND_SENSORADJUST : DepositCommand {};
struct Melvic_SEND_TESTCOMMAND : DepositCommand {};
struct Melvic_SEND_VERSIONREAD : DepositCommand {};
struct Melvic_SEND_ONESHOTSET : DepositCommand {};
struct Melvic_ACC_LOG_SEND : DepositCommand {};
struct Melvic_SEND_ENTRYOUT : PlainCommand {};
struct Melvic_SEND_FIXEDSET : FrameOfSize<PlainCommand, 23> {};
struct Melvic_SEND_SERIALNUMBER : FrameWith<PlainCommand, Melvic_SERIALNUMBER> {};
struct Melvic_SEND_DEPOSITOK : DepositOkCommand {};
struct Melvic_SEND_BINDOWNLOAD : OpenFrame<PlainCommand> {};
struct Melvic_SEND_INDEXSET : PlainCommand {
  Bytes<30> settings;
  std::array<DepositIndexTable, 2> tables;
  Bytes<140> rest;
};

// Answers

struct Melvic_RECV_SHUTTEROPEN : MelvicAnswer {};
struct Melvic_RECV_SHUTTERCLOSE : MelvicAnswer {};
struct Melvic_RECV_ENTRYIN : MelvicAnswer {};
struct Melvic_RECV_ENTRYOUT : MelvicAnswer {};
struct Melvic_RECV_DEPOSITCOUNT : MelvicAnswer {};
struct Melvic_RECV_DEPOSITREJECT : MelvicAnswer {};
struct Melvic_RECV_DEPOSITCANCEL : MelvicAnswer {};
struct Melvic_RECV_DEPOSITEND : MelvicAnswer {};
struct Melvic_RECV_DEPOSITINITIALIZE : MelvicAnswer {};
struct Melvic_RECV_DEPOSITRETRACT : MelvicAnswer {};
struct Melvic_RECV_TESTCOMMAND : MelvicAnswer {};
struct Melvic_RECV_BINDOWNLOAD : TM_BULK_RECV_HEAD {};
struct Melvic_RECV_SERIALNUMBER : FrameWith<MelvicAnswer, Melvic_SERIALNUMBER> {};
struct Melvic_RECV_FIXEDSET : FrameOfSize<MelvicAnswer, 71> {};
struct Melvic_RECV_ONESHOTSET : FrameOfSize<MelvicAnswer, 128> {};
struct Melvic_RECV_SENSORADJUST_DIMMING : FrameWith<MelvicAnswer, std::array<Bytes<128>, 5>> {};
struct Melvic_RECV_SENSORADJUST_DAVALUE : FrameWith<MelvicAnswer, Bytes<272>> {};
struct Melvic_RECV_SENSORADJUST_ADVALUE : FrameWith<MelvicAnswer, Bytes<2176>> {};
struct Melvic_ACC_LOG_RECV : FrameWith<MelvicAnswer, DepositAccumulatedLog> {};
struct Melvic_RECV_DEPOSITOK : DepositOkAnswer<MelvicAnswer> {};
struct Melvic_RECV_ACTIONLOG : DepositActionLog<MelvicAnswer, 0> {};
struct Melvic_RECV_VERSIONREAD : DepositVersionAnswer<MelvicAnswer, 283, 10> {};
struct Melvic_RECV_INDEXSET : MelvicAnswer {
  Bytes<30> settings;
  DepositIndexTable table;
  Bytes<156> rest;
};

// The answer to a deposit check is the first of these, then one of the others.
struct Melvic_RECV_DEPOSIT_CHECK : DepositCheckAnswer<MelvicAnswer> {};
struct Melvic_RECV_DEPOSIT_CHECKING : DepositChecking {};
struct Melvic_RECV_DEPOSIT_CHECKEND : DepositCheckEnd<DepositCheckTotals<2>> {};
