#include "halvorn/combat/weapons/view/Unfolding.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(Unfolding, FIELDS(time))

void Unfolding::Awake() { scale_ = transform->LocalScale(); }

void Unfolding::OnEnable() {
  age_ = 0;
  Show();
}

void Unfolding::Update() {
  if (age_ >= time) return;
  age_ += Time::deltaTime;
  Show();
}

void Unfolding::Show() {
  constexpr float kSmallest = 0.25f, kTooFar = 0.12f;  // of its size
  const float part = time > 0 ? Mathf::Clamp01(age_ / time) : 1;
  const float beyond = kTooFar * std::sin(part * Mathf::kPi);
  transform->SetLocalScale(scale_ *
                           (Mathf::Lerp(kSmallest, 1, Mathf::SmoothStep(0, 1, part)) + beyond));
}

}  // namespace halvorn
