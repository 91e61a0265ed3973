/*
 * Turns a definition prefab into an actor standing in a level and answers questions about that
 * actor. AppearAt works out position and turn from the tags and the prefab's Rigidbody, then links
 * the copy back to the identity it came from. The name and kind queries read through actorBody,
 * and only GetDisplayName copes with its absence.
 */
#include "halvorn/run/level/ModuleIdentity.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/DormancySwitch.h"

namespace halvorn {

ENUM(ActorTag, Anywhere, InTheAir, ByItems, Unused, OnSpecial)
DESCRIBE(ModuleIdentity, FIELDS(actorBody, previewPrefab, actorTags, useStandardPoints))

Ref<GameObject> ModuleIdentity::DefinitionObject() const { return actorBody->gameObject; }
enum BodyKind ModuleIdentity::BodyKind() const { return actorBody->kind; }
const std::string& ModuleIdentity::BodyEntry() const { return actorBody->GetNameKey(); }

Ref<GameObject> ModuleIdentity::AppearAt(const Transform& spot) {
  const auto definition = DefinitionObject();
  const bool isTurned = HasTag(ActorTag::Anywhere);
  Vector3 place = spot.Position();
  // Spots lie a little above the floor, for those that fall onto it, and some just in it.
  constexpr float kAboveFloor = 2, kInFloor = 0.2f;
  const auto mass = definition->GetComponent<Rigidbody>();
  // Bodies that physics will drop keep the spot's height, as do flyers. The ray starts 0.2 above
  // the spot and is 2.2 long, so it finds floor from 0.2 above to 2 below; without a hit the place
  // stays as it is.
  if (!HasTag(ActorTag::InTheAir) && (!mass || mass->IsKinematic()))
    if (const RaycastHit floor = Physics::Raycast(place + Vector3::Up * kInFloor, Vector3::Down,
                                                  kAboveFloor + kInFloor, kSolidLayers))
      place = floor.point;
  const auto actor = Instantiate(definition, place,
                                 isTurned ? spot.Rotation() : definition->transform->Rotation());
  if (const auto identity = actor->GetComponent<ModuleIdentity>()) identity->original = this;
  return actor;
}

bool ModuleIdentity::HasTag(ActorTag tag) const {
  return std::find(actorTags.begin(), actorTags.end(), tag) != actorTags.end();
}

std::string ModuleIdentity::GetDisplayName() const {
  if (actorBody) return actorBody->GetLocalizedName();
  Log::Error(Text(Name(), " has no actor"), this);
  return {};
}

std::string ModuleIdentity::GetDescription() const { return actorBody->GetLocalizedDescription(); }

}  // namespace halvorn
