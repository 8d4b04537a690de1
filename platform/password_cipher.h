// The cipher of files that sites have long exchanged: RC4 under a hash of half the password, without salt. It only
// keeps such files readable. Offer it for nothing new.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Enciphers, and deciphers what it enciphered. The length stays.
std::string withPassword(std::string_view content, std::string_view password);

// RC4 itself, which a bill checker has laid over its serial numbers. The key isn't empty.
std::string withRc4(std::string_view content, std::span<const std::uint8_t> key);
