#pragma once

#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class RectTransform;
}  // namespace engine

namespace halvorn {

/// Keeps the parts of the display off one another, however large the player has it and however wide
/// his screen is. It hangs on their canvas.
class DisplayFitter : public Behaviour {
 public:
  std::vector<Ref<RectTransform>> hands;     ///< hold the weapons' panels, which fold
  std::vector<Ref<RectTransform>> captions;  ///< stand below, between them
  Ref<RectTransform> notices;                ///< above those
  Ref<RectTransform> effects;                ///< clocks of gadgets, above the right hand
  Ref<RectTransform> opponent;               ///< above, between the lists
  Ref<RectTransform> card;                   ///< of the level, as it begins
  Ref<CanvasGroup> found;                    ///< the list beside it, or below it

 protected:
  void Start() override;
  void LateUpdate() override;

 private:
  void Fit();
  void FoldMany(const RectTransform& hand) const;
  float NoticePlace() const;

  Vector2 room_;  ///< canvas units of the whole display
  bool isFolded_ = false;

  TYPE(DisplayFitter, Behaviour)
};

}  // namespace halvorn
