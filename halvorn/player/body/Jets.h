#pragma once

#include <vector>

#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"

namespace engine {
class GameObject;
class ParticleSystem;
}  // namespace engine

namespace halvorn {

/// The streams of air behind whoever flies.
class Jets {
 public:
  void FindBelow(GameObject& root);  ///< all that is there, and silences it
  void SetOn(bool on);
  void Burst();

 private:
  struct Jet {
    Ref<ParticleSystem> particles;
    float rate;  ///< particles a second while it is on
  };
  std::vector<Jet> jets_;
  bool on_ = false;
};

}  // namespace halvorn
