#include "halvorn/world/movers/TransformFollower.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(TransformFollower, FIELDS(target, followInUpdate, followInLateUpdate, copyRotation))

void TransformFollower::Follow() {
  if (!target) return;
  transform->SetPosition(target->Position());
  if (copyRotation) transform->SetRotation(target->Rotation());
}

void TransformFollower::Update() {
  if (followInUpdate) Follow();
}
void TransformFollower::LateUpdate() {
  if (followInLateUpdate) Follow();
}

}  // namespace halvorn
