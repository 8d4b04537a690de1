#include "QelTestModule/framework/validation-protocols/yandro/yandro_data.h"

CQelYandro_Data::CQelYandro_Data() {
  exchange<Yandro_CTRL_SEND_REBOOT, Yandro_CTRL_RECV_REBOOT>(0x40);
  exchange<Yandro_SEND_DOWNLOAD, Yandro_RECV_DOWNLOAD>('A', 'D');
  command<Yandro_SEND_UPLOAD>('A', 'F');
  answer<Yandro_RECV_UPLOAD_RESULT>('A', 'F', {0x21});
  answer<Yandro_RECV_UPLOAD_50>('A', 'F', {0x22, 0x23});
  answer<Yandro_RECV_UPLOAD_EACHNOTE>('A', 'F', {0x25, 0x26});
  answer<Yandro_RECV_UPLOAD_TRANS_LOG>('A', 'F', {0x30});
  exchange<Yandro_SEND_SERIAL_NUMBER, Yandro_RECV_SERIAL_NUMBER>('A', 'U');
  exchange<Yandro_SEND_VERSIONREAD, Yandro_RECV_VERSIONREAD>('A', 'V');
  exchange<Yandro_SEND_INITSET, Yandro_RECV_INITSET>('A', 'W');
  exchange<Yandro_SEND_ENCODER_VERIFY, Yandro_RECV_ENCODER_VERIFY>('A', 'X');
}
