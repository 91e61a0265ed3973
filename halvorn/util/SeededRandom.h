#pragma once

#include "engine/base/Tracked.h"
#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace engine {
class Transform;
}

namespace halvorn {

/// Seeds drawn in advance. A long process such as building a level takes one for each of its steps
/// and so comes out the same from one starting seed, whatever else draws in between.
struct SeededRandom {
  static void GenerateSeeds(int count);
  /// Starts the game's random sequence anew with the next seed. The list goes round; one of a
  /// single seed is used once. Without a list nothing happens.
  static void NextSeed();

  static bool Chance(float probability);  ///< one draw
  /// Each of these takes the two ends in any order.
  static float RandomBetween(float a, float b);
  static Vector3 RandomBetweenPoints(Vector3 a, Vector3 b);  ///< three draws: x, y, z
  static Vector3 RandomBetweenTransforms(Ref<Transform> a, Ref<Transform> b);
};

}  // namespace halvorn
