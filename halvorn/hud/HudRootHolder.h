#pragma once

#include "engine/scene/GameObject.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Knows the object below which the developers' panels of the HUD hang.
class HudRootHolder : public SingletonBehaviour<HudRootHolder> {
 public:
  Ref<GameObject> root;

 protected:
  /// Whoever has hidden them doesn't want them back in the next scene.
  void Start() override;

 private:
  TYPE(HudRootHolder, SingletonBehaviour<HudRootHolder>)
};

}  // namespace halvorn
