// What the main unit is, as it told last. Any thread may ask.
#pragma once

#include <mutex>
#include <string>
#include <string_view>

#include "device-control/recycler/data/system_reply.h"

// Versions are compared as text from their second character on: "D011112" is at least "011014".
bool isVersionAtLeast(std::string_view version, std::string_view least);
std::string spacedVersion(std::string_view version);  // "D 01.11.12"

class DeviceFacts {
 public:
  struct Facts {
    ReplyForm form{128, false};
    std::string mainVersion, recyclingUnitVersion;
    bool extendedClose = false;  // a close may look for folded notes
    bool checksShutterForCount = false;
    Byte billCheckerType = 0;
    std::size_t cassettes = kCassettes;
    bool lacksRejectUnit = false;  // by its switches
    bool setsCountsByNoteId = false, testsToEscrow = false;
    bool readsSerialNumbers = false;
    int registeredSerials = 0, registerChecksum = 0;  // of the list that it watches for
    std::string checkerBoard{}, checkerVersion{};
  };

  Facts get() const;
  void set(const Facts& facts);

  ReplyForm form() const { return get().form; }
  bool isAtLeast(std::string_view version) const;  // the main firmware

 private:
  mutable std::mutex mutex_;
  Facts facts_;
};
