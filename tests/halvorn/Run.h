#pragma once

#include "engine/scene/SceneManager.h"
#include "halvorn/menus/FeatureSettings.h"

namespace halvorn {

/// Begins at the base, as somebody who has been introduced to the game.
inline void BeginRun() {
  FeatureSettings::Instance()->skipsIntroduction = true;
  SceneManager::LoadSceneNow("run");
}

}  // namespace halvorn
