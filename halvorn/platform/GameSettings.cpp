/*
 * Lists the fields of the game-wide settings for the engine and works out the values that need
 * more than reading a field. Two of these share ShareOfWay, which turns a number into a share of a
 * range; the others draw a roll or search the tuning entries.
 */
#include "halvorn/platform/GameSettings.h"

#include <algorithm>

#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/world/FlashFeedbackSettings.h"

namespace halvorn {

RECORD(DebugSwitches, logReserved, logLayout, logDamage, logBeamsAndScreens, logCaptions,
       logLevelBuild, logSound, logPlayer, logRunInventory, logRunModifiers, logMotion, logStun)
RECORD(PropsSettings, propsValueA, propsValueB)
RECORD(AlertSettings, alertDuration, alertCooldown, alarmRadius, alertShowsIndicator, effectSwitch)
RECORD(ImpactSettings, firstColorProperty, secondColorProperty, thirdColorProperty)
RECORD(TuningEntry, key, value, extra)
DESCRIBE(GameSettings,
         FIELDS(poolingFlag, playerPrefab, hideOtherWeapons, targetLayerMask, debugSwitches,
                propsSettings, feedbackSettings, levelSettings, impactSettings, buildFactorA,
                buildFactorB, buildFactorC, playerHoldHeight, rollFixedValue, rollRange,
                curveEnabled, curveInputMin, curveInputMax, curveScale, scaleCurve, menuSceneName,
                lowAmmoFraction, decalsOff, roomAssetA, roomAssetB, roomAssetC, doorwayMarker,
                launchBoost, runModeStepOffset, baseModeStepOffset, hurtValueA, hurtValueB,
                hitEffectPrefab, agentColor, agentValue, alertRadius, footstepValue, tuningEntries,
                spawnAsset, defaultWeapon, defaultGadget, firstGift, iconAsset, cloakMaterial,
                swapColorA, swapColorB, useRangeMax, useRangeMin, deviceLockedColor,
                deviceNormalColor))

/// 0 to 1, also when `from` is the larger one.
static float ShareOfWay(float from, float to, float x) {
  // An empty range has no way to measure, so it becomes a step: 0 up to and including `to`, 1
  // above it.
  return from == to ? x > to : Mathf::InverseLerp(from, to, x);
}

float GameSettings::RollCount(bool useFixed) const {
  return useFixed ? rollFixedValue : rollRange.Random();
}

float GameSettings::EvaluateCurveScale(float x) const {
  if (!curveEnabled) return 1;
  const float t = ShareOfWay(curveInputMin, curveInputMax, x);
  // With inputs 10 to 30 and curveScale 3, an x of 20 gives t = 0.5; if the curve returns 0.5
  // there, the result is (3 - 1) * 0.5 + 1 = 2.
  return (curveScale - 1) * scaleCurve.Evaluate(t) + 1;
}

float GameSettings::InverseLerp01(float x) const { return ShareOfWay(useRangeMin, useRangeMax, x); }

// Searches from the front, so a later duplicate of a key is never found. The pointer leads into
// tuningEntries and is good only until that vector changes.
const TuningEntry* GameSettings::FindEntry(std::string_view key) const {
  const auto found = std::find_if(tuningEntries.begin(), tuningEntries.end(),
                                  [=](const TuningEntry& entry) { return entry.key == key; });
  return found == tuningEntries.end() ? nullptr : &*found;
}

// An unknown key and an entry without a value both give an empty Ref; FindEntry tells them apart.
Ref<Asset> GameSettings::FindEntryValue(std::string_view key) const {
  const TuningEntry* entry = FindEntry(key);
  return entry ? entry->value : Ref<Asset>();
}

}  // namespace halvorn
