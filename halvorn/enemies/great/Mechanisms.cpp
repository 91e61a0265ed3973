/*
 * Moves pieces of a great machine and deals with a player who rides it. Joints, timed behaviours
 * and flaps wait for SwitchOn and SwitchOff, and the flaps also decide whether the body behind
 * them can be hurt. The fins and the thrower need no switching: in every physics step they compare
 * their place with the one kept from the step before. The thrower first moves the player out of
 * the machine's path, then lets his riding time grow or drain, and throws him when it is used up.
 */
#include "halvorn/enemies/great/Mechanisms.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/effects/movers/LocalRotationSlerp.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(PairedRotationToggle,
         FIELDS(rotatorA, rotatorB, onTargetA, onTargetB, offTargetA, offTargetB, turnTime, onSound,
                offSound),
         CALLS(SwitchOn, SwitchOff), MUST_HAVE(rotatorA, rotatorB))
DESCRIBE(TimedBehaviourSwitch, FIELDS(duration, behaviours), CALLS(SwitchOn, SwitchOff),
         MUST_HAVE(behaviours))
DESCRIBE(FlapOpener, FIELDS(flaps, guardedBody, openAngle, openTime, closeTime, easing),
         CALLS(SwitchOn, SwitchOff), MUST_HAVE(flaps))
DESCRIBE(RiderThrower, FIELDS(patience, minHeight, push, isHollow, middle, throwSound))
DESCRIBE(TiltBySpeed, FIELDS(fins, minSpeed, maxSpeed, angleAtMin, angleAtMax, maxAcceleration))

void PairedRotationToggle::Turn(Ref<Transform> a, Ref<Transform> b, const std::string& sound) {
  if (rotatorA) rotatorA->SetTarget(a, turnTime);
  if (rotatorB) rotatorB->SetTarget(b, turnTime);
  if (!sound.empty()) SoundEventManager::PostEvent(sound, gameObject);
}

// Serves both directions, so switching on again while it runs restarts the time, and switching off
// early leaves no rest of it behind.
void TimedBehaviourSwitch::Switch(bool on) {
  running_ = on;
  timer_ = 0;
  for (Behaviour& behaviour : Alive(behaviours)) behaviour.SetEnabled(on);
}

void TimedBehaviourSwitch::Update() {
  if (!running_) return;
  timer_ += Time::deltaTime;
  // SwitchOff clears running_, so this happens once for each time that it was switched on.
  if (timer_ > duration) SwitchOff();
}

void FlapOpener::Start() {
  // Goes before the rotations are stored, so that an index means the same flap in both lists. A
  // flap that vanishes later keeps its slot and is skipped in Update.
  std::erase(flaps, nullptr);  // the others go on guarding
  for (const Ref<Transform>& flap : flaps) closedRotations_.push_back(flap->LocalRotation());
  // Update returns early while nothing moves, so the shut state has to be set here.
  if (guardedBody) guardedBody->invulnerable = true;
}

void FlapOpener::Update() {
  const float before = openness_;
  // Turning back halfway goes on from the present openness. With 0.4 seconds to open, a frame of
  // 0.02 adds 0.05; the lower bound on the times keeps a time of 0 from dividing by zero. Clamping
  // ends at exactly 0, which IsShut compares with.
  openness_ = Mathf::Clamp01(opening_ ? before + Time::deltaTime / std::max(openTime, 1e-3f)
                                      : before - Time::deltaTime / std::max(closeTime, 1e-3f));
  if (openness_ == before) return;
  const float turned = Mathf::Clamp01(TweenUtility::Ease01(openness_, easing));
  for (std::size_t i = 0; i < flaps.size(); ++i)
    if (flaps[i])
      flaps[i]->SetLocalRotation(closedRotations_[i] * Quaternion::Euler(0, openAngle * turned, 0));
  // The body can be hurt from the first frame of opening until the flaps are fully shut again, not
  // just while they stand wide open.
  if (guardedBody) guardedBody->invulnerable = IsShut();
}

void TiltBySpeed::Start() {
  heldRotation_ = transform->Rotation();
  previousHeight_ = transform->Position().y;
}

void TiltBySpeed::FixedUpdate() {
  const float step = Time::fixedDeltaTime, height = transform->Position().y;
  // Set anew in each step, because the machine's own turning would otherwise carry it along.
  transform->SetRotation(heldRotation_);
  // The measured climb or fall is followed by at most maxAcceleration: 60 at a step of 0.02
  // seconds lets speed_ change by 1.2, so a jolt doesn't make the fins jump.
  speed_ = Mathf::MoveTowards(speed_, (height - std::exchange(previousHeight_, height)) / step,
                              maxAcceleration * step);
  // By the defaults a fall at 12 gives share 0 and 70 degrees, standing still 0.5 and 30, a climb
  // at 12 gives 1 and -10. The two speeds must differ.
  const float share = Mathf::Clamp01((speed_ - minSpeed) / (maxSpeed - minSpeed));
  const float angle = Mathf::Lerp(angleAtMin, angleAtMax, share);
  for (Transform& fin : Alive(fins)) fin.SetLocalRotation(Quaternion::Euler(angle, 0, 0));
}

void RiderThrower::Start() {
  machine_ = GetComponentInParent<EnemyBase>();
  // Without this the first step would look like a leap from the origin.
  before_ = transform->Position();
}

