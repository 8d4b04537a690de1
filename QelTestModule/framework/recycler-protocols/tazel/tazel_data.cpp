#include "QelTestModule/framework/recycler-protocols/tazel/tazel_data.h"

CQelTazel_Data::CQelTazel_Data() { layout_ = kTazelShort; }

int CQelTazel_Data::decoded(const Row& answer, IDeSerializer&) {
  if (answer.record->initSet) *m_pInitSetInfo = *static_cast<Tazel_INIT_SET_INFO*>(answer.record->initSet);
  return 1;
}
