// The library QelReadCEInfo: the host's identity as C functions that its callers bind by name. The identity is read
// with the first call. Results are 1, or 0 when there is no such value.
#pragma once

#include <cstddef>
#include <cstdint>

#define QEL_EXPORT __attribute__((visibility("default")))

extern "C" {

QEL_EXPORT int ReadMacAddresses();  // 1: there is at least one adapter address
QEL_EXPORT int GetMacAddress(std::size_t index, std::uint8_t address[6]);
QEL_EXPORT int SetSuccessMacAddressIndex(std::size_t index);  // only this address remains

QEL_EXPORT int HasDiskSerial();
QEL_EXPORT int GetDiskSerial(char* text, std::size_t capacity);  // 20 characters at most, and a zero byte
}
