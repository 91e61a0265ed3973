/*
 * Describes a module's identity to the engine and searches its tags; a module without tags has
 * none of them, Anywhere included.
 */
#include "halvorn/run/ModuleIdentity.h"

#include <algorithm>

#include "engine/scene/Describe.h"

namespace halvorn {

ENUM(ActorTag, Anywhere, InTheAir, ByItems, Unused, OnSpecial)
DESCRIBE(ModuleIdentity, FIELDS(previewPrefab, actorTags, useStandardPoints))

bool ModuleIdentity::HasTag(ActorTag tag) const {
  return std::find(actorTags.begin(), actorTags.end(), tag) != actorTags.end();
}

}  // namespace halvorn
