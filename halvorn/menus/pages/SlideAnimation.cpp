#include "halvorn/menus/pages/SlideAnimation.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/platform/input/InputManager.h"

namespace halvorn {

DESCRIBE(SlideAnimation, FIELDS(scrollSpeed, endPosition, inputFactor))

void SlideAnimation::Awake() {
  MenuPage::Awake();
  startPosition_ = RectTransform::Of(*this)->AnchoredPosition();
}

void SlideAnimation::Open() {
  MenuPage::Open();
  RectTransform::Of(*this)->SetAnchoredPosition(startPosition_);
}

void SlideAnimation::Update() {
  if (!IsCurrent()) return;
  const float input = InputManager::navigationY->held;
  const float speed = input == 0 ? scrollSpeed : -scrollSpeed * input * inputFactor;
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  Vector2 position = rectangle->AnchoredPosition();
  position.y = Mathf::Max(position.y + Time::unscaledDeltaTime * speed, 0.0f);
  rectangle->SetAnchoredPosition(position);
  if (position.y > endPosition) Back();
}

}  // namespace halvorn
