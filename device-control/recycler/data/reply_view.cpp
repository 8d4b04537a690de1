#include "device-control/recycler/data/reply_view.h"

int CountBlock::total(std::size_t list) const {
  int sum = 0;
  for (int place = 0; place < form_.codes; ++place) sum += count(list, place);
  return sum;
}

int CountBlock::totalOfLists() const {
  int sum = 0;
  for (std::size_t list = 0; list <= kRejectUnit; ++list) sum += total(list);
  return sum;
}

std::vector<std::uint16_t> CountBlock::row(std::size_t list) const {
  std::vector<std::uint16_t> counts;
  for (int place = 0; place < form_.codes; ++place) counts.push_back(static_cast<std::uint16_t>(count(list, place)));
  return counts;
}

std::size_t OperationReply::codesInList(std::size_t list) const {
  return std::min<std::size_t>(numberAt(bytes_, listAt(list), 1), form_.codes);
}
