// The signatures of counterfeit and suspect notes: their whole pictures, by which a bank traces who paid them in.
//
// The bill checker keeps only those of its last command, and a retract needs two. So those of a retract are saved at
// once, and given from their files. `ReadP6Signature` and `signatureOf` may come from any thread.
#pragma once

#include <atomic>

#include "device-control/recycler/booking/note_pass.h"
#include "device-control/recycler/checker/bill_checker.h"
#include "device-control/recycler/checker/retention.h"
#include "device-control/recycler/data/bill_recycler.h"

class Signatures {
 public:
  Signatures(const CQelVornProperty& options, BillChecker& checker, Retention& files)
      : options_(options), checker_(checker), files_(files) {}

  // Without a note ID. The data are the picture, with dwP6Signature 0 the path of a file that holds it, and empty when
  // there is none.
  P6Signature ReadP6Signature(int position);
  P6Signature signatureOf(int level, int position);  // of a note of the last count or retract

  // These do nothing without dwP6ControlWhenRetract.
  void saveRetracted(const NotePass& pass);
  void deleteRetracted();  // notes of the last retract have no signature any more
  void beginCounting();    // the same, and the next notes are the bill checker's again

 private:
  std::optional<Payload> read(int position);
  P6Signature handedOut(std::span<const Byte> picture);
  std::filesystem::path retractFile(int level, int position) const;

  const CQelVornProperty& options_;
  BillChecker& checker_;
  Retention& files_;
  std::atomic<bool> areInFiles_ = false;
};
