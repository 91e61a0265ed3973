/*
 * Switches all children off and a random one back on, once in the life of the component.
 */
#include "halvorn/level/modules/RandomChildActivator.h"

#include <utility>

#include "engine/base/Random.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(RandomChildActivator)

void RandomChildActivator::Choose() {
  // The flag is set even without children, so children added later are left alone.
  if (std::exchange(chosen_, true) || transform->ChildCount() == 0) return;
  for (Transform* child : transform->Children()) child->gameObject->SetActive(false);
  transform->GetChild(Random::Range(0, transform->ChildCount()))->gameObject->SetActive(true);
}

}  // namespace halvorn
