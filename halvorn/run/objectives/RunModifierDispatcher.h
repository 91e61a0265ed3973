#pragma once

#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"

namespace halvorn {

class ContentDefinition;
class DormancySwitch;
class WorldItem;
struct DamageInfo;

/// Tells the objectives of the level that is being played what happens in it. Whoever knows of it
/// calls; without objectives nothing comes of it.
class RunModifierDispatcher {
 public:
  static bool HasModifiers();

  static void ForwardZoneEntered();  ///< the player has left the base
  static void NotifyTime();          ///< in each frame in which the level's time passes
  static void NotifyRunEnd();        ///< the level is won, and what is still open is settled

  /// A body was destroyed: without a weapon, and then once more by one if there was any.
  static void ForwardHit(Ref<DormancySwitch> target, Ref<ContentDefinition> source);
  static void ForwardDamageTaken(const DamageInfo& damage);  ///< by the player
  /// What would have hurt the player, and didn't: he was protected, or it met his shield.
  static void ForwardDamageAbsorbed(float amount);

  static void ForwardAlert();
  static void ForwardKeyUsed();
  static void ForwardCounter(int type);  ///< a FindKind
  /// A world item was broken, or a great machine beaten that goes by this one's name.
  static void ForwardWorldObjectReported(Ref<WorldItem> item);
};

}  // namespace halvorn
