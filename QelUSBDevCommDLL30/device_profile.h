// What differs between devices, by their logical names: one row each. Nothing else compares device names.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "QelUSBDevCommDLL30/dev_comm.h"
#include "platform/usb_port.h"

enum class DeviceClass {
  Usb1,    // the oldest protocol: short heads, no sequence ids, no checksums
  Usb2,    // the common one
  Usb3,    // without checksums
  Usb5,    // USB outer shutter: resets its own endpoint when asked to at connect
  Usb6,    // resets its own endpoint, asked to by each sensor poll or at connect
  Serial,  // outer shutter on a serial line
};
std::string_view classNameOf(DeviceClass deviceClass);

struct DeviceProfile {
  enum class Crc { WhenSet, UnlessUnset, Always };

  std::string_view name;  // empty: every other device
  DeviceClass deviceClass = DeviceClass::Usb2;
  char resetCommand = 'P';                // class Usb6: the command class that arms the endpoint reset
  std::chrono::milliseconds firmware{0};  // wait after firmware, whatever the settings say; 0: as they say
  Crc crc = Crc::WhenSet;
  bool firmwareCrc = false;
  bool asksAgain = true;              // read-previous requests and id checks, unless the settings say otherwise
  bool resynchronises = true;         // learns the device's last sequence id before the first command
  std::uint16_t longestControl = 64;  // bytes of a control answer
  bool pollWithParameters = false;    // class 'P' carries parameters like 'C'
  StatusRules statuses = {};
  std::string_view busy = "B";          // statuses of a device that still works on its answer
  std::string_view sendAgainCode = "";  // status 'F' with this error code asks for the command once more
  bool expandByte = false;              // byte 6 of the head carries the expand configuration
  bool pausesBetweenTries = false;      // of commands of class 'A'
  bool alwaysRandom = false;            // secure messages carry the device's random number also without host identity
  bool refusalIsCommunication = false;  // a refused host identity counts as a communication error
  std::string_view log = "";            // set of the communication log; empty: as the settings say
  std::string_view slowAnswers = "";    // commands whose answers may be asked for during `dwResendTimeout`
  std::string_view sealedOnce = "";     // commands that take notes out of cassettes; docs/keys.md tells why
};

const DeviceProfile& profileOf(std::string_view name);

// The class that a type text asks for, else the profile's.
DeviceClass deviceClassFor(const DeviceProfile& profile, const char* typeText);

// Key of a device's settings.
std::string deviceKey(std::string_view name);

// Every device for which the settings name USB ids.
std::vector<UsbDeviceRow> usbDeviceTable();

// The settings of a USB device as each connect reads them, with the rules of its profile applied.
struct DeviceSettings {
  using Time = std::chrono::milliseconds;

  std::vector<UsbId> usbIds;
  Time afterFirmware{10'000};   // before the device is looked for again
  Time timeout{255'000};        // of commands that name none
  Time slowAnswer{700'000};     // see DeviceProfile::slowAnswers
  Time beforeAskingAgain{500};  // also while the device is busy
  Time betweenTries{6'000};     // see DeviceProfile::pausesBetweenTries
  bool readPrevious = true;
  bool checkSequenceId = true;
  bool crc = false;
  Time endpointReset{10'000};  // silence after which the device resets its endpoint
  bool armsReset = false;

  static DeviceSettings read(const DeviceProfile& profile, DeviceClass deviceClass, std::string_view name);
};

// How the frames of a device are kept in its communication log.
struct LogRules {
  std::string log;       // the set of files; empty: none
  std::string key = {};  // of its settings
  int headSize = 64;
  bool isRecorded = true;
  bool isRecycler = false;      // letter and sub-type of a command stand in its body
  int firstSubType = 0;         // the device counts from here
  char logCommand = 'L';        // its answers are typed by the sub-type
  bool logHasOwnError = false;  // and named by their own error code
  bool keepsPictures = false;

  static LogRules of(std::string_view device);
};
