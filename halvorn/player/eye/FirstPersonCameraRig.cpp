/*
 * Places and turns the player's eye. Update turns look input into yaw_ and pitch_, and LateUpdate
 * builds the view from them: it turns the body, puts the eye at the motor's smoothed position,
 * adds what springs, shakes and punches give, and keeps it out of walls. Fixed steps do the
 * swinging: sway, steps, quakes and shakes add their forces first, then the springs move, and
 * their last two states are kept so that a frame can lie between them. The field of view goes the
 * same way through the lens. Awake binds the springs to this transform, so forces must come after
 * it.
 */
#include "halvorn/player/eye/FirstPersonCameraRig.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/input/InputPlayer.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/core/InputService.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/eye/ScreenTargetSelector.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/maths/VectorMath.h"
#include "halvorn/util/motion/Noise.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(FirstPersonCameraRig,
         FIELDS(fieldOfView, zoomDuration, fieldOfViewOffset, fieldOfViewOverride, pitchLimit,
                yawLimit, positionOffset, restRoll, positionGroundLimit, positionStiffness,
                positionDamping, positionAddStiffness, positionAddDamping, rotationStiffness,
                rotationDamping, cameraCollision, fallDipPosition, fallDipPositionSteps,
                fallDipRoll, fallDipRollSteps, swayRollFactor, quakePositionFactor, quakeRollFactor,
                shakeAmplitude, bobRate, bobAmplitude, bobInputVelocityScale, bobMaxInputVelocity,
                bobRequireGroundContact, bobStepThreshold, thirdPersonOffset),
         CALLS(OnGet_Rotation, OnSet_Rotation, OnGet_LookPoint, OnGet_LookDirection,
               OnEvent_FallImpact, OnGet_CameraFlag, OnSet_CameraFlag, OnEvent_RollImpulse,
               OnEvent_HeadImpulse, OnEvent_SmallShake, OnStart_ThirdPerson, OnStop_ThirdPerson,
               OnEvent_StopSprings))

namespace {

constexpr float kReach = 1000;  // metres that the eye aims

/// A floor may have turned him round many times since he last looked elsewhere.
float Wrap(float angle) { return std::abs(angle) > 360 ? std::fmod(angle, 360.f) : angle; }

}  // namespace

// ---- Life --------------------------------------------------------------------------------------

Ref<PlayerEventHub> FirstPersonCameraRig::Hub() {
  // Looked up when first needed and kept; while the router has no hub of this type, the next call
  // tries again.
  if (!hub_) hub_ = dynamic_cast<PlayerEventHub*>(Router().Get());
  return hub_;
}

// The order counts: the springs must be bound to the transform before SnapSprings sets their
// states and SetRotation stops them.
void FirstPersonCameraRig::Awake() {
  FrameworkBehaviour::Awake();
  motor_ = CachedRoot()->GetComponentInChildren<FirstPersonMotor>();
  targetSelector_ = GetComponentInChildren<ScreenTargetSelector>();
  positionSpring_ = TransformSpring(transform, SpringTarget::LocalPosition);
  positionAddSpring_ = TransformSpring(transform, SpringTarget::LocalPositionAdditive);
  rotationSpring_ = TransformSpring(transform, SpringTarget::LocalEulerAnglesAdditive);
  for (auto* spring : {&positionSpring_, &positionAddSpring_, &rotationSpring_}) {
    spring->minVelocity = 1e-5f;
    // It only swings: between two pictures his eye stays where he has last looked from.
    spring->applyEnabled = false;
    spring->RefreshTarget();
  }
  positionAddSpring_.keepsPace = true;  // each blast would throw him by half a metre
  SnapSprings();

  // He starts out facing as the scene has placed him, so that the first LateUpdate doesn't turn
  // him elsewhere.
  const Vector3 facing = transform->EulerAngles();
  SetRotation({facing.x, facing.y});
  SetUpCameras();
}

