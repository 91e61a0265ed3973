/*
 * Moves three joints of a limb from pose to pose in physics steps. KitUpdate picks what to do, in
 * this order: a running attack, aiming, swaying, the way back, or simply resting. The motions
 * share one timer and one set of start positions; LeavePose and Enter renew both, so that each
 * blend begins where the limb is just then. An attack goes through Extending, Waiting, Swinging,
 * Holding and Retracting, and Enter does what is due at each change. The owner's arena gives the
 * heights of the floor and of the aim.
 */
#include "halvorn/enemies/great/walker/KeyframedLimb.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/effects/movers/TransformPoseSet.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/walker/BreakApartArena.h"
#include "halvorn/enemies/great/walker/BreakApartEnemy.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/enemies/limbs/LineChainRenderer.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

DESCRIBE(KeyframedLimb,
         FIELDS(owner, jointChain, restPose, cable, easeExponent, extendFrom, extendTo, swingJoint1,
                swingJoint2, swingJoint3, retractMid, segmentEnds, retractSplit, extendTime,
                waitTime, swingTime, holdTime, retractTime, damageOffTime, reachRef, turnRate,
                damageRoot, probe, probeRadius, shakeStrength, strikePrefab, warnSound, spark,
                aimPose, aimTransform, aimRaiseTime, aimTurnRate, swayPose, swayAim, swayRaiseTime,
                swayPeriod, swayAmplitude),
         CALLS(StartAttack, RestartAttack, ResetAttack, BeginRaiseAndAim, EndRaiseAndAim,
               BeginRaiseAndSway, EndRaiseAndSway),
         MUST_HAVE(jointChain, restPose, reachRef, damageRoot, probe, aimPose, aimTransform,
                   swayPose, swayAim))

namespace {

// Callers pass a point straight ahead as `without`, so that a piece keeps its direction when there
// is no player.
Vector3 PlayersPlace(Vector3 without) {
  const auto player = PlayerCharacter::Instance();
  return player ? player->transform->Position() : without;
}

void TurnTo(Transform& piece, Vector3 point, float degrees) {
  const Vector3 way = point - piece.Position();
  if (way != Vector3::Zero)
    piece.SetRotation(
        Quaternion::RotateTowards(piece.Rotation(), Quaternion::LookRotation(way), degrees));
}

/// The log tells whose list is too short.
template <class T>
const T& At(const std::vector<T>& places, std::size_t index) {
  if (index < places.size()) return places[index];
  throw std::out_of_range(Text("A limb needs ", index + 1, " places where it has ", places.size()));
}

}  // namespace

KeyframedLimb::KeyframedLimb() {
  order = 30;  // after the limb that walks
  // Advance adds the fixed step to the timer, so it has to run in physics steps.
  runsInUpdate = false;
  runsInFixedUpdate = true;
}

void KeyframedLimb::Start() {
  if (!owner) owner = GetComponentInParent<BreakApartEnemy>();
  // CanTurnToPlayer goes back to this before it measures.
  restRotation_ = transform->LocalRotation();
  reach_ = SpatialMath::Flatten(reachRef->Position() - transform->Position()).Magnitude();
  damageBehaviours_ = damageRoot->GetComponentsInChildren<AreaDamageActor>();
  SetDamage(false);
}

void KeyframedLimb::OnDisable() {
  MotionKitBehaviour::OnDisable();
  ResetAttack();
}

void KeyframedLimb::SetDamage(bool on) {
  for (AreaDamageActor& damage : Alive(damageBehaviours_)) damage.SetEnabled(on);
}

// ---- Its joints --------------------------------------------------------------------------------

KeyframedLimb::Joints KeyframedLimb::PlacesOf(const std::vector<Ref<Transform>>& places,
                                              std::size_t first) {
  return {At(places, first)->Position(), At(places, first + 1)->Position(),
          At(places, first + 2)->Position()};
}

KeyframedLimb::Joints KeyframedLimb::PlacesOf(const TransformPoseSet& pose) {
  // The first transform of a pose is skipped and the next three are the joints, so a pose needs at
  // least four. SetJoints writes to the same places.
  return PlacesOf(pose.transforms, 1);
}

KeyframedLimb::Joints KeyframedLimb::Between(const Joints& from, const Joints& to, float share) {
  Joints places;
  for (std::size_t i = 0; i < places.size(); ++i)
    places[i] = Vector3::Lerp(from[i], to[i], Mathf::Clamp01(share));
  return places;
}

