/*
 * Each time this is enabled, its pieces return to the poses that Awake noted, are pushed apart in
 * the next physics step and are then taken away one after the other. OnEnable resets the clock and
 * draws an end for each piece; Update moves the clock on and lets Sink act by it. Once the
 * lifetime is over and no sound plays any more, the object goes to ObjectPool::End.
 */
#include "halvorn/effects/debris/BreakableObject.h"

#include <utility>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(BreakableObject,
         FIELDS(radius, force, upwardsModifier, breakSounds, pitchMin, pitchMax, lifetime))

void BreakableObject::Awake() {
  source_ = GetComponent<AudioSource>();
  for (const auto& body : GetComponentsInChildren<Rigidbody>())
    pieces_.push_back({body, body->transform->LocalPosition(), body->transform->LocalRotation()});
}

void BreakableObject::OnEnable() {
  elapsed_ = 0;
  isWhole_ = true;
  for (Piece& piece : pieces_) {
    if (!piece.body) continue;
    // With a lifetime of 5, a piece ends between 2.5 and 4.75 seconds and starts to sink one
    // second before that.
    piece.end = lifetime * Looks::Chance().Range(0.5f, 0.95f);
    piece.body->gameObject->SetActive(true);
    SetSolid(piece, true);
    piece.body->transform->SetLocalPosition(piece.restPosition);
    piece.body->transform->SetLocalRotation(piece.restRotation);
    piece.body->SetVelocity({});
    piece.body->SetAngularVelocity({});
  }
  PlaySound();
}

/// In the first step: only now it stands where it was put, and its bodies can be pushed.
void BreakableObject::FixedUpdate() {
  // The flag falls in the first step after OnEnable, so the push comes once for each enabling.
  if (!std::exchange(isWhole_, false)) return;
  for (const Piece& piece : pieces_)
    if (piece.body)
      piece.body->AddExplosionForce(force * TimeScaleUtility::kStep, transform->Position(), radius,
                                    upwardsModifier, ForceMode::Impulse);
}

void BreakableObject::PlaySound() {
  if (!source_ || breakSounds.empty()) return;
  source_->rolloffMode = AudioRolloffMode::Linear;
  source_->clip = breakSounds[Looks::Chance().Range(0, breakSounds.size())];
  source_->pitch = Looks::Chance().Range(pitchMin, pitchMax) * TimeScaleUtility::SoundPace();
  source_->Play();
}

// The caller has to make sure that the body is still there; collider and motion may be missing.
void BreakableObject::SetSolid(const Piece& piece, bool solid) {
  if (const auto collider = piece.body->GetComponent<Collider>()) collider->SetEnabled(solid);
  piece.body->SetEnabled(solid);
  if (const auto motion = piece.body->GetComponent<SmoothMotion>()) motion->SetEnabled(solid);
}

void BreakableObject::Sink(Piece& piece) const {
  constexpr float kTime = 1;  // seconds
  if (!piece.body || elapsed_ < piece.end - kTime) return;
  // A body that is still enabled means that sinking has not begun. The collider is measured before
  // SetSolid switches it off. The diagonal of its bounds covers the height of the piece, however
  // it lies.
  if (piece.body->enabled()) {
    const auto collider = piece.body->GetComponent<Collider>();
    piece.depth = collider ? collider->WorldBounds().Size().Magnitude() : 0;
    SetSolid(piece, false);
  }
  piece.body->transform->Translate(Vector3::Down * (piece.depth * Time::deltaTime / kTime), true);
  if (elapsed_ > piece.end) piece.body->gameObject->SetActive(false);
}

void BreakableObject::Update() {
  elapsed_ += Time::deltaTime;
  for (Piece& piece : pieces_) Sink(piece);
  if (elapsed_ > lifetime && (!source_ || !source_->isPlaying())) ObjectPool::End(gameObject);
}

}  // namespace halvorn
