#include "QelTestModule/framework/recycler-protocols/tazel/tazel_data.h"

CQelTazel_Data::CQelTazel_Data() { layout_ = kTazelShort; }

int CQelTazel_Data::decoded(const Row& answer, IDeSerializer&) {
  const auto* settings = partOf<Tazel_INIT_SET_INFO>(&answer, &StoredRecord::initSet);
  const auto* head = partOf<Tazel_BULK_RECV_DATA_HEAD>(&answer, &StoredRecord::dataHead);
  if (settings && head->status == 'O') *m_pInitSetInfo = *settings;  // a refusal tells none
  return 1;
}
