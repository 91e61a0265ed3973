/*
 * Draws chances and ranges from the engine's shared random sequence, and can restart that sequence
 * from seeds drawn in advance. GenerateSeeds fills the list, and each NextSeed takes the next one;
 * without a list it does nothing.
 */
#include "halvorn/util/SeededRandom.h"

#include <optional>
#include <vector>

#include "engine/base/Random.h"
#include "engine/base/Static.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/FloatRange.h"

namespace halvorn {

RECORD(FloatRange, min, max)
RECORD(TuningIntRange, min, max)

namespace {

struct Seeds {
  std::vector<int> list;
  std::size_t cursor = 0;
};
Static<std::optional<Seeds>> seeds;

}  // namespace

void SeededRandom::GenerateSeeds(int count) {
  Seeds drawn{std::vector<int>(count)};
  for (int& seed : drawn.list) seed = Random::Range(INT32_MIN, INT32_MAX);
  seeds = drawn;
}

void SeededRandom::NextSeed() {
  if (!*seeds) return;
  auto& [list, cursor] = **seeds;
  Random::InitState(list.at(cursor));
  // Three seeds are used in the order 0, 1, 2, 0 and so on.
  cursor = (cursor + 1) % list.size();
  // A lone seed is used once; kept, it would restart the same sequence at each call.
  if (list.size() == 1) *seeds = std::nullopt;
}

// The comparison is strict, so a probability of 0 never succeeds, even if 0 is drawn.
bool SeededRandom::Chance(float probability) { return probability > Random::value(); }

float SeededRandom::RandomBetween(float a, float b) {
  return Random::Range(Mathf::Min(a, b), Mathf::Max(a, b));
}

// Draws three times, for x, y and z in turn, so the point lies anywhere in the box between both,
// not just on the line.
Vector3 SeededRandom::RandomBetweenPoints(Vector3 a, Vector3 b) {
  const float x = RandomBetween(a.x, b.x);
  const float y = RandomBetween(a.y, b.y);
  return {x, y, RandomBetween(a.z, b.z)};
}

Vector3 SeededRandom::RandomBetweenTransforms(Ref<Transform> a, Ref<Transform> b) {
  return RandomBetweenPoints(a->Position(), b->Position());
}

float FloatRange::Random() const { return engine::Random::Range(min, max); }
int FloatRange::RandomInt() const { return Mathf::ToInt(engine::Random::Range(min, max + 1)); }
int TuningIntRange::Random() const { return engine::Random::Range(min, max); }

}  // namespace halvorn
