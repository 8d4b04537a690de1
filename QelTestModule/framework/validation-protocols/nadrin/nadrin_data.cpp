#include "QelTestModule/framework/validation-protocols/nadrin/nadrin_data.h"

CQelNadrin_Data::CQelNadrin_Data() {
  exchange<Nadrin_BULK_SEND_EPDOWNLOAD, Nadrin_BULK_RECV_EPDOWNLOAD>('A', 'D');
  command<Nadrin_BULK_SEND_IMAGEUPLOAD>('A', 'F');
  answer<Nadrin_BULK_RECV_IMAGEUPLOAD0>('A', 'F', {1});
  answer<Nadrin_BULK_RECV_IMAGEUPLOAD1>('A', 'F', {3});
  answer<Nadrin_BULK_RECV_IMAGEUPLOAD2>('A', 'F', {4});
  answer<Nadrin_BULK_RECV_IMAGEUPLOAD3>('A', 'F', {5});
  command<Nadrin_BULK_SEND_IMAGEUPLOAD_SUPPLY>('A', 'H');
  answer<Nadrin_BULK_RECV_IMAGEUPLOAD_SUPPLY0>('A', 'H', {1});
  answer<Nadrin_BULK_RECV_IMAGEUPLOAD_SUPPLY1>('A', 'H', {3});
  exchange<Nadrin_BULK_SEND_VERSION_READ, Nadrin_BULK_RECV_VERSION_READ>('A', 'J');
  exchange<Nadrin_BULK_SEND_LOG_UPLOAD, Nadrin_BULK_RECV_LOG_UPLOAD>('A', 'L');
}
