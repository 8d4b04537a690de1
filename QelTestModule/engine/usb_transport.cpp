#include "QelTestModule/engine/usb_transport.h"

template <class Function>
void UsbTransport::bind(Function*& function, const char* name) {
  function = library_.symbol<Function>(name);
  if (!function && missing_.empty()) missing_ = name;
}

bool UsbTransport::load(std::string& why) {
  library_ = DynamicLibrary("QelUsb");
  if (!library_) {
    why = library_.why();
    return false;
  }
  bind(init, "QelUSB_Init");
  bind(final, "QelUSB_Final");
  bind(attach, "QelUSB_Attach");
  bind(detach, "QelUSB_Detach");
  bind(setOption, "QelUSB_SetOption");
  bind(writeControl, "QelUSB_Write_Ctrl_Ex");
  bind(writeBulk, "QelUSB_Write_Bulk_Ex");
  bind(read, "QelUSB_Read_Ex");
  bind(failure, "QelUSB_GetFailure");
  if (missing_.empty()) return true;
  why = "it has no function " + missing_;
  unload();
  return false;
}
