/*
 * Gives loose parts their movement and their end. StartImpulse pushes a body once, SettlingDebris
 * runs a clock from tumbling through coming to rest to shrinking, and RuntimePhysicsObject takes a
 * holder apart when Build is called, leaving the breaking itself to Debris.
 */
#include "halvorn/effects/debris/LooseParts.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Time.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/debris/Debris.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(StartImpulse, FIELDS(impulse, torqueScale), NEEDS(Rigidbody))
DESCRIBE(SettlingDebris, FIELDS(lifetime, softContactKeepChance, impactSounds))
DESCRIBE(RuntimePhysicsObject,
         FIELDS(pieceScale, physicsPieces, scaledPieces, spawnPrefabs, destroyList), CALLS(Build))

void StartImpulse::Start() {
  const auto body = GetComponent<Rigidbody>();
  if (!body) return;
  body->AddForce(impulse, ForceMode::Impulse);
  body->AddTorque(
      Looks::Chance().rotation().EulerAngles() * (torqueScale * TimeScaleUtility::kStep),
      ForceMode::Impulse);
}

// ---- What comes to rest ------------------------------------------------------------------------

void SettlingDebris::Awake() {
  body_ = GetComponent<Rigidbody>();
  collider_ = GetComponent<Collider>();
  source_ = GetComponent<AudioSource>();
  size_ = transform->LocalScale();
}

// Undoes what the last use left behind: the shrunken scale, the disabled collider and body, and
// the frozen axes of an upright rest.
void SettlingDebris::OnEnable() {
  elapsed_ = 0;
  end_ = lifetime;
  rest_ = Rest::None;
  transform->SetLocalScale(size_);
  if (collider_) collider_->SetEnabled(true);
  if (!body_) return;
  body_->SetEnabled(true);
  body_->maxAngularVelocity = 100;
  body_->SetConstraints(Rigidbody::kFreezeNone);
}

void SettlingDebris::OnCollisionEnter(const Collision& contact) {
  auto& chance = Looks::Chance();
  if (contact.relativeVelocity.Magnitude() <= 2) {
    // With a chance of 1 it is kept at each soft contact. Otherwise it may lose its collider, and
    // shrinking begins half a second later at the latest.
    if (chance.value() <= softContactKeepChance) return;
    if (collider_) collider_->SetEnabled(false);
    end_ = Mathf::Min(end_, elapsed_ + 0.5f);
    return;
  }
  const float turn = chance.value() <= 0.5f ? 1.5f : -1.5f;
  if (body_)
    body_->AddRelativeTorque(chance.rotation().EulerAngles() * (turn * TimeScaleUtility::kStep),
                             ForceMode::VelocityChange);
  if (!source_ || impactSounds.empty()) return;
  source_->pitch = TimeScaleUtility::SoundPace();
  source_->PlayOneShot(impactSounds[chance.Range(0, impactSounds.size())]);
}

void SettlingDebris::Update() {
  elapsed_ += Time::deltaTime;
  // With a lifetime of 10 this begins after 2.5 seconds. As long as the answer is None, it is
  // asked again in each frame.
  if (rest_ == Rest::None && elapsed_ > lifetime / 4) rest_ = ChooseRest();
  Settle();
  if (elapsed_ <= end_) return;
  if (collider_) collider_->SetEnabled(false);  // it is about to have no size
  if (body_) body_->SetEnabled(false);
  // At 60 frames a second a fifth of the size goes in each frame, so after the half second until
  // the end about a thousandth is left.
  transform->SetLocalScale(
      Vector3::Lerp(transform->LocalScale(), Vector3::Zero, Time::deltaTime * 12));
  if (elapsed_ > end_ + 0.5f) ObjectPool::End(gameObject);
}

/// What stands on end on a level floor stays upright; on a slope it will fall over.
SettlingDebris::Rest SettlingDebris::ChooseRest() {
  // An x angle of 300 is 30 away from 270 and counts as standing; 0 is 90 away and counts as flat.
  if (Mathf::Abs(Mathf::DeltaAngle(transform->EulerAngles().x, 270)) > 55) return Rest::Flat;
  const RaycastHit floor = Physics::Raycast(transform->Position(), Vector3::Down, 1);
  if (!floor || floor.normal.y < 0.9999f) return Rest::None;
  // It can still turn about the vertical axis, but no longer tip over.
  if (body_) body_->SetConstraints(Rigidbody::kFreezeRotationX | Rigidbody::kFreezeRotationZ);
  return Rest::Upright;
}

void SettlingDebris::Settle() const {
  if (rest_ == Rest::None) return;
  const bool stands = rest_ == Rest::Upright;
  // Upright is judged in the world, flat within the parent. Only the x angle is changed; the other
  // two stay as they are. Standing up goes ten times as fast as lying down.
  const Vector3 now = stands ? transform->EulerAngles() : transform->LocalEulerAngles();
  const Quaternion aim = Quaternion::Euler({stands ? -90.f : 0.f, now.y, now.z});
  // The longer it lies there, the sooner.
  const float share = Time::deltaTime * elapsed_ * (stands ? 3 : 0.3f);
  if (stands)
    transform->SetRotation(Quaternion::Lerp(transform->Rotation(), aim, share));
  else
    transform->SetLocalRotation(Quaternion::Lerp(transform->LocalRotation(), aim, share));
}

// ---- What held an item -------------------------------------------------------------------------

void RuntimePhysicsObject::Build() {
  for (GameObject& piece : Alive(scaledPieces))
    piece.transform->SetLocalScale(Vector3::One * pieceScale);
  for (GameObject& piece : Alive(physicsPieces)) {
    // The size has to be set before Scatter, which reads the scale to size and place the
    // fragments. The piece itself is left over by Scatter and is destroyed afterwards.
    piece.transform->SetLocalScale(Vector3::One * pieceScale);
    Debris::Scatter(piece, transform->Position());
    Destroy(&piece);
  }
  for (const auto& prefab : spawnPrefabs)
    if (prefab) Instantiate(prefab, transform->Position(), transform->Rotation());
  for (GameObject& object : Alive(destroyList)) Destroy(&object);
  // Emptied, so that another call finds nothing here to scale, break or destroy twice.
  scaledPieces.clear();
  physicsPieces.clear();
  destroyList.clear();
}

}  // namespace halvorn
