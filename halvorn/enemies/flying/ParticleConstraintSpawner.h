#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class ParticleSystem;
class Rigidbody;
}  // namespace engine

namespace halvorn {

class FlyingAgent;
class StunnableBody;
class TargetTracker;

/// Lets a flying machine that has lost the player vanish and appear again near him.
class ParticleConstraintSpawner : public Behaviour {
 public:
  float keepDistance = 0;        ///< metres; so near to the player it stays
  float relocateDelay = 0;       ///< seconds without him
  Ref<GameObject> markerPrefab;  ///< shows where it will appear
  Ref<ParticleSystem> trail;     ///< may be none
  float reappearDelay = 1;       ///< seconds

  void StopTrail();
  void RestoreTrail();
  /// Where it is about to appear; usually none.
  Ref<Transform> NextPlace() const { return relocating_ ? reappearPoint_ : nullptr; }

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void Vanish(Ref<Transform> place);
  void Appear();
  void SetFrozen(bool frozen);
  void Shrink();
  static Ref<Transform> NearestSpot();

  Ref<FlyingAgent> flyingAgent_;
  Ref<TargetTracker> targetTracker_;
  Ref<Rigidbody> body_;
  Ref<StunnableBody> whole_;
  Ref<Transform> reappearPoint_;
  float trailRate_ = 1;
  bool trailStopped_ = false;
  bool relocating_ = false;
  float relocateTimer_ = 0, awayTimer_ = 0;  ///< seconds
  Vector3 size_{1, 1, 1};
  float shown_ = 1;  ///< 0 to 1, of its size
  std::vector<Ref<Transform>> parts_;

  TYPE(ParticleConstraintSpawner, Behaviour)
};

}  // namespace halvorn
