/*
 * Runs the display seen in play: it builds the weapon panels, fades groups of widgets, and shows
 * notices, prompts, movement widgets and item icons. Awake brings the groups into a blank state
 * and Start fades the main one in. Update then picks the layout for the controller in use, and
 * LateUpdate refreshes the movement widgets; both of these steps wait while input is blocked.
 * Notices and prompts stand under the same parent, noticeParent, so a new one first deals with
 * what is already there. Fades keep their handles, so that a new fade can stop the one before it.
 */
#include "halvorn/hud/HudManager.h"

#include <algorithm>

#include "engine/base/Application.h"
#include "engine/base/Language.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/input/Controller.h"
#include "engine/scene/Describe.h"
#include "engine/services/SteamClient.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/hud/panels/CanvasGroupFader.h"
#include "halvorn/hud/panels/HudPopup.h"
#include "halvorn/hud/panels/SmallWidgets.h"
#include "halvorn/hud/panels/TimedEffectRunner.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/hud/prompts/ButtonHint.h"
#include "halvorn/hud/prompts/PromptWidget.h"
#include "halvorn/menus/FrontEndSettings.h"
#include "halvorn/menus/pages/GridScreenBuilder.h"
#include "halvorn/menus/pages/ItemInfoPanel.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/saves/SaveNotices.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/util/MainCameraHolder.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

RECORD(HudPalette, text, shadow, lowText, lowShadow, emptyText, emptyShadow, frame, lowFrame,
       emptyFrame, countdownShadow, accentShadow, neutralShadow, objective, sequence,
       sequenceCorrect, stageDone, stageFailed)
RECORD(HudLayoutSet, controllerTypes, group, weaponPanel)
RECORD(HoldPromptSettings, holdTime, minAlpha, easeType)
DESCRIBE(HudManager,
         FIELDS(palette, sequenceHoldTime, haltedBarColour, holdPromptSettings, popup, screenFader,
                timedEffectHost, itemInfoPanel, pauseInfoGrid, levelTimeText, gadgetPanel,
                itemSlotPanels),
         FIELDS(canvasScaler, mainGroup, pauseGroup, captionGroup, panelAGroup, sidePanelGroup,
                awayGroup, consoleToggledGroup, hudPageRoot, pausePageRoot, blockingPage,
                aspectScaled, shadowRoots, keyboardLayout, joystickLayout, weaponPanelPrefab,
                leftPanelParent, rightPanelParent),
         FIELDS(noticePrefab, noticeParent, promptPrefabA, promptPrefabB, holdPromptPrefab,
                iconRowPrefab, iconRowParent, iconSprites, gadgetIconPrefab, gadgetIconParent,
                movesGroup, energyGroup, jumpGroup, energyBar, energyBarWidth, energyBarUsesScale,
                jumpPips, counterText, counterLabel, nameText),
         MUST_HAVE(weaponPanelPrefab, gadgetPanel, energyGroup, jumpGroup))

constexpr int kPreparedNotices = 10;
constexpr float kDesignAspect = 16 / 9.f;

// ---- Beginning ---------------------------------------------------------------------------------

void HudManager::Awake() {
  SingletonBehaviour::Awake();
  BuildWeaponPanels();
  hudPage.owner = pausePage.owner = this;
  hudPage.elements = {mainGroup};
  hudPage.root = hudPageRoot;
  pausePage.elements = {pauseGroup};
  pausePage.root = pausePageRoot;
  hudPage.MakeRoot();

  // One of the two layouts is to be seen at a time; UpdateInputLayout later swaps them by their
  // alpha.
  if (keyboardLayout.group) keyboardLayout.group->SetAlpha(1);
  if (joystickLayout.group) joystickLayout.group->SetAlpha(0);
  for (const auto& tool : {keyboardLayout.weaponPanel, joystickLayout.weaponPanel})
    if (tool) tool->Clear();
  // These begin unseen. Start fades mainGroup in and sets consoleToggledGroup by the cheat's flag;
  // the coins, captions and side panel wait for their own calls.
  for (const Ref<CanvasGroup>& group :
       {mainGroup, pauseGroup, captionGroup, consoleToggledGroup, panelAGroup, sidePanelGroup})
    if (group) group->SetAlpha(0);
  for (WeaponHudPanel& panel : Alive(itemSlotPanels)) panel.Clear();
  if (gadgetPanel) gadgetPanel->Clear();
  if (gadgetIconParent) gadgetIconParent->gameObject->SetActive(false);

  PlayerCharacter::StationEntered.AddListener(Bind<&HudManager::ShowPlayerName>(this));
  if (timedEffectHost)
    PlayerCharacter::LevelEnded.AddListener(Bind<&TimedEffectRunner::ClearAll>(timedEffectHost));
  if (noticePrefab) ObjectPool::CreateInstance(noticePrefab, kPreparedNotices);
  CheatCommands::UiHiddenChanged.AddListener(Bind<&HudManager::OnHudVisibilityChanged>(this));
}