/// The body is only for others to see, and what the hands hold is drawn over everything else.
void FirstPersonCameraRig::SetUpCameras() {
  CachedParent()->gameObject->layer = Layer::Player;
  Camera& eye = *CachedCamera();
  eye.cullingMask = eye.cullingMask & ~(1u << Layer::Player | 1u << Layer::FirstPerson);
  eye.depth = 0;
  // The first child with a camera is taken for the hands, and the search ends there; further
  // cameras keep their own settings.
  for (Transform* child : transform->Children()) {
    const auto hands = child->GetComponent<Camera>();
    if (!hands) continue;
    child->SetLocalPosition(Vector3::Zero);
    child->SetLocalRotation(Quaternion::Identity);
    // Clearing depth alone leaves the eye's picture standing, and since this camera draws after
    // it, hands that reach into a wall are still seen.
    hands->clearFlags = CameraClearFlags::Depth;
    hands->cullingMask = 1u << Layer::FirstPerson;
    hands->depth = 1;
    hands->farClipPlane = 100;
    hands->nearClipPlane = 0.01f;
    hands->fieldOfView = 80;
    return;
  }
}

// Refresh starts a zoom, and SnapZoom then puts the lens at its goal, so the game doesn't open
// with one. The option is noted so that FollowOption finds no change in the first frame, and both
// swings are set alike so that nothing is blended from an old pose.
void FirstPersonCameraRig::Start() {
  ReloadParameters();
  Refresh();
  SnapZoom();
  chosen_ = SaveManager::Options().fieldOfView;
  swing_ = lastSwing_ = SpringStates();
}

// The handlers hang on the root by name, outside this object, so OnDisable has to take back the
// same names and bindings.
void FirstPersonCameraRig::OnEnable() {
  FrameworkBehaviour::OnEnable();
  NamedHandlerRegistry::Register<void(float)>(
      CachedRoot(), PlayerHandler::kShakeHead,
      Bind<&FirstPersonCameraRig::OnEvent_SmallShake>(this));
  NamedHandlerRegistry::Register<void(float)>(
      CachedRoot(), PlayerHandler::kShakeView,
      Bind<&FirstPersonCameraRig::OnEvent_HeadImpulse>(this));
}

void FirstPersonCameraRig::OnDisable() {
  FrameworkBehaviour::OnDisable();
  ReleaseLook();  // what turned the view may have ended with it
  NamedHandlerRegistry::Unregister<void(float)>(
      CachedRoot(), PlayerHandler::kShakeHead,
      Bind<&FirstPersonCameraRig::OnEvent_SmallShake>(this));
  NamedHandlerRegistry::Unregister<void(float)>(
      CachedRoot(), PlayerHandler::kShakeView,
      Bind<&FirstPersonCameraRig::OnEvent_HeadImpulse>(this));
}

void FirstPersonCameraRig::SetProfileActive(std::string_view name, bool active, bool recursive,
                                            bool includeInactive) {
  // Cleared before the profile is applied; done afterwards, it would wipe out an override that the
  // profile had just set.
  fieldOfViewOverride = false;
  FrameworkBehaviour::SetProfileActive(name, active, recursive, includeInactive);
}

// ---- Turning -----------------------------------------------------------------------------------

void FirstPersonCameraRig::SnapRotation(Vector2 angles) {
  // Euler angles run from 0 to 360, but the limits lie around 0: SetPitch makes 350 into -10, so
  // the next input isn't clamped to the wrong end.
  SetPitch(angles.x);
  yaw_ = angles.y;
}

void FirstPersonCameraRig::SetRotationWithStop(Vector2 angles, bool stop) {
  SnapRotation(angles);
  if (stop) StopSprings();
}

// Input is dropped, not saved up, while time stands still, something else moves the eye, a look is
// under way or held, or input is locked.
void FirstPersonCameraRig::Update() {
  InitializeOnce();
  if (Time::timeScale == 0 || resting || lookingAt_ || inputLocked) return;
  UpdateInput();
}

/// Whoever tilts a handheld to aim has a controller in his hands, but turns as with a mouse, unless
/// his thumb turns further.
bool FirstPersonCameraRig::TurnsByStick(float frames) {
  constexpr float kTremble = 0.05f, kFade = 0.1f;  // a table may shake; seconds of smoothing
  const auto& hands = *InputManager::Player();
  const Vector2 way(hands.GetAxisWay(InputService::kLookX), hands.GetAxisWay(InputService::kLookY));
  const Vector2 all(hands.GetAxis(InputService::kLookX), hands.GetAxis(InputService::kLookY));
  // What is left without the way is a rate, so it is scaled by the frame's length before the two
  // are compared. In a frame of 1/30 second, frames is 2 and the least that the way must beat is
  // 0.05 * 2 = 0.1.
  const float byStick = std::max((all - way).Magnitude(), kTremble) * frames;
  if (way.Magnitude() > byStick) mouseTime_ = Time::unscaledTime;
  // One such movement counts for a tenth of a second after it, in unscaled time, so that slow
  // motion doesn't stretch it.
  return InputManager::IsUsingJoystick() && Time::unscaledTime - mouseTime_ > kFade;
}

