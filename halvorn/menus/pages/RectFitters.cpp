/*
 * Adjusts the height or width of a target rectangle every frame from the measures of others, and
 * leaves it alone while the target is missing.
 */
#include "halvorn/menus/pages/RectFitters.h"

#include <cmath>
#include <utility>

#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/RectTransform.h"

namespace halvorn {

DESCRIBE(HeightFollower, FIELDS(target, source, extra), MUST_HAVE(source, target))
DESCRIBE(SpanHeightFitter, FIELDS(target, top, bottom, extra))
DESCRIBE(WidthSumFitter, FIELDS(target, parts), MUST_HAVE(target))

/// Small differences are let be, so that two that follow each other come to rest.
static void FitHeight(RectTransform& target, float height) {
  if (std::abs(target.Height() - height) > 1) target.SetSize(Axis::Vertical, height);
}

void HeightFollower::Update() {
  if (target && source) FitHeight(*target, source->Height() + extra);
}

void SpanHeightFitter::Update() {
  // Positions are in world space, so the distance is divided by the target's scale: 300 apart at a
  // scale of 0.5 makes 600 units.
  if (target && top && bottom)
    FitHeight(
        *target,
        std::abs((top->Position().y - bottom->Position().y) / target->LossyScale().y) + extra);
}

void WidthSumFitter::Update() {
  float width = 0;
  for (const RectTransform& part : Alive(parts))
    if (part.gameObject->activeSelf()) width += part.Width();
  // lastWidth_ starts at -1, so even a first sum of 0 is applied; after that only a changed sum
  // is.
  if (target && std::exchange(lastWidth_, width) != width) target->SetSize(Axis::Horizontal, width);
}

}  // namespace halvorn