void HudManager::BuildWeaponPanels() {
  if (!weaponPanelPrefab) return;
  // The side is passed as a pointer to the arranging method, so that one routine builds the panels
  // of both hands.
  const auto build = [this](Ref<Transform> parent, void (WeaponHudPanel::*arrange)(),
                            std::string_view action) {
    const auto panel = Instantiate(weaponPanelPrefab, parent);
    ((*panel).*arrange)();
    panel->GetComponentInChildren<ButtonHint>(true)->SetAction(action);
    panel->Clear();
    return panel;
  };
  // Each where the weapon is held, from left to right.
  weaponPanel3 = build(rightPanelParent, &WeaponHudPanel::ArrangeRight, "Fire3");
  weaponPanel2 = build(rightPanelParent, &WeaponHudPanel::ArrangeRight, "Fire2");
  weaponPanel1 = build(leftPanelParent, &WeaponHudPanel::ArrangeLeft, "Fire1");
  weaponPanel4 = build(leftPanelParent, &WeaponHudPanel::ArrangeLeft, "Fire4");
  // This panel is a field set from outside, not built from the prefab, so it just gets its side
  // and its button here; Awake clears it with the others.
  if (!gadgetPanel) return;
  gadgetPanel->ArrangeLeft();
  gadgetPanel->GetComponentInChildren<ButtonHint>(true)->SetAction("UseGadget");
}

void HudManager::Start() {
  // This runs once, so shadows that are spawned later aren't reached by it.
  for (GameObject& root : Alive(shadowRoots))
    for (const Ref<Shadow>& shadow : root.GetComponentsInChildren<Shadow>())
      shadow->effectColor = palette.shadow;
  // Applied at once for the options as they are now, and again by the two listeners when the scale
  // changes or other options are loaded.
  ApplyUiScale();
  SaveManager::InterfaceScaleChanged.AddListener(Bind<&HudManager::ApplyUiScale>(this));
  GameOptions::OptionsLoaded.AddListener(Bind<&HudManager::ApplyUiScale>(this));
  SaveNotices::Added.AddListener(Bind<&HudManager::ShowSaveNotices>(this));
  // The event tells of changes alone, so the state at the beginning is read by hand.
  OnHudVisibilityChanged();
  ShowHud(0.15f);
  const auto player = PlayerCharacter::Instance();
  if (player && player->runMode) ShowCaptionGroupSlow();  // he was there first
  ShowPlayerName();
  // Notices that were added before the listener was there would otherwise wait until another one
  // is added.
  ShowSaveNotices();
}

// While a film runs it returns before Take, so the notices stay where they are for a later call.
void HudManager::ShowSaveNotices() {
  if (PresentationSequencer::IsFilmOn()) return;
  for (const std::string& notice : SaveNotices::Take()) SpawnUiElement(notice, false, 8, false);
}

// The scale divides the reference resolution, so it must be above 0. At 1.25 the canvas is laid
// out for 1536 by 864 units instead of 1920 by 1080; with fewer units across the screen,
// everything on it looks larger.
void HudManager::ApplyUiScale() {
  if (canvasScaler)
    canvasScaler->referenceResolution = Vector2(1920, 1080) / SaveManager::Options().interfaceScale;
}

void HudManager::OnHudVisibilityChanged() {
  if (consoleToggledGroup) consoleToggledGroup->SetAlpha(CheatCommands::uiHidden ? 0 : 1);
}

void HudManager::ShowPlayerName() {
  const bool isShown = FrontEndSettings::Instance()->showPlayerName;
  nameText->gameObject->SetActive(isShown);
  if (!isShown) return;
  // Assigned and not appended, since this runs again at each station. Where the map has a choice,
  // its number of entries, content and seed follow, as in "Name, 3 / Content / 77".
  nameText->text = SteamClient::Name();
  const auto map = RunMapManager::Instance();
  if (const auto choice = map ? map->selectedChoice : nullptr)
    nameText->text += Text(", ", choice->entries.size(), " / ",
                           choice->content ? choice->content->Name() : "", " / ", choice->seed);
}

