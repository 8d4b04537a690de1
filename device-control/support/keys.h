// Keys of the settings store that belong to the device-control process.
#pragma once

#include <string_view>

namespace keys {

inline constexpr std::string_view kVorn = "SOFTWARE\\ATM\\DevInfo\\Vorn";
inline constexpr std::string_view kCommon = "SOFTWARE\\ATM\\DevInfo\\Vorn\\COMMON";
inline constexpr std::string_view kMappingKey = "SOFTWARE\\ATM\\DevInfo\\Vorn\\COMMON\\MappingKey";

inline constexpr std::string_view kAutoRecovery = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\AUTORECOVERY";
inline constexpr std::string_view kBcConfig = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\BCCONFIG";
inline constexpr std::string_view kCassette = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\CASSETTE";
inline constexpr std::string_view kUtcInfo = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\CASSETTE\\UTC_INFO";
inline constexpr std::string_view kCdm = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\CDM";
inline constexpr std::string_view kCim = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\CIM";
inline constexpr std::string_view kCount = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\COUNT";
inline constexpr std::string_view kDispense = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\DISPENSE";
inline constexpr std::string_view kRetract = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\RETRACT";
inline constexpr std::string_view kSerialNumber = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\SERIALNUMBER";
inline constexpr std::string_view kSnrInfoMapping =
    "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\SERIALNUMBER\\SNRInfoMapping";
inline constexpr std::string_view kShutter = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\SHUTTER";
inline constexpr std::string_view kSysConfig = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\SYSCONFIG";
inline constexpr std::string_view kTimeout = "SOFTWARE\\ATM\\DevInfo\\Vorn\\DEVICE_INFORMATION\\TIMEOUT";

inline constexpr std::string_view kErrorCode = "SOFTWARE\\ATM\\ErrorCode";
inline constexpr std::string_view kSpConfig = "SOFTWARE\\ATM\\SPConfig";
inline constexpr std::string_view kTxtLog = "SOFTWARE\\ATM\\SPConfig\\TXTLOG\\qel GVorn";
inline constexpr std::string_view kVendorUpdate = "SOFTWARE\\XFS\\VendorUpdate";
inline constexpr std::string_view kSnr = "SOFTWARE\\pirvane\\SNR";

}  // namespace keys
