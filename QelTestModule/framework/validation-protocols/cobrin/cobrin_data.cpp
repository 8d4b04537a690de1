#include "QelTestModule/framework/validation-protocols/cobrin/cobrin_data.h"

#include "platform/message_window.h"

CQelCobrin_Data::CQelCobrin_Data() {
  savesAnswers_ = true;
  command<Cobrin_CTRL_SEND_REBOOT>('Q');
  unsaved<Cobrin_CTRL_RECV_REBOOT>('Q');
  exchange<Cobrin_CTRL_SEND_SENSOR_POLLING, Cobrin_CTRL_RECV_SENSOR_POLLING>('P');
  exchange<Cobrin_BULK_SEND_AUTO_DIMMING, Cobrin_BULK_RECV_AUTO_DIMMING>('A', 'A');
  exchange<Cobrin_BULK_SEND_DD_SHADING, Cobrin_BULK_RECV_DD_SHADING>('A', 'B');
  exchange<Cobrin_BULK_SEND_CIS_SHADING, Cobrin_BULK_RECV_CIS_SHADING>('A', 'C');
  command<Cobrin_BULK_SEND_EPDOWNLOAD>('A', 'D');
  unsaved<Cobrin_BULK_RECV_EPDOWNLOAD>('A', 'D');
  exchange<Cobrin_BULK_SEND_DD_CALIBRATION, Cobrin_BULK_RECV_DD_CALIBRATION>('A', 'E');
  command<Cobrin_BULK_SEND_IMAGEUPLOAD>('A', 'F');
  unsaved<Cobrin_BULK_RECV_IMAGEUPLOAD0>('A', 'F', {1});
  unsaved<Cobrin_BULK_RECV_IMAGEUPLOAD1>('A', 'F', {3, 0x13});
  unsaved<Cobrin_BULK_RECV_IMAGEUPLOAD2>('A', 'F', {4});
  unsaved<Cobrin_BULK_RECV_IMAGEUPLOAD3>('A', 'F', {5});
  unsaved<Cobrin_BULK_RECV_IMAGEUPLOAD_MICR_ALL>('A', 'F', {6});
  unsaved<Cobrin_BULK_RECV_IMAGEUPLOAD_MICR_ALL_200DPI>('A', 'F', {9});
  exchange<Cobrin_BULK_SEND_AFE_AGING_TEST, Cobrin_BULK_RECV_AFE_AGING_TEST>('A', 'G');
  command<Cobrin_BULK_SEND_IMAGEUPLOAD_SUPPLY>('A', 'H');
  unsaved<Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY0>('A', 'H', {1});
  unsaved<Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY1>('A', 'H', {3, 0x13});
  unsaved<Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY2>('A', 'H', {4});
  unsaved<Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY3>('A', 'H', {5});
  unsaved<Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY_MICR_ALL>('A', 'H', {6});
  unsaved<Cobrin_BULK_RECV_IMAGEUPLOAD_SUPPLY_MICR_ALL_200DPI>('A', 'H', {9});
  exchange<Cobrin_BULK_SEND_CIS_SHADING_INFO, Cobrin_BULK_RECV_CIS_SHADING_INFO>('A', 'I');
  exchange<Cobrin_BULK_SEND_VERSION_READ, Cobrin_BULK_RECV_VERSION_READ>('A', 'J');
  exchange<Cobrin_BULK_SEND_DATA_WRITE, Cobrin_BULK_RECV_DATA_WRITE>('A', 'K');
  command<Cobrin_BULK_SEND_LOG_UPLOAD>('A', 'L');
  unsaved<Cobrin_BULK_RECV_LOG_UPLOAD>('A', 'L');
  exchange<Cobrin_BULK_SEND_MODE_SET, Cobrin_BULK_RECV_MODE_SET>('A', 'M');
  exchange<Cobrin_BULK_SEND_TIMER_START, Cobrin_BULK_RECV_TIMER_START>('A', 'N');
  exchange<Cobrin_BULK_SEND_NOTE_CHECK, Cobrin_BULK_RECV_NOTE_CHECK>('A', 'P');
  exchange<Cobrin_BULK_SEND_TIMER_STOP, Cobrin_BULK_RECV_TIMER_STOP>('A', 'Q');
  exchange<Cobrin_BULK_SEND_BC_READY, Cobrin_BULK_RECV_BC_READY>('A', 'R');
  exchange<Cobrin_BULK_SEND_BC_STOP, Cobrin_BULK_RECV_BC_STOP>('A', 'S');
  exchange<Cobrin_BULK_SEND_GET_TIME, Cobrin_BULK_RECV_GET_TIME>('A', 'T');
  exchange<Cobrin_BULK_SEND_UNIT_SERIAL_INFO, Cobrin_BULK_RECV_UNIT_SERIAL_INFO>('A', 'U');
  exchange<Cobrin_BULK_SEND_VERIFY_TEST, Cobrin_BULK_RECV_VERIFY_TEST>('A', 'V');
  exchange<Cobrin_BULK_SEND_USB_RECONNECT, Cobrin_BULK_RECV_USB_RECONNECT>('A', 'W');
  exchange<Cobrin_BULK_SEND_ENCODER_CHECK, Cobrin_BULK_RECV_ENCODER_CHECK>('A', 'X');
  exchange<Cobrin_BULK_SEND_FAN_MOTOR_CHECK, Cobrin_BULK_RECV_FAN_MOTOR_CHECK>('A', 'Y');
  exchange<Cobrin_BULK_SEND_MEMORY_DUMP, Cobrin_BULK_RECV_MEMORY_DUMP>('A', 'Z');
  exchange<Cobrin_BULK_SEND_CIS_LED_ON, Cobrin_BULK_RECV_CIS_LED_ON>('A', 'a');
  exchange<Cobrin_BULK_SEND_CIS_VERIFY, Cobrin_BULK_RECV_CIS_VERIFY>('A', 'e');
  command<Cobrin_BULK_SEND_UNKNOWN_COMMAND>('A');
  unsaved<Cobrin_BULK_RECV_NEW_COMMAND>('A');
}

int CQelCobrin_Data::decoded(const Row& answer, IDeSerializer&) {
  const std::type_info& record = *answer.record->type;
  if (record == typeid(Cobrin_BULK_RECV_CIS_VERIFY)) get<Cobrin_BULK_RECV_CIS_VERIFY>().gatherInto(verifyResult_);
  if (record == typeid(Cobrin_BULK_RECV_IMAGEUPLOAD0) || record == typeid(Cobrin_BULK_RECV_IMAGEUPLOAD1))
    message_loop::postToMain({kImageCame});
  return 1;
}
