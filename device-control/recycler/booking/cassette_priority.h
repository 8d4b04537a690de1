// Equal cassettes of one logical unit take turns: one pays, one takes the deposits, the others stand by.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/reply_view.h"

enum class Priority { Stores = 1, StandsBy = 2, Pays = 3 };

struct Priorities : std::array<Priority, kCassettes> {
  Priorities() { fill(Priority::StandsBy); }
  explicit Priorities(std::string_view text);  // "3 2 2 1 2"; what is missing or names no priority stands by
  std::string text() const;
};

// The cassette of a logical unit that pays: the one whose turn it is, as long as it can. Else another one takes over.
std::optional<std::size_t> AssignDispenseByPriority(const LCUINFO& unit, const PhysicalUnits& units,
                                                    const std::function<bool(const PCUINFO&)>& canPay,
                                                    Priorities& priorities);
// After a dispense: a cassette that has helped out pays from now on, one that has run empty takes the deposits.
void followDispense(const PhysicalUnits& units, const NoteCounts& requested, const OperationReply& reply,
                    Priorities& priorities);
// Before a store: the areas of the recycling cassettes that are to take it.
Byte SelectStoreCassettes(const OPERATIONINFO& record, Priorities& priorities);
