#pragma once

#include <algorithm>
#include <iterator>
#include <type_traits>
#include <utility>
#include <vector>

namespace engine {

/// std::stable_sort for short lists, or for those that are nearly in order. Allocates nothing.
template <class List, class Before>
void InsertionSort(List& list, Before before) {
  for (auto it = list.begin(); it != list.end(); ++it)
    std::rotate(std::upper_bound(list.begin(), it, *it, before), it, std::next(it));
}

/// Sorts by a key that is worked out once for each element, in the order of the list, so that it
/// may be drawn at random. Elements with equal keys keep their order.
template <class T, class MakeKey>
void SortByKey(std::vector<T>& list, MakeKey makeKey) {
  using Key = std::decay_t<decltype(makeKey(list.front()))>;
  std::vector<std::pair<Key, T>> keyed;
  keyed.reserve(list.size());
  for (T& element : list) {
    Key key = makeKey(element);
    keyed.emplace_back(std::move(key), element);
  }
  std::stable_sort(keyed.begin(), keyed.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  for (std::size_t i = 0; i < list.size(); ++i) list[i] = std::move(keyed[i].second);
}

}  // namespace engine
