#pragma once

#include <cstdint>

#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"
#include "halvorn/util/motion/SoftForces.h"

namespace halvorn {

/// What a spring moves. The additive ones add their whole state in every step, so something else
/// has to set the property anew before.
enum class SpringTarget : std::int32_t {
  LocalPosition,
  LocalPositionAdditive,
  PositionAdditive,
  PositionAdditiveSelf,  ///< along the transform's own axes
  LocalEulerAngles,
  LocalEulerAnglesAdditive,
  EulerAnglesAdditive,
  LocalScale,
  LocalScaleAdditive,
};

/// Drives one property of a transform like a damped spring: kicks push it, and it swings back to
/// rest. Its owner calls FixedUpdate once in every fixed step.
class TransformSpring {
 public:
  // Per axis; velocities are per fixed step, not per second.
  Vector3 stiffness{0.5f, 0.5f, 0.5f};   ///< pull towards rest, 0 to 1
  Vector3 damping{0.75f, 0.75f, 0.75f};  ///< share of the velocity that is kept, 0 to 1
  Vector3 minState{-10000, -10000, -10000};
  Vector3 maxState{10000, 10000, 10000};
  float maxVelocity = 10000;
  float minVelocity = 1e-7f;  ///< slower than this it comes to rest
  bool keepsPace = false;     ///< comes back as quickly in slow motion, or kicks throw it further

  Vector3 state;
  Vector3 velocity;
  Vector3 restState;  ///< first the property's value when the spring was made

  SpringTarget target{};
  bool applyEnabled = true;  ///< whether the next RefreshTarget lets it move anything

  TransformSpring() = default;  ///< it swings, but moves nothing yet
  /// It moves its property from the start; `applyEnabled` counts from the next RefreshTarget on.
  TransformSpring(Ref<Transform> transform, SpringTarget target, bool applyEnabled = true);

  /// Starts from the property's present value. Needed after a change of `target`.
  void RefreshTarget();
  /// Drives another one, from where that is.
  void SetTransform(Ref<Transform> transform);

  void FixedUpdate();

  /// A kick. In slow motion it is the stronger, so that it looks the same.
  void AddForce(Vector3 force);
  /// The same spread over 1 to 120 fixed steps, this one included.
  void AddSoftForce(Vector3 force, float frames);
  void Stop(bool clearSoftForces = false);
  void ClearSoftForces() { softForces_.Clear(); }
  /// Back to rest at once.
  void Reset();
  /// Mutes all forces now and lets them return over so many seconds.
  void SetTimer(float seconds);

 private:
  void AddForceNow(Vector3 force);
  void LimitVelocity() { velocity = Vector3::ClampMagnitude(velocity, maxVelocity); }
  void Move(Vector3 way);
  void StepSpring();
  void Apply();

  Ref<Transform> transform_;
  bool applies_ = false;
  SpringTarget applied_{};

  float forceFade_ = 1;
  float fadeEndTime_ = 0;
  float fadeDuration_ = 0;

  SoftForces softForces_;
};

}  // namespace halvorn
