/*
 * Notes on construction where live actors and arrivals are and where some spawners go next, so
 * that AreNear can measure a spot against them. The list is never renewed, so each round of
 * placing needs a fresh object.
 */
#include "halvorn/enemies/spawners/TakenPlaces.h"

#include <algorithm>

#include "engine/physics/Physics.h"
#include "engine/scene/Transform.h"
#include "halvorn/Layers.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/flying/ParticleConstraintSpawner.h"
#include "halvorn/enemies/spawners/PrefabSpawner.h"

namespace halvorn {

TakenPlaces::TakenPlaces() {
  for (const LiveActorRegistry& machine : Alive(LiveActorRegistry::LiveActors()))
    places_.push_back(machine.transform->Position());
  for (const auto& arrival : Object::FindObjectsOfType<PrefabSpawner>())
    places_.push_back(arrival->transform->Position());
  for (const auto& machine : Object::FindObjectsOfType<ParticleConstraintSpawner>())
    if (const auto next = machine->NextPlace()) places_.push_back(next->Position());
}

bool TakenPlaces::AreNear(Vector3 spot) const {
  // A spot 2.4 m from a listed place is refused; one at 2.5 m passes, if the sphere check finds
  // nothing there.
  constexpr float kApart = 2.5f, kRoom = 1.5f;  // metres
  const auto isNear = [&](Vector3 place) { return Vector3::Distance(place, spot) < kApart; };
  return std::ranges::any_of(places_, isNear) ||
         Physics::CheckSphere(spot, kRoom, 1 << Layer::Actor);  // mines, and parts of large ones
}

}  // namespace halvorn
