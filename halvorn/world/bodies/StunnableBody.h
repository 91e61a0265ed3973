#pragma once

#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A body that acts: the player's, and those of everything that fights.
class StunnableBody : public Behaviour {
 public:
  Ref<StunnableBody> target;  ///< whom it is after; may be none

  /// A noise: every other body within the radius goes after its source.
  static void AlertActorsWithin(Ref<StunnableBody> source, float radius);

 protected:
  void OnEnable() override { all_->push_back(this); }
  void OnDisable() override { std::erase(*all_, this); }

 private:
  static inline Static<std::vector<Ref<StunnableBody>>> all_;

  TYPE(StunnableBody, Behaviour)
};

}  // namespace halvorn
