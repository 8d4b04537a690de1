// The beginning and the end of the recycler's work: its record is loaded and its devices are connected, and let go.
#pragma once

#include "device-control/recycler/commands/system_info.h"

class Connection {
 public:
  Connection(const Context& context, CQelDevCommWrapper& link, SystemInfo& system);

  int connect();  // fails only without its record
  int disconnect();

 private:
  Host& host_;
  OperationRecord& record_;
  CQelDevCommWrapper& link_;
  SystemInfo& system_;
};
