/*
 * Moves a rectangle upwards while the page is current, from its first position at each opening,
 * and goes back once it has passed endPosition.
 */
#include "halvorn/menus/pages/SlideAnimation.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/platform/input/InputManager.h"

namespace halvorn {

DESCRIBE(SlideAnimation, FIELDS(scrollSpeed, endPosition, inputFactor, roll))

void SlideAnimation::Awake() {
  MenuPage::Awake();
  if (!roll) roll = RectTransform::Of(*this);
  startPosition_ = roll->AnchoredPosition();
}

void SlideAnimation::Open() {
  MenuPage::Open();
  roll->SetAnchoredPosition(startPosition_);
}

void SlideAnimation::Update() {
  if (!IsCurrent()) return;
  const float input = InputManager::navigationY->held;
  // With a scrollSpeed of 1 and an inputFactor of 5, input -1 gives 5 units per second and input 1
  // gives -5, back down.
  const float speed = input == 0 ? scrollSpeed : -scrollSpeed * input * inputFactor;
  Vector2 position = roll->AnchoredPosition();
  // Rolling back stops at 0.
  position.y = Mathf::Max(position.y + Time::unscaledDeltaTime * speed, 0.0f);
  roll->SetAnchoredPosition(position);
  if (position.y > endPosition) Back();
}

}  // namespace halvorn
