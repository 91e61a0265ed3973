#pragma once

#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/pools/PooledObject.h"

namespace halvorn {

/// The marks that shots leave on what they hit. There are only so many: the oldest moves on.
struct HitMarks {
  static constexpr std::size_t kMost = 120;

  /// At a point of a surface, which it goes along with. No prefab leaves none.
  static void Leave(Ref<GameObject> prefab, Vector3 point, Vector3 normal, Ref<Transform> on);

 private:
  static inline Static<std::vector<PooledRef<Transform>>> all_;
  static inline Static<std::size_t> oldest_;
};

}  // namespace halvorn