void KeyframedLimb::SetJoints(const Joints& places) {
  for (std::size_t i = 0; i < places.size(); ++i)
    At(jointChain->transforms, i + 1)->SetPosition(places[i]);
  if (cable) cable->OrientLinks();
}

float KeyframedLimb::Advance(float seconds) {
  // It moves the shared timer on, so it may be called only once a step. A length of zero gives 1
  // at once, without a division.
  timer_ += Time::fixedDeltaTime;
  return timer_ < seconds ? timer_ / seconds : 1;
}

// With an exponent of 2, half the time gives a quarter of the way; Softly makes about 0.16 of
// that.
float KeyframedLimb::Eased(float share) const { return std::pow(share, easeExponent); }

/// From standstill to standstill: it goes many metres, and would start and stop with a jerk.
float KeyframedLimb::Softly(float share) const { return Mathf::SmoothStep(0, 1, Eased(share)); }

void KeyframedLimb::KitUpdate(float dt) {
  if (owner->IsDead()) {  // from now on it falls
    if (cable) cable->drawing = false;
    return SetEnabled(false);
  }
  if (IsAttackRunning()) return Attack(dt);
  if (IsAiming()) return Aim(dt);
  if (IsSwaying()) return Sway(dt);
  if (returning_) return Return();
  SetJoints(PlacesOf(*restPose));
}

void KeyframedLimb::Return() {
  const float share = Advance(extendTime);
  returning_ = share < 1;
  // The rest pose is read anew in each step, so the blend still ends in the right place when the
  // hull has moved meanwhile.
  SetJoints(Between(startPositions_, PlacesOf(*restPose), Softly(share)));
}

/// Whatever it does, from here on it does something else.
void KeyframedLimb::LeavePose() {
  if (IsAiming() && cable) cable->flipLast = true;
  // While it is still rising, the sway pose hasn't been rocked and there is nothing to put back.
  if (swaying_ == Mode::Up)  // or next time it would rock about wherever it has been now
    for (std::size_t i = 0; i < swayRestEuler_.size(); ++i)
      swayPose->transforms[i + 1]->SetLocalEulerAngles(swayRestEuler_[i]);
  aiming_ = swaying_ = Mode::Off;
  returning_ = false;
  timer_ = 0;
  startPositions_ = PlacesOf(*jointChain);
}

// ---- Raised ------------------------------------------------------------------------------------

void KeyframedLimb::BeginRaiseAndAim() {
  if (IsAiming()) return;
  // Before LeavePose and the new mode: a reset attack sends the limb back to rest, and LeavePose
  // must cancel that.
  ResetAttack();
  LeavePose();
  aiming_ = Mode::Rising;
  if (cable) cable->flipLast = false;
}

void KeyframedLimb::EndRaiseAndAim() {
  if (!IsAiming()) return;
  LeavePose();
  returning_ = true;
}

void KeyframedLimb::BeginRaiseAndSway() {
  if (IsSwaying()) return;
  ResetAttack();
  LeavePose();
  swaying_ = Mode::Rising;
}

void KeyframedLimb::EndRaiseAndSway() {
  if (!IsSwaying()) return;
  LeavePose();
  returning_ = true;
}

void KeyframedLimb::ComeToRest() {
  if (IsAttackRunning() || IsAiming() || IsSwaying()) return;
  LeavePose();
  returning_ = true;
}

void KeyframedLimb::Rise(Mode& mode, const TransformPoseSet& pose, float seconds) {
  const float share = Advance(seconds);
  SetJoints(Between(startPositions_, PlacesOf(pose), Softly(share)));
  if (share < 1) return;
  mode = Mode::Up;
  // Sway counts its sine from here, so the rocking starts at zero and without a jump.
  timer_ = 0;
}

void KeyframedLimb::Aim(float dt) {
  const Vector3 player = PlayersPlace(aimTransform->Position() + aimTransform->Forward());
  // It turns while it rises too, so it is already on its way round to the player when it is up.
  TurnTo(*aimTransform, player, aimTurnRate * dt);
  if (aiming_ == Mode::Rising) return Rise(aiming_, *aimPose, aimRaiseTime);
  if (cable) TurnTo(*cable->LastLink(), player, aimTurnRate * dt);
  SetJoints(PlacesOf(*aimPose));
}

