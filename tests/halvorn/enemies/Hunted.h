#pragma once

#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {

/// An arena in which something is after the player.
class Hunted : public Arena {
 protected:
  /// It looks towards where the player begins.
  template <class T = StunnableBody>
  Ref<T> Meet(const char* prefab, Vector3 place) {
    return world.Spawn(prefab, place, Quaternion::Euler({0, 180, 0}))->GetComponent<T>();
  }
  /// Seconds until it is so; `most` if it never is.
  template <class Test>
  float Until(Test isSo, float most = 20) {
    float passed = 0;
    for (; passed < most && !isSo(); passed += 1 / 60.f) world.Step();
    return passed;
  }
  bool IsHurt() const { return player->HealthFraction() < 1; }
  void Heal() { player->damageHandler->ResetHealth(); }
};

}  // namespace halvorn
