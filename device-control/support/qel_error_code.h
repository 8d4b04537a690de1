// The last error code of a device class ("CDM", "CIM") in the settings, with its description for the operator from
// ErrorCode.ini: in the folder that the environment variable OSCAVEL names, else in the installation root.
//
// For the other service-provider programs: QelVorn has `error_codes.h`.
#pragma once

#include <functional>
#include <source_location>
#include <string>
#include <string_view>

using ErrorCodePublisher = std::function<void(int kind, std::string_view name, std::string_view text)>;

// The first seven characters of the code; an empty one or one that begins with '0' means that all is well.
// Publishes "ErrCode" and "ErrMsg".
void Qel_SetErrorCode(std::string_view deviceClass, std::string_view code, const ErrorCodePublisher& publish = {},
                      std::source_location caller = std::source_location::current());
// The device's own code, else one made from the command and its result. A result of 0 means that all is well.
void Qel_MakeErrorCode(std::string_view deviceClass, std::string_view code, int command, int result,
                       const ErrorCodePublisher& publish = {},
                       std::source_location caller = std::source_location::current());
