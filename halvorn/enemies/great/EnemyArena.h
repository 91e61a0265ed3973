#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

class LocalSlideMover;

/// A level rectangle, empty at first.
struct ArenaBounds {
  float minX = 3.4028235e38f, maxX = -3.4028235e38f;  ///< metres, in the world
  float minZ = 3.4028235e38f, maxZ = -3.4028235e38f;

  void Include(Vector3 point);
  Vector3 Clamp(Vector3 point) const;  ///< the nearest place inside, as high as before
};

/// Where a great machine fights: it stays inside a rectangle and a circle round this place.
class EnemyArena : public Behaviour {
 public:
  std::vector<Ref<Transform>> corners;      ///< of the rectangle; none for the circle alone
  Ref<Transform> floor;                     ///< the machine is never below it
  Ref<LocalSlideMover> slideMover;          ///< moves when the fight changes; may be none
  std::vector<Ref<LocalSlideMover>> walls;  ///< sink for good when something comes down on them
  float radius = 24;                        ///< metres

  /// The one whose middle is nearest.
  static Ref<EnemyArena> Around(Vector3 place);

  void ClampInside(Transform& body) { body.SetPosition(Inside(body.Position())); }
  Vector3 Inside(Vector3 place);
  void Crush(Vector3 place, float width);

 protected:
  void OnDrawGizmos() override;

 private:
  const ArenaBounds& Bounds();

  ArenaBounds bounds_;
  bool measured_ = false;

  TYPE(EnemyArena, Behaviour)
};

}  // namespace halvorn
