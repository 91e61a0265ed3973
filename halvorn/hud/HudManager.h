#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Color.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/hud/MenuPageSwitcher.h"
#include "halvorn/util/time/TweenUtility.h"

namespace engine {
class CanvasGroup;
class CanvasScaler;
class Graphic;
class Image;
class Label;
class RectTransform;
class Sprite;
enum class ControllerKind;
}  // namespace engine

namespace halvorn {

class CanvasGroupFader;
class ContentDefinition;
class GridScreenBuilder;
class HudPopup;
class ItemInfoPanel;
class MenuPage;
class NoticeFader;
class PlayerCharacter;
class PromptWidget;
class TimedEffectRunner;
class WeaponHudPanel;

/// The colours of the HUD, by what they tell. Shadows are what lies behind texts and pictures.
struct HudPalette {
  Color text, shadow;            ///< all is well
  Color lowText, lowShadow;      ///< runs out
  Color emptyText, emptyShadow;  ///< has run out
  Color frame, lowFrame, emptyFrame;
  Color countdownShadow;
  Color accentShadow;   ///< of an item that is better than others
  Color neutralShadow;  ///< of one that can't be had now
  Color objective;      ///< what the level asks for
  // Signs at a terminal.
  Color sequence, sequenceCorrect, stageDone, stageFailed;
};

/// What the HUD shows to those who play with one kind of controllers.
struct HudLayoutSet {
  std::vector<ControllerKind> controllerTypes;
  Ref<CanvasGroup> group;           ///< seen while this set is in use
  Ref<WeaponHudPanel> weaponPanel;  ///< of what the player holds

  bool Contains(ControllerKind kind) const;
  /// Shows it, with the held weapon on its panel.
  void Activate() const;
};

/// How prompts behave that want a button to be held.
struct HoldPromptSettings {
  float holdTime = 1.2f;  ///< seconds
  float minAlpha = 0.3f;  ///< 0 to 1; before it is pressed
  int easeType = Easing::Linear;
};

/// Shows the player what he needs to know while he plays, and is the way to all parts of the HUD.
/// Whoever only has a line for him takes ShowNotice in Notices.h.
class HudManager : public SingletonBehaviour<HudManager> {
 public:
  HudPalette palette;
  float sequenceHoldTime = 0.6f;  ///< seconds that a finished row of signs stays
  Color haltedBarColour;          ///< of the health bar while nothing in the level moves
  HoldPromptSettings holdPromptSettings;

  // Parts that others use.
  Ref<HudPopup> popup;  ///< of great enemies
  Ref<CanvasGroupFader> screenFader;
  Ref<TimedEffectRunner> timedEffectHost;
  Ref<ItemInfoPanel> itemInfoPanel;
  Ref<GridScreenBuilder> pauseInfoGrid;  ///< on the overview
  Ref<Label> levelTimeText;              ///< on the overview
  Ref<WeaponHudPanel> weaponPanel1, weaponPanel2, weaponPanel3, weaponPanel4;
  Ref<WeaponHudPanel> gadgetPanel;
  std::vector<Ref<WeaponHudPanel>> itemSlotPanels;

  MenuPageSwitcher hudPage;     ///< the root of all pages while one plays
  PausePageSwitcher pausePage;  ///< the overview over the level
  bool pauseOverlayOpen = false;

  /// While it is true, nothing that the player does may act on play or HUD.
  static bool IsInputBlocked();
  /// Opens the overview over the level.
  void SetMenuInputBlocking();

  // Notices.
  /// "+5": what the player has got back.
  static void ShowLocalizedNotice(float value);
  /// A sentence for some seconds, if asked for in the place of all others. It reads as it is
  /// written: capitals are for the names on plates.
  Ref<Label> SpawnUiElement(std::string_view text, bool clearOthers, float lifetime, bool log);
  /// A line to be filled and given back to the pool by the caller.
  Ref<Label> SpawnPooledUnderParent();
  /// A row of signs, by their numbers.
  std::vector<Ref<Image>> BuildIconRow(const std::vector<int>& indexes);

  // Prompts; PromptTextAccessor keeps them.
  Ref<NoticeFader> SpawnMarkerUnderParent();  ///< wants a button to be held
  Ref<PromptWidget> SpawnTextPrompt();        ///< has a text
  Ref<PromptWidget> SpawnPlainPrompt();       ///< plain

  // Fades, in seconds.
  void ShowCoins(float seconds);
  void HideCoins(float seconds);
  void FlashCoins();  ///< seen for a moment
  RoutineHandle ShowHud(float seconds);
  RoutineHandle HideHud(float seconds);
  RoutineHandle ShowSidePanel(float seconds);
  RoutineHandle HideSidePanel(float seconds);
  void ShowCaptionGroupSlow();
  void HideCaptionGroup(float seconds);
  void ClearCaptionGroup();

