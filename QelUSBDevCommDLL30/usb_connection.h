// The way to one device on the USB bus: its port, who holds the bulk pipes, and how it comes back after trouble. What a
// command is and whether its answer is right, UsbDevice knows.
//
// usb_connection.cpp: port and recovery ladder. endpoint_reset.cpp: devices that reset their own endpoint.
#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "QelUSBDevCommDLL30/comm_trace.h"
#include "QelUSBDevCommDLL30/device_profile.h"
#include "QelUSBDevCommDLL30/frames.h"
#include "QelUSBDevCommDLL30/waits.h"
#include "platform/usb_port.h"

class UsbConnection {
 public:
  using Time = std::chrono::milliseconds;
  enum class Fault { None, Request, NoByte, DriverError, Length, Echo };  // of a control request

  UsbConnection(std::string_view name, const DeviceProfile& profile, DeviceClass deviceClass);

  // Reads the settings and looks for the device.
  bool open();
  void close() { setPort(nullptr); }
  bool reopen();
  void awaitReturn(const Deadline& end);  // looks for the device until it is back or the time is over
  // Grows with each opening, and when another process used the device.
  unsigned openings() const { return openings_; }
  void noteUseElsewhere() { ++openings_; }

  // A whole command has looked for it in vain. Until it is back, each later one looks once: together they would wait
  // for minutes.
  bool isStillAbsent() { return soughtInVain_ && !port_ && !reopen(); }
  void noteFailure() { soughtInVain_ = !port_; }

  // The port with the bulk pipes, which are given back at the end of the call. Null: it is absent, or another process
  // has them.
  UsbPort* claim();
  void release();

  static Fault request(UsbPort* port, const ControlFrame& frame, std::span<Byte> answer);
  Fault request(const ControlFrame& frame, std::span<Byte> answer) const { return request(port_.get(), frame, answer); }
  std::shared_ptr<UsbPort> port() const;  // for a thread without the device's lock
  void explain(Fault fault, const ControlFrame& frame, std::span<const Byte> answer) const;
  void noteGoodAnswer() { ladderStep_ = 0; }
  // Behind a control request that failed: one step of the recovery ladder for each driver error in a row.
  void repair(Fault fault, Time pause);
  void repairShutter(Fault fault);

  // With the endpoint reset armed, class CQelUsb6 takes one answer for each request and no more.
  bool resetsItself() const { return settings_.armsReset && deviceClass_ == DeviceClass::Usb6; }
  bool resetsLikeShutter() const { return settings_.armsReset && deviceClass_ == DeviceClass::Usb5; }
  bool pollsArmReset() const { return resetsItself() && profile_.resetCommand == kSensorPoll; }
  Bytes<3> resetDetail() const;
  void awaitEndpointReset();

  const std::string& name() const { return name_; }
  const DeviceProfile& profile() const { return profile_; }
  DeviceClass deviceClass() const { return deviceClass_; }
  const DeviceSettings& settings() const { return settings_; }
  const DeviceTrace& trace() const { return trace_; }

 private:
  void setPort(std::shared_ptr<UsbPort> port);
  void climbLadder();
  void armEndpointReset();

  const std::string name_;
  const DeviceProfile& profile_;
  const DeviceClass deviceClass_;
  const DeviceTrace trace_;

  DeviceSettings settings_;
  mutable std::mutex portMutex_;  // another thread may take the port
  std::shared_ptr<UsbPort> port_;
  unsigned openings_ = 0;
  bool claimed_ = false;
  bool soughtInVain_ = false;
  std::string tracedAbsence_;  // each reason once, not at each try
  unsigned ladderStep_ = 0;    // until a good control answer
};
