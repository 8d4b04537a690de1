// The device's two steps of the handshake, whatever frames carry them. After them `context` seals and opens.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "secure-channel/context.h"

struct PeerSession {
  static constexpr std::size_t kOpeningSize = 60;

  struct Switches {
    bool wrongBaseKey = false;
    bool wrongProof = false;
  };
  using Random = std::function<void(std::span<Byte>)>;
  static void systemRandom(std::span<Byte> bytes) { QelDevCrypto_random(bytes); }

  // The answer to the host's opening. Nothing: it is none, or there is no base key for it.
  std::optional<std::vector<Byte>> proveToHost(std::span<const Byte> opening, const Switches& switches,
                                               const Random& random);
  bool verifyHost(std::span<const Byte> closing);  // true: established; the first sealed message confirms it

  QelDevCrypto_Context context;
};
