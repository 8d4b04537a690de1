#include "QelTestModule/framework/dispenser-protocols/tolvar/tolvar_data.h"

CQelTolvar_Data::CQelTolvar_Data() {
  savesAnswers_ = true;
  exchange<Tolvar_CTRL_SEND_BULK, Tolvar_CTRL_RECV_BULK>('A', 0);
  exchange<Tolvar_CTRL_SEND_RETRY, Tolvar_CTRL_RECV_RETRY>('B');
  exchange<Tolvar_CTRL_SEND_REBOOT, Tolvar_CTRL_RECV_REBOOT>('Q');
  exchange<Tolvar_CTRL_SEND_SENSORPOLL, Tolvar_CTRL_RECV_SENSORPOLL>('P');

  exchange<Tolvar_BULK_SEND_VERSION_READ, Tolvar_BULK_RECV_VERSION_READ>('A', 'J');
  exchange<Tolvar_BULK_SEND_EPDOWNLOAD, Tolvar_BULK_RECV_EPDOWNLOAD>('A', 'D');
  exchange<Tolvar_BULK_SEND_LOG_UPLOAD, Tolvar_BULK_RECV_LOG_UPLOAD>('A', 'L');
  command<Tolvar_BULK_SEND_OPERATING_IMAGEUPLOAD>('A', 'O');
  answer<Tolvar_BULK_RECV_OPERATING_IMAGEUPLOAD0>('A', 'O', {1});
  answer<Tolvar_BULK_RECV_OPERATING_IMAGEUPLOAD1>('A', 'O', {2});
  exchange<Tolvar_BULK_SEND_SERIAL_NUMBER, Tolvar_BULK_RECV_SERIAL_NUMBER>('A', 'U');
  exchange<Tolvar_BULK_SEND_USB_RECONNECT, Tolvar_BULK_RECV_USB_RECONNECT>('A', 'W');
}