void KeyframedLimb::Sway(float dt) {
  const auto& joints = swayPose->transforms;
  if (swaying_ == Mode::Rising) {
    Rise(swaying_, *swayPose, swayRaiseTime);
    // Taken in each step of the rise, before anything rocks the pose, so the last values are the
    // still pose that the rocking goes about.
    swayRestEuler_ = {At(joints, 1)->LocalEulerAngles(), At(joints, 2)->LocalEulerAngles()};
    return;
  }
  TurnTo(*swayAim, PlayersPlace(swayAim->Position() + swayAim->Forward()), turnRate * dt);
  timer_ += dt;
  const Vector3 rock =
      Vector3::Forward * (std::sin(timer_ * 2 * Mathf::kPi / swayPeriod) * swayAmplitude);
  // The two joints rock against each other: with an amplitude of 10, a quarter period in, one is
  // at +10 degrees and the next at -10.
  joints[1]->SetLocalEulerAngles(swayRestEuler_[0] + rock);
  joints[2]->SetLocalEulerAngles(swayRestEuler_[1] - rock);
  SetJoints(PlacesOf(*swayPose));
}

// ---- Its attack --------------------------------------------------------------------------------

void KeyframedLimb::StartAttack() {
  // Refuses without a word when it is busy or the player is too far to the side; the caller may
  // just ask again.
  if (IsAttackRunning() || !CanTurnToPlayer()) return;
  LeavePose();
  called_ = true;
  Enter(Phase::Extending);
  strike_ = GroundStrike::Place(strikePrefab, Mark(), owner->GetComponent<StunnableBody>());
}

void KeyframedLimb::RestartAttack() {
  // Only strikes again if an attack was started and hasn't been called off since.
  if (called_) StartAttack();
}

void KeyframedLimb::ResetAttack() {
  called_ = false;
  if (!IsAttackRunning()) return;
  // A mark that hasn't struck would otherwise warn of a blow that no longer comes.
  if (strike_ && !strike_->HasStruck()) Destroy(Ref<Object>(strike_->gameObject));
  SetDamage(false);
  Enter(Phase::Idle);
  LeavePose();
  returning_ = true;
}

void KeyframedLimb::CallBack() {
  called_ = false;
  // A swing under way is allowed to land. Holding then sees that called_ is gone and ends the
  // attack as soon as the damage is off.
  if (phase_ != Phase::Swinging) ResetAttack();
}

void KeyframedLimb::Enter(Phase phase) {
  startPositions_ = PlacesOf(*jointChain);
  phase_ = phase;
  timer_ = 0;
  if (spark) spark->SetActive(phase == Phase::Extending || phase == Phase::Waiting);
  switch (phase) {
    case Phase::Waiting:
      if (!warnSound.empty()) SoundEventManager::PostEvent(warnSound, gameObject);
      break;
    case Phase::Swinging:
      // Armed anew for each swing: the ground shakes once, and the damage is switched off once.
      attackShakeDone_ = damageStopped_ = false;
      SetDamage(true);
      break;
    case Phase::Holding:
      if (strike_) strike_->Strike();
      break;
    default:
      break;
  }
}

void KeyframedLimb::Attack(float dt) {
  switch (phase_) {
    case Phase::Extending: {
      TurnToPlayer(dt);
      const float share = Advance(extendTime);
      SetJoints(Between(startPositions_, PlacesOf(extendTo), Softly(share)));
      if (share >= 1) Enter(Phase::Waiting);
      break;
    }
    case Phase::Waiting:
      // It no longer turns from here on, so the player can step out of the way after the warning.
      SetJoints(PlacesOf(extendTo));
      if (Advance(waitTime) >= 1) Enter(Phase::Swinging);
      break;
    case Phase::Swinging: {
      const float share = Advance(swingTime);
      // Not Softly, since Swing softens its first segment itself and the blow should not slow down
      // at its end.
      Swing(Eased(share));
      if (share >= 1) Enter(Phase::Holding);
      break;
    }
    case Phase::Holding: {
      const float share = Advance(holdTime);
      SetJoints(startPositions_);  // it sticks, wherever the hull goes
      // The exchange lets this through only once. damageOffTime has to be shorter than holdTime,
      // as Retracting doesn't switch the damage off.
      if (timer_ > damageOffTime && !std::exchange(damageStopped_, true)) SetDamage(false);
      if (damageStopped_ && !called_) return ResetAttack();
      if (share >= 1) Enter(Phase::Retracting);
      break;
    }
    case Phase::Retracting: {
      const float share = Advance(retractTime);
      Retract(share);
      if (share >= 1) Enter(Phase::Idle);
      break;
    }
    case Phase::Idle:
      break;
  }
  if ((phase_ == Phase::Swinging || phase_ == Phase::Holding) && !attackShakeDone_) ShakeGround();
}

