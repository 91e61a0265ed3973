#pragma once

#include <string>

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

/// Carries the player along while he is in it. While the level is blind it looks and sounds dead.
class ColliderMaterialSetup : public Behaviour {
 public:
  Vector3 pushVector{0.1f, 0, 0};  ///< along its own axes; hundredths of a metre per step of 1/60 s
  Ref<Material> suppressedMaterial;  ///< none for its own

 protected:
  void Start() override;
  void OnTriggerStay(Collider& other) override;

 private:
  void RefreshLook();

  Ref<Renderer> renderer_;  ///< of the object "Look" beside it; may be none
  Ref<Material> savedMaterial_;

  TYPE(ColliderMaterialSetup, Behaviour)
};

}  // namespace halvorn
