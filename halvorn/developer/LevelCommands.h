#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Commands of the developer's console that change the level: `CollectItems 2`.
class LevelCommands : public Behaviour {
 public:
  static void AddFlaggedItems(int amount);  ///< keys
  static void CollectItems(int kind);       ///< a WorldItemKind; 14 for all
  static void AbortLevel();                 ///< the player has won it
  static void SpawnNoiseMarker(float radius);
  static void SetTimeScale(float scale);
  static void TriggerAlert();
  static void ResetDevices();  ///< none is sealed or locked
  static void RemoveActors();
  static void ClearCurrentArea();  ///< of actors and world items
  static void ClearLevel();        ///< all actors are gone, and what the level isn't about

  TYPE(LevelCommands, Behaviour)
};

}  // namespace halvorn
