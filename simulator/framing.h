// How a simulated device reads command frames and writes answers. Written for itself: host and device must not
// share a mistake.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/bytes.h"
#include "simulator/machine.h"

struct Command {
  Byte mi = 0;
  std::array<Byte, 4> parameters{};
  Byte id = 0;  // 1 to 127
  std::span<const Byte> body = {};
  const char* fault = nullptr;  // six characters when the frame is broken: it isn't executed

  // Of an envelope (simulator/envelope.h).
  bool ofEnvelope = false;  // a command of its own: neither the machine's nor remembered as the last one
  bool sealed = false;
  std::shared_ptr<const std::vector<Byte>> plain = {};  // holds `body`
};

struct Framing {
  // `announced` is the length that the control frame told.
  Command (*command)(std::span<const Byte> frame, std::size_t announced);
  std::vector<Byte> (*answer)(const Command& command, const MachineAnswer& answer);
  std::size_t head;        // of an answer
  std::size_t countPlace;  // where its head tells the length of what follows, 24 bits
  // The device numbers its answers, keeps the last one and gives it again.
  bool keepsAnswers;
  std::size_t program = 0;  // the parameter that holds the type of a command, the program code of a download
  std::size_t foot = 0;     // bytes behind the data of an answer
  Byte accepts = 'O';       // the status of a good control answer
};

extern const Framing kCommonFraming;
extern const Framing kCountingBehindFraming;  // the same, but answers count 17 bytes behind their data, not before
extern const Framing kCheckerFraming;         // of the bill checker: no ids, no checksums, answers of 512 bytes or more
extern const Framing kLongCheckerFraming;     // common commands; answers tell neither id nor code
extern const Framing kHarluneFraming;         // heads of 6 and 54 bytes; no answer tells its length
extern const Framing kOstrelFraming;          // heads of 6 and 9 bytes; only some answers have a status
extern const Framing kTazelFraming;           // a frame within a frame, with a check byte
