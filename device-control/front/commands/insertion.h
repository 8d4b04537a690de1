// A customer at the slot: he puts notes in, and takes what comes back. Used by 1302; the waits only while this service
// moves the shutter (dwShutterControl4CIM, bit 0).
#pragma once

#include <optional>

#include "device-control/front/host/service_host.h"
#include "device-control/front/monitor/customer_position.h"

class Insertion {
 public:
  struct Parts {
    ServiceHost& programs;
    Host& host;
    IBillRecycler& recycler;
    EventQueue& events;
    DeviceView& view;
    CustomerPosition& position;
    const FrontWaits& waits;
  };
  explicit Insertion(const Parts& parts)
      : programs_(parts.programs),
        host_(parts.host),
        recycler_(parts.recycler),
        events_(parts.events),
        view_(parts.view),
        position_(parts.position),
        waits_(parts.waits) {}

  // Waits at the open shutter. Nothing: notes lie straight behind the closed one. Else the answer of the command.
  std::optional<int> awaitNotes();
  bool isCloseRequired() const { return closeRequired_; }

  // Notes can't be taken in: the shutter opens over them, and the monitor watches.
  int ReopenAfterRefusal();
  // The command was cancelled over notes that the customer shall have back (dwCashInCancel).
  int giveBackAfterCancel();
  // Refused notes lie at the open shutter. 0 when they are taken.
  int awaitRemovalOfRefused();

  void tellSkewed();
  int ending() const;  // of the command: -4 when it was cancelled, -48 when its time is up, else 0

 private:
  struct Step {
    enum class To { Again, Count, End } to = To::Again;
    int answer = 0;
    static Step count() { return {To::Count}; }
    static Step end(int answer, const char* why);
  };
  struct Removal {
    std::uint16_t reopenWith;
    bool endsOnCancel;
    bool checksDevice;  // offline after the last close is an error
  };

  // While nothing happens at the slot only a cancel ends a nap late. To wake costs more than to look.
  std::chrono::milliseconds longNap() const { return 4 * waits_.position; }
  Step pass(const DeviceView::Picture& picture);
  Step waitAtEmptySlot();
  Step closeAfterTaking();
  Step takeNotes();
  Step leaveSkewed(int skewed);
  Step retryClose();
  Step openAgain(std::uint16_t position);
  int waitForRemoval(const Removal& removal);
  int CashInSkewTimeCheck();
  int closeGuarded(std::uint16_t position);
  bool failsTooOften(int failedCloses);
  void tellInserted();

  ServiceHost& programs_;
  Host& host_;
  IBillRecycler& recycler_;
  EventQueue& events_;
  DeviceView& view_;
  CustomerPosition& position_;
  const FrontWaits& waits_;

  bool told_ = false;        // that there are notes
  bool skewDue_ = false;     // nobody was told yet that one lies askew
  bool handedBack_ = false;  // the shutter stands open over notes that it couldn't take
  bool closeRequired_ = false;
  int failedCloses_ = 0;
  int ending_ = 0;  // as this pass has found it
};