void FirstPersonCameraRig::UpdateInput() {
  if (Hub()->Dead.IsActive()) return;
  Vector2 look = Hub()->SmoothLook.Get();
  // Length of the frame in sixtieths of a second. Aim assist gets the input as a rate and its
  // answer is scaled back; a frame of no length skips it, or this would divide by zero.
  const float frames = TimeScaleUtility::HandDelta() * 60;
  if (targetSelector_ && frames > 0 && TurnsByStick(frames))
    look = targetSelector_->ModifyLookInput(look / frames) * frames;
  if (look == Vector2::Zero) return;
  // Wrapped before it is clamped, so that he can go on turning: with the limits at -360 and 360,
  // 359 + 3 = 362 becomes 2, the same direction, instead of sticking at 360.
  yaw_ = std::clamp(Wrap(yaw_ + look.x), yawLimit.x, yawLimit.y);
  // The limits are negated here, so 90 and -90 allow -90 to 90. pitchLimit.x must not be less than
  // pitchLimit.y, or the bounds would change places, which std::clamp doesn't allow.
  pitch_ = std::clamp(Wrap(pitch_ + look.y), -pitchLimit.x, -pitchLimit.y);
}

void FirstPersonCameraRig::LookAt(Ref<GameObject> target, float duration, float delay) {
  StartCoroutine(LookAtRoutine(target, duration, delay, false));
}
void FirstPersonCameraRig::LookAtAndHold(Ref<GameObject> target, float duration, float delay) {
  StartCoroutine(LookAtRoutine(target, duration, delay, true));
}

/// No further round than he can turn himself, or his view would leap back as he does.
void FirstPersonCameraRig::TurnTo(Quaternion view) {
  // The goal is taken as the shortest turn from where he looks, so it can be compared with limits
  // beyond a full circle: from 350 to 10 is 20 further, hence 370. Limits that span 360 degrees or
  // more leave him free, and the angle is used as it is.
  const Vector3 angles = view.EulerAngles();
  const bool isFree = yawLimit.y - yawLimit.x >= 360;
  const float yaw = yaw_ + Mathf::DeltaAngle(yaw_, angles.y);
  SnapRotation({angles.x, isFree ? angles.y : std::clamp(yaw, yawLimit.x, yawLimit.y)});
}

// Turns the view from where it is when the delay ends to where the target stands at that moment; a
// target that moves on is not followed. The flag is set before the delay, so his input rests
// during that too.
Routine FirstPersonCameraRig::LookAtRoutine(Ref<GameObject> target, float duration, float delay,
                                            bool hold) {
  lookingAt_ = true;
  if (delay > 0) co_await Seconds(delay);
  if (!target) {  // gone in the meantime
    lookingAt_ = false;
    co_return;
  }
  const Quaternion start = transform->Rotation();
  const Vector3 goal = target->transform->Position();
  Vector3 eye = transform->Position();
  eye.y = std::min(eye.y, goal.y);  // it never looks down at anything
  const Quaternion end = Quaternion::LookRotation(goal - eye);
  constexpr float kOwnWill = 3;  // degrees that he turns himself; then he is let go
  float turned = 0;
  for (float elapsed = 0; elapsed < duration; elapsed += Time::deltaTime) {
    // Update ignores input meanwhile, so it is read here to notice his will. At 1 degree a frame
    // he is let go in the fourth. A held look doesn't count it, and neither does locked input, but
    // death ends both kinds.
    if (!hold && !inputLocked) turned += Hub()->SmoothLook.Get().Magnitude();
    if (turned > kOwnWill || Hub()->Dead.IsActive()) {
      lookingAt_ = false;
      co_return;
    }
    // Starts and ends gently: after a quarter of the time it has gone 0.16 of the way, after half
    // of it 0.5.
    const float way = Mathf::SmoothStep(0, 1, elapsed / duration);
    TurnTo(Quaternion::Slerp(start, end, way));
    co_await NextFrame();
  }
  // The loop ends before its way reaches 1, so the rest is turned here. With a duration of 0 this
  // is the whole turn. A held look leaves the flag set until ReleaseLook.
  TurnTo(end);
  if (!hold) lookingAt_ = false;
}