/// From how it rests, and before it hangs still.
bool KeyframedLimb::CanTurnToPlayer() {
  // With a turnRate of 60 and an extendTime of 1 s, he may be up to 75 degrees aside: what it can
  // turn while extending, and kBeside more. The rotation is put back to rest even if the answer is
  // no, so this is for a limb that isn't attacking.
  constexpr float kBeside = 15;  // degrees that it may miss him by
  transform->SetLocalRotation(restRotation_);
  const Vector3 place = transform->Position(), ahead = transform->Forward();
  return Vector3::Angle(SpatialMath::Flatten(ahead),
                        SpatialMath::Flatten(PlayersPlace(place + ahead) - place)) <
         turnRate * extendTime + kBeside;
}

void KeyframedLimb::TurnToPlayer(float dt) {
  const Vector3 place = transform->Position();
  const Vector3 way = SpatialMath::Flatten(PlayersPlace(place + transform->Forward()) - place);
  // Beyond its reach it aims as if he stood at its limit: with a reach of 8 m and the player 12 m
  // away, the point lies 8 m out, at the arena's aim height.
  Vector3 aimPoint = place + Vector3::ClampMagnitude(way, reach_);
  aimPoint.y = owner->Arena()->aimHeightRef->Position().y;
  TurnTo(*transform, aimPoint, turnRate * dt);
  if (strike_) strike_->MoveTo(Mark());
}

/// Where its foot will go through the floor.
Vector3 KeyframedLimb::Mark() const {
  // Key 3 is the last of the swing, where the third segment ends.
  const Vector3 knee = At(swingJoint1, 3)->Position(), tip = At(swingJoint3, 3)->Position();
  const float floor = owner->Arena()->floorRef->Position().y;
  // With the knee at 6, the tip at -2 and the floor at 0, the foot goes through at 6 / 8 of the
  // way down. The lower bound avoids a division by zero when the two are level.
  return Vector3::Lerp(knee, tip, (knee.y - floor) / std::max(knee.y - tip.y, 0.01f));
}

void KeyframedLimb::Swing(float share) {
  // segmentEnds must rise, and its last value be 1 for the swing to end on the last key. With ends
  // at 0.2, 0.7 and 1, a share of 0.45 is in the second segment, halfway from key 1 to key 2.
  const std::size_t segment = share < At(segmentEnds, 0) ? 0 : share < At(segmentEnds, 1) ? 1 : 2;
  const float from = segment ? segmentEnds[segment - 1] : 0;
  const float part = (share - from) / (At(segmentEnds, segment) - from);
  const float fraction = segment ? part : Mathf::SmoothStep(0, 1, part);  // it winds up, and falls
  const auto at = [&](std::size_t key) -> Joints {
    return {At(swingJoint1, key)->Position(), At(swingJoint2, key)->Position(),
            At(swingJoint3, key)->Position()};
  };
  SetJoints(Between(at(segment), at(segment + 1), fraction));
}

/// From standstill to standstill, and in a curve past the middle of its way.
void KeyframedLimb::Retract(float share) {
  const Joints middle = PlacesOf(retractMid), end = PlacesOf(extendFrom);
  // Kept away from 0 and 1 because both split and 1 - split are divided by below.
  const float way = Mathf::SmoothStep(0, 1, share), split = Mathf::Clamp(retractSplit, 0.1f, 0.9f);
  Joints places;
  // Two straight lines, one from the start and one to the end, which both pass the middle when way
  // equals split. Blending from the first to the second gives a curve through all three. They are
  // unclamped because each is also used outside its own stretch.
  for (std::size_t i = 0; i < places.size(); ++i)
    places[i] =
        Vector3::Lerp(Vector3::LerpUnclamped(startPositions_[i], middle[i], way / split),
                      Vector3::LerpUnclamped(middle[i], end[i], (way - split) / (1 - split)), way);
  SetJoints(places);
}

void KeyframedLimb::ShakeGround() {
  const Joints joints = PlacesOf(*jointChain);
  const float floor = owner->Arena()->floorRef->Position().y;
  const bool touches =
      std::any_of(joints.begin(), joints.end(), [&](Vector3 joint) { return joint.y < floor; });
  if (!touches && !Physics::CheckSphere(probe->Position(), probeRadius, kSolidLayers)) return;
  // Set whether or not a shake is sent, so the ground isn't tested again in this attack.
  attackShakeDone_ = true;
  const auto player = PlayerCharacter::Instance();
  if (player && SaveManager::Options().cameraShake) player->hub->SmallShake.Send(shakeStrength);
}

}  // namespace halvorn
