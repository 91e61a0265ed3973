#pragma once

#include <algorithm>
#include <iterator>
#include <numeric>
#include <type_traits>
#include <utility>
#include <vector>

namespace engine {

/// Sorts by a comparison that contradicts itself or draws random numbers, with which std::sort may
/// run off the list. `before(a, b)` says whether a belongs before b. Which pairs are compared, and
/// in which order, is frozen: levels are rebuilt from it. For everything else std::stable_sort.
template <class T, class Before>
void UnstableSort(std::vector<T>& list, Before before) {
  const std::size_t count = list.size();
  std::vector<std::size_t> order(count), merged(count);
  std::iota(order.begin(), order.end(), 0);
  auto comesBefore = [&](std::size_t a, std::size_t b) { return before(list[a], list[b]); };

  constexpr std::size_t kRun = 16;  // runs of this length by insertion, then merged in pairs
  for (std::size_t start = 0; start < count; start += kRun) {
    const std::size_t end = std::min(start + kRun, count);
    for (std::size_t i = start + 1; i < end; ++i)
      for (std::size_t j = i; j > start && comesBefore(order[j], order[j - 1]); --j)
        std::swap(order[j], order[j - 1]);
  }
  for (std::size_t width = kRun; width < count; width *= 2) {
    for (std::size_t start = 0; start < count; start += 2 * width) {
      const std::size_t middle = std::min(start + width, count);
      const std::size_t end = std::min(middle + width, count);
      std::size_t a = start, b = middle;
      for (std::size_t i = start; i < end; ++i) {
        const bool second = a == middle || (b < end && comesBefore(order[b], order[a]));
        merged[i] = order[second ? b++ : a++];
      }
    }
    order.swap(merged);
  }

  std::vector<T> sorted;
  sorted.reserve(count);
  for (std::size_t index : order) sorted.push_back(std::move(list[index]));
  list = std::move(sorted);
}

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