// ---- Zoom --------------------------------------------------------------------------------------

float FirstPersonCameraRig::RenderingFieldOfView() {
  return fieldOfViewOverride ? fieldOfView : SaveManager::Options().fieldOfView;
}

void FirstPersonCameraRig::Zoom() { ZoomWithin(zoomDuration); }

void FirstPersonCameraRig::ZoomWithin(float seconds) { lens_.BeginChange(seconds); }

/// Whoever chooses how wide he sees looks at it while time stands still.
void FirstPersonCameraRig::FollowOption() {
  // Fixed steps don't run while time stands still, so the lens is moved here by the difference,
  // which leaves a zoom under way intact. Otherwise UpdateZoom reads the option itself. The new
  // value is noted even when nothing is done, or an old change would be applied at the next pause.
  const float chosen = SaveManager::Options().fieldOfView;
  const float change = chosen - std::exchange(chosen_, chosen);
  if (change == 0 || Time::timeScale != 0 || fieldOfViewOverride) return;
  lens_.Widen(change);
  lens_.Show(*CachedCamera());
}

void FirstPersonCameraRig::SnapZoom() {
  lens_.Set(RenderingFieldOfView() + fieldOfViewOffset);
  lens_.Show(*CachedCamera());
}

void FirstPersonCameraRig::UpdateZoom() {
  // The goal is worked out anew in each step, so a changed offset or option counts in the middle
  // of a zoom.
  lens_.Step(RenderingFieldOfView() + fieldOfViewOffset - lookDownZoom);
}

// ---- The springs -------------------------------------------------------------------------------

void FirstPersonCameraRig::Refresh() {
  // Settings say what a step takes away, but the spring wants what it keeps: a damping of 0.25
  // becomes 0.75.
  const auto set = [](TransformSpring& spring, float stiffness, float damping) {
    spring.stiffness = Vector3::One * stiffness;
    spring.damping = Vector3::One * (1 - damping);
  };
  set(positionSpring_, positionStiffness, positionDamping);
  positionSpring_.minState.y = positionGroundLimit;
  positionSpring_.restState = positionOffset;
  set(positionAddSpring_, positionAddStiffness, positionAddDamping);
  // This state is added to the other spring's, which rests at the offset, so its lowest value is
  // counted from there: 0.1 - 1.75 = -1.65.
  positionAddSpring_.minState.y = positionGroundLimit - positionOffset.y;
  set(rotationSpring_, rotationStiffness, rotationDamping);
  rotationSpring_.restState.z = restRoll;
  // Starts from the present angle, so that a changed profile eases into its field of view.
  Zoom();
}

void FirstPersonCameraRig::ResetRig() {
  Refresh();
  SnapZoom();
}

void FirstPersonCameraRig::StopSprings() {
  for (auto* spring : {&positionSpring_, &positionAddSpring_, &rotationSpring_}) spring->Stop(true);
  // Otherwise UpdateBob would go on fading out the old speed and push the springs that were just
  // stopped.
  bobSpeed_ = 0;
}

// Puts the springs at rest at once, without a swing back. Both swings are set alike, or the next
// frames would still blend from the old pose. The roll rests at 0 until Refresh sets restRoll
// again.
void FirstPersonCameraRig::SnapSprings() {
  positionSpring_.restState = positionSpring_.state = positionOffset;
  for (auto* spring : {&positionAddSpring_, &rotationSpring_})
    spring->restState = spring->state = Vector3::Zero;
  for (auto* spring : {&positionSpring_, &positionAddSpring_, &rotationSpring_}) spring->Stop(true);
  swing_ = lastSwing_ = SpringStates();
}

void FirstPersonCameraRig::FixedUpdate() {
  if (Time::timeScale == 0) return;
  // With the last two angles made equal, the picture stands still; left apart, it would run from
  // one to the other again in each step.
  if (resting) return lens_.Hold();
  if (targetSelector_ && ScreenTargetSelector::IsAimAssistActive())
    targetSelector_->UpdateTarget();
  else if (targetSelector_ && targetSelector_->Target())
    targetSelector_->ResetTarget();
  // Everything that pushes comes before UpdateSprings, so that it counts in this same step, and
  // UpdateShakes must have set shake_ before the new swing is recorded.
  UpdateZoom();
  UpdateSwaying();
  UpdateBob();
  UpdateQuake();
  UpdateShakes();
  UpdateSprings();
}

