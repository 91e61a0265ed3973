#pragma once

#include <string>

#include "halvorn/platform/content/ContentDefinition.h"

namespace halvorn {

class WeaponItem;

/// A gadget: something to carry that changes what the player can do.
class StatModifierDefinition : public ContentDefinition {
 public:
  bool statFlag = false;        ///< it works by itself while it is carried
  Ref<GameObject> modelPrefab;  ///< on the stand that offers it

  // What that does to the player. Each is added to his own value; shares of his fire's pauses,
  // spread and noise never add up to all of it.
  float damageBonus = 0;     ///< 1 doubles what his shots do
  float pushBonus = 0;       ///< of how far shots push him; below 0 less
  float fireRateBonus = 0;   ///< 0 to 1
  float accuracyBonus = 0;   ///< 0 to 1
  float revealBonus = 0;     ///< how far around him the map uncovers itself; 1 doubles it
  float noiseReduction = 0;  ///< 0 to 1
  int hitPointBonus = 0;     ///< each is shown as ten
  bool shieldsFromBlasts = false;
  bool shieldsFromPulses = false;  ///< of areas that reach for all that is near
  std::string rigState;            ///< a state of his rig that it switches on; may be empty

  // What it gives him at the start of each level.
  float levelStartHealing = 0;
  bool levelStartKey = false;  ///< where anything is sealed

  // One that is used. It has charges, or a single one that comes back: startingCharges is 1 then.
  Ref<GameObject> devicePrefab;  ///< placed before him
  float throwSpeed = 0;          ///< metres a second, if the device can move
  int startingCharges = 0;
  float rechargeTime = 0;           ///< seconds; 0 for charges that are used up
  float useCooldown = 0;            ///< seconds from one use to the next
  bool blockedWhileActive = false;  ///< not while he is out of play
  bool waitsForTrigger = false;     ///< a second use sets the device off
  std::string hudLabel;             ///< on its panel meanwhile
  bool runsHudEffect = false;       ///< the HUD counts down how long it works
  float hudEffectTime = 5;          ///< seconds
  std::string encounterKey;         ///< of captions that wait for its use; its id when empty
  // If the device is a shot.
  bool armsProjectile = false;
  bool deviceIgnoresPlayer = false;
  Ref<WeaponItem> deviceWeapon;

  void OnLoaded() override;
  float StartingAmmo() const override;
  bool ShowsAmmo() const override { return !statFlag && rechargeTime <= 0; }
  bool IsConsumable() const override { return startingCharges > 0 && rechargeTime <= 0; }

  void Apply() const { Change(1); }
  void Remove() const { Change(-1); }

 private:
  void Change(int sign) const;

  TYPE(StatModifierDefinition, ContentDefinition)
};

}  // namespace halvorn
