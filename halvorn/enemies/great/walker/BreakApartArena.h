#pragma once

#include <vector>

#include "halvorn/enemies/great/EnemyArena.h"

namespace halvorn {

class LocalSlideMover;

/// The walker's hall: where it comes home to, how high it flies, and between what it wanders.
class BreakApartArena : public EnemyArena {
 public:
  Ref<Transform> homePoint;    ///< where its body begins, and hangs while its eye burns
  Ref<Transform> returnPoint;  ///< where it comes down again

  // Heights.
  Ref<Transform> aimHeightRef;   ///< its legs aim there
  Ref<Transform> floorRef;       ///< joints below it touch the floor
  Ref<Transform> riseHeightRef;  ///< it flies there before it falls
  Ref<Transform> ceilingRef;     ///< nothing of it flies higher
  Ref<Transform> limbHeightRef;  ///< limbs above it are put back below their body

  std::vector<Ref<Transform>> candidatePoints;  ///< where it may wander besides
  Ref<Transform> cornerA, cornerB;              ///< of the floor that it wanders over
  Ref<Transform> boxCornerA, boxCornerB;        ///< of the air through which it chases lights
  Ref<GameObject> startHidden;                  ///< gone as soon as there is a walker; may be none
  Ref<LocalSlideMover> door;                    ///< open at its height A; may be none

  /// The one whose middle is nearest.
  static Ref<BreakApartArena> Around(Vector3 place);

  Vector3 RandomPointBetweenCorners() const;
  Vector3 RandomPointInBox() const;
  /// So many of its candidate points, in their order; all if there are no more.
  std::vector<Ref<Transform>> RandomSubset(int count) const;
  void SetDoorShut(bool shut);

 private:
  bool isShut_ = false;

  TYPE(BreakApartArena, EnemyArena)
};

}  // namespace halvorn
