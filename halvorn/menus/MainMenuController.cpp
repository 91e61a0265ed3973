/*
 * Runs the main menu: sets the scene up, keeps the buttons in step with the saved run, and leads
 * into the game or out of the program. Start opens the page and listens for changes of profile,
 * language and save notices, which refresh the buttons or show a message. Play goes by way of the
 * difficulty page or straight to StartGame, which hands the loading to SceneLoader. Giving up a
 * run, resetting the profile and quitting each go through the confirm dialog, which is handed the
 * function to call.
 */
#include "halvorn/menus/MainMenuController.h"

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/SceneManager.h"
#include "engine/services/FeedbackForm.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/FeatureSettings.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/SceneRow.h"
#include "halvorn/menus/pages/ProfileSlotPage.h"
#include "halvorn/menus/pages/RectLayoutHelper.h"
#include "halvorn/menus/pages/SettingsPages.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/saves/SaveNotices.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/store/PlatformSettings.h"
#include "halvorn/platform/store/SteamService.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/start/PauseController.h"

namespace halvorn {

DESCRIBE(MainMenuController,
         FIELDS(startButtonLabel, newRunRow, layoutFitter, difficultyPage, shortcutPage,
                messagePage, confirmDialog, consoleButtonA, consoleButtonB, firstWebRow,
                secondWebRow, startDelay),
         CALLS(Play, StartGame, RefreshButtons, ShowNewRunDialog, ShowResetProfileDialog,
               ShowQuitDialog, OpenFirstWebPage, OpenSecondWebPage),
         MUST_HAVE(startButtonLabel))

constexpr float kWelcomeDelay = 0.25f;

// Once for each start of the program.
static Static<bool> hasWelcomed, hasAskedForFeedback;

// Taking a pointer to the member lets the checks in Start and the functions that open the pages
// read the same setting.
static std::string PageOf(std::string PlatformSettings::*address) {
  const auto settings = PlatformSettings::Active();
  return settings ? (*settings).*address : "";
}

void MainMenuController::Awake() {
  SingletonPage::Awake();
  *current_ = this;  // whatever was open has gone with its scene
  // Kept for more than hiding the menu: the coroutine for the shortcut runs on it.
  rootCanvas_ = Canvas::Of(*this);
  isReturning = false;
  if (const auto saves = SaveManager::Instance()) saves->TakeRunBack();
}

void MainMenuController::Start() {
  SingletonPage::Start();
  soundHoldStart = Time::unscaledTime;
  // Puts time back to its normal pace, whatever the play before has left it at.
  if (const auto pause = PauseController::Instance()) pause->SetNormalTimeScale(1);
  if (const auto music = AudioStateController::Instance()) {
    music->PlayEndMusic();
    music->PlayMenuMusic();
  }
  InputManager::UpdateCursorLock(false);
  // A row without an address to open is hidden.
  if (firstWebRow) firstWebRow->SetActive(!PageOf(&PlatformSettings::storePageUrl).empty());
  if (secondWebRow) secondWebRow->SetActive(!PageOf(&PlatformSettings::infoPageUrl).empty());
  Open();
  SceneRow::ComeBack();
  if (CheatCommands::hudHidden) HideRootCanvas();
  // The listeners below only hear of later changes, so the first state is set here.
  RefreshButtons();
  if (shortcutPage) rootCanvas_->StartCoroutine(WatchShortcut());
  SaveManager::ProfileReloaded.AddListener(Bind<&MainMenuController::RefreshButtons>(this),
                                           {.alwaysActive = true});
  Localizer::LanguageChanged.AddListener(Bind<&MainMenuController::RefreshButtons>(this),
                                         {.alwaysActive = true});
  SaveNotices::Added.AddListener(Bind<&MainMenuController::ShowSaveNotices>(this),
                                 {.alwaysActive = true});
  SaveFiles::IsStored(SaveFiles::CurrentSlot);  // he may have missed it in a fight
  // Shows the notices that were added before the listener was there.
  ShowSaveNotices();
  // The exchange sets the flag and returns its old value, so the welcome comes up once. It is
  // reached only if the build asks for feedback, so other builds leave the flag alone.
  if (FeatureSettings::Instance()->asksForFeedback && !std::exchange(*hasWelcomed, true))
    welcomeTime_ = Time::unscaledTime + kWelcomeDelay;
}

void MainMenuController::SetRootCanvasShown(bool shown) {
  const auto menu = Instance();
  if (menu && menu->rootCanvas_) menu->rootCanvas_->SetEnabled(shown);
}

void MainMenuController::OpenFirstWebPage() {
  SteamService::OpenWebPage(PageOf(&PlatformSettings::storePageUrl));
}
void MainMenuController::OpenSecondWebPage() {
  SteamService::OpenWebPage(PageOf(&PlatformSettings::infoPageUrl));
}

/// Whoever is on his way would see them vanish with the menu; the HUD tells him then.
void MainMenuController::ShowSaveNotices() {
  // Returns before Take, so the notices stay where they are for the HUD.
  if (isLeaving_) return;
  std::string text;
  // Several notices become one message, each on a line of its own.
  for (const std::string& notice : SaveNotices::Take()) text += (text.empty() ? "" : "\n") + notice;
  if (!text.empty() && messagePage) messagePage->Show(text);
}

void MainMenuController::Update() {
  if (InputManager::IsConsoleOpen()) return;
  // While the form is shown, the menu answers to nothing but Back. Returning here also holds up
  // the welcome below until the form is closed.
  if (const auto form = FeedbackForm::Instance(); form && form->IsShown()) {
    if (IsCurrent() && InputManager::GetButtonDown(InputActionId::Back)) form->Close();
    return;
  }
  // A negative time means that no welcome is waiting. Set at 10 seconds, it is shown in the first
  // Update after 10.25.
  if (welcomeTime_ >= 0 && Time::unscaledTime > welcomeTime_) {
    welcomeTime_ = -1;
    messagePage->Show(Localizer::Translate("Tell us what you think: the form is in the settings."));
  }
  HandleInput();
}

/// On the canvas, for this page sleeps while another one is open.
Routine MainMenuController::WatchShortcut() {
  while (true) {
    // Waiting at the top of the loop matters: the continue below comes back through it, and would
    // otherwise spin within one frame.
    co_await NextFrame();
    const auto page = CurrentPage();
    const auto form = FeedbackForm::Instance();
    const bool isWaiting = !page || page->IsSelectionLocked();  // maybe for this very key
    if (isWaiting || InputManager::IsConsoleOpen() || (form && form->IsShown())) continue;
    // The same key opens the page and leaves it again.
    if (InputManager::GetButtonDown(InputActionId::Overview))
      shortcutPage->IsCurrent() ? shortcutPage->Back() : shortcutPage->Open();
  }
}

// Decides whether Play asks for the difficulty first. Where the introduction is skipped, a start
// is fresh when no run is in progress; elsewhere, when the player doesn't know the introduction
// yet, even if a run exists. Without a SaveManager every start is fresh.
bool MainMenuController::IsFreshStart() {
  const auto saves = SaveManager::Instance();
  if (!saves) return true;
  return FeatureSettings::Instance()->skipsIntroduction ? !saves->HasRunInProgress()
                                                        : !SaveManager::KnowsIntroduction();
}

/// A run is given up for a new one only by whoever has chosen who to be, bought something or won.
static bool HoldsAnything(const RunRecord& run) {
  // A run on floor 1 with no definition chosen and no items holds nothing, so no row is offered
  // for giving it up.
  return run.floor > 1 || !run.definitionId.empty() || !run.items.empty();
}

void MainMenuController::RefreshButtons() {
  if (consoleButtonA) consoleButtonA->SetActive(CheatCommands::menuButtonAShown);
  if (consoleButtonB) consoleButtonB->SetActive(CheatCommands::menuButtonBShown);
  const auto saves = SaveManager::Instance();
  const bool hasRun = saves && saves->HasRunInProgress();
  // Narrower than IsFreshStart: where the introduction is skipped nobody counts as new, and the
  // label goes by the run alone.
  const bool isNew = IsFreshStart() && !FeatureSettings::Instance()->skipsIntroduction;
  // The saved run is read only after hasRun has shown that there is one.
  if (newRunRow) newRunRow->SetActive(hasRun && !isNew && HoldsAnything(SaveManager::Run()));
  if (startButtonLabel)
    startButtonLabel->text = Localizer::Translate(isNew    ? "Begin"
                                                  : hasRun ? "Continue the run"
                                                           : "Start a run");
  // Comes last, because the rows shown and the text of the label change what has to be laid out.
  if (layoutFitter) layoutFitter->Layout();
}

// ---- Into the game and back --------------------------------------------------------------------

void MainMenuController::Play() { IsFreshStart() ? difficultyPage->Open() : StartGame(); }

void MainMenuController::StartGame() {
  Log::Info(Text("The player chose: ", startButtonLabel->text));
  // Set before the page is hidden, so that a notice arriving from now on is not taken by the menu.
  isLeaving_ = true;
  if (const auto page = CurrentPage()) page->Hide();
  SoundLibrary::PlayMenuOpen();
  const auto loader = SceneLoader::Instance();
  loader->StartCoroutine(LoadGame(loader, startDelay));  // this page is gone by then
}

// The loader and the delay are passed by value, so the coroutine keeps its own copies across the
// wait.
Routine MainMenuController::LoadGame(Ref<SceneLoader> loader, float delay) {
  co_await RealSeconds(delay);
  loader->LoadScene(GameScene, true);
}

void MainMenuController::ReturnToMainMenu() {
  // Stays true until the Awake of the next menu clears it.
  isReturning = true;
  if (const auto page = IMenuPage::Current())
    page->Hide();  // it, or the HUD, has just come back from a page above it
  // The cursor is locked for the way back; Start frees it when the menu is there.
  InputManager::UpdateCursorLock(true);
  const std::string& menu = GameSettings::Instance()->menuSceneName;
  if (const auto loader = SceneLoader::Instance())
    loader->LoadScene(menu, false);
  else
    SceneManager::LoadScene(menu);
}

// ---- Asked first -------------------------------------------------------------------------------

void MainMenuController::ShowNewRunDialog() {
  confirmDialog->ShowNotice(Localizer::Translate("Give up the run that you are in?"),
                            Bind<&MainMenuController::StartNewRun>(this));
}
void MainMenuController::StartNewRun() {
  // This is a reference to the saved run, so both answers are worked out before StartNewRun of the
  // SaveManager is called.
  const RunRecord& run = SaveManager::Run();
  const bool hasPlayed = run.statistics.elapsed > 0;  // not only chosen who to be
  const bool hasJustWon = run.floor > 1 && run.IndexInSegment() == 0;
  // A run that was never played counts as neither. One with time played counts as left if it
  // stands on a floor above 1 at index 0 of its segment, and as lost otherwise.
  if (hasPlayed) hasJustWon ? RunInventory::CountRunLeft() : RunInventory::CountRunLost();
  SaveManager::Instance()->StartNewRun();
  // Both this and Play ask whether a run is in progress, so they have to come after the change.
  RefreshButtons();
  Play();
}

void MainMenuController::ShowResetProfileDialog() {
  // The name of the slot stands above the question, so the player sees which profile he is about
  // to lose.
  confirmDialog->ShowNotice(
      Text(SaveSlotLabel::Name(), "\n",
           Localizer::Translate("Forget all that you have reached and found? It can't be undone.")),
      Bind<&MainMenuController::ResetProfile>(this));
}
void MainMenuController::ResetProfile() {
  Log::Info("The player begins anew");
  SaveManager::Instance()->NewProfile();
  // Brings the buttons up to date through the listener added in Start, along with whoever else
  // listens.
  SaveManager::ProfileReloaded.Raise();
}

void MainMenuController::ShowQuitDialog() {
  // The exchange stands last, so the one chance to ask is used up only if the build wants feedback
  // and a form exists. Later attempts to quit get the plain question.
  const bool asks = FeatureSettings::Instance()->asksForFeedback && FeedbackForm::Instance() &&
                    !std::exchange(*hasAskedForFeedback, true);
  if (asks)
    confirmDialog->ShowQuestion(
        Localizer::Translate("Will you tell us what you think before you go?"),
        Bind<&MainMenuController::OpenFeedbackForm>(this), Bind<&MainMenuController::QuitNow>());
  else
    confirmDialog->ShowNotice(Localizer::Translate("Leave the game?"),
                              Bind<&MainMenuController::QuitNow>());
}

void MainMenuController::OpenFeedbackForm() {
  const auto form = FeedbackForm::Instance();
  form->Open();
  // Quitting waits for the form to be completed, so the player can write before the program ends.
  form->Completed.Add(Bind<&MainMenuController::QuitNow>());
}

// Bound without an object, so it needs nothing of the menu page when the dialog or the form calls
// it.
void MainMenuController::QuitNow() {
  Log::Info("The player leaves the game");
  Application::Quit();
}

}  // namespace halvorn
