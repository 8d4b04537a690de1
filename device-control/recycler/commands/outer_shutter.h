// The shutter in front of the recycler's own, whatever its kind. Those that give an int give 0 or an XFS code, and a
// 0 from open or close is the shutter's own word that it has moved.
//
// Commands come from behind the gate, `sensors` from any thread. A look at a shutter that is gone takes many seconds:
// hold no lock over it, and don't repeat it.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "device-control/recycler/link/context.h"
#include "device-control/recycler/rules/outer_state.h"

class OuterShutter {
 public:
  virtual ~OuterShutter() = default;

  virtual OuterKind kind() const = 0;
  virtual int open(bool failureIsError) = 0;
  virtual int close() = 0;
  virtual int check() = 0;                            // that it can move; 0 at once when it isn't to be checked
  virtual std::optional<OuterSensors> sensors() = 0;  // nothing: they can't be read
  virtual int reset(bool enable) = 0;                 // of its USB endpoint after a silence
  virtual int readVersion() = 0;

  virtual std::string version() const { return ""; }        // as it told last, "V010203"
  virtual bool hasFailed() const { return false; }          // its last move ended with an error
  virtual bool hasNeverOpened() const { return false; }     // the last open failed, and it says that it didn't move
  virtual std::uint32_t resetSetting() const { return 0; }  // its dwShutterEPReset

  bool isFitted() const { return kind() != OuterKind::None; }
  ShutterState state();  // closed, open or unknown
};

// The outer shutter that the terminal has: `outer->open(true)`. Which one it is, is known once the link is connected;
// before that and after the end there is none.
class FittedShutter {
 public:
  FittedShutter(const Context& context, CQelDevCommWrapper& link);

  void connect();
  void disconnect();
  std::shared_ptr<OuterShutter> operator->() const;

 private:
  std::shared_ptr<OuterShutter> make();
  void replace(std::shared_ptr<OuterShutter> shutter);

  const Context context_;
  CQelDevCommWrapper& link_;
  mutable std::mutex mutex_;
  std::shared_ptr<OuterShutter> shutter_;
};

// Where technicians look for it among the versions of the terminal's devices.
void storeShutterVersion(std::string_view text);
