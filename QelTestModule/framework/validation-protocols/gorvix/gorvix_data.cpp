#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_data.h"

CQelGorvix_Data::CQelGorvix_Data() {
  savesAnswers_ = true;
  exchange<Gorvix_CTRL_SEND_BULK, Gorvix_CTRL_RECV_BULK>('A', 0);
  exchange<Gorvix_CTRL_SEND_RETRY, Gorvix_CTRL_RECV_RETRY>('B');
  exchange<Gorvix_CTRL_SEND_REBOOT, Gorvix_CTRL_RECV_REBOOT>('Q');
  exchange<Gorvix_CTRL_SEND_SENSOR_POLLING, Gorvix_CTRL_RECV_SENSOR_POLLING>('P');
  exchange<Gorvix_BULK_SEND_AUTO_DIMMING, Gorvix_BULK_RECV_AUTO_DIMMING>('A', 'A');
  exchange<Gorvix_BULK_SEND_DD_SHADING, Gorvix_BULK_RECV_DD_SHADING>('A', 'B');
  exchange<Gorvix_BULK_SEND_CIS_SHADING, Gorvix_BULK_RECV_CIS_SHADING>('A', 'C');
  exchange<Gorvix_BULK_SEND_EPDOWNLOAD, Gorvix_BULK_RECV_EPDOWNLOAD>('A', 'D');
  exchange<Gorvix_BULK_SEND_DD_CALIBRATION, Gorvix_BULK_RECV_DD_CALIBRATION>('A', 'E');
  command<Gorvix_BULK_SEND_IMAGEUPLOAD>('A', 'F');
  answer<Gorvix_BULK_RECV_IMAGEUPLOAD0>('A', 'F', {1});
  answer<Gorvix_BULK_RECV_IMAGEUPLOAD1>('A', 'F', {3, 19});
  answer<Gorvix_BULK_RECV_IMAGEUPLOAD2>('A', 'F', {4});
  answer<Gorvix_BULK_RECV_IMAGEUPLOAD1>('A', 'F', {5});
  answer<Gorvix_BULK_RECV_IMAGEUPLOAD2>('A', 'F', {6});
  exchange<Gorvix_BULK_SEND_AFE_AGING_TEST, Gorvix_BULK_RECV_AFE_AGING_TEST>('A', 'G');
  command<Gorvix_BULK_SEND_IMAGEUPLOAD_SUPPLY>('A', 'H');
  answer<Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY0>('A', 'H', {1});
  answer<Gorvix_BULK_RECV_IMAGEUPLOAD_SUPPLY1>('A', 'H', {3, 19});
  answer<Gorvix_BULK_RECV_IMAGEUPLOAD2>('A', 'H', {4});
  answer<Gorvix_BULK_RECV_IMAGEUPLOAD1>('A', 'H', {5});
  answer<Gorvix_BULK_RECV_IMAGEUPLOAD2>('A', 'H', {6});
  exchange<Gorvix_BULK_SEND_CIS_SHADING_INFO, Gorvix_BULK_RECV_CIS_SHADING_INFO>('A', 'I');
  exchange<Gorvix_BULK_SEND_VERSION_READ, Gorvix_BULK_RECV_VERSION_READ>('A', 'J');
  exchange<Gorvix_BULK_SEND_DATA_WRITE, Gorvix_BULK_RECV_DATA_WRITE>('A', 'K');
  exchange<Gorvix_BULK_SEND_LOG_UPLOAD, Gorvix_BULK_RECV_LOG_UPLOAD>('A', 'L');
  exchange<Gorvix_BULK_SEND_MODE_SET, Gorvix_BULK_RECV_MODE_SET>('A', 'M');
  exchange<Gorvix_BULK_SEND_TIMER_START, Gorvix_BULK_RECV_TIMER_START>('A', 'N');
  command<Gorvix_BULK_SEND_OPERATING_IMAGEUPLOAD>('A', 'O');
  answer<Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD0>('A', 'O', {1});
  answer<Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD1>('A', 'O', {3, 19});
  answer<Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD2>('A', 'O', {4});
  answer<Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD1>('A', 'O', {5});
  answer<Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD2>('A', 'O', {6});
  answer<Gorvix_BULK_RECV_OPERATING_IMAGEUPLOAD_SINGLE_ALL>('A', 'O', {7, 23});
  exchange<Gorvix_BULK_SEND_NOTE_CHECK, Gorvix_BULK_RECV_NOTE_CHECK>('A', 'P');
  exchange<Gorvix_BULK_SEND_TIMER_STOP, Gorvix_BULK_RECV_TIMER_STOP>('A', 'Q');
  exchange<Gorvix_BULK_SEND_BC_READY, Gorvix_BULK_RECV_BC_READY>('A', 'R');
  exchange<Gorvix_BULK_SEND_BC_STOP, Gorvix_BULK_RECV_BC_STOP>('A', 'S');
  exchange<Gorvix_BULK_SEND_GET_TIME, Gorvix_BULK_RECV_GET_TIME>('A', 'T');
  exchange<Gorvix_BULK_SEND_UNIT_SERIAL_INFO, Gorvix_BULK_RECV_UNIT_SERIAL_INFO>('A', 'U');
  exchange<Gorvix_BULK_SEND_VERIFY_TEST, Gorvix_BULK_RECV_VERIFY_TEST>('A', 'V');
  exchange<Gorvix_BULK_SEND_USB_RECONNECT, Gorvix_BULK_RECV_USB_RECONNECT>('A', 'W');
  exchange<Gorvix_BULK_SEND_ENCODER_CHECK, Gorvix_BULK_RECV_ENCODER_CHECK>('A', 'X');
  exchange<Gorvix_BULK_SEND_FAN_MOTOR_CHECK, Gorvix_BULK_RECV_FAN_MOTOR_CHECK>('A', 'Y');
  exchange<Gorvix_BULK_SEND_MEMORY_DUMP, Gorvix_BULK_RECV_MEMORY_DUMP>('A', 'Z');
  exchange<Gorvix_BULK_SEND_CIS_LED_ON, Gorvix_BULK_RECV_CIS_LED_ON>('A', 'a');
  exchange<Gorvix_BULK_SEND_GET_MAX_IMAGE_SAVE, Gorvix_BULK_RECV_GET_MAX_IMAGE_SAVE>('A', 'b');
  exchange<Gorvix_BULK_SEND_IMAGE_DOWNLOAD, Gorvix_BULK_RECV_IMAGE_DOWNLOAD>('A', 'c');
  exchange<Gorvix_BULK_SEND_CIS_VERIFY, Gorvix_BULK_RECV_CIS_VERIFY>('A', 'e');
}

int CQelGorvix_Data::decoded(const Row& answer, IDeSerializer&) {
  if (answer.group == 'A' && answer.code == 'e') get<Gorvix_BULK_RECV_CIS_VERIFY>().gatherInto(verifyResult_);
  return 1;
}
