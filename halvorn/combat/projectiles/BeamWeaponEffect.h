#pragma once

#include <unordered_map>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace engine {
class LineRenderer;
struct RaycastHit;
}  // namespace engine

namespace halvorn {

class HealthComponent;
class WeaponController;

/// A beam that leaves a weapon: hurts everything on its way up to the first wall, again and again.
/// Its weapon ends it, or it does so by itself after a while.
class BeamWeaponEffect : public Behaviour {
 public:
  float lifetime = 0;            ///< seconds; 0 for as long as its weapon wants
  bool oneShot = false;          ///< hurts only in its first moment
  bool hurtsPlayerOnly = false;  ///< of a machine; otherwise it leaves the player alone
  Ref<Transform> endEffect;      ///< goes along with its end; may be none

  void Begin(Ref<WeaponController> controller);

 protected:
  void Awake() override;
  void LateUpdate() override;

 private:
  /// How far it reaches.
  float Sweep();
  void Strike(const RaycastHit& hit);

  Ref<WeaponController> controller_;
  Ref<LineRenderer> line_;
  std::unordered_map<Ref<HealthComponent>, float> nextHitTimes_;
  float age_ = 0;

  TYPE(BeamWeaponEffect, Behaviour)
};

}  // namespace halvorn
