// For the sources of stores: the functions of SingleStore, and the row by which the engine knows the store.
#pragma once

#include "QelTestModule/engine/stores/single_store.h"
#include "QelTestModule/engine/stores/store_row.h"

template <class Store>
std::unique_ptr<Store> SingleStore<Store>::instance_;

template <class Store>
Store* SingleStore<Store>::CreateInstance() {
  if (!instance_) instance_.reset(new Store);
  return instance_.get();
}

template <class Store>
Store* SingleStore<Store>::GetInstance() {
  return instance_.get();
}

template <class Store>
void SingleStore<Store>::ReleaseInstance() {
  instance_.reset();
}

// `image` gives the place of a download's image.
template <class Store, class Log, std::vector<Byte>& (*image)(CommandStore&, Byte code)>
constexpr StoreRow storeRow(const ReplyRule& reply) {
  return {.reply = reply,
          .create = []() -> CommandStore& { return *Store::CreateInstance(); },
          .release = [] { Store::ReleaseInstance(); },
          .makeLog = []() -> std::unique_ptr<DeviceLog> { return std::make_unique<Log>(); },
          .image = image};
}
