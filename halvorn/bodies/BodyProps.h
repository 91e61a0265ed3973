#pragma once

#include <vector>

#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/effects/movers/TurningParts.h"

namespace engine {
class Animator;
class Image;
}  // namespace engine

namespace halvorn {

/// What turns and hurts on a body stops while that is stunned.
class StunFreezePart : public StunPart, public IStunPartListener {
 public:
  Ref<Animator> animator;  ///< knows it as "Stunned"; may be none

  void SetStunned(bool stunned) override;

 protected:
  void Awake() override;

 private:
  TurningParts turning_;
  std::vector<Ref<Collider>> areaColliders_;

  TYPE(StunFreezePart, StunPart)
};

/// Shows how much is left of a body on bars that it wears, once it has been hurt.
class BodyHealthBars : public Behaviour {
 public:
  std::vector<Ref<Image>> bars;
  Ref<Animator> animator;  ///< knows it as "Hurt"; may be none

 protected:
  void Awake() override;
  void Update() override;

 private:
  Ref<StunnableBody> body_;

  TYPE(BodyHealthBars, Behaviour)
};

/// Nothing hurts a body before one of its guards is gone.
class GuardedBody : public Behaviour {
 public:
  Ref<DamageableBody> body;
  std::vector<Ref<DamageableBody>> guards;

  bool IsClosed() const;  ///< all its guards are there

 protected:
  void Start() override;

 private:
  void Expose();

  TYPE(GuardedBody, Behaviour)
};

}  // namespace halvorn
