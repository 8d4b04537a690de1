// A row in the cash-information database for each note that passes while the application has named a transaction.
// Without dwUseSnMdb nothing happens here. Commands write; any thread may name a transaction or search.
#pragma once

#include <mutex>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/passed_notes.h"
#include "device-control/support/cash_info.h"

class NoteRows {
 public:
  explicit NoteRows(const CQelVornProperty& options);

  void removeOld();
  void SetTransInfo(const TransactionInfo& transaction);  // it lasts until the next one
  void SaveCashinfo(const PassedNotes& passed);
  const CDBControl& database() const { return database_; }

 private:
  const CQelVornProperty& options_;
  CDBControl database_;
  std::mutex mutex_;
  TransactionInfo transaction_;
};
