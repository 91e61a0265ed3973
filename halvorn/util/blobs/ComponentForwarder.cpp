/*
 * Looks up the mesh generator on its own object once, in Start, which has to run before Forward is
 * called.
 */
#include "halvorn/util/blobs/ComponentForwarder.h"

#include "engine/scene/Describe.h"
#include "halvorn/util/blobs/VoxelMeshGenerator.h"

namespace halvorn {

DESCRIBE(ComponentForwarder, CALLS(Forward), NEEDS(VoxelMeshGenerator))

void ComponentForwarder::Start() { sibling_ = GetComponent<VoxelMeshGenerator>(); }

void ComponentForwarder::Forward() { sibling_->Generate(); }

}  // namespace halvorn
