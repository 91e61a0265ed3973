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
    place.SetPosition(place.Position() + place.Forward() * agent.maxSpeed * Time::deltaTime);
    agent.PruneMembers();
  }
}

}  // namespace halvorn
