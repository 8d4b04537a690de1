// The toolkit's USB transport: nine C functions that its callers bind by name.
//
// A program attaches devices by name; each is served by a thread of its own, which looks for it on the bus and runs
// one command after another. All results go into one queue. For each of them the device's window gets the message
// WM_USB_NOTIFY with the kind of result; the program then reads the queue until it is empty.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "QelTestModule/framework/base/protocol/comm_log.h"
#include "platform/bytes.h"

constexpr std::uint32_t WM_USB_NOTIFY = 0x8001;

// Kinds of results.
enum QelUsbNotify : Byte {
  kUsbOpened = 1,
  kUsbClosed = 2,
  kUsbSent = 3,
  kUsbReply = 4,
  kUsbMessage = 5,  // the command failed; `errorCode` tells why
  kUsbBegun = 6,
  kUsbEnded = 7,
};

// Of a message.
enum QelUsbError : int {
  kUsbExchangeFailed = 1,  // QelUSB_GetFailure and the toolkit log say where
  kUsbC1Refused = 18,      // "C1 Certification failed"
  kUsbC2Refused = 19,      // "C2 Certification failed"
};

// A command, or a result with the key of its command.
struct QelUSB_DLL_DATA_EX {
  long handle = 0;
  Byte notifyType = 0;
  Byte CtrlMI = 0;  // control message id, 'A': the bulk data is sent; else there is only a control request
  Byte BulkMI = 0;
  std::array<Byte, 3> SC{};
  std::vector<Byte> controlData = {};
  std::vector<Byte> bulkData = {};
  int errorCode = 0;
  int value = 0;  // the caller's own; it comes back with each result of the command
};

#define QEL_EXPORT __attribute__((visibility("default")))

// All give 0, or -1 for a failure. Devices are named by handles 1, 2, 3 and so on; none is given twice.
extern "C" {

QEL_EXPORT int QelUSB_Init();
QEL_EXPORT int QelUSB_Final();  // detaches what is left

// `log` may be null; it outlives the device.
QEL_EXPORT int QelUSB_Attach(long* handle, const char* device, const char* serialNumber, int window, IQelUsbLog* log);
QEL_EXPORT int QelUSB_Detach(long handle);
// 1: sensor polling on or off, 2: its interval in ms, 4: remember the connected device.
QEL_EXPORT int QelUSB_SetOption(long handle, int option, int value);

// 0: the device took the command and its buffers with it, for images are large; its results follow. A command that
// still runs is given up for a new one.
QEL_EXPORT int QelUSB_Write_Ctrl_Ex(QelUSB_DLL_DATA_EX* command);
QEL_EXPORT int QelUSB_Write_Bulk_Ex(QelUSB_DLL_DATA_EX* command);
QEL_EXPORT int QelUSB_Read_Ex(QelUSB_DLL_DATA_EX* result);  // -1: the queue is empty

// For people: why its last command failed, and why the device is not open. Empty when all is well.
QEL_EXPORT int QelUSB_GetFailure(long handle, std::string* why);
}
