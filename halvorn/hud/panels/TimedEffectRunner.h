#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class ContentDefinition;
class WeaponHudPanel;

/// Counts down what has been used and still works, a panel each.
class TimedEffectRunner : public Behaviour {
 public:
  Ref<WeaponHudPanel> panelPrefab;

  void Run(Ref<ContentDefinition> item, float seconds);
  void Run(Ref<Asset> icon, std::string name, float seconds);
  void ClearAll();

 private:
  Routine CountDown(Ref<Asset> icon, std::string name, float seconds);

  TYPE(TimedEffectRunner, Behaviour)
};

}  // namespace halvorn
