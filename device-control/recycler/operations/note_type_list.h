// The note types that the device knows. The services switch each of them on or off.
#pragma once

#include "device-control/recycler/link/context.h"

class NoteTypeList {
 public:
  explicit NoteTypeList(const Context& context) : record_(context.units.record()) {}

  NoteTypes get() const;
  int configure(const NoteTypes& wanted);  // types that it doesn't name stay as they are

 private:
  OperationRecord& record_;
};
