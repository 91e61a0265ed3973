#pragma once

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
}

namespace halvorn {

/// Slides in while the nearest canvas group above fades in, a little too far and back, and out with
/// it. Stands where the prefab has it in the end.
class PaperSlide : public Behaviour {
 public:
  Vector2 from{0, -900};  ///< canvas units from there, while the group can't be seen

 protected:
  void Awake() override;
  void OnEnable() override { shownAlpha_ = -1; }
  void LateUpdate() override;

 private:
  Ref<CanvasGroup> group_;
  Vector2 place_;
  float shownAlpha_ = -1;

  TYPE(PaperSlide, Behaviour)
};

}  // namespace halvorn
