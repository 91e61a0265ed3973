#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/GameObject.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class NavNode;

/// The commands and switches of the developer's console, F1 in the running game: `infiniteAmmo on`,
/// `SetFloor 5`. Switches are read by whatever they change, last for the whole session and are not
/// saved. What the commands do is in developer/CheatCommands.cpp.
class CheatCommands : public SingletonBehaviour<CheatCommands> {
 public:
  // Play.
  static inline Static<bool> haltGameplay;  ///< nothing hurts the player
  static inline Static<bool> infiniteAmmo;  ///< empty weapons fire, too
  static inline Static<bool> playerUnnoticed;
  static inline Static<bool> alertsDisabled;
  static inline Static<bool> bodiesFrozen;
  static inline Static<bool> stunBehaviourSwitchDisabled;  ///< stunned bodies go on acting
  static inline Static<float> difficultyOverride;          ///< 0 leaves it to the profile
  static inline Static<float> weaponValueFactor{1.f};      ///< on the ammunition weapons come with
  static inline Static<float> modifierAmountFactor{1.f};   ///< on the charges gadgets come with
  static inline Static<float> rewardFactor{1.f};           ///< on the damage that bodies take
  static inline Static<float> promptFillFactor{1.f};       ///< how fast Doubles bring things back

  // Levels and what is found in them.
  static inline Static<bool> meshCombiningDisabled;
  static inline Static<bool> roomCullingDisabled;  ///< all rooms stay awake
  static inline Static<bool> trackedObjectRefreshDisabled;
  static inline Static<bool> rollHiddenContent;
  static inline Static<bool> allContentPooled;  ///< set by SetAllContentPooled
  static inline Static<int> startChoiceValue;
  static inline Static<int> maxChoiceSize{20};
  static inline Static<float> contentRollFactor{1.f};  ///< on what levels pay
  static inline Static<float> spawnThresholdFactor{1.f};
  static inline Static<float> litPropFactor{1.f};  ///< how fast Carousels come round

  // What is seen and heard.
  static inline Static<bool> overlaysDisabled;  ///< no caption sequences
  static inline Static<bool> captionsIgnoreVoice;
  static inline Static<float> captionSpeedFactor{1.f};
  static inline Static<bool> soundEventDebug;  ///< shows the events that are posted
  static inline Static<bool> hudPanelHidden;
  static inline Static<bool> loadingLabelHidden;
  static inline Static<bool> menuButtonAShown;

  // Set by the commands below, which also tell those concerned.
  static inline Static<bool> menuButtonBShown;
  static inline Static<bool> hudRootShown;
  static inline Static<bool> hudHidden;
  static inline Static<bool> uiHidden;
  static inline Static<bool> postProcessingOff;
  static inline Static<bool> volumetricLightingOff;
  static inline Static<bool> zeroGravity;
  static inline GameEvent UiHiddenChanged;
  static inline GameEvent MenuButtonBChanged;

  /// By either command; what isn't drawn on its canvas asks here.
  static bool IsHudHidden() { return hudHidden || uiHidden; }

  /// Nothing but the world on the screen.
  static void PresentationMode();
  static void SetUiHidden(bool hidden);
  static void SetHudHidden(bool hidden);
  static void SetHudRootShown(bool shown);
  static void SetShowPlayerName(bool shown);
  static void SetLoaderOverlayShown(bool shown);  ///< which build this is, while it loads
  static void SetMenuButtonBShown(bool shown);
  static void SetPostProcessingOff(bool off);
  static void SetVolumetricLightingOff(bool off);
  static void SetAllContentPooled(bool pooled);
  static void Quit();

  // The run in progress.
  static void StartNewRun();
  static void ContinueRun();
  static void SetFloor(int floor);         ///< counted from 1 over the whole run
  static void SetFloorChoice(int choice);  ///< 0 to 3
  static void ClearFloorChoice();
  static void SetRunCounter(int value);  ///< the seed
  static void ClearRunLink();            ///< forgets the character

  // In the level.
  static void SetZeroGravityMode(bool on);       ///< he flies where he looks
  static void SetSeenFromOutside(bool on);       ///< the eye follows behind him
  static void Spawn(const std::string& prefab);  ///< on the floor before the player
  static void SpawnModuleA();  ///< one of the machines that fill levels, at the nearest node
  static void SpawnModuleB();  ///< the same, of those that are rarer
  /// Out of the base and into the level, or to the nearest node in it.
  static void EnterLevelAtNearestNode();
  static void ShowModuleLabels();  ///< the rooms' names on their floors, to be read from above
  static Ref<NavNode> FindNearestNode();
  static void ShowDoorways();  ///< where the room that he is in can have ways on

  /// Shows it for a while: at its place, or in a list if it is the player's or has none.
  void ShowSoundEvent(std::string_view event, Ref<GameObject> on);

 protected:
  void Awake() override;
  void Start() override;
  void OnGUI() override;

 private:
  struct SoundEventLogEntry {
    std::string event;
    Ref<GameObject> on;
    float expiry;                     ///< real time
    std::optional<Vector3> position;  ///< where it was heard last
  };
  std::vector<SoundEventLogEntry> soundEventLog_;

  TYPE(CheatCommands, SingletonBehaviour<CheatCommands>)
};

}  // namespace halvorn
