#include "halvorn/platform/SaveManager.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SaveManager)

void SaveManager::Awake() {
  SingletonBehaviour::Awake();
  GameOptions::Load(Bind<&SaveManager::OnOptionsLoaded>(this));
}

void SaveManager::OnOptionsLoaded(const GameOptions* loaded) {
  if (loaded) options = *loaded;
}

}  // namespace halvorn
