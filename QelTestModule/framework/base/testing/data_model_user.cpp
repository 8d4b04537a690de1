// Stands for a toolkit library in the tests: they load it twice, under two names.
#include "QelTestModule/framework/base/data_model.h"

extern "C" __attribute__((visibility("default"))) CTmDataModel* dataModel() { return CTmDataModel::GetInstance(); }
