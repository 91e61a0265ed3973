/*
 * Lets an item wait, be taken by touch, and then go for good or come back. A touch asks TryGive;
 * if that agrees, taken_ is set and the item turns invisible, while Tick runs on until its sound
 * has ended and then calls Remove. That destroys it, or switches it off and leaves its return to a
 * timer, which calls Respawn. One with a body is also watched by FixedUpdate, which takes it out
 * of physics at rest and puts it back when needed.
 */
#include "halvorn/combat/pickups/ItemPickup.h"

#include <algorithm>
#include <utility>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/core/TimerScheduler.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(ItemPickup,
         FIELDS(recipientTags, takenMessage, refusedMessage, extraClipB, takenEffect, faceCamera,
                spinSpeed, bobAmplitude, bobSpeed, bobOffset, initialForce, initialTorque,
                respawnTime, growTime, lifetime, idleSound, respawnSound, pitchByTimeScale))

constexpr float kNothing = 1e-10f;  ///< squared

void ItemPickup::Start() {
  body_ = GetComponent<Rigidbody>();
  audioSource_ = GetComponent<AudioSource>();
  if (const auto collider = GetComponent<Collider>()) collider->SetTrigger(true);
  if (audioSource_) {
    audioSource_->clip = idleSound;
    audioSource_->playOnAwake = false;
    audioSource_->minDistance = 3;
    audioSource_->maxDistance = 150;
    audioSource_->rolloffMode = AudioRolloffMode::Linear;
    audioSource_->dopplerLevel = 0;
  }
  spawnPosition_ = transform->Position();
  spawnRotation_ = transform->Rotation();
  spawnScale_ = transform->LocalScale();
  // Animate stops short of the growing if there is a body, so one that came back at a twentieth of
  // its size would stay that small.
  growTime = body_ ? 0 : std::abs(growTime);
  phase_ = bobOffset == -1 ? Random::value() : bobOffset;
  if (recipientTags.empty()) recipientTags = {"Player"};
  // The two belong together: end_ tells Animate when to shrink it, and the timer takes it away.
  if (lifetime != 0) {
    end_ = Time::time + lifetime;
    TimerScheduler::Schedule(lifetime, Bind<&ItemPickup::Remove>(this));
  }
  if (!body_) return;
  if (initialForce.SqrMagnitude() >= kNothing)
    body_->AddForce(Quaternion::Euler(0, transform->EulerAngles().y, 0) * initialForce,
                    ForceMode::Impulse);
  if (initialTorque != 0)
    body_->AddTorque(Random::rotation().EulerAngles() * (initialTorque * TimeScaleUtility::kStep),
                     ForceMode::Impulse);
}

void ItemPickup::Animate() {
  constexpr float kShrinks = 1.5f;  // seconds; whoever wants it sees that he must hurry
  // With 0.75 seconds left it has half its size; it never falls below a twentieth. Without a
  // lifetime end_ is infinite, and this is passed over.
  if (const float left = end_ - Time::time; left < kShrinks)
    return transform->SetLocalScale(spawnScale_ * Mathf::Clamp(left / kShrinks, 0.05f, 1));
  // From here on the transform is moved by hand, which would work against the physics of a body.
  if (body_) return;
  const auto camera = Camera::main();
  if (faceCamera && camera)
    transform->SetLocalEulerAngles(camera->transform->EulerAngles());
  else if (!faceCamera)
    transform->Rotate(spinSpeed * Time::deltaTime);
  // Reckoned from the spawn position each time, so it can't drift. A bobSpeed of 0.2 makes 2
  // radians a second, or one bob in about 3.1 seconds.
  if (bobSpeed != 0 && bobAmplitude != 0)
    transform->SetPosition(
        spawnPosition_ +
        Vector3::Up * (std::cos((Time::exactTime + phase_) * bobSpeed * 10) * bobAmplitude));
  const Vector3 scale = transform->LocalScale();
  if ((scale - spawnScale_).SqrMagnitude() < kNothing) return;
  // A part of what is still missing, so it grows fast at first and then ever slower: with a
  // growTime of 0.5 and a frame of 0.02 seconds, 4 percent of the gap. With 0 it has its full size
  // at once.
  const float part = growTime > 0 ? Mathf::Clamp01(Time::deltaTime / growTime) : 1;
  transform->SetLocalScale(Vector3::Lerp(scale, spawnScale_, part));
}

void ItemPickup::Tick() {
  Animate();
  if (IsDone()) Remove();
}

void ItemPickup::FixedUpdate() {
  if (!taken_ && body_) Settle();
}

void ItemPickup::OnCollisionStay(const Collision& touch) {
  // Only what carries it counts as ground: a surface steeper than 60 degrees has a normal with y
  // below 0.5.
  if (touch.contacts.empty() || touch.contacts[0].normal.y < 0.5f) return;
  ground_ = touch.collider;
  groundPlace_ = ground_->transform->Position();
}

