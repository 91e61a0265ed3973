#pragma once

#include "halvorn/core/SingletonAsset.h"

namespace engine {
class GameObject;
}

namespace halvorn {

/// What bodies and items of all kinds leave behind; `assets/settings/EffectPrefabLibrary.asset`.
class EffectPrefabLibrary : public SingletonAsset<EffectPrefabLibrary> {
 public:
  Ref<GameObject> stunEffect;  ///< on a body for as long as it is stunned
  Ref<GameObject> bonusDrop;   ///< that a collected item may leave
  float bonusDropHeight = 0;   ///< metres above where it broke

  TYPE(EffectPrefabLibrary, SingletonAsset<EffectPrefabLibrary>)
};

}  // namespace halvorn
