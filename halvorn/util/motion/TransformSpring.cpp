/*
 * Swings a state vector around its rest and writes it to one property of a transform. In a fixed
 * step the fade is renewed first, then the soft force that is due kicks, the spring moves, and the
 * result is applied. Kicks from outside change velocity and state at once, but reach the transform
 * with the next step. The property is chosen in RefreshTarget, which needs a transform to read
 * from.
 */
#include "halvorn/util/motion/TransformSpring.h"

namespace halvorn {

TransformSpring::TransformSpring(Ref<Transform> transform, SpringTarget target, bool applyEnabled)
    : target(target), transform_(transform) {
  // Runs while applyEnabled still has its default of true; the argument is stored afterwards and
  // so doesn't stop this first refresh.
  RefreshTarget();
  this->applyEnabled = applyEnabled;
}

void TransformSpring::RefreshTarget() {
  // Apply goes by these copies, so a state read from one property isn't written to another when
  // `target` changes in between.
  applies_ = applyEnabled;
  applied_ = target;
  switch (target) {
    case SpringTarget::LocalPosition:
    case SpringTarget::LocalPositionAdditive:
      state = transform_->LocalPosition();
      break;
    case SpringTarget::PositionAdditive:
    case SpringTarget::PositionAdditiveSelf:
      state = transform_->Position();
      break;
    case SpringTarget::LocalEulerAngles:
    case SpringTarget::LocalEulerAnglesAdditive:
      state = transform_->LocalEulerAngles();
      break;
    case SpringTarget::EulerAnglesAdditive:
      state = transform_->EulerAngles();
      break;
    case SpringTarget::LocalScale:
    case SpringTarget::LocalScaleAdditive:
      state = transform_->LocalScale();
      break;
  }
  restState = state;
}

void TransformSpring::SetTransform(Ref<Transform> transform) {
  transform_ = transform;
  RefreshTarget();
}

void TransformSpring::Apply() {
  if (!applies_) return;
  Transform& it = *transform_;
  switch (applied_) {
    case SpringTarget::LocalPosition:
      it.SetLocalPosition(state);
      break;
    case SpringTarget::LocalPositionAdditive:
      it.SetLocalPosition(it.LocalPosition() + state);
      break;
    case SpringTarget::PositionAdditive:
      it.SetPosition(it.Position() + state);
      break;
    case SpringTarget::PositionAdditiveSelf:
      it.Translate(state);
      break;
    case SpringTarget::LocalEulerAngles:
      it.SetLocalEulerAngles(state);
      break;
    case SpringTarget::LocalEulerAnglesAdditive:
      it.SetLocalEulerAngles(it.LocalEulerAngles() + state);
      break;
    case SpringTarget::EulerAnglesAdditive:
      it.SetEulerAngles(it.EulerAngles() + state);
      break;
    case SpringTarget::LocalScale:
      it.SetLocalScale(state);
      break;
    case SpringTarget::LocalScaleAdditive:
      it.SetLocalScale(it.LocalScale() + state);
      break;
  }
}

void TransformSpring::FixedUpdate() {
  // Two seconds set at time 10 give 1 - 1.5 / 2 = 0.25 at 10.5. A timer of 0 seconds has already
  // ended here, so nothing is divided by zero.
  forceFade_ = fadeEndTime_ > Time::time
                   ? Mathf::Clamp01(1 - (fadeEndTime_ - Time::time) / fadeDuration_)
                   : 1;
  if (const Vector3 force = softForces_.Next(); force != Vector3::Zero) AddForceNow(force);
  StepSpring();
  Apply();
}

void TransformSpring::StepSpring() {
  if (state == restState) return;
  const float pace = keepsPace && Time::timeScale > 0 ? Time::timeScale : 1;
  // With the default values and a state 1 above rest, the pull is -0.5 and the velocity -0.375, so
  // at normal speed the state goes to 0.625. In slow motion Move shortens the way, which dividing
  // by the pace makes up for.
  const Vector3 pull = Vector3::Scale(stiffness, restState - state) / pace;
  velocity = Vector3::Scale(damping, velocity + pull);
  LimitVelocity();
  // What holds it against its pull, even if that changes slowly, leaves it no rest.
  constexpr float kHeld = 10;  // times that speed
  // At a turning point the velocity is nearly zero far from rest; the pull tells that apart from
  // having arrived. Reset then sets the state exactly to rest, so later steps return early.
  if (velocity.Magnitude() > minVelocity || pull.Magnitude() > kHeld * minVelocity) {
    Move(velocity);
  } else {
    Reset();
  }
}

void TransformSpring::Move(Vector3 way) {
  state = Vector3::Max(minState, Vector3::Min(state + way * Time::timeScale, maxState));
}

/// The kick is seen at once. What a soft spring does already goes on with it; a stiff one would be
/// carried past its rest, and further with each kick of a quick weapon.
void TransformSpring::AddForceNow(Vector3 force) {
  const Vector3 before = velocity, soft = Vector3::One - stiffness;
  velocity += force * forceFade_;
  LimitVelocity();
  // The difference is taken after the limit, so a kick that was cut moves it less. With a
  // stiffness of 0.5 a quarter of the old velocity goes along, with 1 nothing.
  Move(velocity - before + Vector3::Scale(before, Vector3::Scale(soft, soft)));
}

void TransformSpring::AddForce(Vector3 force) {
  if (Time::timeScale < 1) {
    // One frame leaves no later shares; the detour is for the division by the time scale. At half
    // speed the kick doubles and Move halves its way again.
    AddSoftForce(force, 1);
  } else {
    AddForceNow(force);
  }
}

void TransformSpring::AddSoftForce(Vector3 force, float frames) {
  if (Time::timeScale > 0) force /= Time::timeScale;
  AddForceNow(softForces_.Spread(force, frames));
}

void TransformSpring::Stop(bool clearSoftForces) {
  // The state stays where it is and is still pulled back. Soft forces left in place go on kicking.
  velocity = Vector3::Zero;
  if (clearSoftForces) ClearSoftForces();
}

void TransformSpring::Reset() {
  velocity = Vector3::Zero;
  state = restState;
}

void TransformSpring::SetTimer(float seconds) {
  fadeDuration_ = seconds;
  forceFade_ = 0;
  fadeEndTime_ = Time::time + seconds;
}

}  // namespace halvorn
