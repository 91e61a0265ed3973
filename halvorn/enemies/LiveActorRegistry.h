#pragma once

#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Base of those who have to be beaten: when the last of them has gone, the level is won.
class LiveActorRegistry : public Behaviour {
 public:
  static const std::vector<Ref<LiveActorRegistry>>& LiveActors() { return *liveActors_; }
  /// The last of them falls or lies there as a wreck: the level is as good as won.
  static bool LastHasFallen();
  virtual bool IsDead() const { return false; }  ///< though it hasn't gone yet

  /// Whether the level asks for it, also of a prefab.
  static bool HasToBeBeaten(const Component& part);

  static void Register(Ref<LiveActorRegistry> actor);
  static void Unregister(Ref<LiveActorRegistry> actor);

 private:
  static inline Static<std::vector<Ref<LiveActorRegistry>>> liveActors_;

  TYPE(LiveActorRegistry, Behaviour)
};

}  // namespace halvorn