  // What the player carries.
  void RefreshItemSlots();
  void AddGadgetIcon(Ref<ContentDefinition> gadget);
  void RemoveGadgetIcon(Ref<ContentDefinition> gadget);
  void ResetCounter();  ///< looks at the way he moves once more

  void ShowPlayerName();

  // ---- Set in the prefab -----------------------------------------------------------------------

  Ref<CanvasScaler> canvasScaler;
  Ref<CanvasGroup> mainGroup, pauseGroup, captionGroup, panelAGroup, sidePanelGroup;
  Ref<CanvasGroup> awayGroup;            ///< seen while play waits for his way back to the window
  Ref<CanvasGroup> consoleToggledGroup;  ///< hidden by a switch of the console
  Ref<GameObject> hudPageRoot, pausePageRoot;
  Ref<MenuPage> blockingPage;                ///< the HUD does nothing while it is open
  std::vector<Ref<Transform>> aspectScaled;  ///< as large as the screen is wide, against 16:9
  std::vector<Ref<GameObject>> shadowRoots;  ///< everything below them has the shadow colour
  HudLayoutSet keyboardLayout, joystickLayout;
  Ref<WeaponHudPanel> weaponPanelPrefab;
  Ref<Transform> leftPanelParent, rightPanelParent;

  Ref<GameObject> noticePrefab;
  Ref<Transform> noticeParent;  ///< also of prompts
  Ref<PromptWidget> promptPrefabA, promptPrefabB;
  Ref<NoticeFader> holdPromptPrefab;
  Ref<Image> iconRowPrefab;
  Ref<Transform> iconRowParent;
  std::vector<Ref<Sprite>> iconSprites;
  Ref<Image> gadgetIconPrefab;
  Ref<Transform> gadgetIconParent;

  // How he moves beyond walking.
  Ref<CanvasGroup> movesGroup;  ///< seen while that is new or used up; may be none
  Ref<CanvasGroup> energyGroup, jumpGroup;
  Ref<RectTransform> energyBar;
  float energyBarWidth = 350;          ///< canvas units when it is full
  bool energyBarUsesScale = false;     ///< shrinks with its contents
  std::vector<Ref<Graphic>> jumpPips;  ///< one for each jump that he may have

  Ref<Label> counterText, counterLabel;  ///< his keys: the number, and a line that names them
  Ref<Label> nameText;  ///< the player's name, for pictures of a game that is being made

  // Further names for the same; the game uses those above.
  void ShowPanelA(float seconds) { ShowCoins(seconds); }
  void HidePanelA(float seconds) { HideCoins(seconds); }
  RoutineHandle ShowPanelB(float seconds) { return ShowHud(seconds); }
  RoutineHandle HidePanelB(float seconds) { return HideHud(seconds); }
  Ref<PromptWidget> SpawnPromptA() { return SpawnTextPrompt(); }
  Ref<PromptWidget> SpawnPromptB() { return SpawnPlainPrompt(); }

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;
  void LateUpdate() override;

 private:
  template <class Widget>
  Ref<Widget> SpawnPrompt(const Ref<Widget>& prefab);
  /// A prompt that leaves gives its place to what comes next; one of this kind comes back.
  Ref<PromptWidget> TakeLeavingPrompt(int kind = -1);
  RoutineHandle Fade(RoutineHandle& fade, Ref<CanvasGroup> group, float alpha, float seconds);
  void BuildWeaponPanels();
  void ApplyUiScale();
  void ShowSaveNotices();
  void OnHudVisibilityChanged();
  void UpdateAspect();
  void UpdateCounter();
  void HandleInput();
  /// Whether the press is used up.
  bool TogglePauseOverlay();
  bool ToggleScrollMenu();
  static bool CanTogglePauseOverlay();
  bool CanToggleScrollMenu() const;
  void UpdateInputLayout();
  void UpdateStatusWidgets();
  void ChooseStatusWidget(const PlayerCharacter& player);
  void ShowJumps(int jumps);
  void ShowEnergy(const PlayerCharacter& player);
  void ShowMoves(bool isWhole);

  RoutineHandle mainGroupFade_, panelAFade_, sidePanelFade_, captionFade_;
  const HudLayoutSet* currentLayout_ = &keyboardLayout;
  std::map<Ref<ContentDefinition>, Ref<Image>> gadgetIcons_;
  // As last shown.
  float lastAspect_ = 0;
  int lastMovementMode_ = 0;
  int lastCounter_ = -1, lastJumps_ = -1;
  float movesNewsEnd_ = 0;  ///< game time

  TYPE(HudManager, SingletonBehaviour<HudManager>)
};

}  // namespace halvorn