void FirstPersonCameraRig::UpdateSprings() {
  positionSpring_.FixedUpdate();
  positionAddSpring_.FixedUpdate();
  rotationSpring_.FixedUpdate();
  lastSwing_ = std::exchange(swing_, SpringStates());
}

FirstPersonCameraRig::Swing FirstPersonCameraRig::SpringStates() const {
  return {positionSpring_.state, positionAddSpring_.state, rotationSpring_.state.z, shake_};
}

// At a step progress of 0 this is the step before last, at 1 the last one: a roll that went from 2
// to 4 shows as 2.5 at 0.25. The view is up to one step late, but moves smoothly at a frame rate
// of its own.
FirstPersonCameraRig::Swing FirstPersonCameraRig::SwingNow() const {
  const float t = Time::stepProgress;
  return {Vector3::Lerp(lastSwing_.position, swing_.position, t),
          Vector3::Lerp(lastSwing_.positionAdd, swing_.positionAdd, t),
          Mathf::Lerp(lastSwing_.roll, swing_.roll, t),
          Vector2::Lerp(lastSwing_.shake, swing_.shake, t)};
}

// Leans him by his sideways speed as the eye sees it: at 5 to the side and normal time, the push
// is 5 * 0.016 * 0.01 = 0.0008.
void FirstPersonCameraRig::UpdateSwaying() {
  const Vector3 velocity = transform->InverseTransformDirection(motor_->Velocity() * 0.016f);
  AddRollForce(velocity.x * Time::timeScale * swayRollFactor);
}

void FirstPersonCameraRig::UpdateBob() {
  if (bobAmplitude == Vector4::Zero || bobRate == Vector4::Zero || !Hub()->FirstPersonView.Get())
    return;
  float speed = 0;
  if (motor_->Grounded() || !bobRequireGroundContact)
    speed = motor_->SquaredWalkingSpeed() * bobInputVelocityScale;
  // Rounding makes 0 of a tiny speed, so that the fade takes over. It keeps 0.93 a step, which is
  // about half after ten steps, and the eye doesn't stop dead when he does.
  speed = Mathf::Round(std::min(speed, bobMaxInputVelocity) * 1000) / 1000;
  if (speed == 0) speed = std::min(bobSpeed_ * 0.93f, bobMaxInputVelocity);  // fades out
  bobSpeed_ = speed;

  const auto wave = [&](float rate, float amplitude) {
    return std::cos(rate * 10 * motor_->StrideTime()) * amplitude * 0.0001f;
  };
  // At the default rates of 1.4 and 0.7 the eye goes up and down twice while it rolls over and
  // back once, so it dips for each foot and leans to alternate sides.
  const Vector3 push(wave(bobRate.x, bobAmplitude.x), -wave(bobRate.y, bobAmplitude.y),
                     wave(bobRate.z, bobAmplitude.z));
  positionSpring_.AddForce(push * (speed * Time::timeScale));
  AddRollForce(wave(bobRate.w, bobAmplitude.w) * speed * Time::timeScale);
  BobStepCheck(speed, push.y);
}

void FirstPersonCameraRig::BobStepCheck(float speed, float up) {
  // A step begins where the wave turns from falling to rising. For -2, -3, -2, -1 that is at the
  // second -2 alone. Both values are stored before the speed is looked at, so slow walking doesn't
  // upset the count.
  const bool rises = up > std::exchange(lastBobUpValue_, up);
  if (std::exchange(bobWasRising_, rises) || !rises) return;
  if (speed >= bobStepThreshold && bobStepCallback.IsAlive()) bobStepCallback();
}

/// The shaking that the world asks for through the hub.
void FirstPersonCameraRig::UpdateQuake() {
  if (!Hub() || !Hub()->CameraShake.IsActive()) return;
  Vector3 offset = Hub()->CameraShakeOffset.Get();
  // The turned offset is written back to the hub, so the next step starts from the new sign.
  if (positionSpring_.state.y >= positionSpring_.restState.y) {
    offset.y = -offset.y;
    Hub()->CameraShakeOffset.Set(offset);
  }
  positionSpring_.AddForce(offset * quakePositionFactor);
  AddRollForce(-2 * offset.x * quakeRollFactor);
}

