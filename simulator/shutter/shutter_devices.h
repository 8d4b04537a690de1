// The outer shutter as the program `simulator` plays it.
#pragma once

#include "simulator/devices.h"
#include "simulator/marsk/marsk.h"

// "Shutter", "SerialShutter" or "Tessly"; null for any other word.
std::unique_ptr<SimulatedDevice> shutterNamed(const std::string& word);

// Of the words "shutter stays-shut" and their like, which the recycler understands too.
std::optional<SimulatedMarsk::Shutter> shutterTroubleOf(const SimulatedDevice::Words& words);
