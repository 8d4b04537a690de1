// The toolkit's serial transport: eleven C functions that its callers bind by name.
//
// A program attaches a device to a port and writes whole frames (platform/serial_frame.h). What happens to each comes
// as records: for every record the device's window gets one message WM_SERIAL_NOTIFY with the handle, and the program
// then reads one. A good exchange is START, SEND, RECV, END. The next command leaves only when the program has read
// the RECV or MESSAGE of the one before. END alone says nothing: it also follows a time-out.
//
// A frame that pays notes out ('C', 'D', 'R') is written once; others up to three times, while the device is silent.
// When a MESSAGE ends a payout that was sent, the device may have paid all the same: only a RECV tells what it did.
// An answer that may be that of an earlier command isn't taken for a payout's; only three troubles in a row on the line
// can hide whose it is. So after a time-out (22), a failed write (10) or a broken answer (11) ask for the status before
// the next one.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "QelTestModule/framework/base/protocol/comm_log.h"
#include "platform/bytes.h"

constexpr std::uint32_t WM_SERIAL_NOTIFY = 0x9001;

enum QelSerialNotify : Byte {
  NOTIFY_OPEN = 1,
  NOTIFY_CLOSE = 2,
  NOTIFY_SEND = 3,     // with the bytes that were written
  NOTIFY_RECV = 4,     // with the reply
  NOTIFY_MESSAGE = 5,  // something failed; `errorCode` tells what
  NOTIFY_SESSION_START = 6,
  NOTIFY_SESSION_END = 7,
};

enum QelSerialError : int {
  kSerialWriteFailed = 10,
  kSerialReadFailed = 11,  // what came is no answer, or broke off
  kSerialOpenFailed = 12,
  kSerialAckFailed = 19,  // the reply follows all the same
  kSerialEnqFailed = 20,
  kSerialTooLong = 21,
  kSerialTimeOut = 22,
  kSerialNotSecure = 23,  // the command could not be sealed, or its reply not opened
};

// A command, or a result. Those of an exchange have its command byte and header, but for START.
struct QelSERIAL_DLL_DATA {
  long handle = 0;
  Byte notifyType = 0;
  Byte command = 0;
  std::array<Byte, 3> header{};  // the caller's own, for the log and the results; it doesn't go over the line
  std::vector<Byte> data = {};
  int errorCode = 0;
  int value = 0;  // errno of a failed open or write
};

// All give 0, or -1 for a failure. Devices are named by handles 1, 2, 3 and so on; none is given twice.
extern "C" {

int QelSERIAL_Init();  // neither this nor the next is needed
int QelSERIAL_Final();

// A port that can't be opened is no failure here: the first record tells it. `log` may be null; it outlives the device.
// The time-out, else 3,000 ms, is that of a device that sends nothing at all.
int QelSERIAL_Attach(long* handle, const char* device, const char* serialNumber, int port, std::uint32_t rate,
                     int window, IQelSerialLog* log);
int QelSERIAL_AttachEx(long* handle, const char* device, const char* serialNumber, int port, std::uint32_t rate,
                       int window, IQelSerialLog* log, std::uint32_t timeOut);
int QelSERIAL_Detach(long handle);
int QelSERIAL_Open(long handle, int port, std::uint32_t rate);
int QelSERIAL_Close(long handle);

// Queues a handshake, if the settings ask for encryption. A RECV with the command 0xC2 confirms it. From its beginning
// on, commands other than 'S', 'U' and 'V' leave sealed or not at all. Before `CTmDataModel::LoadFile` no setting asks
// for it: then this opens no channel, and payouts leave in the clear.
int QelSERIAL_Crypto_Init(const long* handle);

int QelSERIAL_WriteData(const QelSERIAL_DLL_DATA* command);
// Of the device whose handle is in `result`. -1: there is none. A record without data leaves those of `result` alone.
int QelSERIAL_ReadData(QelSERIAL_DLL_DATA* result);
int QelSERIAL_GetErrorString(char* text, int size, int code);
}
