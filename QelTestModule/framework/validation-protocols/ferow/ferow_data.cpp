#include "QelTestModule/framework/validation-protocols/ferow/ferow_data.h"

CQelFerow_Data::CQelFerow_Data() {
  exchange<Ferow_BULK_SEND_EPDOWNLOAD, Ferow_BULK_RECV_EPDOWNLOAD>('A', 'D');
  command<Ferow_BULK_SEND_IMAGEUPLOAD>('A', 'F');
  answer<Ferow_BULK_RECV_IMAGEUPLOAD0>('A', 'F', {1, 7});
  answer<Ferow_BULK_RECV_IMAGEUPLOAD1>('A', 'F', {3, 8, 0x13});
  answer<Ferow_BULK_RECV_IMAGEUPLOAD2>('A', 'F', {4});
  answer<Ferow_BULK_RECV_IMAGEUPLOAD3>('A', 'F', {5});
  exchange<Ferow_BULK_SEND_VERSION_READ, Ferow_BULK_RECV_VERSION_READ>('A', 'J');
  exchange<Ferow_BULK_SEND_LOG_UPLOAD, Ferow_BULK_RECV_LOG_UPLOAD>('A', 'L');
  exchange<Ferow_BULK_SEND_USB_RECONNECT, Ferow_BULK_RECV_USB_RECONNECT>('A', 'W');
  exchange<Ferow_CTRL_SEND_HEAD, Ferow_CTRL_RECV_HEAD>('Q');
}
