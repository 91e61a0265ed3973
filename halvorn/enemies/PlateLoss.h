#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class DamageableBody;

/// Lets one see how hurt a machine is: it loses one plate after the other.
class PlateLoss : public Behaviour {
 public:
  std::vector<Ref<GameObject>> plates;  ///< the first one goes first
  float firstAt = 0.75f;                ///< part of its health; the others follow evenly
  Ref<GameObject> lossEffect;           ///< from the pool, where a plate was

 protected:
  void Awake() override;

 private:
  void OnDamaged(float amount);

  Ref<DamageableBody> body_;
  std::size_t lost_ = 0;

  TYPE(PlateLoss, Behaviour)
};

}  // namespace halvorn
