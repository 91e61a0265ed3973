#pragma once

#include <unordered_map>

#include "engine/base/Time.h"
#include "engine/scene/GameObject.h"
#include "halvorn/Engine.h"

namespace engine {
class Collider;
}

namespace halvorn {

class DamageableBody;
class PlayerDamageHandler;
class StunnableBody;

/// Whom something that hurts by touch has hit lately; they are spared for a while.
class Victims {
 public:
  /// True once in `pause` seconds for each.
  bool Hit(const Object& victim, float pause) {
    float& next = spared_[&victim];
    if (Time::time < next) return false;
    next = Time::time + pause;
    return true;
  }

  /// The player, if it is he; none if it isn't.
  static Ref<PlayerDamageHandler> AsPlayer(const Collider& collider);
  /// What a hit on him does, with a push as in PlayerHandler. True unless he is protected. Whose
  /// doing it is has to be said only when the source isn't a part of him.
  static bool HurtPlayer(PlayerDamageHandler& player, float damage, Vector3 push,
                         Ref<Transform> source, Ref<Object> cause = {},
                         Ref<StunnableBody> owner = {});
  /// The hit points of a machine or a thing, and the body that they belong to.
  static Ref<DamageableBody> AsBody(Collider& collider);
  static Ref<StunnableBody> ActorOf(const DamageableBody& body);

 private:
  std::unordered_map<Ref<const Object>, float> spared_;  ///< until when; game time
};

}  // namespace halvorn
