#pragma once

#include <vector>

#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class GameObject;
class Graphic;
class RectTransform;
}  // namespace engine

namespace halvorn {

/// How something on a page looks while it is chosen: on a bright shape, with dark letters, a step
/// to the right or larger than the others.
class ChosenLook : public Behaviour {
 public:
  Ref<GameObject> highlight;           ///< only there while it is chosen; may be none
  std::vector<Ref<Graphic>> graphics;  ///< have another colour then
  Color chosenColour;
  Ref<RectTransform> moved;  ///< steps aside; none for nothing
  float shift = 12;          ///< canvas units
  Ref<Transform> scaled;     ///< grows; none for nothing
  float chosenScale = 1;

  void Show(bool chosen);

 protected:
  void Awake() override;
  void OnEnable() override { part_ = chosen_; }
  void LateUpdate() override;

 private:
  bool chosen_ = false;
  float part_ = 0;  ///< of the way to how it looks when it is chosen
  std::vector<KeptColor> colours_;
  float place_ = 0;

  TYPE(ChosenLook, Behaviour)
};

}  // namespace halvorn