/// A shake of the rig's own, as noise on the view. It fades as it loses strength; were that its
/// pace instead, the view would leap in each frame and stop at once.
void FirstPersonCameraRig::UpdateShakes() {
  if (!ShakesAllowed()) shakeStrength = 0;  // or all would come at once when they are
  // Cleared before the return, so that the view comes back from the last shake instead of keeping
  // it.
  shake_ = {};
  if (shakeStrength == 0) return;
  constexpr float kPace = 3;
  // The root lets a shake fade slowly at first, and above 1 it gets no wider: a strength of 0.25
  // gives half the amplitude, 4 the full one.
  const Vector3 offset = Vector3::Scale(shakeAmplitude, NoiseShake::GetOffsetDelta(kPace)) *
                         Mathf::Min(std::sqrt(shakeStrength), 1.f);
  shake_ = {offset.x, offset.y};
  AddRollForce(offset.z * Time::timeScale);
  // A decay of 1 keeps the shake going until someone changes it. At 0.9, a strength of 1 has ended
  // after about 30 steps.
  shakeStrength = shakeStrength < 0.05f ? 0 : shakeStrength * shakeDecay;
}

bool FirstPersonCameraRig::ShakesAllowed() { return SaveManager::Options().cameraShake; }

/// What shakes him at once doesn't add up: he feels the hardest.
void FirstPersonCameraRig::ShakeImpulse(Vector3 positionForce, float least, float most) {
  constexpr float kOnce = 0.15f, kSteps = 4;  // seconds; that it takes to come
  const float strength = positionForce.Magnitude();
  if (Time::time >= shockEnd_) shock_ = 0;
  if (!ShakesAllowed() || strength <= shock_) return;
  // Adds what is missing to the hardest so far: after a shock of 2, one of 5 brings 5 * (1 - 2 /
  // 5) = 3. Weaker or equal ones are dropped while it counts.
  positionAddSpring_.AddSoftForce(positionForce * (1 - shock_ / strength), kSteps);
  shock_ = strength;
  shockEnd_ = Time::time + kOnce;
  const float roll = Looks::Chance().Range(least, most);
  AddRollForce(Looks::Chance().Range(0.f, 1.f) > 0.5f ? -roll : roll);
}

void FirstPersonCameraRig::Punch(float pitch, float roll) {
  constexpr float kMost = 3;  // degrees, however much comes at once
  // The limit holds for the sum with what is left of earlier punches, so two of 2 degrees in the
  // same direction give 3, not 4.
  if (ShakesAllowed()) punch_ = Vector2::ClampMagnitude(punch_ + Vector2(pitch, roll), kMost);
}

void FirstPersonCameraRig::UpdatePunch() {
  constexpr float kOut = 0.012f, kBack = 0.06f;  // seconds to a third of the way
  // The shown punch chases the other one while that dies away. It is furthest out after about
  // 0.024 seconds, at two thirds of the punch, so 3 degrees show as 2 at most. punch_ is reduced
  // last, since the sum needs its value from the start of the frame.
  const float out = std::exp(-Time::deltaTime / kOut), back = std::exp(-Time::deltaTime / kBack);
  // Worked out for the whole frame, or long ones would throw it further.
  shownPunch_ = shownPunch_ * out + punch_ * (kBack / (kBack - kOut) * (back - out));
  punch_ = punch_ * back;
}

void FirstPersonCameraRig::OnEvent_FallImpact(float impact) {
  if (!ShakesAllowed()) return;
  // An impact of 0.2 gives a strength of 11, and with a factor of 0.025 a dip of 0.19. The roll is
  // smoothed twice, to 0.09, so small landings hardly tilt him. The dip has its full depth from an
  // impact of about 0.73.
  const float strength = std::abs(impact * 55);
  const float dip = Mathf::SmoothStep(0, 1, strength * fallDipPosition);
  const float roll = Mathf::SmoothStep(0, 1, Mathf::SmoothStep(0, 1, strength * fallDipRoll));
  positionSpring_.AddSoftForce(Vector3::Down * dip, static_cast<float>(fallDipPositionSteps));
  const float side = Looks::Chance().Range(0.f, 1.f) > 0.5f ? 1 : -1;
  rotationSpring_.AddSoftForce(Vector3::Forward * (2 * roll * side),
                               static_cast<float>(fallDipRollSteps));
}

