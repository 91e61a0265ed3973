/*
 * Asks for the stored options on waking and copies them when they arrive; until then, or if none
 * can be read, `options` keeps its defaults.
 */
#include "halvorn/platform/SaveManager.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SaveManager)

const GameOptions& SaveManager::Options() {
  static const GameOptions defaults;
  const auto manager = Instance();
  return manager ? manager->options : defaults;
}

void SaveManager::Awake() {
  SingletonBehaviour::Awake();
  GameOptions::Load(Bind<&SaveManager::OnOptionsLoaded>(this));
}

void SaveManager::OnOptionsLoaded(const GameOptions* loaded) {
  if (loaded) options = *loaded;
}

}  // namespace halvorn
