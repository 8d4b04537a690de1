// The cipher of files that sites have long exchanged: RC4 under a hash of half the password, without salt. It only
// keeps such files readable. Offer it for nothing new.
#pragma once

#include <string>
#include <string_view>

// Enciphers, and deciphers what it enciphered. The length stays.
std::string withPassword(std::string_view content, std::string_view password);
