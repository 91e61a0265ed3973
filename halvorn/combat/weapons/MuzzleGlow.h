#pragma once

#include <vector>

#include "halvorn/effects/ParticleEmissionControl.h"

namespace halvorn {

/// What is seen at a weapon's muzzle from the first shot until he lets go, also between two shots.
class MuzzleGlow {
 public:
  /// A copy in place of the last one, switched off; none where there is no muzzle.
  void Replace(const Ref<GameObject>& prefab, const Ref<Transform>& muzzle);
  void TurnOn(float emissionRate) { Switch(true, emissionRate); }  ///< particles a second
  void TurnOff() { Switch(false, 0); }

 private:
  void Switch(bool on, float emissionRate);

  Ref<GameObject> object_;
  std::vector<ParticleEmissionControl> particles_;
};

}  // namespace halvorn
