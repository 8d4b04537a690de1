// Access to the settings for the device-control process and its communication library. Every access leaves a trace
// line of level 4 that names key, value, data and caller. The value of a secret shows only its length there.
//
// QelVorn uses those for numbers and texts; the rest is for the other service-provider programs.
//
// Operations that return int give 1 for success and 0 for failure; a failed read leaves the caller's value, its
// default, unchanged.
#pragma once

#include <cstdint>
#include <source_location>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/files.h"

using SourceLocation = std::source_location;

int Qel_GetRegIntValueEx(std::string_view key, std::string_view name, int& value,
                         SourceLocation caller = SourceLocation::current());
// An empty text in the settings also leaves the default.
int Qel_GetRegStringValueEx(std::string_view key, std::string_view name, std::string& value,
                            SourceLocation caller = SourceLocation::current());
int Qel_SetRegIntValue(std::string_view key, std::string_view name, int value,
                       SourceLocation caller = SourceLocation::current());
int Qel_SetRegStringValue(std::string_view key, std::string_view name, std::string_view value,
                          SourceLocation caller = SourceLocation::current());
// Values of one key that change together: the file is replaced once, with all of them or with none. What only tells of
// the last operation needs no more than `Flush::Content`: nobody waits for the rest.
using RegValue = std::pair<std::string, std::string>;  // name and text
int Qel_SetRegStringValues(std::string_view key, std::span<const RegValue> values, Flush flush,
                           SourceLocation caller = SourceLocation::current());

// The value, or the default; `writeDefault` also stores the default when there was no value.
int Qel_GetRegIntValue(std::string_view key, std::string_view name, int otherwise, bool writeDefault,
                       SourceLocation caller = SourceLocation::current());
std::string Qel_GetRegStringValue(std::string_view key, std::string_view name, std::string_view otherwise,
                                  bool writeDefault, SourceLocation caller = SourceLocation::current());

// Several values of one key; `values` holds the defaults. 1 when the key exists.
int Qel_GetRegIntValues(std::string_view key, std::span<const std::string> names, std::span<int> values);
int Qel_GetRegStringValues(std::string_view key, std::span<const std::string> names, std::span<std::string> values);

int Qel_GetRegBinaryValueEx(std::string_view key, std::string_view name, std::vector<std::uint8_t>& value,
                            SourceLocation caller = SourceLocation::current());
int Qel_SetRegBinaryValue(std::string_view key, std::string_view name, std::span<const std::uint8_t> value,
                          SourceLocation caller = SourceLocation::current());

bool Qel_RegKeyExists(std::string_view key);
bool Qel_DeleteRegValue(std::string_view key, std::string_view name);

// The folder below which the service-provider programs have their own, with a separator at its end.
std::string Qel_GetSPath(SourceLocation caller = SourceLocation::current());