bool RiderThrower::IsItsOwn(const Ref<Transform>& part) const {
  return part && part->GetComponentInParent<EnemyBase>() == machine_;
}

bool RiderThrower::IsRidden() const {
  const auto player = PlayerCharacter::Instance();
  if (!player || player->IsDead()) return false;
  if (!machine_ || !machine_->combatStarted || machine_->IsDead()) return false;
  const FirstPersonMotor& motor = *player->motor;
  if (!motor.Grounded() || !IsItsOwn(motor.GroundTransform())) return false;
  const auto below =
      Physics::RaycastAll(player->transform->Position(), Vector3::Down, minHeight, kSolidLayers);
  // Anything foreign and solid within minHeight below him, such as the floor, means he stands low
  // enough to be left alone. No hit at all counts as ridden.
  return std::ranges::all_of(below, [&](const RaycastHit& hit) { return IsItsOwn(hit.transform); });
}

/// From its middle to him, level.
Vector3 RiderThrower::WayOut() const {
  const Transform& player = *PlayerCharacter::Instance()->transform;
  const Vector3 way =
      SpatialMath::Flatten(player.Position() - (middle ? middle : transform)->Position());
  // Right above the middle the direction means nothing, so his own view decides. The callers have
  // made sure that there is a player.
  return (way.Magnitude() < 0.1f ? player.Forward() : way).Normalized();
}

/// Whoever has got into it stands on top of it again. Whether he had; beside a hatch or on a foot
/// nothing is between him and the hall.
bool RiderThrower::Release() const {
  constexpr float kTall = 12, kWide = 12, kHead = 2, kChest = 1;  // metres
  if (!isHollow) return false;
  const auto player = PlayerCharacter::Instance();
  const Vector3 chest = player->transform->Position() + Vector3::Up * kChest;
  // Looks from 12 metres outside back to his chest; only a piece of this machine in between means
  // that he is inside.
  const auto wall = Physics::Linecast(chest + WayOut() * kWide, chest, 1 << Layer::Actor);
  if (!wall || !IsItsOwn(wall.transform)) return false;
  // Ends 2 metres above his feet, so what he stands on isn't taken for the top.
  const auto top = Physics::Raycast(player->transform->Position() + Vector3::Up * kTall,
                                    Vector3::Down, kTall - kHead, 1 << Layer::Actor);
  if (!top || !IsItsOwn(top.transform)) return false;
  player->motor->SetPosition(top.point + Vector3::Up * 0.1f);
  return true;
}

/// It leaps and falls faster than anybody gives way: whoever it is about to meet goes before it.
void RiderThrower::TakeAlong() {
  constexpr float kGivesWay = 0.1f;  // metres a step
  // The old place is exchanged before any return, so that way covers just one step.
  const Vector3 place = transform->Position(), way = place - std::exchange(before_, place);
  const auto player = PlayerCharacter::Instance();
  if (!player || std::abs(way.y) < kGivesWay) return;
  // The capsule starts two steps ahead of him and is cast back over three. If it rises 0.5 and the
  // hit comes after 0.4, he is moved 1.5 - 0.4 = 1.1: 0.6 to touch it and one step more to stay
  // ahead.
  const Vector3 feet = player->transform->Position() + way * 2;
  const float radius = player->hub->Radius.Get(), height = player->hub->Height.Get();
  const auto hit =
      Physics::CapsuleCast(feet + Vector3::Up * radius, feet + Vector3::Up * (height - radius),
                           radius, -way, way.Magnitude() * 3, 1 << Layer::Actor);
  if (!hit || !IsItsOwn(hit.transform)) return;
  if (way.y < 0 || !Release())  // below its head he may have got into it as it set off
    player->hub->Move.Send(way * 3 - way.Normalized() * hit.distance);
}

/// A short hop doesn't count as having left.
void RiderThrower::FixedUpdate() {
  constexpr float kForgets = 0.5f, kRattle = 0.02f;  // of the time that he stood there; the view
  // Comes before the riding check, as it also concerns a player who merely is in the way.
  TakeAlong();
  if (!IsRidden()) {
    // Time drains at half the rate at which it grew: one second of riding takes two to forget.
    ridden_ = Mathf::Max(0.f, ridden_ - Time::fixedDeltaTime * kForgets);
    return;
  }
  ridden_ += Time::fixedDeltaTime;
  NamedHandlerRegistry::Call<void(float)>(PlayerCharacter::Instance()->transform->Root(),
                                          PlayerHandler::kShakeHead, kRattle * ridden_ / patience);
  // Release stands first because it also acts: whoever it has lifted out is thrown at once,
  // however short his ride.
  if (!Release() && ridden_ < patience) return;
  ridden_ = 0;
  Throw();
}

// Relies on IsRidden having found a living player in the same step.
void RiderThrower::Throw() const {
  const auto player = PlayerCharacter::Instance();
  player->ThrowUp();  // over whatever rim it has
  NamedHandlerRegistry::Call<void(Vector3)>(player->transform->Root(), PlayerHandler::kPush,
                                            WayOut() * push);
  if (!throwSound.empty()) SoundEventManager::PostEvent(throwSound, gameObject);
}

}  // namespace halvorn
