/*
 * Carries one set of dense-air volumes after the main camera from room to room. Awake notes their
 * densities and empties them, then Update scales the noted values by a share that rises while the
 * object lies in the camera's room and falls otherwise.
 */
#include "halvorn/lighting/beams/RoomMist.h"

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Light.h"
#include "engine/scene/Describe.h"
#include "halvorn/lighting/beams/VolumetricDensityVolume.h"

namespace halvorn {

DESCRIBE(RoomMist, FIELDS(height, fadeTime))

constexpr float kFloor = 12;  // metres above the bottom of each room's box

void RoomMist::Awake() {
  volumes_ = GetComponentsInChildren<VolumetricDensityVolume>();
  // Index i means the same volume in both lists, so Update skips one that is gone and leaves its
  // place.
  for (const auto& volume : volumes_) densities_.push_back(std::exchange(volume->density, 0));
}

void RoomMist::Update() {
  const Ref<Camera> eye = Camera::main();
  const auto room = eye ? LampRoom::Around(eye->transform->Position()) : std::nullopt;
  const Vector3 place =
      room ? Vector3(room->center.x, room->Min().y + kFloor + height / 2, room->center.z)
           : Vector3::Zero;
  const bool isThere = room && transform->Position() == place;
  const float step = fadeTime > 0 ? Time::deltaTime / fadeTime : 1;
  share_ = Mathf::Clamp01(share_ + (isThere ? step : -step));
  for (std::size_t i = 0; i < volumes_.size(); ++i)
    if (volumes_[i]) volumes_[i]->density = densities_[i] * share_;
  // The jump waits until the share is 0, so nobody sees it. Without a room the air thins out where
  // it stands.
  if (isThere || !room || share_ > 0) return;
  transform->SetPosition(place);
  transform->SetLocalScale({room->Size().x, height, room->Size().z});
}

}  // namespace halvorn
