/*
 * Adds up the way covered in each Update and makes a copy at the point where the sum passes the
 * spacing.
 */
#include "halvorn/util/scenery/DistanceSpawner.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(DistanceSpawner, FIELDS(spacing, prefab), MUST_HAVE(prefab, spacing))

void DistanceSpawner::Start() { lastPosition_ = transform->Position(); }

void DistanceSpawner::Update() {
  const Vector3 position = transform->Position();
  const float way = Vector3::Distance(lastPosition_, position);
  float distance = previousDistance_ + way;
  if (spacing < distance) {
    // With a spacing of 10, 8 gone before and 4 in this frame, t is 0.5: the copy lands halfway,
    // and 2 are carried over.
    const float t = (spacing - previousDistance_) / way;
    Instantiate(prefab, Vector3::Lerp(lastPosition_, position, t), Quaternion::Identity);
    distance -= spacing;
  }
  lastPosition_ = position;
  previousDistance_ = distance;
}

}  // namespace halvorn
