// With dwCstOperMode each cassette carries a letter of its own, and its counts follow that letter from place to place.
// So no letter may be blank or stand twice.
#pragma once

#include <bitset>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/device_facts.h"
#include "device-control/support/error_codes.h"

constexpr std::string_view kCassetteIdError = "9590700", kBlankUnitId = "     ";
constexpr std::uint8_t kCassetteIdFlag = kOutOfPosition;  // the error shares that bit of the status flags

bool IsCassetteIdFromDevice(const CQelVornProperty& options, const DeviceFacts& device);

// Cassettes that are in their place and tell no letter.
std::bitset<kCassettes> cassettesWithoutLetter(const SystemReply& system);
// Takes cassettes with a blank or a repeated ID out of service. False: there are some.
bool CheckCassetteIds(PhysicalUnits& units);
// An error that the device itself has reported stays in front.
void reportCassetteIdError(const ErrorCodes& errors, std::string_view deviceCode);
