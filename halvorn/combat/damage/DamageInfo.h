#pragma once

#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// How much somebody is hurt, by whom and with what.
struct DamageInfo {
  float amount = 0;             ///< hit points; below 0 heals
  Ref<Transform> instigator{};  ///< who did it; may be none
  Ref<Transform> source{};      ///< what delivered it: a shot, a blast. None for himself
  Ref<Object> cause{};          ///< the weapon's definition; may be none
};

}  // namespace halvorn
