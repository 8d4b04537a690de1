// An outer shutter that comes with a library of its own. The library says when it has no connection to its shutter;
// then one is opened and the call is made once more. Its other codes pass through as results.
//
// Any thread may call: one call at a time reaches the library.
#pragma once

#include "device-control/recycler/commands/outer_shutter.h"
#include "platform/dynamic_library.h"

class CQelShutterControl final : public OuterShutter {
 public:
  explicit CQelShutterControl(const CQelVornProperty& options, std::string_view library = "QelShutterControl.DLL");
  ~CQelShutterControl() override;

  bool IsDllLoaded() const { return bound_; }  // without it each operation gives kInternalError
  int OpenOutterShutter();
  int CloseOutterShutter();
  int OutterShutterSensor(OuterSensors& sensors);
  int OutterShutterReset();
  int OutterShutterVersion();

  OuterKind kind() const override { return OuterKind::Library; }
  int open(bool) override { return OpenOutterShutter(); }
  int close() override { return CloseOutterShutter(); }
  int check() override { return 0; }  // no version of it asks for a check
  std::optional<OuterSensors> sensors() override;
  int reset(bool) override { return OutterShutterReset(); }
  int readVersion() override { return OutterShutterVersion(); }

 private:
  struct Entries {
    int (*SHUTTER_OpenConnection)(int port, int baudRate);
    int (*SHUTTER_CloseConnection)();
    int (*SHUTTER_Initialize)();
    int (*SHUTTER_GetFirmwareVersion)(char* version);  // room for 20 characters
    int (*SHUTTER_GetDllVersion)(char* version);
    int (*SHUTTER_OpenShutter)();
    int (*SHUTTER_CloseShutter)();
    int (*SHUTTER_GetStatus)(int* status);
  };

  void LoadDLLFile(std::string_view name);
  template <class Operation>
  int guarded(std::string_view name, Operation operation);
  template <class Call>
  int reconnecting(Call call);
  int OpenShutterConnection();
  int CloseShutterConnection();
  int move(std::string_view name, int (*entry)(), int& status);
  int readStatus(int& status);

  const CQelVornProperty& options_;
  DynamicLibrary library_;
  Entries entries_{};
  bool bound_ = false;

  std::mutex mutex_;    // guards the library and what follows
  bool active_ = true;  // false after a connection that failed: further attempts leave no lines in the trace
  int lastSensorResult_ = 0;
};
