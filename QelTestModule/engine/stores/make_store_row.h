// Makes the row of a store, and with it the place of the store's one instance. Only for the sources of the families:
// a copy of this in a client would have an instance of its own.
#pragma once

#include <memory>
#include <type_traits>

#include "QelTestModule/engine/stores/store_row.h"

template <class Store>
std::unique_ptr<Store> storeInstance;

struct NoLog {};  // of a model that only clients use

template <class Store, class Log>
constexpr StoreRow storeRow(const ReplyRule& reply, const SavedSet& saved) {
  return {.reply = reply,
          .saved = saved,
          .create = []() -> CommandStore& {
            if (!storeInstance<Store>) storeInstance<Store> = std::make_unique<Store>();
            return *storeInstance<Store>;
          },
          .instance = []() -> CommandStore* { return storeInstance<Store>.get(); },
          .release = [] { storeInstance<Store>.reset(); },
          .makeLog = []() -> std::unique_ptr<ModelLog> {
            if constexpr (std::is_same_v<Log, NoLog>)
              return nullptr;
            else
              return std::make_unique<Log>();
          }};
}
