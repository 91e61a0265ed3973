#include "halvorn/enemies/LiveActorRegistry.h"

#include <algorithm>

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(LiveActorRegistry)

void LiveActorRegistry::Register(Ref<LiveActorRegistry> actor) {
  std::erase_if(*liveActors_, [](const Ref<LiveActorRegistry>& it) { return !it; });
  liveActors_->push_back(actor);
}

void LiveActorRegistry::Unregister(Ref<LiveActorRegistry> actor) {
  const auto found = std::find(liveActors_->begin(), liveActors_->end(), actor);
  if (found != liveActors_->end()) liveActors_->erase(found);
}

}  // namespace halvorn
