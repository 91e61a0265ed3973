/*
 * Runs the menu that lies over the paused game, from opening it to leaving the level, the run or
 * the game. Open and Close are a pair: they flip isOpen_, set or lift the silence of
 * FirstEncounterTracker, and fade the page, the view and the picture behind. Back reaches Close
 * through Leave, which adds a sound. The dialogs only ask and pass on what is to happen once the
 * player agrees; CanKeepRun decides which question is put and how the row to the main menu is
 * named.
 */
#include "halvorn/menus/pages/MenuScreenSet.h"

#include "engine/graphics/picture/PostProcess.h"
#include "engine/scene/Describe.h"
#include "engine/services/FeedbackForm.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/lighting/film/ViewEffects.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/kit/ScrollMenuScreen.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/menus/pages/SettingsPages.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/station/EventDrivenActivator.h"
#include "halvorn/menus/station/ShopCounter.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PopupRequestQueue.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(MenuScreenSet, FIELDS(giveUpRow, equipmentRow, endRunLabel, confirmDialog, view),
         CALLS(BackCurrent, OpenEquipment, SetMenuInputBlocking, ShowGiveUpDialog, ShowEndRunDialog,
               ShowQuitDialog),
         MUST_HAVE(view))

constexpr float kDarkened = -0.45f;  ///< added to the picture's gain

static Static<bool> areEffectsOn;

bool MenuScreenSet::IsGameplayBlocked() {
  const auto form = FeedbackForm::Instance();
  const auto player = PlayerCharacter::Instance();
  const auto flow = RunFlowController::Instance();
  const auto lift = EventDrivenActivator::Instance();
  // One reason is enough to block. Those that hang on an instance are asked only if it exists, so
  // a scene without a form, player, flow or lift isn't blocked by its absence.
  return InputManager::IsConsoleOpen() || (form && form->IsShown()) ||
         (player && (player->IsDead() || player->cameraDetached)) ||
         PresentationSequencer::IsFilmOn() || PostProcessFeedbackDriver::IsTransitioning() ||
         FirstEncounterTracker::IsCaptionPausing() || (flow && flow->IsBrowsing()) ||
         (lift && lift->IsCalling()) || ShopCounter::IsOnHisWay();
}

void MenuScreenSet::BackCurrent() {
  if (const auto page = IMenuPage::Current()) page->Back();
}

void MenuScreenSet::SetMenuInputBlocking() { HudManager::Instance()->SetMenuInputBlocking(); }

void MenuScreenSet::Awake() {
  SingletonPage::Awake();
  areEffectsOn = false;  // whoever left by the last one took them along
  // The label holds a finished translation, so it has to be written again whenever the language
  // changes.
  Localizer::LanguageChanged.AddListener(Bind<&MenuScreenSet::NameWayToMenu>(this),
                                         {.alwaysActive = true});
}

void MenuScreenSet::NameWayToMenu() {
  // A level outside a run has no run to lose, so its row never speaks of leaving one.
  const bool isKept = CanKeepRun() || PopupRequestQueue::Exists();
  if (endRunLabel)
    endRunLabel->text = Localizer::Translate(isKept ? "To the menu" : "Leave the run");
}

void MenuScreenSet::Open() {
  // The exchange yields the old state: opening again before a Close is silent, while coming back
  // from the equipment sounds again, as OpenEquipment closes the menu first.
  if (!std::exchange(isOpen_, true)) SoundEventManager::PostEvent("Pause_Open");
  const auto player = PlayerCharacter::Instance();
  const bool isInRun = !PopupRequestQueue::Exists();
  if (giveUpRow)
    giveUpRow->SetActive(isInRun && player && player->runMode && LevelManager::CanAct() &&
                         !LiveActorRegistry::LastHasFallen());
  if (equipmentRow) equipmentRow->SetActive(player && player->runMode && !player->IsDead());
  NameWayToMenu();
  // The rows are shown or hidden before this, because opening also chooses a row, and that has to
  // be one that is there.
  SingletonPage::Open();
  FirstEncounterTracker::SetSilence(this, true);
  FadeView(1);
  EffectsOn();
}

// The sound belongs here and not in Close, so that closing on the way to the equipment doesn't
// sound like going back.
void MenuScreenSet::Leave() {
  SoundEventManager::PostEvent("Pause_Back");
  Close();
}

void MenuScreenSet::Close() {
  isOpen_ = false;
  SingletonPage::Close();
  FirstEncounterTracker::SetSilence(this, false);
  FadeView(0);
  EffectsOff();
}

void MenuScreenSet::FadeView(float alpha) {
  if (!view) return;
  // A fade that still runs would pull the opacity the other way, so it ends first. The view itself
  // runs the new one, which thus doesn't depend on this page, whose object goes inactive once
  // closed.
  view->StopAllCoroutines();
  FadeGroup(view, view->GetComponent<CanvasGroup>(), alpha);
}

bool MenuScreenSet::CanKeepRun() {
  const auto level = LevelManager::Instance();
  // Without a level, or after a cleared one, nothing is at stake, so this comes before the
  // question whether the run is over.
  if (!level || level->levelCleared) return true;
  const RunRecord* run = SaveManager::CurrentRun();
  const bool isOver = level->runLost || (run && run->runOver);  // he has just given up
  return !isOver && !PresentationSequencer::IsSpecialLevelKind();
}

