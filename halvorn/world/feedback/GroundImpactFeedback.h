#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class StunnableBody;

/// The foot of something heavy: the player feels each time that it comes down, if he stands.
class GroundImpactFeedback : public Behaviour {
 public:
  float strength = 1;                       ///< beside it
  float minDistance = 5, maxDistance = 40;  ///< metres: up to here in full, and nothing
  bool spawnOnLanding = false;
  Ref<GameObject> impactPrefab;  ///< a blast, whose foot it is
  Vector3 probeOffset{0, 0.6f, 0};

  void ShakePlayerView();
  bool IsGrounded() const { return grounded_; }

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void Land();

  bool grounded_ = true;
  Ref<StunnableBody> source_;

  TYPE(GroundImpactFeedback, Behaviour)
};

}  // namespace halvorn
