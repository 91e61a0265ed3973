#include "engine/graphics/SmoothMotion.h"

#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"

namespace engine {

DESCRIBE(SmoothMotion)

void SmoothMotion::Remember() {
  position_ = transform->Position();
  rotation_ = transform->Rotation();
}

void SmoothMotion::LateUpdate() {
  if (std::exchange(isNew_, false)) Remember();
  const Vector3 position = transform->Position();
  const Quaternion rotation = transform->Rotation();
  if (position == position_ && rotation == rotation_) return;
  const Matrix4x4 back =
      Matrix4x4::TRS(Vector3::Lerp(position_, position, Time::stepProgress),
                     Quaternion::Slerp(rotation_, rotation, Time::stepProgress), Vector3::One) *
      Matrix4x4::TRS(position, rotation, Vector3::One).Inverse();
  for (const auto& renderer : GetComponentsInChildren<Renderer>())
    renderer->DrawAt(back * renderer->transform->LocalToWorld());
}

}  // namespace engine
