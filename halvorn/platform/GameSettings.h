#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Curve.h"
#include "engine/graphics/surfaces/ShaderValues.h"
#include "engine/scene/Layers.h"
#include "halvorn/core/SingletonAsset.h"
#include "halvorn/util/FloatRange.h"

namespace engine {
class GameObject;
class Material;
}  // namespace engine

namespace halvorn {

class FlashFeedbackSettings;
class StatModifierDefinition;
class WeaponItem;

/// Areas that write what they do to the log.
struct DebugSwitches {
  bool logReserved = false;
  bool logLayout = false;           ///< how a level is laid out
  bool logDamage = false;           ///< hits, projectiles, explosions, enemies
  bool logBeamsAndScreens = false;  ///< beams and moving menu screens
  bool logCaptions = false;         ///< captions over the picture
  bool logLevelBuild = false;       ///< how the pieces of a level are placed
  bool logSound = false;            ///< banks, states, music
  bool logPlayer = false;           ///< weapons, pausing, footsteps
  bool logRunInventory = false;     ///< what is collected in a run
  bool logRunModifiers = false;     ///< what changes the rules of a run
  bool logMotion = false;           ///< jumping, walking, contact damage
  bool logStun = false;             ///< bodies that are stunned or asleep
};

struct PropsSettings {
  float propsValueA = 200;  ///< metres of lines on the map above what they join
  float propsValueB = 180;  ///< the same for the sheet that covers the map
};

/// When and how a level raises the alarm.
struct AlertSettings {
  float alertDuration = 20;         ///< seconds
  float alertCooldown = 2;          ///< seconds from one alert to the next
  float alarmRadius = 250;          ///< metres; who is this near an alarm beacon hears it
  bool alertShowsIndicator = true;  ///< the player sees that there is an alert
  bool effectSwitch = false;        ///< lamps flicker in its colours
};

/// The colours of a material that a weapon dyes in its own, by their names in the shader.
struct ImpactSettings {
  PropertyId firstColorProperty, secondColorProperty, thirdColorProperty;
};

/// Something that is looked up by a text: what belongs to a kind of items.
struct TuningEntry {
  std::string key;
  Ref<Asset> value;  ///< the icon of a kind
  Ref<Asset> extra;  ///< what else belongs to it
};

/// What holds for the whole game; `assets/settings/GameSettings.asset`.
class GameSettings : public SingletonAsset<GameSettings> {
 public:
  bool poolingFlag = false;  ///< no pooling: every object is made anew and destroyed after use
  Ref<GameObject> playerPrefab;
  bool hideOtherWeapons = false;  ///< while one is fired
  LayerMask targetLayerMask;      ///< what projectiles seek

  DebugSwitches debugSwitches;
  PropsSettings propsSettings;
  Ref<FlashFeedbackSettings> feedbackSettings;
  AlertSettings levelSettings;
  ImpactSettings impactSettings;

  float buildFactorA = 0.2f;         ///< without a Sealer the next two count only so much
  float buildFactorB = 0.4f;         ///< 0 to 1: part of the ways outside that is sealed
  float buildFactorC = 0.3f;         ///< the same of the ways between rooms
  float playerHoldHeight = 0.15f;    ///< seconds that the player is held where he is put
  float rollFixedValue = 0.7f;       ///< keys for each seal, where there are Sealers
  FloatRange rollRange{0.3f, 0.5f};  ///< the same elsewhere

  // How much longer a heavy hit flashes than a light one; see EvaluateCurveScale.
  bool curveEnabled = true;
  float curveInputMin = 0;    ///< hit points at the curve's 0
  float curveInputMax = 0;    ///< and at its 1
  float curveScale = 0;       ///< times as long where the curve gives 1
  AnimationCurve scaleCurve;  ///< 0 to 1 over 0 to 1

  std::string menuSceneName = "menu";
  float lowAmmoFraction = 0.25f;    ///< of a full magazine
  bool decalsOff = false;           ///< hits leave no marks
  Ref<GameObject> roomAssetA;       ///< the way from one room to the next
  Ref<GameObject> roomAssetB;       ///< the way outside
  Ref<GameObject> roomAssetC;       ///< a piece of wall where there is none
  Ref<GameObject> doorwayMarker;    ///< shows where ways can be, for whoever builds rooms
  float launchBoost = 0.5f;         ///< of the player's motor
  float runModeStepOffset = 0.8f;   ///< metres; steps that the player climbs in a run
  float baseModeStepOffset = 0.3f;  ///< the same between runs
  float hurtValueA = 4;             ///< seconds of the last chance after a deadly hit
  float hurtValueB = 2;             ///< seconds until the next hit counts after that
  Ref<GameObject> hitEffectPrefab;
  Color agentColor;          ///< of a stunned enemy
  float agentValue = 0.3f;   ///< seconds in which an enemy takes that colour
  float alertRadius = 20;    ///< metres; who is this near hears a loud player
  float footstepValue = 15;  ///< metres; who is this near hears his steps
  std::vector<TuningEntry> tuningEntries;
  Ref<GameObject> spawnAsset;                 ///< a PrefabSpawner that lets machines appear
  Ref<WeaponItem> defaultWeapon;              ///< for an empty hand
  Ref<StatModifierDefinition> defaultGadget;  ///< for an empty slot
  Ref<StatModifierDefinition> firstGift;      ///< stands in a new player's way
  Ref<Asset> iconAsset;
  Ref<Material> cloakMaterial;  ///< of what the player holds while he can't be seen
  Color swapColorA;             ///< of stands on the map
  Color swapColorB;             ///< of what is picked up, there
  float useRangeMax = 0;        ///< metres; from here on a device doesn't shine for the player
  float useRangeMin = 0;        ///< metres; from here on it shines fully
  Color deviceLockedColor;
  Color deviceNormalColor;

  static const DebugSwitches& Debug() { return Instance()->debugSwitches; }
  static const PropsSettings& Props() { return Instance()->propsSettings; }
  static Ref<FlashFeedbackSettings> Feedback() { return Instance()->feedbackSettings; }
  static const AlertSettings& Level() { return Instance()->levelSettings; }
  static const ImpactSettings& Impacts() { return Instance()->impactSettings; }

  /// Keys for each seal: the fixed value, or one drawn from the range.
  float RollCount(bool useFixed) const;
  /// From 1 to curveScale along the curve; 1 while it is off.
  float EvaluateCurveScale(float x) const;
  /// How far x is on the way from useRangeMin to useRangeMax, 0 to 1.
  float InverseLerp01(float x) const;

  /// The first entry of that key; null when there is none.
  const TuningEntry* FindEntry(std::string_view key) const;
  Ref<Asset> FindEntryValue(std::string_view key) const;

  TYPE(GameSettings, SingletonAsset<GameSettings>)
};

}  // namespace halvorn
