// The stores of the recyclers. Getters for data heads, common block and sensors come with their records.
#pragma once

#include <string>

#include "QelTestModule/engine/stores/data_store.h"
#include "QelTestModule/framework/recycler-protocols/marsk/marsk_data.h"
#include "QelTestModule/framework/recycler-protocols/sorvel/sorvel_data.h"

extern const StoreRow kMarskStore, kSorvelStore;

class CQelMarsk_DataStore : public CommonHeadStore<CQelMarsk_DataStore, CQelMarsk_Data, kMarskStore> {};

// Keeps a set of saved commands for each sub-model: "Hamrel", "Istral", "Jorvic" and "Kelmar". Without a saved set the
// default one of the Config folder is loaded.
class CQelSorvel_DataStore : public CommonHeadStore<CQelSorvel_DataStore, CQelSorvel_Data, kSorvelStore> {
 public:
  int SaveSendData(const std::string& subModel);
  int LoadSendData(const std::string& subModel);
};
