// A customer at the slot puts notes in: for a pay-in, or one note for its signature. The waits only serve while this
// service moves the shutter.
#pragma once

#include <optional>

#include "device-control/front/commands/front_parts.h"

class Insertion {
 public:
  struct Use {
    const char* tag;
    std::uint16_t openWith, closeWith;
    bool guarded;  // its closes
    bool isPayIn;  // it waits for a skewed note to be put straight, and may give notes back after a cancel
  };
  static constexpr Use kForCashIn{"CQelVornDev::OnCimCashIn", kForInsertion, kHandBack, true, true};
  static constexpr Use kForSignature{"CQelVornDev::OnCimCreateP6Signature", kForSignatureNote, kPlainMove, false,
                                     false};

  Insertion(const FrontParts& parts, const Use& use) : parts_(parts), use_(use) {}

  // Opens the shutter and waits. Nothing: notes lie straight behind the closed one. Else the answer of the command.
  std::optional<int> awaitNotes();
  bool isCloseRequired() const { return closeRequired_; }

  // Notes can't be taken in: the shutter opens over them, and the monitor watches.
  int ReopenAfterRefusal();
  // The command was cancelled over notes that the customer shall have back (dwCashInCancel).
  int giveBackAfterCancel();
  void tellSkewed();

 private:
  struct Step {
    enum class To { Again, Count, End } to = To::Again;
    int answer = 0;
    static Step count() { return {To::Count}; }
  };

  Step pass(const DeviceView::Picture& picture);
  Step closeEmptySlot();
  Step takeNotes();
  Step retryClose(int result, bool overNotes);
  Step openAgain(std::uint16_t position);
  std::string cause() const;
  Step end(int answer, std::string_view why) const;
  int CashInSkewTimeCheck();
  int lookOnceForSkew();
  bool judgesSkewed() const;
  void nap(std::chrono::milliseconds time) const;  // a cancel ends it
  int close();
  void tellInserted();

  const FrontParts& parts_;
  const Use use_;

  bool told_ = false;        // that there are notes
  bool skewDue_ = false;     // nobody was told yet that one lies askew
  bool handedBack_ = false;  // the shutter stands open over notes that it couldn't take
  bool closeRequired_ = false;
  int failedCloses_ = 0;
  int ending_ = 0;  // as this pass has found it
};
