/*
 * Keeps a node listed in SpatialGridRegistry for as long as it is enabled, which is how
 * NodePath::Nearest finds it; where there is no registry, nothing happens. Its gizmo draws a line
 * to each living link.
 */
#include "halvorn/bodies/spots/NavNode.h"

#include "engine/graphics/Gizmos.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/start/GameBootstrap.h"
#include "halvorn/util/space/SpatialGridRegistry.h"

namespace halvorn {

DESCRIBE(NavNode)

void NavNode::OnEnable() {
  if (const auto grids = SpatialGridRegistry::Instance()) grids->Add(Ref(this), kCellSize);
}

void NavNode::OnDrawGizmos() {
  Gizmos::color = {0, 0.76f, 0.85f};
  Gizmos::DrawWireSphere(transform->Position(), 0.3f);
  for (const NavNode& next : Alive(links))
    Gizmos::DrawLine(transform->Position(), next.transform->Position());
}

void NavNode::OnDisable() {
  if (*GameBootstrap::IsQuitting) return;
  if (const auto grids = SpatialGridRegistry::Instance()) grids->Remove(Ref(this));
}

}  // namespace halvorn
