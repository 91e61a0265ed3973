/*
 * Sets place, turn, scale, drawing order or layer of things, mostly once as they start or each
 * time that they are enabled. Since something from a pool goes through this again and again,
 * several components remember what they did or how it was at first, and go by that instead of
 * adding up. Only following the player and the late change of layer need Update.
 */
#include "halvorn/effects/movers/Placers.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Layers.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

ENUM(PoseSetter::Mode, Position, Rotation)
DESCRIBE(LocalOffsetOnStart, FIELDS(offset))
DESCRIBE(LocalRotationOffsetOnStart, FIELDS(offset), MUST_HAVE(offset))
DESCRIBE(PoseSetter, FIELDS(value, mode, local))
DESCRIBE(PlayerOffsetPlacer,
         FIELDS(offset, randomExtent, parentToPlayer, followPlayer, followDuration))
DESCRIBE(RandomScaleRotation,
         FIELDS(randomScale, randomRotation, minScale, maxScale, minAngle, maxAngle))
DESCRIBE(ChildPoseReset, FIELDS(skipReset))
DESCRIBE(SortingOrderSetter, FIELDS(sortingOrder), NEEDS(Renderer))
DESCRIBE(DelayedLayerChange, FIELDS(delay, layerName), MUST_HAVE(layerName))

// What hangs on a thing from a pool is still where it was moved the first time.

void LocalOffsetOnStart::Start() {
  // Adds the offset again only if something has moved the part since.
  if (moved_ == transform->LocalPosition()) return;
  transform->SetLocalPosition(transform->LocalPosition() + offset);
  moved_ = transform->LocalPosition();
}

void LocalRotationOffsetOnStart::Start() {
  if (turned_ == transform->LocalRotation()) return;
  transform->SetLocalEulerAngles(transform->LocalEulerAngles() + offset);
  turned_ = transform->LocalRotation();
}

void PoseSetter::Start() {
  if (mode == Mode::Rotation)
    local ? transform->SetLocalEulerAngles(value) : transform->SetEulerAngles(value);
  else
    local ? transform->SetLocalPosition(value) : transform->SetPosition(value);
}

void PlayerOffsetPlacer::Start() {
  elapsed_ = 0;
  const auto player = PlayerCharacter::Instance();
  // parentToPlayer changes no parent: it takes the offset along his axes instead of the world's.
  // Without a player nothing is moved then.
  if (!parentToPlayer)
    transform->SetPosition(transform->Position() + offset);
  else if (player)
    transform->SetPosition(transform->Position() + player->transform->TransformVector(offset));
  else
    return;
  auto& chance = Looks::Chance();
  // Drawn one by one, as C++ leaves open in which order the arguments of a call are worked out.
  const float x = chance.value(), y = chance.value(), z = chance.value();
  // Half is taken off to centre the spread: a value of 0.75 with an extent of 4 moves it by 1.
  transform->SetPosition(transform->Position() +
                         Vector3::Scale(Vector3(x, y, z) - Vector3::One / 2, randomExtent));
  if (player) lastPlayerPosition_ = player->transform->Position();
}

void PlayerOffsetPlacer::Update() {
  const auto player = PlayerCharacter::Instance();
  if (!player || !followPlayer || elapsed_ >= followDuration) return;
  elapsed_ += Time::deltaTime;
  const Vector3 now = player->transform->Position();
  // Only his movement since the last update is added, so whatever else moves it still counts.
  transform->SetPosition(transform->Position() + now - lastPlayerPosition_);
  lastPlayerPosition_ = now;
}

void RandomScaleRotation::Awake() { baseScale_ = transform->LocalScale(); }

void RandomScaleRotation::OnEnable() {
  // From the scale at Awake, so that repeated enabling doesn't multiply it; the turn below does go
  // on from the last one.
  if (randomScale) transform->SetLocalScale(baseScale_ * Looks::Chance().Range(minScale, maxScale));
  if (randomRotation)
    transform->Rotate(Vector3::Forward, Looks::Chance().Range(minAngle, maxAngle));
}

void ChildPoseReset::Awake() {
  for (const Transform* child : transform->Children()) {
    childPositions_.push_back(child->LocalPosition());
    childRotations_.push_back(child->LocalRotation());
  }
}

void ChildPoseReset::OnEnable() {
  if (skipReset) return;
  // Matched by index, so children must keep their order; ones added behind them later are left
  // alone.
  const auto count = std::min(childPositions_.size(), transform->Children().size());
  for (std::size_t i = 0; i < count; ++i) {
    Transform& child = *transform->Children()[i];
    child.SetLocalPosition(childPositions_[i]);
    child.SetLocalRotation(childRotations_[i]);
    const auto body = child.GetComponent<Rigidbody>();
    if (!body) continue;
    // Or it would fly on with the speed of its last use.
    body->SetVelocity({});
    body->SetAngularVelocity({});
  }
}

void SortingOrderSetter::Start() {
  if (const auto renderer = GetComponent<Renderer>()) renderer->sortingOrder = sortingOrder;
}

void DelayedLayerChange::Start() { switchTime_ = Time::time + delay; }

void DelayedLayerChange::Update() {
  if (Time::time <= switchTime_) return;
  const int layer = Layers::Find(layerName);
  if (layer < 0)
    Log::Error(Text("There is no layer ", layerName), this);
  else
    gameObject->layer = layer;
  // Goes even after an error, so that it is logged once and not each frame.
  Destroy(this);
}

}  // namespace halvorn
