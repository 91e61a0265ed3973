/*
 * When it starts, a brush looks for its volume and writes its shape into it: Start finds the
 * generator, then Apply of the box or sphere hands over transform, size, sign and falloff. The
 * generator grows its mesh anew in the same call. The gizmos draw those sizes in the brush's own
 * space.
 */
#include "halvorn/util/blobs/DensityBrush.h"

#include "engine/base/Log.h"
#include "engine/graphics/Gizmos.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/blobs/DensityGridGenerator.h"
#include "halvorn/util/objects/HierarchyUtility.h"

namespace halvorn {

DESCRIBE(DensityBrush, FIELDS(generator, falloff, subtract))
DESCRIBE(BoxDensityBrush, FIELDS(halfExtents))
DESCRIBE(SphereDensityBrush, FIELDS(radius))

void DensityBrush::Start() {
  if (!generator)
    generator = HierarchyUtility::FindInSelfOrParents<ShapeDensityGenerator>(transform);
  if (generator)
    Apply();
  else
    Log::Error("There is no volume above this brush", this);
}

void DensityBrush::OnDrawGizmos() {
  Gizmos::matrix = transform->LocalToWorld();
  Gizmos::color = Color::Green;
  DrawShape(0);
  if (!generator) return;
  Gizmos::color = subtract ? Color::Red : Color::White;
  // On an empty volume a filling brush reaches isoLevel at this depth: a falloff of 0.2 and a
  // level of 0.15 put it 0.03 inside.
  DrawShape(falloff * Mathf::Clamp01(generator->isoLevel));
}
void BoxDensityBrush::DrawShape(float smaller) const {
  Gizmos::DrawWireCube(Vector3::Zero, (halfExtents - Vector3::One * smaller) * 2);
}
void SphereDensityBrush::DrawShape(float smaller) const {
  Gizmos::DrawWireSphere(Vector3::Zero, radius - smaller);
}

void BoxDensityBrush::Apply() { generator->AddBox(*transform, halfExtents, Sign(), falloff); }

void SphereDensityBrush::Apply() { generator->AddSphere(*transform, radius, Sign(), falloff); }

}  // namespace halvorn
