#include "QelTestModule/framework/validation-protocols/ostrel/ostrel_data.h"

CQelOstrel_Data::CQelOstrel_Data() {
  exchange<Ostrel_CTRL_SEND_REBOOT, Ostrel_CTRL_RECV_REBOOT>(0x40);
  exchange<Ostrel_CTRL_SEND_BUFFER_CLEAR, Ostrel_CTRL_RECV_BUFFER_CLEAR>('C');
  exchange<Ostrel_BULK_SEND_SHADING_CIS_SHADING, Ostrel_BULK_RECV_SHADING_CIS_SHADING>('A', 'C', {0x81});
  exchange<Ostrel_BULK_SEND_SHADING_CIS_CALIBRATION, Ostrel_BULK_RECV_SHADING_CIS_CALIBRATION>('A', 'C', {0x82});
  exchange<Ostrel_BULK_SEND_SHADING_LED_ONTIME, Ostrel_BULK_RECV_SHADING_LED_ONTIME>('A', 'C', {0x83});
  exchange<Ostrel_BULK_SEND_SHADING_BC_READY, Ostrel_BULK_RECV_SHADING_BC_READY>('A', 'C', {0x84});
  exchange<Ostrel_BULK_SEND_SHADING_DOUBLE_CALIBRATION, Ostrel_BULK_RECV_SHADING_DOUBLE_CALIBRATION>('A', 'C', {0x88});
  exchange<Ostrel_BULK_SEND_SHADING_ENTRANCE_SENSOR, Ostrel_BULK_RECV_SHADING_ENTRANCE_SENSOR>('A', 'C', {0x89});
  exchange<Ostrel_BULK_SEND_SHADING_ENCODER_QC, Ostrel_BULK_RECV_SHADING_ENCODER_QC>('A', 'C', {0x8A});
  exchange<Ostrel_BULK_SEND_DOWNLOAD, Ostrel_BULK_RECV_DOWNLOAD>('A', 'D');
  command<Ostrel_BULK_SEND_UPLOAD>('A', 'F');
  answer<Ostrel_BULK_RECV_UPLOAD_SAMPLING_RESULT>('A', 'F', {0x21});
  answer<Ostrel_BULK_RECV_UPLOAD_SAMPLING_DATA>('A', 'F', {0x22, 0x23});
  answer<Ostrel_BULK_RECV_UPLOAD_CALIBRATION_DATA>('A', 'F', {0x25});
  exchange<Ostrel_BULK_SEND_UNIT_SERIAL_NUMBER, Ostrel_BULK_RECV_UNIT_SERIAL_NUMBER>('A', 'U');
  command<Ostrel_BULK_SEND_VERSION_READ>('A', 'V');
  answer<Ostrel_BULK_RECV_VERSION_READ_SINGLE>('A', 'V', {0});
  answer<Ostrel_BULK_RECV_VERSION_READ_MULTI>('A', 'V', {0x10});
}
