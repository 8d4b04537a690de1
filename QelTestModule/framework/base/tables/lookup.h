// Looks into the lists of the reference tables. Where nothing matches there is an empty item.
#pragma once

#include <algorithm>
#include <ranges>

template <class List, class Matches>
const auto& firstWith(const List& list, Matches matches) {
  static const typename List::value_type kNone{};
  const auto found = std::ranges::find_if(list, matches);
  return found == list.end() ? kNone : *found;
}

template <class List, class Matches>
const auto& lastWith(const List& list, Matches matches) {
  static const typename List::value_type kNone{};
  const auto found = std::find_if(list.rbegin(), list.rend(), matches);
  return found == list.rend() ? kNone : *found;
}

template <class List, class Matches>
List allWith(const List& list, Matches matches) {
  List found;
  std::ranges::copy_if(list, std::back_inserter(found), matches);
  return found;
}
