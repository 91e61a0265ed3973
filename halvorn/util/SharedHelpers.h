#pragma once

#include <string_view>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/base/Random.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Something that can be picked at random, the likelier the heavier it is.
struct IWeighted {
  virtual ~IWeighted() = default;
  virtual float Weight() const = 0;
};

struct SharedHelpers {
  // Each makes one draw, or none from an empty list, which gives an empty value.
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
  static T WeightedRandomElement(const std::vector<T>& list,
                                 RandomStream& chance = Random::Stream()) {
    std::vector<float> weights;
    for (const T& element : list) {
      if constexpr (requires { element.Weight(); }) {
        weights.push_back(element.Weight());
      } else {
        weights.push_back(element->Weight());
      }
    }
    const int chosen = WeightedRandomIndex(weights, chance);
    return chosen < 0 ? T() : list[chosen];
  }
  /// -1 for none.
  static int WeightedRandomIndex(const std::vector<float>& weights,
                                 RandomStream& chance = Random::Stream());

  // Lines for the log.
  static void LogWithPrefix(std::string_view message);
  static void LogAnswer(std::string_view text);
  static void LogEvent(std::string_view text);
  static void LogBool(std::string_view text, bool value);

  /// A gradient between two others, with keys where either has one: 0 gives `a`, 1 gives `b`.
  static Gradient BlendGradients(const Gradient& a, const Gradient& b, float t) {
    return BlendGradientKeys(a, b, t, false, false);
  }
  static Gradient BlendGradientsByColourKeys(const Gradient& a, const Gradient& b, float t) {
    return BlendGradientKeys(a, b, t, true, false);
  }
  static Gradient BlendGradientsByAlphaKeys(const Gradient& a, const Gradient& b, float t) {
    return BlendGradientKeys(a, b, t, false, true);
  }
  static Gradient BlendGradientKeys(const Gradient& a, const Gradient& b, float t,
                                    bool skipAlphaTimes, bool skipColourTimes);

  // Further names for the same; the game uses those above.
  static void LogColouredA(std::string_view text) { LogAnswer(text); }
  static void LogColouredB(std::string_view text) { LogEvent(text); }
};

}  // namespace halvorn