void FirstPersonCameraRig::OnEvent_RollImpulse(float strength) {
  // Tilted by 30 degrees or more he takes no further roll, or a row of impulses would turn him
  // over.
  if (ShakesAllowed() && std::abs(rotationSpring_.state.z) < 30)
    AddRollForce(strength * 20 * Time::timeScale);
}

void FirstPersonCameraRig::OnEvent_HeadImpulse(float strength) {
  if (ShakesAllowed()) AddForce2({0, -strength, 0});
}

void FirstPersonCameraRig::OnEvent_SmallShake(float strength) {
  const float least = std::min(strength, 1.f);
  // Mostly a push downwards: a strength of 0.1 gives 1 down, 0.1 to the side and ahead, and a roll
  // of 0.1 to 0.2. However strong it is, the roll stays within 2.
  ShakeImpulse({strength, -10 * strength, strength}, least, 2 * least);
}

// ---- Where the eye ends up ---------------------------------------------------------------------

void FirstPersonCameraRig::LateUpdate() {
  FollowOption();
  // The window may change its shape while time stands still, or a page holds his eye.
  lens_.Show(*CachedCamera());
  if (resting || Time::deltaTime == 0) return;
  Transform& body = *CachedParent();  // turns first, since it takes the eye round with it
  // What carries the body is drawn between its last two steps.
  const float ahead = motor_->CarriedYaw() * (1 - Time::stepProgress);
  const Swing swing = SwingNow();
  const Quaternion turn = Quaternion::AngleAxis(yaw_ + swing.shake.y - ahead, Vector3::Up);
  body.SetRotation(VectorMath::ReplaceNaN4(turn, body.Rotation()));

  // The feet are set in the world and the springs' offset is added in the body's space, which is
  // why the body had to turn before.
  transform->SetPosition(motor_->SmoothPosition());
  transform->SetLocalPosition(
      transform->LocalPosition() + swing.position +
      (Hub()->FirstPersonView.Get() ? swing.positionAdd : Vector3(0, swing.positionAdd.y, 0)));
  if (cameraCollision) DoCameraCollision();

  UpdatePunch();
  const float pitch = pitch_ + swing.shake.x + shownPunch_.x;
  const Quaternion view = turn * Quaternion::AngleAxis(-pitch, Vector3::Left);
  transform->SetRotation(VectorMath::ReplaceNaN4(view, transform->Rotation()));
  // Added last and about the eye's own axis, so it tilts the picture without moving what he aims
  // at.
  const Vector3 roll(0, 0, swing.roll + shownPunch_.y);
  transform->SetLocalEulerAngles(transform->LocalEulerAngles() +
                                 VectorMath::ReplaceNaN3(roll, Vector3::Zero));
  UpdateThirdPerson();
}

// Looks along the line from above the feet through the eye and one body radius beyond. A wall
// there pulls the eye back until it stands that radius away: with the eye 0.3 from the head, a
// radius of 0.4 and a wall at 0.5, the eye goes back 0.2.
void FirstPersonCameraRig::DoCameraCollision() {
  const Vector3 head = motor_->SmoothPosition() + Vector3::Up * positionOffset.y;
  const float margin = motor_->Controller()->radius;
  const Vector3 eye = transform->Position(), way = (eye - head).Normalized();
  const Vector3 end = eye + way * margin;
  const RaycastHit wall = Physics::Linecast(head, end, FirstPersonMotor::kCollisionMask);
  const Vector3 back = wall ? wall.point - end : Vector3::Zero;
  // Over an edge there is a wall in one frame and none in the next, so his own eye takes its time.
  constexpr float kPace = 12, kClear = 0.15f;  // a second, of what is left; metres
  // What shuts or rolls onto him is there at once, and his eye leaves it as quickly as he does.
  constexpr float kFastest = 6;  // metres a second, beside what he runs at it
  const bool isHis = Hub()->FirstPersonView.Get();
  const float part = isHis ? 1 - std::exp(-kPace * Time::deltaTime) : 1;
  collisionCorrection_ = Vector3::Lerp(collisionCorrection_, back, part);
  if (wall) {
    // Easing alone could leave the eye in the wall, so whatever is nearer than 0.15 to it is taken
    // out now. In first person that is capped: standing still, at 60 frames a second, 6 / 60 = 0.1
    // metres a frame.
    const float beyond = Vector3::Dot(eye + collisionCorrection_ - wall.point, way) + kClear;
    const float speed = Mathf::Max(0.f, Vector3::Dot(motor_->Velocity(), way));
    const float most = isHis ? (kFastest + speed) * Time::deltaTime : Mathf::kInfinity;
    collisionCorrection_ -= way * Mathf::Clamp(beyond, 0, most);
  }
  transform->SetPosition(eye + collisionCorrection_);
  Vector3 local = transform->LocalPosition();
  // Checked after the wall, since its correction may have pressed the eye down.
  if (local.y >= positionGroundLimit) return;
  local.y = positionGroundLimit;
  transform->SetLocalPosition(local);
}