/// What lies still needs no physics, until the crate under it breaks or is carried off, or whoever
/// has drawn it after him is gone. One that only sleeps with its room will be there again.
void ItemPickup::Settle() {
  constexpr float kMoved = 0.02f;  // metres
  const Vector3 place = transform->Position();
  // Noted in each step, even in those that return early, so that it tells of movement since the
  // last step alone.
  const bool isDrawn = std::exchange(lastPlace_, place) != place;
  if (!body_->IsKinematic()) {
    if (!body_->IsSleeping()) return;
    restPlace_ = place;
    // Remembered apart from ground_, which is empty once the ground is destroyed and would then
    // look as if there had never been any.
    hasGround_ = bool(ground_);
    SetSolid(false);
    return;
  }
  const bool hasLostGround =
      hasGround_ &&
      (!ground_ || Vector3::Distance(ground_->transform->Position(), groundPlace_) > kMoved);
  // While something draws it, it is left alone. Once it stops, say a metre from where it rested,
  // it gets its physics back and can fall.
  if (!hasLostGround && (isDrawn || Vector3::Distance(place, restPlace_) <= kMoved)) return;
  hasGround_ = false;
  SetSolid(true);
}

// Needs body_, which the callers have checked. The triggers stay on, or nobody could take it while
// it lies still.
void ItemPickup::SetSolid(bool solid) {
  body_->SetKinematic(!solid);
  const auto colliders = GetComponentsInChildren<Collider>();
  for (Collider& collider : Alive(colliders))
    if (!collider.IsTrigger()) collider.SetEnabled(solid);
}

bool ItemPickup::IsDone() const { return taken_ && !(audioSource_ && audioSource_->isPlaying()); }

void ItemPickup::OnTriggerEnter(Collider& other) {
  const auto recipient = PlayerCharacter::WhoseBody(other);
  // This runs for as long as he touches it, so taken_ keeps it from being given twice.
  if (taken_ || !recipient || !std::ranges::count(recipientTags, recipient->gameObject->tag))
    return;
  if (TryGive(*recipient)) {
    taken_ = true;
    // The object itself stays active, since Tick has yet to notice that the sound is over.
    if (const auto renderer = GetComponentInChildren<Renderer>()) renderer->SetEnabled(false);
    ShowTaken(takenEffect, transform->Position(), *recipient);
    // One that comes back needs its children again.
    if (respawnTime == 0)
      for (const Transform* child : transform->Children()) Destroy(Ref<Object>(child->gameObject));
    ShowMessage(takenMessage);
  } else if (!std::exchange(refusedShown_, true)) {
    ShowMessage(refusedMessage);
  }
}

/// Casings fall through it, too, while he stands there and fires.
void ItemPickup::OnTriggerExit(Collider& other) {
  if (PlayerCharacter::WhoseBody(other)) refusedShown_ = false;
}

void ItemPickup::ShowMessage(const std::string& message) const {
  if (!message.empty()) ShowNotice(Localizer::Translate(message, kHudTexts));
}

void ItemPickup::ShowTaken(Ref<GameObject> effect, Vector3 place,
                           const PlayerCharacter& recipient) {
  if (!effect) return;
  const Vector3 way = recipient.transform->Position() + Vector3::Up * 1.2f - place;  // his chest
  ObjectPool::SpawnAt(effect, place, Quaternion::LookRotation(way));
}

void ItemPickup::PlayTakenSound() const {
  if (extraClipB.empty())
    SoundLibrary::PlayPickUp(gameObject);
  else
    SoundEventManager::PostEvent(extraClipB, gameObject);
}

// By itself it gives nothing and is always taken. A subclass plays the sound of it here, as
// OnTriggerEnter doesn't.
bool ItemPickup::TryGive(PlayerCharacter&) { return true; }

void ItemPickup::Remove() {
  if (respawnTime == 0) {
    // It has lost its parts, and whoever got it from its pool next would find it taken.
    if (const auto marker = GetComponent<PooledObject>()) marker->destroyOnDespawn = true;
    return FrameworkUtility::Destroy(gameObject);
  }
  // The lifetime may run out while it is away already; the wait for its return must not start
  // anew.
  if (IsAway()) return;
  gameObject->SetActive(false);
  TimerScheduler::Schedule(respawnTime, Bind<&ItemPickup::Respawn>(this), &respawnTimer_);
}

void ItemPickup::Respawn() {
  // A subclass may call this before the time is up, and the timer must not bring it back a second
  // time.
  respawnTimer_.Cancel();
  transform->SetPosition(spawnPosition_);
  // The lifetime counts from Start alone. With the old end_, Animate would find no time left and
  // keep it at a twentieth of its size.
  end_ = Mathf::kInfinity;
  transform->SetLocalScale(growTime > 0 ? spawnScale_ / 20 : spawnScale_);
  if (const auto renderer = GetComponentInChildren<Renderer>()) renderer->SetEnabled(true);
  gameObject->SetActive(true);
  if (audioSource_ && respawnSound) {
    audioSource_->pitch = pitchByTimeScale ? TimeScaleUtility::SoundPace() : 1;
    audioSource_->PlayOneShot(respawnSound);
  }
  taken_ = false;
  if (bobOffset == -1) phase_ = Random::value();
  if (!body_) return;
  // It may have been taken while it lay still, with its colliders off; now it has to fall and
  // settle again.
  SetSolid(true);
  transform->SetRotation(spawnRotation_);
  body_->SetVelocity({});  // it may have been taken as it rolled
  body_->SetAngularVelocity({});
}

}  // namespace halvorn