// ---- Each frame --------------------------------------------------------------------------------

void HudManager::Update() {
  // Set again in each frame, because a running fade of mainGroup would otherwise raise it.
  if (CheatCommands::hudHidden) mainGroup->SetAlpha(0);
  if (awayGroup) awayGroup->SetAlpha(!Application::isFocused && MenuPage::IsAtRoot());
  UpdateAspect();
  UpdateCounter();
  HandleInput();
  if (!IsInputBlocked()) UpdateInputLayout();
}

// Comes after the Update calls of the frame, so that what they changed in the player is shown
// without a frame's delay.
void HudManager::LateUpdate() {
  if (!IsInputBlocked()) UpdateStatusWidgets();
}

void HudManager::UpdateAspect() {
  const Ref<Camera> camera = *MainCameraHolder::MainCamera;
  // Without a camera the last scale stays. The aspect is remembered so that the transforms are
  // touched only when it changes.
  if (!camera || camera->aspect() == lastAspect_) return;
  lastAspect_ = camera->aspect();
  // An aspect of 21:9 gives 2.33 / 1.78, about 1.31, and 4:3 gives 0.75. All three axes take it,
  // so shapes aren't distorted.
  const float scale = lastAspect_ / kDesignAspect;
  for (Transform& scaled : Alive(aspectScaled)) scaled.SetLocalScale({scale, scale, scale});
}

void HudManager::UpdateCounter() {
  const auto player = PlayerCharacter::Instance();
  // The label is rewritten only when the count differs; without a player it keeps the last one.
  if (!player || player->flaggedItemCount == lastCounter_) return;
  lastCounter_ = player->flaggedItemCount;
  if (counterText) counterText->text = Text(lastCounter_);
}

// ---- By controller -----------------------------------------------------------------------------

bool HudLayoutSet::Contains(ControllerKind kind) const {
  return std::ranges::find(controllerTypes, kind) != controllerTypes.end();
}

// The tool's holder writes to a single panel. It is pointed at this layout's panel and refreshed
// at once, or the panel would show what it held before the swap. The group appears even when there
// is no player or tool holder.
void HudLayoutSet::Activate() const {
  const auto player = PlayerCharacter::Instance();
  if (const auto holder = player ? player->toolHolder : nullptr) {
    holder->hudPanel = weaponPanel;
    holder->RefreshHud();
  }
  if (group) group->SetAlpha(1);
}

void HudManager::UpdateInputLayout() {
  const ControllerKind kind = InputManager::LastActiveControllerType();
  if (currentLayout_->Contains(kind)) return;
  // Kinds other than Joystick get the keyboard's layout, even those that neither list contains.
  // For these the test above fails in each frame, and the next one keeps the same layout from
  // being activated again and again.
  const HudLayoutSet& next = kind == ControllerKind::Joystick ? joystickLayout : keyboardLayout;
  if (currentLayout_ == &next) return;
  if (currentLayout_->group) currentLayout_->group->SetAlpha(0);
  currentLayout_ = &next;
  next.Activate();
}

// ---- How he moves ------------------------------------------------------------------------------

void HudManager::ResetCounter() { lastMovementMode_ = 0; }

void HudManager::UpdateStatusWidgets() {
  const auto player = PlayerCharacter::Instance();
  if (!player || !energyGroup || !jumpGroup) return;
  const int mode = player->GetMovementMode();
  // The new mode is stored before ChooseStatusWidget runs, which reads it from lastMovementMode_.
  // ResetCounter puts 0 there, so the next frame chooses anew for any mode but 0.
  if (std::exchange(lastMovementMode_, mode) != mode) ChooseStatusWidget(*player);
  if (jumpGroup->Alpha() > 0) {
    // The ordinary jump counts too: with 1 bonus jump he is whole at 2 available, and 1 means that
    // he has spent one.
    ShowMoves(player->GetJumpsAvailable() > player->bonusJumps);
    ShowJumps(player->GetJumpsAvailable());
  } else {
    ShowMoves(player->energy >= player->maxEnergy);
    if (energyGroup->Alpha() > 0) ShowEnergy(*player);
  }
}

