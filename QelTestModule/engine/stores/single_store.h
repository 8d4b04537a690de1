// A store class of which there is one at most. Clients reach it between `Initialize` and `Finalize` of the engine.
//
// The library makes the functions with `template class SingleStore<...>` in the store's own source: a copy of them in
// a client would have an instance of its own.
#pragma once

#include <memory>

template <class Store>
class SingleStore {
 public:
  static Store* CreateInstance();  // the existing one, if there is one
  static Store* GetInstance();     // null when there is none
  static void ReleaseInstance();   // frees all records

 private:
  static std::unique_ptr<Store> instance_;
};
