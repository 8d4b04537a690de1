// The USB transport as the engine calls it: a library that is loaded by name.
#pragma once

#include <string>

#include "QelTestModule/usb/qel_usb.h"
#include "platform/dynamic_library.h"

class UsbTransport {
 public:
  // False, and `why` tells it: there is no such library, or it lacks a function.
  bool load(std::string& why);
  void unload() { *this = {}; }
  explicit operator bool() const { return static_cast<bool>(library_); }

  decltype(&QelUSB_Init) init = nullptr;
  decltype(&QelUSB_Final) final = nullptr;
  decltype(&QelUSB_Attach) attach = nullptr;
  decltype(&QelUSB_Detach) detach = nullptr;
  decltype(&QelUSB_SetOption) setOption = nullptr;
  decltype(&QelUSB_Write_Ctrl_Ex) writeControl = nullptr;
  decltype(&QelUSB_Write_Bulk_Ex) writeBulk = nullptr;
  decltype(&QelUSB_Read_Ex) read = nullptr;
  decltype(&QelUSB_GetFailure) failure = nullptr;

 private:
  template <class Function>
  void bind(Function*& function, const char* name);

  DynamicLibrary library_;
  std::string missing_;
};
