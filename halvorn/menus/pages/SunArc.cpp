/*
 * Sets its child rects around a circle in every frame, easing the turn towards the chosen index.
 */
#include "halvorn/menus/pages/SunArc.h"

#include <cmath>

#include "engine/scene/Describe.h"
#include "engine/ui/RectTransform.h"

namespace halvorn {

DESCRIBE(SunArc, FIELDS(radius, step, chosenSize, turnTime, chosen))

void SunArc::LateUpdate() {
  // After turnTime seconds 63% of the way is done, however many frames that took; unscaled time
  // keeps it turning while the game's time stands still.
  const float part = 1 - std::exp(-Time::unscaledDeltaTime / turnTime);
  shown_ = Mathf::Lerp(shown_, static_cast<float>(chosen), part);
  for (int i = 0; i < transform->ChildCount(); ++i) {
    const auto sun = RectTransform::Of(transform->GetChild(i).Get());
    if (!sun) continue;
    const float away = static_cast<float>(i) - shown_, angle = away * step * Mathf::kDeg2Rad;
    sun->SetAnchoredPosition({std::sin(angle) * radius, std::cos(angle) * radius});
    sun->SetLocalScale(Vector3::One * Mathf::Lerp(chosenSize, 1, Mathf::Min(std::abs(away), 1.0f)));
  }
}

}  // namespace halvorn