// Mode 1 shows the energy, unless the held tool uses none, and mode 2 the jumps; other modes show
// neither. The held item is looked at here alone, so a change of tool counts from the next change
// of mode or after ResetCounter.
void HudManager::ChooseStatusWidget(const PlayerCharacter& player) {
  constexpr int kEnergy = 1, kJumps = 2;
  const auto item = player.toolHolder ? player.toolHolder->heldItem : nullptr;
  const auto tool = dynamic_cast<PlayerModifierAsset*>(item.Get());
  const bool usesEnergy = lastMovementMode_ == kEnergy && !(tool && tool->noEnergyUse);
  energyGroup->SetAlpha(usesEnergy ? 1 : 0);
  jumpGroup->SetAlpha(lastMovementMode_ == kJumps ? 1 : 0);
  // One pip more than there are bonus jumps, for the ordinary one: with 2 bonus jumps, pips 0, 1
  // and 2 are active.
  for (int i = 0; i < static_cast<int>(jumpPips.size()); ++i)
    jumpPips[i]->gameObject->SetActive(i <= player.bonusJumps);
  // No real count is -1, so ShowJumps is sure to go through the pips again.
  lastJumps_ = -1;
  // A new way to move is news, so the hints for it show for a while even if nothing has been
  // spent.
  movesNewsEnd_ = Time::time + kNewsTime;
}

/// Softly both ways: on uneven ground he spends one and has it back at once.
void HudManager::ShowJumps(int jumps) {
  if (jumps == lastJumps_) return;
  constexpr float kSpent = 0.1f, kFade = 4;  // a second
  bool isSettled = true;
  for (int i = 0; i < static_cast<int>(jumpPips.size()); ++i) {
    const float aim = i < jumps ? 1 : kSpent;
    float& alpha = jumpPips[i]->color.a;
    alpha = Mathf::MoveTowards(alpha, aim, kFade * Time::unscaledDeltaTime);
    // The exact comparison works because MoveTowards returns the aim itself once it is within one
    // step.
    isSettled &= alpha == aim;
  }
  // The count is stored only when all pips have arrived; until then -1 lets the next frames go on
  // fading. A spent pip goes from 1 to 0.1 at 4 a second, which takes about 0.23 seconds.
  lastJumps_ = isSettled ? jumps : -1;
}

void HudManager::ShowEnergy(const PlayerCharacter& player) {
  // With no energy at all to be had the bar is empty, and nothing is divided by zero. Otherwise 30
  // of 60 gives 0.5, which is either the bar's scale or half of energyBarWidth, so that field must
  // hold the width of a full bar.
  const float part = player.maxEnergy > 0 ? player.energy / player.maxEnergy : 0;
  if (energyBarUsesScale)
    energyBar->SetLocalScale({part, 1, 1});
  else
    energyBar->SetSize(Axis::Horizontal, part * energyBarWidth);
}

/// What he can do at any time, and knows, isn't told all the time.
void HudManager::ShowMoves(bool isWhole) {
  if (!movesGroup) return;
  constexpr float kLinger = 1.5f, kPace = 4;  // seconds; a second
  // While something is spent, the end moves along 1.5 seconds ahead of now, so the hints linger
  // that long after he is whole again. The maximum keeps a later end, such as one set by
  // ChooseStatusWidget, from being cut short.
  if (!isWhole) movesNewsEnd_ = std::max(movesNewsEnd_, Time::time + kLinger);
  const bool isAtBase = !PlayerCharacter::Instance()->runMode;  // he only walks there
  const float alpha = !isAtBase && Time::time < movesNewsEnd_ ? 1 : 0;
  movesGroup->FadeTowards(alpha, kPace * Time::unscaledDeltaTime);
}

// ---- Notices and prompts -----------------------------------------------------------------------

/// In the steps in which he reads his health, or the two would disagree.
void HudManager::ShowLocalizedNotice(float value) {
  const int seen = TextFormat::ShownHealth(PlayerDamageHandler::SeenChange(value));
  ShowNotice(Format(Localizer::Translate("+{0}", kHudTexts), seen));
}

