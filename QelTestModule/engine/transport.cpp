#include "QelTestModule/engine/transport.h"

#include <atomic>
#include <system_error>
#include <utility>

#include "QelTestModule/serial/qel_serial.h"
#include "platform/text.h"

namespace {

class UsbTransport final : public Transport {
 public:
  UsbTransport() : Transport("QelUsb") {}

  bool attach(const Attachment& unit, long& handle) override {
    constexpr int kRememberDevice = 4;
    auto* log = dynamic_cast<IQelUsbLog*>(unit.log);
    return attach_(&handle, unit.device.c_str(), unit.serialNumber.c_str(), unit.window, log) == 0 &&
           setOption_(handle, kRememberDevice, 0) == 0;
  }
  void detach(long handle) override { detach_(handle); }
  bool end() override { return final_() == 0; }

  bool write(Record& command) override { return (command.CtrlMI == 'A' ? writeBulk_ : writeControl_)(&command) == 0; }
  bool read(const Message& message, Record& result) override {
    return message.number == WM_USB_NOTIFY && read_(&result) == 0;
  }
  bool announcesSeveral() const override { return true; }
  std::string failure(long handle) const override {
    std::string why;
    failure_(handle, &why);
    return why;
  }

 private:
  bool start() override { return init_() == 0; }

  decltype(&QelUSB_Init) init_ = bind<decltype(QelUSB_Init)>("QelUSB_Init");
  decltype(&QelUSB_Final) final_ = bind<decltype(QelUSB_Final)>("QelUSB_Final");
  decltype(&QelUSB_Attach) attach_ = bind<decltype(QelUSB_Attach)>("QelUSB_Attach");
  decltype(&QelUSB_Detach) detach_ = bind<decltype(QelUSB_Detach)>("QelUSB_Detach");
  decltype(&QelUSB_SetOption) setOption_ = bind<decltype(QelUSB_SetOption)>("QelUSB_SetOption");
  decltype(&QelUSB_Write_Ctrl_Ex) writeControl_ = bind<decltype(QelUSB_Write_Ctrl_Ex)>("QelUSB_Write_Ctrl_Ex");
  decltype(&QelUSB_Write_Bulk_Ex) writeBulk_ = bind<decltype(QelUSB_Write_Bulk_Ex)>("QelUSB_Write_Bulk_Ex");
  decltype(&QelUSB_Read_Ex) read_ = bind<decltype(QelUSB_Read_Ex)>("QelUSB_Read_Ex");
  decltype(&QelUSB_GetFailure) failure_ = bind<decltype(QelUSB_GetFailure)>("QelUSB_GetFailure");
};

// The line has no ids, and a busy device can keep an exchange alive for longer than the engine waits. So the number of
// the command travels in a header byte that nobody reads, and its late end can't count for the next command.
class SerialTransport final : public Transport {
 public:
  SerialTransport() : Transport("QelSerial") {}

  bool attach(const Attachment& unit, long& handle) override {
    auto* log = dynamic_cast<IQelSerialLog*>(unit.log);
    return attach_(&handle, unit.device.c_str(), unit.serialNumber.c_str(), unit.port, unit.rate, unit.window, log) ==
           0;
  }
  void detach(long handle) override { detach_(handle); }

  bool write(Record& command) override {
    number_ = command.value;
    const QelSERIAL_DLL_DATA frame{.handle = command.handle,
                                   .command = command.BulkMI,
                                   .header = {command.SC[0], 0, tagOf(command.value)},
                                   .data = std::move(command.bulkData)};
    return write_(&frame) == 0;
  }

  bool read(const Message& message, Record& result) override {
    QelSERIAL_DLL_DATA record{.handle = static_cast<long>(message.first)};
    if (message.number != WM_SERIAL_NOTIFY || read_(&record) != 0) return false;
    const bool failed = record.notifyType == NOTIFY_MESSAGE;
    if (failed || record.notifyType == NOTIFY_SESSION_START) error_ = record.errorCode, systemError_ = record.value;
    const int number = number_;
    result = {.handle = record.handle,
              .notifyType = record.notifyType,  // both transports number the kinds alike, but not the errors
              .CtrlMI = record.notifyType == NOTIFY_RECV ? Byte{'A'} : Byte{0},
              .BulkMI = record.command,
              .SC = {record.header[0]},
              .bulkData = std::move(record.data),
              .errorCode = failed ? kUsbExchangeFailed : 0,
              .value = record.header[2] == tagOf(number) ? number : 0};
    return true;
  }
  bool announcesSeveral() const override { return false; }

  std::string failure(long) const override {
    if (error_ == 0) return {};
    const auto cause = systemError_ == 0 ? "" : ": " + std::generic_category().message(systemError_);
    return formatted("error %d of the serial line%s", error_.load(), cause);
  }

 private:
  static Byte tagOf(int number) { return static_cast<Byte>(number % 255 + 1); }

  decltype(&QelSERIAL_Attach) attach_ = bind<decltype(QelSERIAL_Attach)>("QelSERIAL_Attach");
  decltype(&QelSERIAL_Detach) detach_ = bind<decltype(QelSERIAL_Detach)>("QelSERIAL_Detach");
  decltype(&QelSERIAL_WriteData) write_ = bind<decltype(QelSERIAL_WriteData)>("QelSERIAL_WriteData");
  decltype(&QelSERIAL_ReadData) read_ = bind<decltype(QelSERIAL_ReadData)>("QelSERIAL_ReadData");
  std::atomic<int> number_ = 0;  // of the last command
  std::atomic<int> error_ = 0, systemError_ = 0;
};

}  // namespace

std::unique_ptr<Transport> Transport::load(bool serial, std::string& why) {
  std::unique_ptr<Transport> transport;
  if (serial)
    transport = std::make_unique<SerialTransport>();
  else
    transport = std::make_unique<UsbTransport>();

  if (!transport->library_)
    why = transport->library_.why();
  else if (!transport->missing_.empty())
    why = "it has no function " + transport->missing_;
  else if (!transport->start())
    why = "it doesn't start";
  else
    return transport;
  why = formatted("Unable to load %s: %s", serial ? "QELSERIAL.DLL" : "QELUSB.DLL", why);
  return nullptr;
}
