/*
 * Evaluates curves and gradients from keys held in order of time. The constructors sort and AddKey
 * inserts in place, because Between searches by that order to find the two keys around a time.
 * Evaluate then mixes the pair: a cubic with slopes for curves, a straight mix for gradients. The
 * key lists are public, so code that changes them directly must keep the order.
 */
#include "engine/base/Curve.h"

#include <algorithm>

namespace engine {
namespace {

constexpr auto kByTime = [](const auto& a, const auto& b) { return a.time < b.time; };

/// Calls `blend` with the keys around `time` and how far it lies between them, 0 to 1.
template <class Key, class Blend>
auto Between(const std::vector<Key>& keys, float time, Blend blend) {
  const auto next =
      std::find_if(keys.begin(), keys.end(), [time](const Key& key) { return key.time > time; });
  // `keys` must not be empty. Outside the keys both ends are the same key, so the blend gives its
  // value. Of keys with equal times the last becomes `from`, which makes the value jump there.
  const Key& from = next == keys.begin() ? keys.front() : next[-1];
  const Key& to = next == keys.end() ? keys.back() : *next;
  return blend(from, to, Mathf::InverseLerp(from.time, to.time, time));
}

}  // namespace

AnimationCurve::AnimationCurve(std::initializer_list<Key> list) : keys(list) {
  std::stable_sort(keys.begin(), keys.end(), kByTime);
}

AnimationCurve AnimationCurve::Linear(float startTime, float startValue, float endTime,
                                      float endValue) {
  // Equal times would divide by zero.
  const float slope = startTime == endTime ? 0 : (endValue - startValue) / (endTime - startTime);
  return {{startTime, startValue, slope, slope}, {endTime, endValue, slope, slope}};
}

void AnimationCurve::AddKey(Key key) {
  // Lands behind keys of the same time, as in the stable sort.
  keys.insert(std::upper_bound(keys.begin(), keys.end(), key, kByTime), key);
}

float AnimationCurve::Evaluate(float time) const {
  if (keys.empty()) return 0;
  return Between(keys, time, [](const Key& from, const Key& to, float t) {
    // Slopes are per unit of time while t runs from 0 to 1, hence the factor. Linear(0, 0, 2, 4)
    // has slope 2; at time 1 the terms are 0 + 0.5 + 2 - 0.5 = 2.
    const float length = to.time - from.time;
    const float rest = 1 - t;
    return (1 + 2 * t) * rest * rest * from.value + t * rest * rest * length * from.outTangent +
           t * t * (3 - 2 * t) * to.value - t * t * rest * length * to.inTangent;
  });
}

Gradient::Gradient(std::vector<ColorKey> colors, std::vector<AlphaKey> alphas)
    : colorKeys(std::move(colors)), alphaKeys(std::move(alphas)) {
  std::stable_sort(colorKeys.begin(), colorKeys.end(), kByTime);
  std::stable_sort(alphaKeys.begin(), alphaKeys.end(), kByTime);
}

Color Gradient::Evaluate(float time) const {
  Color color = Color::White;
  if (!colorKeys.empty()) {
    color = Between(colorKeys, time, [](const ColorKey& from, const ColorKey& to, float t) {
      return Color::Lerp(from.color, to.color, t);
    });
  }
  color.a = 1;
  if (!alphaKeys.empty()) {
    color.a = Between(alphaKeys, time, [](const AlphaKey& from, const AlphaKey& to, float t) {
      return Mathf::Lerp(from.alpha, to.alpha, t);
    });
  }
  return color;
}

}  // namespace engine
