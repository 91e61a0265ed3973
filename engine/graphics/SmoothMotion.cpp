#include "engine/graphics/SmoothMotion.h"

#include <utility>
#include <vector>

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/ForEachBelow.h"
#include "engine/scene/Frame.h"

namespace engine {

DESCRIBE(SmoothMotion, FIELDS(turnsOnly, onCarrier))

namespace {

struct Shown {
  Ref<Transform> whole;
  Matrix4x4 back;  ///< from where it is to where it is seen
};
std::vector<Shown> shown;

/// After all of LateUpdate: what hangs on it may move there by itself.
void Show() {
  for (const Shown& each : shown)
    if (each.whole)
      ForEachBelow<Renderer>(*each.whole->gameObject, [&each](Renderer& renderer) {
        renderer.DrawAt(each.back * renderer.transform->LocalToWorld());
      });
  shown.clear();
}

AT_START(Frame::On(Frame::kAudio, &Show));

std::vector<SmoothMotion*> all;

/// What carries it along: one that is switched off leaves that to the next above.
Ref<SmoothMotion> MoverOf(const Transform& what) {
  auto mover = what.GetComponentInParent<SmoothMotion>();
  while (mover && !mover->enabled()) {
    const auto parent = mover->transform->Parent();
    mover = parent ? parent->GetComponentInParent<SmoothMotion>() : nullptr;
  }
  return mover;
}

}  // namespace

// Before anybody else moves in the step: whoever turns carries what hangs on him along.
AT_START(Frame::On(Frame::kStep, &SmoothMotion::RememberAll));

void SmoothMotion::RememberAll() {
  for (SmoothMotion* each : all) each->Remember();
}

void SmoothMotion::OnEnable() {
  isNew_ = true;
  const auto parent = transform->Parent();
  isCarried_ = parent && MoverOf(*parent);
  all.push_back(this);
}

void SmoothMotion::OnDisable() { std::erase(all, this); }

void SmoothMotion::Remember() {
  position_ = transform->Position();
  rotation_ = transform->Rotation();
  localPosition_ = transform->LocalPosition();
  localRotation_ = transform->LocalRotation();
}

/// To the last bit: what turns by a tenth of a degree in a step moves its far end by centimetres.
bool SmoothMotion::Stands() const {
  const Quaternion now = transform->Rotation(), &then = rotation_;
  return ExactlyEqual()(transform->Position(), position_) && now.x == then.x && now.y == then.y &&
         now.z == then.z && now.w == then.w;
}

Matrix4x4 SmoothMotion::Back() const {
  const Vector3 position = transform->Position();
  const Quaternion rotation = transform->Rotation();
  if (isNew_ || Stands() || !enabled()) return Matrix4x4::Identity;
  if (turnsOnly || onCarrier) return BackOnCarrier();
  const Matrix4x4 seen =
      Matrix4x4::TRS(Vector3::Lerp(position_, position, Time::stepProgress),
                     Quaternion::Slerp(rotation_, rotation, Time::stepProgress), Vector3::One);
  return seen * Matrix4x4::TRS(position, rotation, Vector3::One).Inverse();
}

/// What carries it may hang on something that glides, too.
Matrix4x4 SmoothMotion::BackOnCarrier() const {
  const auto parent = transform->Parent();
  const auto mover = parent ? MoverOf(*parent) : nullptr;
  const Quaternion now = transform->LocalRotation();
  const Quaternion turn =
      Quaternion::Slerp(localRotation_, now, Time::stepProgress) * Quaternion::Inverse(now);
  const Quaternion on = parent ? parent->Rotation() : Quaternion::Identity;
  Vector3 shift;
  if (onCarrier) shift = (localPosition_ - transform->LocalPosition()) * (1 - Time::stepProgress);
  if (parent) shift = parent->TransformVector(shift);
  const Vector3 middle = transform->Position();
  const Matrix4x4 back =
      Matrix4x4::TRS(middle + shift, on * turn * Quaternion::Inverse(on), Vector3::One) *
      Matrix4x4::TRS(-middle, Quaternion::Identity, Vector3::One);
  return mover ? mover->Back() * back : back;
}

Matrix4x4 SmoothMotion::BackOf(const Transform& what) {
  const auto mover = MoverOf(what);
  return mover ? mover->Back() : Matrix4x4::Identity;
}

Vector3 SmoothMotion::SeenPlace(const Transform& what, Vector3 point) {
  return BackOf(what).MultiplyPoint3x4(what.TransformPoint(point));
}

void SmoothMotion::PutWhereSeen(Transform& what, Vector3 place) {
  what.SetPosition(BackOf(what).Inverse().MultiplyPoint3x4(place));
}

void SmoothMotion::ShowOn(const Transform& ground, const Ref<Transform>& what) {
  if (const auto mover = MoverOf(ground)) shown.push_back({what, mover->Back()});
}

void SmoothMotion::LateUpdate() {
  if (std::exchange(isNew_, false)) Remember();
  if (!Stands() || isCarried_) shown.push_back({transform, Back()});
}

}  // namespace engine
