#include "halvorn/level/rooms/LookAtDirector.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/flying/FlyingAgent.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(LookAtDirector)

void LookAtDirector::FindMatching() {
  travellers.clear();
  const auto player = PlayerCharacter::Instance();
  const auto here = player ? player->GetCurrentRoom() : Ref<Room>();
  if (!here) return;
  for (const Room& room : Alive(here->neighbours))
    for (StunnableBody& body : Alive(room.bodies))
      if (body.flyingAgent && body.tracker) travellers.push_back(&body);
}

/// Awake, it turns off to the node after next before it is at the next one, and bumps into what
/// stands in that corner. Nothing holds a sleeper: it would go through, and might wake in there.
static bool MayTurnOff(const FlyingAgent& agent, float step) {
  const auto after = agent.path.size() > 1 ? agent.path[1] : nullptr;
  const Vector3 place = agent.transform->Position();
  return !after || Vector3::Distance(place, agent.path[0]->transform->Position()) < step ||
         !SceneObjectUtility::IsLineBlocked(place, after->transform->Position());
}

/// A way that has closed holds it as it would hold it awake.
static bool IsHeldUp(const Transform& place, const Transform& next) {
  constexpr float kBefore = 1.5f;  // metres; it still sleeps clear of the leaves
  const Vector3 from = place.Position();
  const float reach = Mathf::Min(Vector3::Distance(from, next.Position()), kBefore);
  return SceneObjectUtility::IsLineBlocked(from, from + place.Forward() * reach);
}

void LookAtDirector::FixedUpdate() {
  if (CheatCommands::bodiesFrozen) return;
  for (StunnableBody& body : Alive(travellers)) {
    if (!body.isAsleep || body.stayPutWhileAsleep || !body.tracker->CurrentTarget()) continue;
    FlyingAgent& agent = *body.flyingAgent;
    if (!agent.retargetRequested) agent.ForceRetarget();
    const auto next = agent.FirstTarget();
    if (!next) continue;
    Transform& place = *body.transform;
    place.LookAt(next->transform->Position());
    if (IsHeldUp(place, *next->transform)) continue;
    const float step = agent.maxSpeed * Time::deltaTime;
    place.SetPosition(place.Position() + place.Forward() * step);
    if (MayTurnOff(agent, step)) agent.PruneMembers();
  }
}

}  // namespace halvorn