void FirstPersonCameraRig::UpdateThirdPerson() {
  if (thirdPersonOffset == Vector3::Zero) return;
  // A place of zero means none. While there is one, the eye stays there and watches the body, and
  // the look point keeps its last value.
  if (thirdPersonTarget_ != Vector3::Zero) {
    if (!thirdPersonLookTarget_)
      thirdPersonLookTarget_ = CachedRoot()->GetComponentInChildren<Rigidbody>();
    const Transform& target =
        thirdPersonLookTarget_ ? *thirdPersonLookTarget_->transform : *CachedRoot();
    transform->SetPosition(thirdPersonTarget_);
    transform->LookAt(target.Position() + Vector3::Up);
    return;
  }
  if (Hub()->FirstPersonView.Get()) {
    thirdPersonShift_ = Vector3::Zero;
    thirdPersonBlend_ = 0;
    lookPoint_ = AimPoint();
    return;
  }
  // Goes a part of what is left, so the eye glides out, about 63 percent of the way after a
  // second. First person sets it back to 0, and the next change glides again.
  thirdPersonBlend_ = Mathf::Lerp(thirdPersonBlend_, 1, Time::deltaTime);
  const Vector3 before = transform->Position();
  const Transform& body = *CachedParent();
  const Vector3 feet = motor_->SmoothPosition();  // the body itself moves in steps
  Vector3 local = body.InverseTransformDirection(before - feet);
  local.z = std::min(local.z, -0.2f);
  transform->SetPosition(feet + body.TransformDirection(local));
  const Vector3 target = transform->Position() + body.TransformDirection(thirdPersonOffset);
  transform->SetPosition(Vector3::Lerp(transform->Position(), target, thirdPersonBlend_));
  // Taken before the collision, so it holds the wanted shift and not what a wall made of it.
  thirdPersonShift_ = before - transform->Position();
  // LateUpdate has already done this for the old place, but the eye has moved since. Out of first
  // person the correction is replaced as a whole, so the second call doesn't ease it twice.
  DoCameraCollision();
  lookPoint_ = AimPoint();
}

Vector3 FirstPersonCameraRig::AimPoint() {
  const Vector3 eye = transform->Position(), far = eye + transform->Forward() * kReach;
  if (!Hub()->FirstPersonView.Get()) return far;
  const RaycastHit hit = Physics::Linecast(eye, far, FirstPersonMotor::kCollisionMask);
  // A hit level with him or behind him is passed over for the far point, or what he aims would go
  // backwards.
  return hit && CachedRoot()->InverseTransformPoint(hit.point).z > 0 ? hit.point : far;
}

Vector3 FirstPersonCameraRig::OnGet_LookDirection() {
  return (Hub()->LookPoint.Get() - transform->Position()).Normalized();
}

void FirstPersonCameraRig::OnStart_ThirdPerson() {
  // The shift points back to where the eye was, so taking it away puts the fixed place as far
  // again in the direction the eye has already moved.
  if (!Hub()->FirstPersonView.Get()) thirdPersonTarget_ = transform->Position() - thirdPersonShift_;
}

void FirstPersonCameraRig::OnStop_ThirdPerson() {
  if (Hub()->FirstPersonView.Get()) return;
  thirdPersonTarget_ = Vector3::Zero;
  // From here the eye glides out again from its first person place instead of leaping to the
  // offset.
  thirdPersonBlend_ = 0;
}

}  // namespace halvorn
