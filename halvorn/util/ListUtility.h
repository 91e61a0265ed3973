#pragma once

#include <string>
#include <utility>
#include <vector>

#include "engine/base/Random.h"
#include "engine/base/Sort.h"
#include "engine/base/Text.h"
#include "halvorn/Engine.h"

namespace halvorn {

struct ListUtility {
  /// As many draws as there are elements; the last one draws too.
  template <class T>
  static void Shuffle(std::vector<T>& list) {
    const int count = static_cast<int>(list.size());
    for (int i = 0; i < count; ++i) std::swap(list[i], list[Random::Range(i, count)]);
  }
  /// The same by another way: one number between 0 and 1 is drawn for each, in their order. Levels
  /// are rebuilt from either's draws, so neither can take the other's place.
  template <class T>
  static void SortByChance(std::vector<T>& list) {
    SortByKey(list, [](const T&) { return Random::value(); });
  }
  /// The first element of a shuffled copy; an empty value from an empty list.
  template <class T>
  static T ShuffledPick(std::vector<T> list) {
    Shuffle(list);
    return list.empty() ? T() : std::move(list.front());
  }
  template <class T>
  static T FirstOfShuffledCopy(std::vector<T> list) {
    return ShuffledPick(std::move(list));
  }

  template <class T>
  static std::vector<T> NewList() {
    return {};
  }
  template <class T, std::size_t count>
  static std::vector<T> ListFromArray(const T (&array)[count]) {
    return {array, array + count};
  }
  /// Cuts the list off or fills it up with new elements.
  template <class T>
  static void Resize(std::vector<T>& list, int count) {
    list.resize(count);
  }
  template <class T>
  static void ResizeWith(std::vector<T>& list, int count, const T& fill) {
    list.resize(count, fill);
  }

  /// "Rooms: hall, cellar" for a list of texts or numbers.
  template <class T>
  static std::string JoinToString(const std::vector<T>& list, std::string_view prefix) {
    std::string text = Text(prefix, ": ");
    for (std::size_t i = 0; i < list.size(); ++i) text += Text(i ? ", " : "", list[i]);
    return text;
  }
};

}  // namespace halvorn
