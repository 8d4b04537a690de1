#include "device-control/recycler/data/reply_view.h"

int CountBlock::total(std::size_t list) const {
  int sum = 0;
  for (int place = 0; place < form_.codes; ++place) sum += count(list, place);
  return sum;
}

std::size_t OperationReply::codesInList(std::size_t list) const {
  return std::min<std::size_t>(numberAt(bytes_, listAt(list), 1), form_.codes);
}
