/*
 * Keeps one static list of the actors that count for the level. Taking out the last entry ends the
 * level through LevelManager, while LastHasFallen can answer earlier, since it asks each entry for
 * IsDead.
 */
#include "halvorn/enemies/LiveActorRegistry.h"

#include <algorithm>

#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

DESCRIBE(LiveActorRegistry)

bool LiveActorRegistry::HasToBeBeaten(const Component& part) {
  const auto actor = part.GetComponentInParent<LiveActorRegistry>(true);
  return actor && actor->enabled();
}

bool LiveActorRegistry::LastHasFallen() {
  const auto fights = [](const Ref<LiveActorRegistry>& it) { return it && !it->IsDead(); };
  // An empty list says false, or the level would pass for won before anybody had registered.
  return !liveActors_->empty() && std::ranges::none_of(*liveActors_, fights);
}

void LiveActorRegistry::Register(Ref<LiveActorRegistry> actor) {
  std::erase(*liveActors_, nullptr);
  liveActors_->push_back(actor);
}

void LiveActorRegistry::Unregister(Ref<LiveActorRegistry> actor) {
  const auto found = std::find(liveActors_->begin(), liveActors_->end(), actor);
  // Who isn't in the list changes nothing, so a second call can't end the level again.
  if (found == liveActors_->end()) return;
  liveActors_->erase(found);
  if (TypeRegistry::IsShuttingDown()) return;
  SharedHelpers::LogWithPrefix(Text("Machines left: ", liveActors_->size()));
  if (liveActors_->empty() && LevelManager::CanAct()) LevelManager::Instance()->AbortLevel();
}

}  // namespace halvorn
