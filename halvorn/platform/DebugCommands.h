#pragma once

#include <string>
#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Commands of the developer's console that change the player and what he has: `GiveWeapon heron
/// 2`. Places count from 1, and items go by what saved games call them; the lists tell.
class DebugCommands : public Behaviour {
 public:
  static inline Static<bool> unlimitedHoverEnergy;
  static inline Static<bool> dashCostFree;

  // His health.
  static void HealPlayer();
  static void DamagePlayer(int amount);
  static void SetMaxHealth(int value);
  static void KillPlayer();  ///< without a last chance

  // What he carries.
  static void AddCurrency(int amount);
  static void RefillAmmo();
  static void EmptyAmmo();
  static void RandomWeapons();
  static void RandomWeaponsAgain();
  static void GiveWeapon(const std::string& name, int slot);
  static void GiveGadget(const std::string& name, int slot);    ///< there is only slot 1
  static void GiveCarried(const std::string& name, int index);  ///< in the place of another one
  static void AddCarried(const std::string& name);
  static void GiveAllItems();
  static std::vector<std::string> ListWeapons();
  static std::vector<std::string> ListGadgetsWithoutCount();
  static std::vector<std::string> ListGadgetsWithCount();
  /// As if he had found all that any item or character is kept back for.
  static void GrantFixedEntries();

  /// The trigger of that place, as if he held it; again to let go.
  static void HoldTrigger(int slot);
  static void ShowAim(int slot);     ///< a line from that weapon to what it would hit
  static void ShowPivot(int slot);   ///< the point about which it turns; again to hide it
  static void ReportMarks();         ///< how many holes and marks shots have left
  static void LimitMarks(int most);  ///< the oldest fade earlier

  static void ToggleTargetSelector();  ///< frames round whatever the aim assist may choose
  static void ToggleUnlimitedHoverEnergy();
  static void ToggleFreeDash();

  TYPE(DebugCommands, Behaviour)
};

}  // namespace halvorn