/// Sends others away for a new one. Tells which one says the same already.
static Ref<FadingNotice> MakeRoomForNotice(const Transform& notices, std::string_view text,
                                           bool clearOthers) {
  constexpr int kMostBefore = 1;  // a third one, above a prompt, would lie over the crosshair
  int kept = 0;
  Ref<FadingNotice> same;
  const std::vector<Transform*> all = notices.Children();
  // Children stand from oldest to newest, so going backwards keeps the newest. With A, B and C
  // there and D to come, C stays, and B and A are sent away.
  for (auto newest = all.rbegin(); newest != all.rend(); ++newest) {
    const Transform* notice = *newest;
    // Prompts share this parent but don't come from the pool, and notices that have gone back to
    // it are inactive; neither counts.
    if (!notice->gameObject->activeSelf() || !notice->GetComponent<PooledObject>()) continue;
    const auto label = notice->GetComponentInChildren<Label>();
    const auto fade = notice->GetComponent<FadingNotice>();
    // The one with the same text is neither counted nor sent away, even when the others are to be
    // cleared, because the caller uses it again.
    if (label && label->text == text)
      same = fade;
    else if (!fade->IsLeaving() && (clearOthers || ++kept > kMostBefore))
      fade->Leave();
  }
  return same;
}

// A text that is already on display gets its notice back with a new lifetime, so the same words
// don't pile up. The label that is returned belongs to a pooled object and may carry another text
// later, so callers shouldn't hold on to it beyond its lifetime.
Ref<Label> HudManager::SpawnUiElement(std::string_view text, bool clearOthers, float lifetime,
                                      bool log) {
  const auto same = MakeRoomForNotice(*noticeParent, text, clearOthers);
  const Ref<Label> notice = same ? same->GetComponentInChildren<Label>() : SpawnPooledUnderParent();
  notice->text = text;
  // The label is a child; what fades and goes back to the pool is the object above it.
  const auto whole =
      notice->GetComponentInParent<PooledObject>(true);  // also while the HUD is hidden
  whole->GetComponent<FadingNotice>()->Show(lifetime, bool(same));
  ObjectPool::Despawn(whole->gameObject, lifetime);
  if (log) Log::Info(Text("Notice: ", text));
  return notice;
}

Ref<Label> HudManager::SpawnPooledUnderParent() {
  TakeLeavingPrompt();
  const auto notice = ObjectPool::Spawn(noticePrefab, noticeParent);
  // A notice from the pool may still have the scale and the place of its last use. Being the last
  // sibling also marks it as the newest for MakeRoomForNotice.
  notice->transform->SetLocalScale(Vector3::One);
  notice->transform->SetAsLastSibling();
  return notice->GetComponentInChildren<Label>();
}

// Reopens the first prompt of this kind that is on its way out, so that one asked for again at
// once doesn't stand beside its own fading copy. Other leaving prompts are removed at once, even
// more of the same kind; those that aren't leaving stay untouched. Returns none if nothing fits.
Ref<PromptWidget> HudManager::TakeLeavingPrompt(int kind) {
  Ref<PromptWidget> taken;
  for (const Transform* child : noticeParent->Children()) {
    const auto prompt = child->GetComponent<PromptWidget>();
    if (!prompt || !prompt->IsLeaving() || !prompt->isActiveAndEnabled()) continue;
    if (taken || prompt->kind != kind) {
      prompt->Remove();
      continue;
    }
    prompt->Reopen();
    taken = prompt;
  }
  return taken;
}

// A leaving prompt is taken for a Widget by its kind alone, so prefabs of different widget types
// need different kinds. Only when none is found is a new one made.
template <class Widget>
Ref<Widget> HudManager::SpawnPrompt(const Ref<Widget>& prefab) {
  const auto known = TakeLeavingPrompt(prefab->kind);
  return known ? Ref<Widget>::From(known.Id()) : Instantiate(prefab, noticeParent);
}
Ref<NoticeFader> HudManager::SpawnMarkerUnderParent() { return SpawnPrompt(holdPromptPrefab); }
Ref<PromptWidget> HudManager::SpawnTextPrompt() { return SpawnPrompt(promptPrefabA); }
Ref<PromptWidget> HudManager::SpawnPlainPrompt() { return SpawnPrompt(promptPrefabB); }

// The images come in the order of the indexes, and a repeated index gives another image. Each must
// be a valid place in iconSprites, or at() throws.
std::vector<Ref<Image>> HudManager::BuildIconRow(const std::vector<int>& indexes) {
  std::vector<Ref<Image>> row;
  for (const int index : indexes) {
    row.push_back(Instantiate(iconRowPrefab, iconRowParent));
    row.back()->sprite = iconSprites.at(index);
    row.back()->color = palette.sequence;
  }
  return row;
}

// ---- Fades -------------------------------------------------------------------------------------

