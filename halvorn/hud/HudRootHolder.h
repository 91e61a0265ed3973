#pragma once

#include "engine/scene/GameObject.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Knows the object below which the developers' panels of the HUD hang.
class HudRootHolder : public SingletonBehaviour<HudRootHolder> {
 public:
  Ref<GameObject> root;

  TYPE(HudRootHolder, SingletonBehaviour<HudRootHolder>)
};

}  // namespace halvorn
