/*
 * Draws how far a noise carries as a ring, in two ways. A pulse grows from its present scale to
 * the radius it was given, then fades and destroys itself; the radius has to be set before its
 * first update, or it begins to fade at once. The indicator keeps a single ring made in Start:
 * Show sizes it and moves two deadlines ahead, and Update compares game time with them to fade it
 * in, fade it out and switch it off.
 */
#include "halvorn/effects/NoiseRings.h"

#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/objects/ColorUtil.h"

namespace halvorn {

DESCRIBE(NoiseRingPulse, FIELDS(sprite, fadeDuration, growSpeed, alphaCurve), MUST_HAVE(sprite))
DESCRIBE(NoiseRingIndicator, FIELDS(ringPrefab, anchor, fadeInSpeed, holdTime, fadeTime),
         MUST_HAVE(ringPrefab))

// ---- Other noises ------------------------------------------------------------------------------

void NoiseRingPulse::SetAmount(float radius, bool useCurve) {
  maxScale_ = radius;
  useCurve_ = useCurve;
}

void NoiseRingPulse::SetAlpha(float alpha) {
  if (sprite) sprite->color = startColor_.WithAlpha(alpha);
}

void NoiseRingPulse::Start() {
  if (sprite) startColor_ = sprite->color;
  endFactor_ = alphaCurve.Evaluate(1);
}

void NoiseRingPulse::Update() {
  if (sprite) sprite->SetEnabled(Time::timeScale != 0);
  // Without a parent its local scale is its world scale, so it can be compared with the radius
  // below.
  transform->SetParent({});
  const float scale = transform->LocalScale().x;
  if (maxScale_ > scale) {
    // The clamp lands exactly on the radius, which lets the next frame go on to the fade. At 100 a
    // second, a frame of 0.02 s adds 2: from 1 to a radius of 5 it goes 3, 5.
    const float next = Mathf::Clamp(scale + Time::deltaTime * growSpeed, 0.f, maxScale_);
    transform->SetLocalScale(Vector3::One * next);
    return SetAlpha(useCurve_ ? alphaCurve.Evaluate(next / maxScale_) * startColor_.a : 1);
  }
  fadeElapsed_ += Time::deltaTime;
  const float left = fadeDuration > 0 ? 1 - Mathf::Clamp01(fadeElapsed_ / fadeDuration) : 0;
  SetAlpha(endFactor_ * startColor_.a * left);
  if (fadeElapsed_ > fadeDuration) Destroy(gameObject);
}

// ---- Shots -------------------------------------------------------------------------------------

void NoiseRingIndicator::Start() {
  const auto ring = Instantiate(ringPrefab, anchor ? anchor : transform);
  if (!ring) return;
  ring_ = ring->GetComponentInChildren<SpriteRenderer>();
  ring->SetActive(false);
}

void NoiseRingIndicator::Show(float radius) {
  if (!ring_) return;
  Transform& place = *ring_->transform;
  // Takes out the parent's scale so that the ring has its size in the world: a radius of 10 under
  // a scale of 2 gives 5.
  const float parentScale = place.Parent() ? place.Parent()->LossyScale().x : 1;
  if (parentScale == 0) return;
  // Only a hidden ring starts out transparent; one still on show keeps its opacity, so that quick
  // shots do not make it flicker.
  if (!ring_->gameObject->activeSelf()) ring_->color = ColorUtil::WhiteWithAlpha(0);
  ring_->gameObject->SetActive(true);
  place.SetLocalScale(Vector3::One * (radius / parentScale));
  showUntil_ = Time::time + holdTime;
  fadeEnd_ = showUntil_ + fadeTime;
}

void NoiseRingIndicator::Update() {
  if (!ring_ || !ring_->gameObject->activeSelf()) return;
  ring_->SetEnabled(Time::timeScale != 0);
  const float now = Time::time;
  if (now < showUntil_) {
    ring_->color =
        ColorUtil::WhiteWithAlpha(Mathf::Clamp01(ring_->color.a + Time::deltaTime * fadeInSpeed));
  } else if (now < fadeEnd_) {
    // A fadeTime of 0 cannot divide here, since both deadlines are then the same and this branch
    // is skipped.
    ring_->color = ColorUtil::WhiteWithAlpha((fadeEnd_ - now) / fadeTime);
  } else {
    ring_->gameObject->SetActive(false);
  }
}

/// Round him where he sees himself: he moves in steps, and it would jerk along over the ground.
void NoiseRingIndicator::LateUpdate() {
  const auto player = PlayerCharacter::Instance();
  if (!ring_ || !player || !ring_->transform->IsChildOf(*player->transform)) return;
  const Vector3 ahead = player->motor->SmoothPosition() - player->transform->Position();
  ring_->DrawAt(Matrix4x4::Translate(ahead) * ring_->transform->LocalToWorld());
}

void NoiseRingIndicator::OnDestroy() {
  SingletonBehaviour::OnDestroy();
  // It may hang on an anchor elsewhere and would then outlive this object.
  if (ring_) Destroy(ring_->gameObject);
}

}  // namespace halvorn