void MenuScreenSet::OpenEquipment() {
  Close();
  const auto equipment = ScrollMenuScreen::Instance();
  // Without an equipment page the menu is closed all the same, and the play goes on.
  if (!equipment) return;
  equipment->OpenPage();
  equipment->leadsToMenu = true;
}

void MenuScreenSet::ComeBackFromEquipment() {
  // The row is inactive together with the closed menu, hence the search among inactive objects
  // too. It must be set before Open, which reads opensWith.
  if (equipmentRow) opensWith = equipmentRow->GetComponentInChildren<SelectableElement>(true);
  Open();
}

void MenuScreenSet::ShowGiveUpDialog() {
  confirmDialog->ShowNotice(Text(Localizer::Translate("Give up the run?"), "\n",
                                 Localizer::Translate("You keep your coins, and begin anew.")),
                            Bind<&MenuScreenSet::GiveUp>(this));
}
void MenuScreenSet::GiveUp() {
  Log::Info("The player gives up");
  // Back goes through Leave and Close, so the silence, the blur and the darkening are lifted
  // before the run ends.
  Back();
  PlayerCharacter::Instance()->damageHandler->EndRunWithoutDeath();
}

/// However he leaves, what he has done in this level is lost, and the run isn't. A level that was
/// asked for alone belongs to none.
static std::string AskToLeave(std::string_view question) {
  const auto level = LevelManager::Instance();
  std::string text = Localizer::Translate(question);
  const bool isOfRun = !PopupRequestQueue::Exists();
  // Once the last enemy has fallen the level counts as won, even if it isn't marked as cleared
  // yet.
  const bool isWon = level && (level->levelCleared || LiveActorRegistry::LastHasFallen());
  // The warning needs a run, a level whose time is running and no victory. In a cleared level, for
  // example, the question stands alone.
  if (isOfRun && level && level->timeRunning && !isWon)
    text += Text("\n", Localizer::Translate("This level begins anew next time, coins and all."));
  return text;
}

void MenuScreenSet::ShowEndRunDialog() {
  // A level outside a run is asked about first, since CanKeepRun knows nothing of that case and
  // could answer either way.
  if (PopupRequestQueue::Exists())
    confirmDialog->ShowNotice(Localizer::Translate("Leave this level?"),
                              Bind<&MainMenuController::ReturnToMainMenu>());
  else if (CanKeepRun())
    confirmDialog->ShowNotice(AskToLeave("Go to the menu? The run waits for you."),
                              Bind<&MenuScreenSet::KeepRun>(this));
  else
    confirmDialog->ShowNotice(Localizer::Translate("Go to the menu? That ends the run."),
                              Bind<&MenuScreenSet::AbandonRun>(this));
}
void MenuScreenSet::KeepRun() {
  // Level, profile and run are settled in this order before the way to the main menu begins.
  if (const auto level = LevelManager::Instance()) level->WinBeforeHeLeaves();
  SaveManager::Instance()->profile.LeaveLevel();
  SaveManager::Instance()->MarkRunInProgress();
  MainMenuController::ReturnToMainMenu();
}
void MenuScreenSet::AbandonRun() {
  Log::Info("The player leaves the run");
  // A special level gets its mark and leaves the record of the run as it is; otherwise a new run
  // replaces the one that is over.
  if (PresentationSequencer::IsSpecialLevelKind())
    return FirstEncounterTracker::MarkSeen("IntroductionLeft");
  SaveManager::Instance()->StartNewRun();
  MainMenuController::ReturnToMainMenu();
}

void MenuScreenSet::ShowQuitDialog() {
  // The promise that the run waits is made only where there is a run and it can be kept.
  const bool keepsRun = !PopupRequestQueue::Exists() && CanKeepRun();
  confirmDialog->ShowNotice(
      AskToLeave(keepsRun ? "Leave the game? The run waits for you." : "Leave the game?"),
      Bind<&CheatCommands::Quit>());
}

// ---- The picture behind it ---------------------------------------------------------------------

static void FadePicture(float focalLength, float gain) {
  const Ref<PostProcessVolume> volume = PostProcessFeedbackDriver::FeedbackVolume();
  if (!volume) return;
  // Both take as long as a page does to fade, so picture and page arrive together.
  TweenUtility::FadeBlur(volume, MenuPage::TweenTime, focalLength);
  TweenUtility::FadeBrightness(volume, MenuPage::TweenTime, gain);
}

void MenuScreenSet::EffectsOn() {
  // The flag is shared and doesn't count: after two calls of EffectsOn a single EffectsOff makes
  // the picture sharp again. A call that changes nothing starts no new fade.
  if (!std::exchange(*areEffectsOn, true))
    FadePicture(PostProcessFeedbackDriver::kBlurred, kDarkened);
}
void MenuScreenSet::EffectsOff() {
  if (std::exchange(*areEffectsOn, false)) FadePicture(PostProcessFeedbackDriver::kSharp, 0);
}

}  // namespace halvorn
