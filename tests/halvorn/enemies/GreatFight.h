#pragma once

#include <string_view>

#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {

/// Lets a great machine begin one of its attacks at once.
inline void BeginPart(EnemyBase& machine, std::string_view name) {
  for (const auto& part : machine.GetComponentsInChildren<EnemyPart>())
    if (part->Name() == name) machine.queuedPart = part;
  ASSERT_TRUE(machine.queuedPart) << name;
  machine.UpdatePartActivation();
}

/// One of them and a player who doesn't die.
struct GreatFight : Arena {
  float frame = 1 / 50.f;  ///< seconds

  /// True if it came to that in time.
  template <class Reached>
  bool RunUntil(Reached reached, float seconds) {
    for (float now = 0; now < seconds; now += frame) {
      if (reached()) return true;
      // In each frame it would keep him from walking.
      if (player->HealthFraction() < 0.5f) player->damageHandler->ResetHealth();
      world.Step(frame);
    }
    return reached();
  }
};

}  // namespace halvorn
