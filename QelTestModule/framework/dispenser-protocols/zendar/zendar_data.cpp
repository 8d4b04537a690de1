#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_data.h"

CQelZendar_Data::CQelZendar_Data() {
  exchange<Zendar_SEND_INITIALIZE, Zendar_RECV_INITIALIZE>('A', '1');
  exchange<Zendar_SEND_END_DISPENSE, Zendar_RECV_END_DISPENSE>('A', '3');
  exchange<Zendar_SEND_CASH_IN_OUT, Zendar_RECV_CASH_IN_OUT>('A', '5');
  exchange<Zendar_SEND_RETRACT, Zendar_RECV_RETRACT>('A', '6');
  command<Zendar_SEND_SENSOR_ADJUST>('A', '8');
  answer<Zendar_RECV_SENSOR_ADJUST_DIMMING>('A', '8', {0x10, 0x20, 0x30});
  answer<Zendar_RECV_SENSOR_ADJUST_DAVALUE>('A', '8', {0x40});
  answer<Zendar_RECV_SENSOR_ADJUST_ADVALUE>('A', '8', {0x50});
  exchange<Zendar_SEND_SHUTTEROPEN, Zendar_RECV_SHUTTEROPEN>('A', '9', {0x20});
  exchange<Zendar_SEND_SHUTTERCLOSE, Zendar_RECV_SHUTTERCLOSE>('A', '9', {0x10});
  exchange<Zendar_SEND_SET_CDU_INFO_UNIT_OPTION, Zendar_RECV_SET_CDU_INFO_UNIT_OPTION>('A', 'A', {0x10});
  exchange<Zendar_SEND_SET_CDU_INFO_USER_OPTION, Zendar_RECV_SET_CDU_INFO_USER_OPTION>('A', 'A', {0x20});
  exchange<Zendar_SEND_SET_CDU_INFO_SERIAL_INFORMATION, Zendar_RECV_SET_CDU_INFO_SERIAL_INFORMATION>('A', 'A', {0x30});
  exchange<Zendar_SEND_CST_INFO_SET_OPERATION_INFO, Zendar_RECV_CST_INFO_SET_OPERATION_INFO>('A', 'B', {0x10});
  exchange<Zendar_SEND_SET_CST_INFO_INDEX, Zendar_RECV_SET_CST_INFO_INDEX>('A', 'B', {0x20});
  exchange<Zendar_SEND_CST_INFO_SET_DENOM, Zendar_RECV_CST_INFO_SET_DENOM>('A', 'B', {0x30});
  exchange<Zendar_SEND_CST_INFO_GET_OPERATION_INFO, Zendar_RECV_CST_INFO_GET_OPERATION_INFO>('A', 'B', {0x40});
  command<Zendar_SEND_DOUBLE_DETECTOR_SENSOR>('A', 'C');
  answer<Zendar_RECV_DOUBLE_SENSOR_CALIBRATION>('A', 'C', {0x10});
  answer<Zendar_RECV_DOUBLE_SENSOR_READ_SETINFO>('A', 'C', {0x20});
  answer<Zendar_RECV_DOUBLE_SENSOR_READ_10TIMES>('A', 'C', {0x30});
  command<Zendar_SEND_NOTE_INFO>('A', 'D', {0x40});
  command<Zendar_SEND_NOTE_INFO_TABLE_DOWNLOAD>('A', 'D', {0x30});
  answer<Zendar_RECV_NOTE_INFO_TABLE_DOWNLOAD>('A', 'D', {0x30, 0x40});
  exchange<Zendar_SEND_DELIVERY, Zendar_RECV_DELIVERY>('A', 'G');
  exchange<Zendar_SEND_INDICATOR_CONTROL, Zendar_RECV_INDICATOR_CONTROL>('A', 'I');
  command<Zendar_SEND_ACCUMULATE_LOG_RESET>('A', 'L', {0x40});
  command<Zendar_SEND_ACCUMULATE_LOG>('A', 'L');
  answer<Zendar_RECV_ACCUMULATE_NOTE>('A', 'L', {0x10});
  answer<Zendar_RECV_DISPENSE_ACCUMULATE_ERROR>('A', 'L', {0x20});
  answer<Zendar_RECV_ERROR_HISTORY>('A', 'L', {0x30});
  answer<Zendar_RECV_DISPENSE_RESET_INFO>('A', 'L', {0x40});
  command<Zendar_SEND_DISPENSE_LOG>('A', 'M');
  answer<Zendar_RECV_DISPENSE_LOG_RAWDATA>('A', 'M', {0x10});
  answer<Zendar_RECV_DISPENSE_LOG_LOGCHANGE>('A', 'M', {0x20});
  answer<Zendar_RECV_DISPENSE_LOG_HALL>('A', 'M', {0x30});
  answer<Zendar_RECV_DISPENSE_LOG_TRACELOG>('A', 'M', {0x40});
  exchange<Zendar_SEND_DISPENSE, Zendar_RECV_DISPENSE>('A', 'P');
  exchange<Zendar_SEND_READ_SENSOR, Zendar_RECV_READ_SENSOR>('A', 'S');
  exchange<Zendar_SEND_TEST_COMMAND, Zendar_RECV_TEST_COMMAND>('A', 'T');
  exchange<Zendar_SEND_BIN_DOWNLOAD, Zendar_RECV_BINDOWNLOAD>('A', 'U');
  exchange<Zendar_SEND_READ_VERSION, Zendar_RECV_READ_VERSION>('A', 'V');
  exchange<Zendar_SEND_USB_RETRY_START, Zendar_RECV_USB_RETRY_START>('A', 'W', {0x10});
  exchange<Zendar_SEND_USB_RETRY_END, Zendar_RECV_USB_RETRY_END>('A', 'W', {0x20});
  // The secure channel's own frames; their answers count as unknown.
  command<Zendar_SEND_OPEN_SECURITY_SESSION>('A', 0xC1);
  command<Zendar_SEND_SECURITY_SESSION_AUTHENTICATION>('A', 0xC2);
  command<Zendar_SEND_COMMAND_ENCRYPTION>('A', 0xEE);
  exchange<Zendar_SEND_UNKNOWN, Zendar_RECV_UNKNOWN>('A');

  unsent<Zendar_CTRL_SEND_RETRY>('B');
  answer<Zendar_CTRL_RECV_RETRY>('B');
  unsent<Zendar_CTRL_SEND_SENSORPOLLING>('P');
  answer<Zendar_CTRL_RECV_SENSOR_POLLING>('P');
  exchange<Zendar_CTRL_SEND_F_RESPONSE, Zendar_CTRL_RECV_F_RESPONSE>('F');
  exchange<Zendar_CTRL_SEND_UNKNOWN, Zendar_CTRL_RECV_UNKNOWN>(kAny);
}
