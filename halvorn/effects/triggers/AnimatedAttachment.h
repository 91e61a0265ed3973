#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
}

namespace halvorn {

/// Tells others when an animation comes to certain moments, in each of its rounds.
class AnimatedAttachment : public Behaviour {
 public:
  Ref<Animator> animator;         ///< its first layer counts
  std::vector<float> eventTimes;  ///< seconds into the clip, the earliest first
  std::vector<Ref<GameObject>> receivers;
  std::string message;  ///< an operation that they have

 protected:
  void Start() override;
  void Update() override;

 private:
  float clipLength_ = 0;
  std::size_t next_ = 0;
  bool waitForWrap_ = false;  ///< all of this round have been told

  TYPE(AnimatedAttachment, Behaviour)
};

}  // namespace halvorn
