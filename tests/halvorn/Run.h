#pragma once

#include "engine/World.h"
#include "engine/input/InputEvents.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/menus/FeatureSettings.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ItemPoolManager.h"

namespace halvorn {

/// Begins at the base, as somebody who has been introduced to the game.
inline void BeginRun() {
  FeatureSettings::Instance()->skipsIntroduction = true;
  SceneManager::LoadSceneNow("run");
}

/// Whoever plays a run with his keys.
struct KeyPlayer {
  World world;

  static SaveData& Profile() { return SaveManager::Instance()->profile; }
  static PlayerCharacter& Player() { return *PlayerCharacter::Instance(); }
  static Ref<ContentDefinition> Item(const char* id) {
    return ItemPoolManager::Instance()->Find(id);
  }

  void Hold(KeyCode key, float seconds) {
    InputEvents::Press(key);
    world.Run(seconds);
    InputEvents::Release(key);
    world.Run(0.1f);
  }
};

}  // namespace halvorn
