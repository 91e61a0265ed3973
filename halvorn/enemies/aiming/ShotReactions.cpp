/*
 * Lets components respond to shots of the weapon beside them. ShotReaction::Awake registers a
 * listener that ends in the virtual OnShot, which the others override to change the gunner's turn
 * speed for a while or to restart a clip.
 */
#include "halvorn/enemies/aiming/ShotReactions.h"

#include "engine/animation/Animation.h"
#include "engine/base/Time.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"

namespace halvorn {

DESCRIBE(ShotReaction, NEEDS(WeaponController))
DESCRIBE(GunnerKick, FIELDS(kickTime, reverseOnShot), NEEDS(EnemyGunner))
DESCRIBE(ShotAnimation, FIELDS(animation, clip), MUST_HAVE(animation, clip))
DESCRIBE(MuzzleShotAnimation, FIELDS(animations, clips), MUST_HAVE(animations, clips))
AT_START(GoTogether("MuzzleShotAnimation", {"animations", "clips"}));

void ShotReaction::Awake() {
  if (const auto weapon = GetComponent<WeaponController>())
    weapon->AddFiredListener(Bind<&ShotReaction::Shot>(this));
}

void GunnerKick::Awake() {
  ShotReaction::Awake();
  gunner_ = GetComponent<EnemyGunner>();
  // Read once here, not at each shot: a second shot during a kick would otherwise store the
  // changed speed as the one to restore.
  if (gunner_) restValue_ = gunner_->turnSpeed;
}

void GunnerKick::OnShot() {
  if (!gunner_) return;
  // With a restValue_ of 60 it turns at -30, or stands at 0, until Update restores 60.
  gunner_->turnSpeed = reverseOnShot ? restValue_ * -0.5f : 0;
  restoreTime_ = Time::time + kickTime;
}

void GunnerKick::Update() {
  if (restoreTime_ == 0 || Time::time <= restoreTime_) return;
  restoreTime_ = 0;
  if (gunner_) gunner_->turnSpeed = restValue_;
}

static void PlayAnew(Ref<Animation> animation, Ref<AnimationClip> clip) {
  if (!animation || !clip) return;
  AnimationState& state = animation->State(clip->Name());
  state.speed = 1;
  state.normalizedTime = 0;
  animation->clip = clip;
  animation->Play();
}

void ShotAnimation::OnShot() { PlayAnew(animation, clip); }

void MuzzleShotAnimation::OnShot() {
  const auto gunner = GetComponent<EnemyGunner>();
  // A negative index would turn into a huge one here and fail both bounds checks, so nothing
  // plays.
  const auto muzzle = static_cast<std::size_t>(gunner ? gunner->MuzzleIndex() : 0);
  if (muzzle < animations.size() && muzzle < clips.size())
    PlayAnew(animations[muzzle], clips[muzzle]);
}

}  // namespace halvorn
