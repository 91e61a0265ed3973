#include "halvorn/util/blobs/DensityBrush.h"

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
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

void BoxDensityBrush::Apply() { generator->AddBox(*transform, halfExtents, Sign(), falloff); }

void SphereDensityBrush::Apply() { generator->AddSphere(*transform, radius, Sign(), falloff); }

}  // namespace halvorn
