#pragma once

#include <memory>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/base/Vector.h"
#include "engine/scene/Routine.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/core/events/GameEvent.h"

namespace halvorn {

class InteractableDevice;
class WorldItem;
struct CollectedItemLink;

/// Whether the level is after the player. An alert closes the ways around him, calls for help and
/// is over after a while.
class LevelAlertManager : public SingletonBehaviour<LevelAlertManager> {
 public:
  Ref<GameObject> alarmObject;  ///< there while the alert lasts
  Ref<GameObject> alertPrefab;  ///< appears where it was raised
  Gradient alertGradient;       ///< what lamps run through meanwhile

  double alertEndTime = 0;     ///< game time; 0 while there is no alert
  double cooldownEndTime = 0;  ///< game time; none can begin before it
  bool playerSafe = false;     ///< nobody may notice him
  std::vector<std::shared_ptr<CollectedItemLink>> collectedItems;  ///< may be brought back

  // Whether the level holds such items.
  bool hasKindThreeItems = false;  ///< Tethers: no alert lasts
  bool hasKindFourItems = false;   ///< Sedative: some machines sleep
  bool hasKindEightItems = false;  ///< Blind: nobody notices the player

  static inline GameEvent IndicatorChanged;  ///< ask IsSuppressed again; an alert doesn't raise it

  /// False when there can't be one now.
  bool TriggerAlert(Vector3 position, Ref<GameObject> source);
  /// Opens what a Sealer has sealed, once there is none left.
  static void ClearAlert();
  /// World items have come or gone.
  void UpdateIndicatorFlags();
  /// Brings a collected item back.
  static Ref<WorldItem> SpawnFromRecord(const CollectedItemLink& link, bool quiet);

  /// There is an alert. Who acts by it asks in each frame.
  bool HasAlertTime() const { return alertEndTime != 0; }
  void CallOff();  ///< the alert that goes on, if there is one
  bool IsSuppressed() const;
  static bool IsPlayerSafe();
  static bool IsGameplayHalted();
  static bool AlarmVisualsEnabled();
  static bool ModulesPlaced();

 protected:
  void Update() override;

 private:
  void EndAlert();
  Routine EndSiren();
  void SealAgain();

  bool hasSealers_ = false;
  std::vector<Ref<InteractableDevice>> unsealed_;  ///< since the last Sealer is gone

  TYPE(LevelAlertManager, SingletonBehaviour<LevelAlertManager>)
};

}  // namespace halvorn
