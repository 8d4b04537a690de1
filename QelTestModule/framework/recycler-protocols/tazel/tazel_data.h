// The records of a Tazel recycler by command key. Each row of the store is a member that points to its record.
#pragma once

#include <memory>

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/recycler-protocols/tazel/tazel_module.h"
#include "QelTestModule/framework/recycler-protocols/tazel/tazel_records.h"

class CQelTazel_Data : public CommandStore {
 public:
  CQelTazel_Data();

  // Without a layout they speak the device's, the short one.
  using CommandStore::Parse_Recv;
  using CommandStore::Parse_Send;
  int Parse_Send(ISerializer* to, Byte group, Byte code, Byte type, int layout) {
    return writeCommand(to, group, code, type, layout);
  }
  int Parse_Send(IDeSerializer* from, Byte group, Byte code, Byte type, int layout) {
    return readCommand(from, group, code, type, layout);
  }
  int Parse_Recv(IDeSerializer* from, Byte group, Byte code, Byte type, int layout) {
    return readAnswer(from, group, code, type, layout);
  }
  int Parse_Recv(ISerializer*, Byte, Byte, Byte, int) { return 1; }

  Tazel_CTRL_SEND_RETRY* const m_pCtrlSendRetry = &unsent<Tazel_CTRL_SEND_RETRY>('B');
  Tazel_CTRL_RECV_RETRY* const m_pCtrlRecvRetry = &answer<Tazel_CTRL_RECV_RETRY>('B');
  Tazel_CTRL_SEND_SENSOR_POLLING* const m_pCtrlSendSensorPolling = &unsent<Tazel_CTRL_SEND_SENSOR_POLLING>('P');
  Tazel_CTRL_RECV_SENSOR_POLLING* const m_pCtrlRecvSensorPolling = &answer<Tazel_CTRL_RECV_SENSOR_POLLING>('P');
  Tazel_CTRL_SEND_STOP* const m_pCtrlSendStop = &unsent<Tazel_CTRL_SEND_STOP>('S');
  Tazel_CTRL_RECV_STOP* const m_pCtrlRecvStop = &answer<Tazel_CTRL_RECV_STOP>('S');
  Tazel_SEND_READY_STOP* const m_pSendReadyStop = &command<Tazel_SEND_READY_STOP>('A', '0');
  Tazel_RECV_READY_STOP* const m_pRecvReadyStop = &answer<Tazel_RECV_READY_STOP>('A', '0');
  Tazel_SEND_DEPOSIT_READY* const m_pSendDepositReady = &command<Tazel_SEND_DEPOSIT_READY>('A', '1');
  Tazel_RECV_DEPOSIT_READY* const m_pRecvDepositReady = &answer<Tazel_RECV_DEPOSIT_READY>('A', '1');
  Tazel_SEND_DEPOSIT_COUNT* const m_pSendDepositCount = &command<Tazel_SEND_DEPOSIT_COUNT>('A', '2');
  Tazel_RECV_DEPOSIT_COUNT* const m_pRecvDepositCount = &answer<Tazel_RECV_DEPOSIT_COUNT>('A', '2');
  Tazel_SEND_DEPOSIT_STACK* const m_pSendDepositStack = &command<Tazel_SEND_DEPOSIT_STACK>('A', '3');
  Tazel_RECV_DEPOSIT_STACK* const m_pRecvDepositStack = &answer<Tazel_RECV_DEPOSIT_STACK>('A', '3');
  Tazel_SEND_DEPOSIT_RETURN* const m_pSendDepositReturn = &command<Tazel_SEND_DEPOSIT_RETURN>('A', '4');
  Tazel_RECV_DEPOSIT_RETURN* const m_pRecvDepositReturn = &answer<Tazel_RECV_DEPOSIT_RETURN>('A', '4');
  Tazel_SEND_WITHDRAWAL_STACK* const m_pSendWithdrawalStack = &command<Tazel_SEND_WITHDRAWAL_STACK>('A', '5');
  Tazel_RECV_WITHDRAWAL_STACK* const m_pRecvWithdrawalStack = &answer<Tazel_RECV_WITHDRAWAL_STACK>('A', '5');
  Tazel_SEND_WITHDRAWAL_READY* const m_pSendWithdrawalReady = &command<Tazel_SEND_WITHDRAWAL_READY>('A', '6');
  Tazel_RECV_WITHDRAWAL_READY* const m_pRecvWithdrawalReady = &answer<Tazel_RECV_WITHDRAWAL_READY>('A', '6');
  Tazel_SEND_WITHDRAWAL* const m_pSendWithdrawal = &command<Tazel_SEND_WITHDRAWAL>('A', '7');
  Tazel_RECV_WITHDRAWAL* const m_pRecvWithdrawal = &answer<Tazel_RECV_WITHDRAWAL>('A', '7');
  Tazel_SEND_NOTE_OUT* const m_pSendNoteOut = &command<Tazel_SEND_NOTE_OUT>('A', '8');
  Tazel_RECV_NOTE_OUT* const m_pRecvNoteOut = &answer<Tazel_RECV_NOTE_OUT>('A', '8');
  Tazel_SEND_CUSTOMER_CHANGE* const m_pSendCustomerChange = &command<Tazel_SEND_CUSTOMER_CHANGE>('A', '9');
  Tazel_RECV_CUSTOMER_CHANGE* const m_pRecvCustomerChange = &answer<Tazel_RECV_CUSTOMER_CHANGE>('A', '9');
  Tazel_SEND_LOST_RETRACT* const m_pSendLostRetract = &command<Tazel_SEND_LOST_RETRACT>('A', 'A');
  Tazel_RECV_LOST_RETRACT* const m_pRecvLostRetract = &answer<Tazel_RECV_LOST_RETRACT>('A', 'A');
  Tazel_SEND_TSK_RETRACT* const m_pSendTskRetract = &command<Tazel_SEND_TSK_RETRACT>('A', 'B');
  Tazel_RECV_TSK_RETRACT* const m_pRecvTskRetract = &answer<Tazel_RECV_TSK_RETRACT>('A', 'B');
  Tazel_SEND_NOTE_MOVE* const m_pSendNoteMove = &command<Tazel_SEND_NOTE_MOVE>('A', 'C');
  Tazel_RECV_NOTE_MOVE* const m_pRecvNoteMove = &answer<Tazel_RECV_NOTE_MOVE>('A', 'C');
  Tazel_SEND_DOWNLOAD_MAIN* const m_pSendDownloadMain = &command<Tazel_SEND_DOWNLOAD_MAIN>('A', 'D');
  Tazel_RECV_DOWNLOAD_MAIN* const m_pRecvDownloadMain = &answer<Tazel_RECV_DOWNLOAD_MAIN>('A', 'D');
  Tazel_SEND_SUPPLEMENT* const m_pSendSupplement = &command<Tazel_SEND_SUPPLEMENT>('A', 'E');
  Tazel_RECV_SUPPLEMENT* const m_pRecvSupplement = &answer<Tazel_RECV_SUPPLEMENT>('A', 'E');
  Tazel_SEND_RETRACT* const m_pSendRetract = &command<Tazel_SEND_RETRACT>('A', 'F');
  Tazel_RECV_RETRACT* const m_pRecvRetract = &answer<Tazel_RECV_RETRACT>('A', 'F');
  Tazel_SEND_CLEANING* const m_pSendCleaning = &command<Tazel_SEND_CLEANING>('A', 'G');
  Tazel_RECV_CLEANING* const m_pRecvCleaning = &answer<Tazel_RECV_CLEANING>('A', 'G');
  Tazel_SEND_PATH_CHECK* const m_pSendPathCheck = &command<Tazel_SEND_PATH_CHECK>('A', 'H');
  Tazel_RECV_PATH_CHECK* const m_pRecvPathCheck = &answer<Tazel_RECV_PATH_CHECK>('A', 'H');
  Tazel_SEND_INITIALIZE* const m_pSendInitialize = &command<Tazel_SEND_INITIALIZE>('A', 'I');
  Tazel_RECV_INITIALIZE* const m_pRecvInitialize = &answer<Tazel_RECV_INITIALIZE>('A', 'I');
  Tazel_SEND_SENSOR_AUTO_DIMMING* const m_pSendSensorAutoDimming = &command<Tazel_SEND_SENSOR_AUTO_DIMMING>('A', 'J');
  Tazel_RECV_SENSOR_AUTO_DIMMING_DIMMING* const m_pRecvSensorAutoDimmingDimming =
      &answer<Tazel_RECV_SENSOR_AUTO_DIMMING_DIMMING>('A', 'J', {0, 1});
  Tazel_RECV_SENSOR_AUTO_DIMMING_DAVALUE* const m_pRecvSensorAutoDimmingDavalue =
      &answer<Tazel_RECV_SENSOR_AUTO_DIMMING_DAVALUE>('A', 'J', {2});
  Tazel_RECV_SENSOR_AUTO_DIMMING_ADVALUE* const m_pRecvSensorAutoDimmingAdvalue =
      &answer<Tazel_RECV_SENSOR_AUTO_DIMMING_ADVALUE>('A', 'J', {3});
  Tazel_SEND_SENSOR_LOG* const m_pSendSensorLog = &command<Tazel_SEND_SENSOR_LOG>('A', 'K');
  Tazel_RECV_SENSOR_LOG* const m_pRecvSensorLog = &answer<Tazel_RECV_SENSOR_LOG>('A', 'K');
  Tazel_SEND_COUNTER_READ* const m_pSendCounterRead = &command<Tazel_SEND_COUNTER_READ>('A', 'N');
  Tazel_RECV_COUNTER_READ* const m_pRecvCounterRead = &answer<Tazel_RECV_COUNTER_READ>('A', 'N');
  Tazel_SEND_COUNTER_DEL* const m_pSendCounterDel = &command<Tazel_SEND_COUNTER_DEL>('A', 'O');
  Tazel_RECV_COUNTER_DEL* const m_pRecvCounterDel = &answer<Tazel_RECV_COUNTER_DEL>('A', 'O');
  Tazel_SEND_INIT_INQUIRE* const m_pSendInitInquire = &command<Tazel_SEND_INIT_INQUIRE>('A', 'R');
  Tazel_RECV_INIT_INQUIRE* const m_pRecvInitInquire = &answer<Tazel_RECV_INIT_INQUIRE>('A', 'R');
  Tazel_SEND_SENSOR_CHECK* const m_pSendSensorCheck = &command<Tazel_SEND_SENSOR_CHECK>('A', 'S');
  Tazel_RECV_SENSOR_CHECK* const m_pRecvSensorCheck = &answer<Tazel_RECV_SENSOR_CHECK>('A', 'S');
  Tazel_SEND_COUNTER_SET* const m_pSendCounterSet = &command<Tazel_SEND_COUNTER_SET>('A', 'T');
  Tazel_RECV_COUNTER_SET* const m_pRecvCounterSet = &answer<Tazel_RECV_COUNTER_SET>('A', 'T');
  Tazel_SEND_EEPROM_READ_WIRTE* const m_pSendEepromReadWirte = &command<Tazel_SEND_EEPROM_READ_WIRTE>('A', 'U');
  Tazel_RECV_EEPROM_READ_WIRTE* const m_pRecvEepromReadWirte = &answer<Tazel_RECV_EEPROM_READ_WIRTE>('A', 'U');
  Tazel_SEND_SYSTEM_INQUIRE* const m_pSendSystemInquire = &command<Tazel_SEND_SYSTEM_INQUIRE>('A', 'V');
  Tazel_RECV_SYSTEM_INQUIRE* const m_pRecvSystemInquire = &answer<Tazel_RECV_SYSTEM_INQUIRE>('A', 'V');
  Tazel_SEND_INIT_SET* const m_pSendInitSet = &command<Tazel_SEND_INIT_SET>('A', 'W');
  Tazel_RECV_INIT_SET* const m_pRecvInitSet = &answer<Tazel_RECV_INIT_SET>('A', 'W');
  Tazel_SEND_TRACE_LOG* const m_pSendTraceLog = &command<Tazel_SEND_TRACE_LOG>('A', 'Y');
  Tazel_RECV_TRACE_LOG* const m_pRecvTraceLog = &answer<Tazel_RECV_TRACE_LOG>('A', 'Y');
  Tazel_SEND_MODULE_TEST* const m_pSendModuleTest = &command<Tazel_SEND_MODULE_TEST>('A', 'Z');
  Tazel_RECV_MODULE_TEST* const m_pRecvModuleTest = &answer<Tazel_RECV_MODULE_TEST>('A', 'Z');
  Tazel_SEND_DOWNLOAD_RBU* const m_pSendDownloadRbu = &command<Tazel_SEND_DOWNLOAD_RBU>('A', 'd');
  Tazel_RECV_DOWNLOAD_RBU* const m_pRecvDownloadRbu = &answer<Tazel_RECV_DOWNLOAD_RBU>('A', 'd');

  // Of the last whole answer that carried it.
  const std::unique_ptr<Tazel_INIT_SET_INFO> m_pInitSetInfo = std::make_unique<Tazel_INIT_SET_INFO>();
  const std::unique_ptr<CQelTazel_DeSerializer> m_pDeSerializer = std::make_unique<CQelTazel_DeSerializer>();
  const std::unique_ptr<CQelTazel_Serializer> m_pSerializer = std::make_unique<CQelTazel_Serializer>();

 protected:
  int decoded(const Row& answer, IDeSerializer& rest) override;
};
