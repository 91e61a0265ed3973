/*
 * Looks at the child count in each frame, so an object without children goes at its first Update.
 */
#include "halvorn/util/scenery/EmptyParentDestroyer.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(EmptyParentDestroyer)

void EmptyParentDestroyer::Update() {
  if (transform->ChildCount() == 0) Destroy(gameObject);
}

}  // namespace halvorn
