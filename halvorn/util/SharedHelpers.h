#pragma once

#include <vector>

#include "engine/base/Random.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Something that can be picked at random, the likelier the heavier it is.
struct IWeighted {
  virtual ~IWeighted() = default;
  virtual float Weight() const = 0;
};

/// Each makes one draw, or none from an empty list, which gives an empty value.
struct SharedHelpers {
  template <class T>
  static T RandomElement(const std::vector<T>& list) {
    return list.empty() ? T() : list[Random::Range(0, list.size())];
  }

  /// Takes it out of the list.
  template <class T>
  static T TakeRandomElement(std::vector<T>& list) {
    if (list.empty()) return T();
    const auto chosen = list.begin() + Random::Range(0, list.size());
    T element = std::move(*chosen);
    list.erase(chosen);
    return element;
  }

  /// From references to IWeighted or from values with a Weight. Without weight nothing is picked.
  template <class T>
  static T WeightedRandomElement(const std::vector<T>& list) {
    std::vector<float> weights;
    for (const T& element : list) {
      if constexpr (requires { element.Weight(); }) {
        weights.push_back(element.Weight());
      } else {
        weights.push_back(element->Weight());
      }
    }
    const int chosen = WeightedRandomIndex(weights);
    return chosen < 0 ? T() : list[chosen];
  }
  static int WeightedRandomIndex(const std::vector<float>& weights);  ///< -1 for none
};

}  // namespace halvorn
