#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class DormancySwitch;
enum class BodyKind;

/// Where an actor may stand.
enum class ActorTag {
  Anywhere,  ///< on the usual spots, and turned as they are
  InTheAir,  ///< on the nodes of flying actors
  ByItems,   ///< on spots for items and those that allow it
  Unused,
  OnSpecial,  ///< on the spots kept for such
};

/// An actor that levels may hold: stands on a prefab of its own and points at the actor's.
class ModuleIdentity : public Behaviour {
 public:
  Ref<DormancySwitch> actorBody;  ///< at the root of the actor's prefab
  Ref<GameObject> previewPrefab;  ///< shown while it is about to appear
  std::vector<ActorTag> actorTags;
  bool useStandardPoints = false;  ///< spots marked as unusual are not for this one

  Ref<ModuleIdentity> original;  ///< of an actor in a level: what it was made from

  /// Makes one that stands, hangs or flies at that spot.
  Ref<GameObject> AppearAt(const Transform& spot);

  Ref<GameObject> DefinitionObject() const;  ///< what is instantiated
  enum BodyKind BodyKind() const;
  bool HasTag(ActorTag tag) const;
  std::string GetDisplayName() const;
  std::string GetDescription() const;
  const std::string& BodyEntry() const;  ///< the name key of its kind

  TYPE(ModuleIdentity, Behaviour)
};

}  // namespace halvorn
