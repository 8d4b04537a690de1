// What a Ferow bill checker and the toolkit say to each other. No answer depends on its status.
#pragma once

#include "QelTestModule/framework/validation-protocols/ferow_family.h"

struct Ferow_CTRL_SEND_HEAD : TM_CTRL_SEND_HEAD {};
struct Ferow_CTRL_RECV_HEAD : Bytes<15> {};

// Commands

struct Ferow_BULK_SEND_EPDOWNLOAD : FerowDownload {};
struct Ferow_BULK_SEND_IMAGEUPLOAD : Ferow_BULK_SEND_HEAD {};
struct Ferow_BULK_SEND_LOG_UPLOAD : Ferow_BULK_SEND_HEAD {};
struct Ferow_BULK_SEND_VERSION_READ : FerowCommand<32> {};
struct Ferow_BULK_SEND_USB_RECONNECT : FerowCommand<512> {};

// Answers

struct Ferow_DB_INFO : Bytes<10> {};
using Ferow_IMAGE_SINGLE_UPLOAD = ImageAndBlocks;
using Ferow_IMAGE_FULL_UPLOAD = std::vector<SerialImage>;

struct Ferow_BULK_RECV_EPDOWNLOAD : FerowAnswer<512> {};
struct Ferow_BULK_RECV_VERSION_READ : FerowAnswer<512> {};
struct Ferow_BULK_RECV_USB_RECONNECT : FerowAnswer<504> {};
struct Ferow_BULK_RECV_IMAGEUPLOAD0 : FerowImageHead {};
struct Ferow_BULK_RECV_IMAGEUPLOAD1 : FerowNote<Gate::None, 376> {};
struct Ferow_BULK_RECV_IMAGEUPLOAD2 : FerowSerials<Gate::None> {};
struct Ferow_BULK_RECV_IMAGEUPLOAD3 : FerowRecognitionImage {};
struct Ferow_BULK_RECV_LOG_UPLOAD : FerowLog<Gate::None> {};
