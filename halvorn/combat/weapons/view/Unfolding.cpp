/*
 * Grows an object from a quarter of its size to the full one whenever it is enabled. Awake must
 * note the full size before the first Show overwrites it; OnEnable then starts the age again, and
 * Update adds to it until `time` is reached.
 */
#include "halvorn/combat/weapons/view/Unfolding.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/effects/movers/ScaleDownAndDestroy.h"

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

void Unfolding::LeaveLikeness() {
  const auto from = GetComponent<MeshRenderer>();
  // Hangs one level above the parent, so that it goes on when the parent is switched off.
  const auto likeness =
      GameObject::Create(gameObject->Name() + " fold up", transform->Parent()->Parent());
  likeness->layer = gameObject->layer;
  likeness->transform->SetPositionAndRotation(transform->Position(), transform->Rotation());
  likeness->transform->SetLocalScale(transform->LocalScale());
  const auto seen = likeness->AddComponent<MeshRenderer>();
  seen->SetSharedMesh(from->sharedMesh());
  seen->SetMaterial(from->sharedMaterial());
  seen->shadowCastingMode = from->shadowCastingMode;
  const auto folding = likeness->AddComponent<ScaleDownAndDestroy>();
  folding->duration = time;
  folding->destroyObject = true;
  folding->Begin();
}

void Unfolding::Show() {
  constexpr float kSmallest = 0.25f, kTooFar = 0.12f;  // of its size
  // At half of the time the scale is 0.625 + 0.12 = 0.745, at nine tenths about 1.016, and at the
  // end 1. A `time` of 0 gives the full size at once.
  const float part = time > 0 ? Mathf::Clamp01(age_ / time) : 1;
  const float beyond = kTooFar * std::sin(part * Mathf::kPi);
  transform->SetLocalScale(scale_ *
                           (Mathf::Lerp(kSmallest, 1, Mathf::SmoothStep(0, 1, part)) + beyond));
}

}  // namespace halvorn
