/*
 * Picks by weight, writes log lines and blends gradients. The log calls differ only in how they
 * dress the text before it goes to Log::Info. WeightedRandomIndex is the core of the
 * WeightedRandomElement template, and BlendGradientKeys that of the three blends in the header.
 */
#include "halvorn/util/SharedHelpers.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

int SharedHelpers::WeightedRandomIndex(const std::vector<float>& weights, RandomStream& chance) {
  if (weights.empty()) return -1;
  float total = 0;
  for (float weight : weights) total += weight;
  const float roll = chance.Range(0.0f, total);

  int last = -1;  // a roll of the whole total belongs to the last one that weighs anything
  float sum = 0;
  for (std::size_t i = 0; i < weights.size(); ++i) {
    sum += weights[i];
    // The strict comparison passes over weights of 0: with {1, 0, 3} a roll of 1 isn't below the
    // sums 1 and 1, so index 2 is picked.
    if (roll < sum) return static_cast<int>(i);
    if (weights[i] > 0) last = static_cast<int>(i);
  }
  return last;
}

void SharedHelpers::LogWithPrefix(std::string_view message) { Log::Info(Text("[game] ", message)); }
void SharedHelpers::LogAnswer(std::string_view text) { Log::Info(TextFormat::ColourizeLogA(text)); }
void SharedHelpers::LogEvent(std::string_view text) { Log::Info(TextFormat::ColourizeLogB(text)); }
void SharedHelpers::LogBool(std::string_view text, bool value) {
  Log::Info(TextFormat::FormatBool(text, value));
}

Gradient SharedHelpers::BlendGradientKeys(const Gradient& a, const Gradient& b, float t,
                                          bool skipAlphaTimes, bool skipColourTimes) {
  std::vector<float> times;
  auto collect = [&](const auto& keys) {
    for (const auto& key : keys)
      if (std::find(times.begin(), times.end(), key.time) == times.end()) times.push_back(key.time);
  };
  if (!skipColourTimes) collect(a.colorKeys), collect(b.colorKeys);
  if (!skipAlphaTimes) collect(a.alphaKeys), collect(b.alphaKeys);

  std::vector<Gradient::ColorKey> colors;
  std::vector<Gradient::AlphaKey> alphas;
  // Each time gets a colour key and an alpha key, whichever list it came from, so both lists end
  // up equally long.
  for (const float time : times) {
    const Color blend = Color::Lerp(a.Evaluate(time), b.Evaluate(time), t);
    colors.push_back({blend, time});
    alphas.push_back({blend.a, time});
  }
  return Gradient(std::move(colors), std::move(alphas));
}

}  // namespace halvorn