RoutineHandle HudManager::Fade(RoutineHandle& fade, Ref<CanvasGroup> group, float alpha,
                               float seconds) {
  // Without this the old fade and the new one would both set the same alpha. The handle passed in
  // must therefore be the one that belongs to the group.
  StopCoroutine(fade);
  return fade = TweenUtility::FadeCanvasGroup(this, group, seconds, alpha);
}

// The cheat holds back showing alone; HideCoins works regardless, so a panel that is already there
// can still go.
void HudManager::ShowCoins(float seconds) {
  if (!CheatCommands::hudPanelHidden) Fade(panelAFade_, panelAGroup, 1, seconds);
}
void HudManager::HideCoins(float seconds) { Fade(panelAFade_, panelAGroup, 0, seconds); }
static Routine Flash(Ref<CanvasGroup> purse) {
  constexpr float kComes = 0.15f, kStay = 2, kGoes = 0.5f;  // seconds
  // The last argument is the wait before a fade: it comes in 0.15 seconds, stays for 2 and goes in
  // 0.5, so a flash lasts 2.65 seconds.
  co_await TweenUtility::FadeCanvasGroupRoutine(purse, kComes, 1, 0);
  co_await TweenUtility::FadeCanvasGroupRoutine(purse, kGoes, 0, kStay);
}
void HudManager::FlashCoins() {
  if (CheatCommands::hudPanelHidden) return;
  // The flash shares its handle with ShowCoins and HideCoins, so whichever is called last wins.
  StopCoroutine(panelAFade_);
  panelAFade_ = StartCoroutine(Flash(panelAGroup));
}
RoutineHandle HudManager::ShowHud(float seconds) {
  return Fade(mainGroupFade_, mainGroup, 1, seconds);
}
RoutineHandle HudManager::HideHud(float seconds) {
  return Fade(mainGroupFade_, mainGroup, 0, seconds);
}
RoutineHandle HudManager::ShowSidePanel(float seconds) {
  return Fade(sidePanelFade_, sidePanelGroup, 1, seconds);
}
RoutineHandle HudManager::HideSidePanel(float seconds) {
  return Fade(sidePanelFade_, sidePanelGroup, 0, seconds);
}
void HudManager::ShowCaptionGroupSlow() { Fade(captionFade_, captionGroup, 1, 2); }
void HudManager::HideCaptionGroup(float seconds) { Fade(captionFade_, captionGroup, 0, seconds); }
void HudManager::ClearCaptionGroup() {
  // Stopped first, or a fade still running would raise the alpha again in the next frame.
  StopCoroutine(captionFade_);
  captionGroup->SetAlpha(0);
}

// ---- What he carries ---------------------------------------------------------------------------

void HudManager::RefreshItemSlots() {
  const auto player = PlayerCharacter::Instance();
  for (int i = 0; i < static_cast<int>(itemSlotPanels.size()); ++i) {
    // Panel i belongs to the player's item i. Without a player all slots count as empty and are
    // cleared.
    const auto holder = player ? player->GetItemAt(i) : nullptr;
    if (!holder) {
      itemSlotPanels[i]->Clear();
      continue;
    }
    // The holder needs its panel before RefreshHud, which fills whatever panel it has been given.
    holder->hudPanel = itemSlotPanels[i];
    holder->RefreshHud();
  }
}

void HudManager::AddGadgetIcon(Ref<ContentDefinition> gadget) {
  // A gadget has one icon however often it is added, so a single removal is enough to take it
  // away.
  if (gadgetIcons_.contains(gadget)) return;
  const auto icon = Instantiate(gadgetIconPrefab, gadgetIconParent);
  // An icon that isn't a Sprite leaves the image without one, as the cast then gives null.
  icon->sprite = dynamic_cast<Sprite*>(gadget->Icon().Get());
  gadgetIcons_[gadget] = icon;
  gadgetIconParent->gameObject->SetActive(true);
}

void HudManager::RemoveGadgetIcon(Ref<ContentDefinition> gadget) {
  // Taking the entry out of the map keeps it at hand, so its icon can still be destroyed. For a
  // gadget that was never added the result is empty, and nothing is destroyed.
  const auto found = gadgetIcons_.extract(gadget);
  if (found && found.mapped()) Destroy(Ref<GameObject>(found.mapped()->gameObject));
  // The parent goes with the last icon, as Awake left it, and AddGadgetIcon brings it back.
  gadgetIconParent->gameObject->SetActive(!gadgetIcons_.empty());
}

}  // namespace halvorn
