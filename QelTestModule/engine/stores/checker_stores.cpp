#include "QelTestModule/engine/stores/checker_stores.h"

#include "QelTestModule/engine/stores/make_store_row.h"
#include "QelTestModule/framework/validation-protocols/ferow/ferow_module.h"
#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_module.h"

namespace {

constexpr SavedRecord kVersionRead = savedCommand("'J' : Version Read Send");
constexpr SavedRecord kDownload = savedCommand("'D' : Download Send");
constexpr SavedRecord kImageUpload = savedCommand("'F' : Image Upload Send");
constexpr SavedRecord kLogUpload = savedCommand("'L' : Log Upload Send");

constexpr SavedRecord kFourCommands[] = {kVersionRead, kDownload, kImageUpload, kLogUpload};

}  // namespace

constexpr StoreRow kFerowStore = storeRow<CQelFerow_DataStore, CQelFerow_Log>(
    {.status = 12, .error = 13, .errorSize = 3, .letter = "I"}, {"Ferow", kFourCommands});

constexpr StoreRow kGorvixStore = storeRow<CQelGorvix_DataStore, CQelGorvix_Log>(
    {.status = 10, .error = 11, .errorSize = 6, .letter = "I", .silentWhenGood = true}, {"Gorvix", kFourCommands});
