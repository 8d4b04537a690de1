// The life of the service process: from its command line to the signal that ends it.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/host.h"

using MakeRecycler = std::function<std::unique_ptr<IBillRecycler>(Host&)>;

// "SERVICE:" and the name of the service. Serves until SIGTERM or SIGINT; the exit code of the process.
int runService(const std::string& commandLine, const MakeRecycler& makeRecycler);
