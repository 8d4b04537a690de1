#include "QelTestModule/framework/validation-protocols/hestle/hestle_data.h"

CQelHestle_Data::CQelHestle_Data() {
  exchange<Hestle_BULK_SEND_EPDOWNLOAD, Hestle_BULK_RECV_EPDOWNLOAD>('A', 'D');
  command<Hestle_BULK_SEND_IMAGEUPLOAD>('A', 'F');
  answer<Hestle_BULK_RECV_IMAGEUPLOAD0>('A', 'F', {1});
  answer<Hestle_BULK_RECV_IMAGEUPLOAD1>('A', 'F', {3});
  answer<Hestle_BULK_RECV_IMAGEUPLOAD2>('A', 'F', {4});
  answer<Hestle_BULK_RECV_IMAGEUPLOAD3>('A', 'F', {5});
  answer<Hestle_BULK_RECV_IMAGEUPLOAD_MICR_ALL>('A', 'F', {6});
  command<Hestle_BULK_SEND_IMAGEUPLOAD_SUPPLY>('A', 'H');
  answer<Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY0>('A', 'H', {1});
  answer<Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY1>('A', 'H', {3});
  answer<Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY2>('A', 'H', {4});
  answer<Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY3>('A', 'H', {5});
  answer<Hestle_BULK_RECV_IMAGEUPLOAD_SUPPLY_MICR_ALL>('A', 'H', {6});
  exchange<Hestle_BULK_SEND_VERSION_READ, Hestle_BULK_RECV_VERSION_READ>('A', 'J');
  exchange<Hestle_BULK_SEND_LOG_UPLOAD, Hestle_BULK_RECV_LOG_UPLOAD>('A', 'L');
  command<Hestle_BULK_SEND_OPERATING_IMAGEUPLOAD>('A', 'O');
  answer<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD0>('A', 'O', {1});
  answer<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD1>('A', 'O', {3});
  answer<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD2>('A', 'O', {4});
  answer<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD3>('A', 'O', {5});
  answer<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD_MICR_ALL>('A', 'O', {6});
  answer<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD_SINGLE_ALL>('A', 'O', {7});
  answer<Hestle_BULK_RECV_OPERATING_IMAGEUPLOAD_JPEG>('A', 'O', {8});
  exchange<Hestle_CTRL_SEND_REBOOT, Hestle_CTRL_RECV_REBOOT>('Q');
}
