/*
 * Ties a rect's place to the alpha of the canvas group above it, and moves it only in frames in
 * which that alpha has changed.
 */
#include "halvorn/hud/panels/PaperSlide.h"

#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(PaperSlide, FIELDS(from))

void PaperSlide::Awake() {
  group_ = GetComponentInParent<CanvasGroup>(true);
  place_ = RectTransform::Of(*this)->AnchoredPosition();
}

void PaperSlide::LateUpdate() {
  const float alpha = group_->Alpha();
  // OnEnable's -1 matches no alpha, so the first frame after it places the rect anew.
  if (std::exchange(shownAlpha_, alpha) == alpha) return;
  const float way = TweenUtility::EaseOutBack(alpha, 0, 1, 1);
  RectTransform::Of(*this)->SetAnchoredPosition(place_ + from * (1 - way));
}

}  // namespace halvorn
