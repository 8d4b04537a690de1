// Hands the samples of a Zendar's hall sensors to the viewer Tolmira, a program from outside. docs/uploads.md tells
// what a viewer finds in the shared block and what it must answer.
#pragma once

#include <chrono>
#include <filesystem>

#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_records.h"

struct HallViewer {
  std::filesystem::path program = "exe/Tolmira";  // from the folder of the running program
  std::chrono::milliseconds startLimit{1'000}, answerLimit{5'000};

  // Starts the viewer unless it runs. True: it has confirmed the message.
  bool show(const Zendar_RECV_DISPENSE_LOG_HALL& answer) const;
};
