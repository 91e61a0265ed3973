#include "halvorn/run/level/ModuleIdentity.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/DormancySwitch.h"

namespace halvorn {

ENUM(ActorTag, Anywhere, InTheAir, ByItems, Unused, OnSpecial)
DESCRIBE(ModuleIdentity, FIELDS(actorBody, previewPrefab, actorTags, useStandardPoints))

Ref<GameObject> ModuleIdentity::DefinitionObject() const { return actorBody->gameObject; }
enum BodyKind ModuleIdentity::BodyKind() const { return actorBody->kind; }
const std::string& ModuleIdentity::BodyEntry() const { return actorBody->nameKey; }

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
