// What swings a weapon in each step of the physics.
#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/physics/CharacterController.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponModel.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/maths/VectorMath.h"
#include "halvorn/util/motion/Noise.h"

namespace halvorn {

// Gathers what the player does into forces on a position spring and a rotation spring, so that the
// weapon lags, bobs and shakes behind his view. The Update methods push first and UpdateSprings
// follows; only then does UpdateLookDown blend the pivot towards its looking-down pose, since it
// starts from the pose it finds there. The finished pose is recorded last, and the one before it
// kept in lastPose_. The look input comes from UpdateLookInput, and the OnEvent methods add single
// kicks between steps. At time scale zero a step changes nothing.
void FirstPersonWeaponModel::FixedUpdate() {
  if (Time::timeScale == 0) return;
  UpdateSway();
  UpdateBob();
  UpdateGroundShake();
  UpdateFootstep();
  UpdateNoiseShake();
  UpdateSprings();
  UpdateLookDown();
  lastPose_ = std::exchange(pose_, {pivotRoot_->LocalPosition(), transform->LocalPosition(),
                                    pivotRoot_->LocalRotation(), transform->LocalRotation()});
}

// ---- Looking, walking, falling -----------------------------------------------------------------

static Vector3 Limited(Vector3 v, float limit) {
  // Each axis is clamped on its own, so a long vector may change its direction: with a limit of 5,
  // (10, 2, 0) becomes (5, 2, 0).
  return Vector3::Max(Vector3::One * -limit, Vector3::Min(v, Vector3::One * limit));
}

void FirstPersonWeaponModel::UpdateLookInput() {
  // The look is divided by the frame time below, so a frame without length has to be left out.
  if (!Hub() || Hub()->Dead.IsActive() || FrameDelta() == 0) return;
  // Dividing by the frame time turns the look of one frame into a rate: 2 in 0.01 s and 4 in 0.02
  // s both give 200 at a scale of 1.
  const Vector2 look =
      Hub()->RawLook.Get() * (Time::timeScale * Time::timeScale * lookInputScale / FrameDelta());
  const Vector3 limited = Limited({look.x, look.y, 0}, lookInputLimit);
  lookInput_ = {limited.x, limited.y};
}

void FirstPersonWeaponModel::UpdateSway() {
  // The limit comes before the time scale, so slow motion lowers the ceiling too: a limit of 5 at
  // half speed leaves at most 2.5 on an axis.
  const Vector3 velocity =
      Limited(controller_->velocity * moveInputScale, moveInputLimit) * Time::timeScale;
  const Vector3 way = transform->InverseTransformDirection(velocity / 60);

  // Looking up or down pitches the weapon; looking sideways both yaws and rolls it, against the
  // movement.
  const Vector3 look(lookInput_.y, -lookInput_.x, -lookInput_.x);
  rotationSpring_->AddForce(Vector3::Scale(lookSwayScale, look) * 0.025f);

  Vector3 fall = fallSwayScale * (velocity.y * 0.005f);
  if (controller_->isGrounded) fall *= groundedFallSwayFactor;
  // Roll from falling goes one way only. With a z scale of -10, falling at 4 gives -10 * -0.02 =
  // 0.2, while rising at 4 gives -0.2, which is cut to 0.
  fall.z = std::max(0.f, fall.z);
  rotationSpring_->AddForce(fall);
  positionSpring_->AddForce(Vector3::Back * std::abs(fallRetractScale * 0.000025f * velocity.y));

  // The absolute value makes a step to either side move the weapon vertically the same way, while
  // x still follows the side.
  const Vector3 slide(way.x, std::abs(way.x), way.z);
  positionSpring_->AddForce(Vector3::Scale(Vector3::Scale(walkSlideScale, slide), {1, -1, -1}) *
                            0.0016f);
  // Pitch is the same for both sides, yaw and roll change sign: 0.1 gives (-0.1, -0.1, 0.1), and
  // -0.1 gives (-0.1, 0.1, -0.1).
  const Vector3 strafe(-std::abs(way.x), -way.x, way.x);
  rotationSpring_->AddForce(Vector3::Scale(strafeSwayScale, strafe) * 0.16f);
}

// ---- Steps -------------------------------------------------------------------------------------

void FirstPersonWeaponModel::UpdateBob() {
  if (bobAmplitude == Vector4::Zero || bobRate == Vector4::Zero) return;
  const bool counts = !bobNeedsGround || controller_->isGrounded;
  const float speed = counts ? motor_->SquaredWalkingSpeed() * bobInputScale : 0;
  const float last = bobSpeed_;
  bobSpeed_ = VectorMath::RoundTo(std::min(speed, bobInputLimit), 1000);
  // Without walking speed, or in the air where the bob needs ground, the last value loses 7% a
  // step instead of stopping dead: 1, 0.93, 0.865.
  if (bobSpeed_ == 0) bobSpeed_ = std::min(last * 0.93f, bobInputLimit);  // dies away

  const auto wave = [&](float rate, float amplitude) {
    return std::cos(rate * 10 * motor_->StrideTime()) * amplitude * 0.0001f * bobSpeed_;
  };
  const Vector3 turn(-wave(bobRate.x, bobAmplitude.x), wave(bobRate.y, bobAmplitude.y),
                     wave(bobRate.z, bobAmplitude.z));
  rotationSpring_->AddForce(turn * Time::timeScale);
  positionSpring_->AddForce(Vector3::Forward * (wave(bobRate.w, bobAmplitude.w) * Time::timeScale));
}

/// A kick each time the bob begins to rise.
void FirstPersonWeaponModel::UpdateFootstep() {
  // The same phase as the pitch wave in UpdateBob, so the kicks keep time with the bob. That wave
  // is a negative cosine, which rises while the sine is positive.
  const float stride = motor_->StrideTime() * bobRate.x * 10;
  const bool rises = std::sin(stride) > 0;
  // The state is exchanged before the checks below, so a rise that comes in the air or too slowly
  // is used up and gives no late kick on landing.
  if (std::exchange(bobWasRising_, rises) || !rises) return;
  if (stepMinSpeed <= 0 || (bobNeedsGround && !controller_->isGrounded) ||
      motor_->SquaredWalkingSpeed() < stepMinSpeed)
    return;
  // Rises lie a full turn of the phase apart, so half the phase moves on by half a turn and the
  // cosine changes sign: the feet take turns.
  const bool isLeft = std::cos(stride / 2) > 0;
  // A balance of 0.2 gives the left foot 0.8 of the force and the right foot 1.2.
  const Vector3 kick =
      stepPositionForce * (1 + (isLeft ? -stepPositionBalance : stepPositionBalance));
  const Vector3 turn = stepRotationForce - stepPositionForce * stepRotationBalance;
  const Vector3 side = isLeft ? Vector3::One : Vector3(1, -1, -1);
  AddSoftForce(kick * stepForceScale, Vector3::Scale(turn, side) * stepForceScale, stepFrames);
}

// ---- Shakes and kicks --------------------------------------------------------------------------

void FirstPersonWeaponModel::UpdateGroundShake() {
  if (!Hub() || !Hub()->CameraShake.IsActive() || !controller_->isGrounded) return;
  const Vector3 force = Hub()->CameraShakeOffset.Get();
  AddForce({0, 0, -0.015f * force.z}, {2 * force.y, -force.x, 2 * force.x});
}

void FirstPersonWeaponModel::UpdateNoiseShake() {
  if (noiseSpeed == 0) return;
  rotationSpring_->AddForce(Vector3::Scale(NoiseShake::GetOffsetDelta(noiseSpeed), noiseAmplitude) *
                            Time::timeScale);
}

// Dip and tilt are separate forces so that each can be spread over its own number of frames.
void FirstPersonWeaponModel::OnEvent_FallImpact(float impact) {
  AddSoftForce(Vector3::Down * (impact * landingDipAmount), {}, landingDipFrames);
  AddSoftForce({}, Vector3::Right * (impact * landingTiltAmount), landingTiltFrames);
}
void FirstPersonWeaponModel::OnEvent_RollImpulse(float strength) {
  AddForce({}, {0, 0, 20 * strength * Time::timeScale});
}
void FirstPersonWeaponModel::OnEvent_HeadImpulse(float strength) {
  AddForce({}, {-0.25f * strength, 0, 0});
}
void FirstPersonWeaponModel::OnEvent_SmallShake(float strength) {
  AddForce({}, Vector3(-0.3f, 0.1f, 0.5f) * strength);
}

// ---- Looking down ------------------------------------------------------------------------------

void FirstPersonWeaponModel::UpdateLookDown() {
  constexpr float kLeast = 0.0001f;
  if (!lookDownEnabled || !Hub()) return;
  const Vector2 look = Hub()->Rotation.Get();
  if (look.x > 0) {
    const float share = Mathf::Clamp01(2 * Time::deltaTime);
    const float side =
        VectorMath::DeadZone(Mathf::DeltaAngle(look.y, Hub()->BodyYaw.Get()), kLeast);
    // How far the pitch has gone past lookDownSidePitch, as a share of what is left to 90: from 45
    // degrees on, a pitch of 67.5 gives 0.5.
    const float beyond = Mathf::Max(0.f, (look.x - lookDownSidePitch) / (90 - lookDownSidePitch));
    lookDownPitchAmount_ =
        Mathf::Lerp(lookDownPitchAmount_, VectorMath::DeadZone(look.x / 90, kLeast), share);
    lookDownYawAmount_ =
        Mathf::Lerp(lookDownYawAmount_, VectorMath::DeadZone(beyond, kLeast) * side / 90, share);
  } else if (lookDownPitchAmount_ != 0 || lookDownYawAmount_ != 0) {
    // Looking level or up, both amounts shrink by a tenth a step until the dead zone makes them
    // exactly zero; after that the pivot is left alone.
    lookDownPitchAmount_ = VectorMath::DeadZone(lookDownPitchAmount_ * 0.9f, 0.01f);
    lookDownYawAmount_ = VectorMath::DeadZone(lookDownYawAmount_ * 0.9f, 0.01f);
  } else {
    return;
  }
  PoseLookingDown();
}

// The short way round on each axis: from 350 to 10 degrees is 20, not -340.
static Vector3 AnglesBetween(Vector3 from, Vector3 to) {
  return {Mathf::DeltaAngle(from.x, to.x), Mathf::DeltaAngle(from.y, to.y),
          Mathf::DeltaAngle(from.z, to.z)};
}

// Blends first towards the centre pose by the pitch amount, then towards one side by the yaw
// amount, whose sign picks the side and whose size says how far. With both at zero the pose found
// on the pivot stays.
void FirstPersonWeaponModel::PoseLookingDown() {
  const Vector3 oldPosition = pivotRoot_->LocalPosition();
  const Quaternion oldRotation = pivotRoot_->LocalRotation();
  const float down = lookDownPitchAmount_, side = std::abs(lookDownYawAmount_);
  const bool isA = lookDownYawAmount_ > 0;

  Vector3 position = Vector3::Lerp(oldPosition, lookDownPositionCentre,
                                   Mathf::Clamp01(lookDownCurve.Evaluate(down)));
  Quaternion rotation =
      Quaternion::Slerp(oldRotation, Quaternion::Euler(lookDownRotationCentre), down);
  position = Vector3::Lerp(position, isA ? lookDownPositionSideA : lookDownPositionSideB,
                           Mathf::SmoothStep(0, 1, side));
  rotation = Quaternion::Slerp(
      rotation, Quaternion::Euler(isA ? lookDownRotationSideA : lookDownRotationSideB), side);

  // It goes on swinging there, and leaves his view and comes back as it does elsewhere.
  const Vector3 home = positionOffset - positionPivot;
  // The blends above have damped the swing of the springs, so their distance from rest is added
  // again, in proportion to how far he looks down.
  position += (positionSpring_->state - home) * (lookDownPositionFollow * down);
  const Vector3 swing = AnglesBetween(rotationOffset, rotationSpring_->state);
  rotation = Quaternion::Euler(rotation.EulerAngles() + swing * (lookDownRotationFollow * down));

  // The pivot's pose is read back as a starting point, so a NaN written here could stay in it; the
  // old pose is kept instead.
  pivotRoot_->SetLocalPosition(VectorMath::ReplaceNaN3(position, oldPosition));
  pivotRoot_->SetLocalRotation(VectorMath::ReplaceNaN4(rotation, oldRotation));
}

}  // namespace halvorn
