#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/enemies/Successor.h"

namespace halvorn {

class DamageableBody;
class WeaponItem;

/// Lets one see how hurt a machine is: it loses one plate after the other. Some don't know friend
/// from foe any more without them.
class PlateLoss : public Behaviour, public Successor {
 public:
  std::vector<Ref<GameObject>> plates;  ///< the first one goes first
  float firstAt = 0.75f;                ///< part of its health; the others follow evenly
  Ref<GameObject> lossEffect;           ///< from the pool, where a plate was
  int strayAfter = 0;           ///< without so many it fires at whoever is nearest; 0: never
  Ref<GameObject> strayObject;  ///< seen from then on; may be none
  Ref<WeaponItem> strayWeapon;  ///< fires that from then on; none for its usual one

  void TakeAfter(const GameObject& last) override;

 protected:
  void Awake() override;

 private:
  void OnDamaged(float amount);
  void Stray();

  Ref<DamageableBody> body_;
  std::size_t lost_ = 0;

  TYPE(PlateLoss, Behaviour)
};

}  // namespace halvorn
