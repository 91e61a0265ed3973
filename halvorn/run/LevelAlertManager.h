#pragma once

#include <memory>
#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/core/events/GameEvent.h"

namespace halvorn {

struct CollectedItemLink;

/// Whether the level is after the player.
class LevelAlertManager : public SingletonBehaviour<LevelAlertManager> {
 public:
  double alertEndTime = 0;  ///< game time; 0 while there is no alert
  bool playerSafe = false;  ///< nobody may notice him
  std::vector<std::shared_ptr<CollectedItemLink>> collectedItems;  ///< may be brought back
  bool hasKindThreeItems = false, hasKindEightItems = false;

  static inline GameEvent IndicatorChanged;  ///< ask IsSuppressed again

  /// False when there can't be one now.
  bool TriggerAlert(Vector3 position, Ref<GameObject> source);
  static void ClearAlert();
  /// World items have come or gone.
  void UpdateIndicatorFlags();

  bool HasAlertTime() const { return alertEndTime != 0; }
  bool IsSuppressed() const;
  static bool IsPlayerSafe();
  static bool IsGameplayHalted();

  TYPE(LevelAlertManager, SingletonBehaviour<LevelAlertManager>)
};

}  // namespace halvorn
