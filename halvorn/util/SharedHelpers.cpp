#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

int SharedHelpers::WeightedRandomIndex(const std::vector<float>& weights) {
  if (weights.empty()) return -1;
  float total = 0;
  for (float weight : weights) total += weight;
  const float roll = Random::Range(0.0f, total);

  int last = -1;  // a roll of the whole total belongs to the last one that weighs anything
  float sum = 0;
  for (std::size_t i = 0; i < weights.size(); ++i) {
    sum += weights[i];
    if (roll < sum) return static_cast<int>(i);
    if (weights[i] > 0) last = static_cast<int>(i);
  }
  return last;
}

}  // namespace halvorn
