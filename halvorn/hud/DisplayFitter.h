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
  std::vector<Ref<RectTransform>> hands;  ///< hold the weapons' panels, which fold
  Ref<RectTransform> wishes;              ///< what the level asks for
  Ref<RectTransform> effects;             ///< what he has used and still works, below those
  Ref<RectTransform> card;                ///< of the level, when one has arrived
  Ref<RectTransform> body;  ///< how he is; no larger than usual beside the board's keys
  std::vector<Ref<RectTransform>> captions;  ///< in a fight, between what they hold; then others
  Ref<RectTransform> notices;                ///< above those
  Ref<RectTransform> signs;                  ///< that a terminal asks for, above what it tells
  Ref<RectTransform> opponent;               ///< above, between the lists
  Ref<CanvasGroup> found;                    ///< the list, which waits for the level's card

 protected:
  void Start() override;
  void LateUpdate() override;

 private:
  void Fit();
  void FitCaptions();
  void FoldPanels(const RectTransform& hand) const;
  void FitBody();
  void FitKeys() const;
  void PlaceSigns() const;
  void KeepBelowCrosshair() const;
  float NoticePlace() const;

  Vector2 bodyPlace_;       ///< in play
  Vector2 room_;            ///< canvas units of the whole display
  bool isAtBoard_ = false;  ///< there are no hands, and the board has its keys

  TYPE(DisplayFitter, Behaviour)
};

}  // namespace halvorn
