#pragma once

#include <vector>

#include "engine/base/Static.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Layers.h"
#include "halvorn/combat/projectiles/SeenSurface.h"
#include "halvorn/util/pools/PooledObject.h"

namespace halvorn {

/// The bullet holes and marks that shots leave on what they hit. When there are many, each new one
/// makes the oldest a little paler, until they are gone.
struct FadingObjectRegistry {
  static float MaxObjects() { return limits_->maxObjects; }
  static float FadeCount() { return limits_->fadeCount; }
  static void SetMaxObjects(float count);  ///< never below FadeCount
  /// How many of them fade at a time; refused above MaxObjects.
  static void SetFadeCount(float count);

  /// Leaves one at a point of a surface, which it goes along with. No prefab leaves none.
  static Ref<GameObject> Leave(Ref<GameObject> prefab, Vector3 point, Vector3 normal,
                               Ref<Transform> on, float size = 1);
  /// The same of a shot, where one sees what it has hit.
  static void LeaveByShot(Ref<GameObject> prefab, const SeenSurface& place, const Collider& wall);
  /// How large one may be there, 0 to 1 in so many sizes, so that it hangs over no edge into the
  /// air. The widest reaches so many metres from its middle.
  static float RoomFor(Vector3 point, Vector3 normal, float widest, int sizes, LayerMask walls);
  /// The same for what a shot leaves on that wall.
  static float RoomForShot(const SeenSurface& place, const Collider& wall);
  /// It is the newest now, and fully seen. What has no renderer can't fade, and isn't taken.
  static void Register(Ref<GameObject> object);
  static void LogReport();

 private:
  struct Limits {
    float maxObjects = 100, fadeCount = 20;
  };
  struct Mark {
    PooledRef<Renderer> renderer;
    float alpha = 1;
    void SetAlpha(float value);
  };
  static void Step();

  static inline Static<Limits> limits_;
  static inline Static<std::vector<Mark>> registered_;  ///< the oldest first
};

}  // namespace halvorn
