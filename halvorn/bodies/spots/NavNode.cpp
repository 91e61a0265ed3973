#include "halvorn/bodies/spots/NavNode.h"

#include "engine/scene/Describe.h"
#include "halvorn/util/space/SpatialGridRegistry.h"

namespace halvorn {

DESCRIBE(NavNode)

void NavNode::OnEnable() {
  if (const auto grids = SpatialGridRegistry::Instance()) grids->Add(Ref(this), kCellSize);
}
void NavNode::OnDisable() {
  if (const auto grids = SpatialGridRegistry::Instance()) grids->Remove(Ref(this));
}

}  // namespace halvorn
