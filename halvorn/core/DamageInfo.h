#pragma once

#include <optional>

#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// One blow: how much it hurts, who did it and with what. See HealthComponent::ApplyDamage.
struct DamageInfo {
  float amount = 0;             ///< hit points; below 0 heals
  Ref<Transform> instigator{};  ///< who did it; may be none
  Ref<Transform> source{};      ///< what delivered it: a shot, a blast. None for himself
  Ref<Object> cause{};          ///< the weapon's definition; may be none
  bool isMerciless = false;     ///< takes as much from the player on every difficulty

  // Where it met the surface, if it did: there it sparks.
  std::optional<Vector3> point{};
  Vector3 normal{};

  /// Where a shot of somebody else began; great machines fire from many places.
  std::optional<Vector3> muzzle{};

  /// Who did it, as `victim` sees it: his own blasts hurt him from where they are.
  Ref<Transform> From(const Transform& victim) const {
    const bool isOwn = instigator && instigator->Root() == victim.Root();
    return isOwn && source ? source : instigator;
  }
  /// Where `victim` sees it come from; nowhere if nobody did it.
  std::optional<Vector3> Whence(const Transform& victim) const {
    const auto origin = From(victim);
    return muzzle || !origin ? muzzle : origin->Position();
  }
};

}  // namespace halvorn
