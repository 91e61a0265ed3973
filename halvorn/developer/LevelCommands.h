#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/level/layout/LayoutParameters.h"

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

  // For the next level of the run: machines with these letters in their names and no others, or
  // another floor plan, or the level of a seed in a place, with its plan in the log: `WishForSeed
  // 1234 kiln`.
  static void WishForActors(const std::string& name);
  static void WishForLayout(LayoutKind kind);
  static void WishForSeed(int seed, const std::string& place);
  static void WishForNothing();

  TYPE(LevelCommands, Behaviour)
};

}  // namespace halvorn
