#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class WeaponItem;

/// Counts down what has been used and still works, a panel each.
class TimedEffectRunner : public Behaviour {
 public:
  static void Run(TimedEffectRunner& runner, Ref<WeaponItem> item);
  void ClearAll();

 private:
  TYPE(TimedEffectRunner, Behaviour)
};

}  // namespace halvorn
