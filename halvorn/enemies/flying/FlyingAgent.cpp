#include "halvorn/enemies/flying/FlyingAgent.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/world/spots/NavNode.h"

namespace halvorn {

DESCRIBE(FlyingAgent, FIELDS(maxSpeed))

void FlyingAgent::PruneMembers() {
  constexpr float kReached = 2;  // metres
  if (path.empty()) return;
  const auto next = path.front();
  if (!next || Vector3::Distance(next->transform->Position(), transform->Position()) < kReached)
    path.erase(path.begin());
}

}  // namespace halvorn
