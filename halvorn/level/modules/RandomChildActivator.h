#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Leaves one of its children active, picked at random.
class RandomChildActivator : public Behaviour {
 public:
  void Choose();  ///< at once, for whoever must know before it wakes; only the first time counts

 protected:
  void Awake() override { Choose(); }

 private:
  bool chosen_ = false;

  TYPE(RandomChildActivator, Behaviour)
};

}  // namespace halvorn
