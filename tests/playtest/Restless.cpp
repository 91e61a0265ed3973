/*
 * Plays the game from the menu through a number of levels as a seeded, erratic player, and tells
 * the first thing that stops him. Play takes turns between getting into a level, checking that the
 * controls answer there, and ending that level in a drawn way. Frames go through Step, which also
 * counts visible changes and sets off a burst of random input when a drawn count runs out. If
 * damage is asked for, a profile is built up first and then spoiled before each new start. The
 * world, the pad and the data folder are shared by all steps, and writes have to be finished
 * before the files are read or removed.
 */
#include "tests/playtest/Restless.h"

#include <unistd.h>

#include <filesystem>
#include <iterator>
#include <memory>
#include <vector>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/input/ControllerMap.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/input/InputPlayer.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Json.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Canvas.h"
#include "halvorn/combat/damage/HealthComponent.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/menus/FeatureSettings.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/menus/pages/MenuScreenSet.h"
#include "halvorn/menus/pages/SettingsPages.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/BackgroundWorker.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RewardItemView.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "tests/playtest/Wanderer.h"

namespace halvorn {
namespace {

using enum KeyCode;
// A key listed more often is drawn more often: Escape stands three times among 24, so it comes up
// in one draw of eight.
constexpr KeyCode kKeys[] = {Return,    Return,    F,          F,      Escape, Escape,
                             Escape,    Tab,       Tab,        I,      I,      UpArrow,
                             DownArrow, LeftArrow, RightArrow, W,      S,      A,
                             D,         Space,     Mouse0,     Mouse0, Mouse1, LeftShift};
constexpr const char* kButtons[] = {"A", "B", "X", "Y", "D-Pad Up", "D-Pad Down", "Back", "Start"};

// One player with his own data folder, which outlives each world he plays in, so that a restart
// finds what the last session wrote.
class Evening {
 public:
  Evening(int seed, bool damages) : dice_(seed), player_(seed), damages_(damages) {
    // Damage reads a profile from the disk, so one has to be written before there is anything to
    // spoil.
    if (damages_) {
      PlayAhead();
      Damage();
    }
    Begin();
  }
  ~Evening() {
    // Writes still under way would otherwise meet a folder that is being removed.
    BackgroundWorker::FinishWrites();
    world_.reset();
    Application::SetPersistentDataPath("");
    std::filesystem::remove_all(folder_);
  }

  std::string Play(int levels) {
    // The first pass only gets into a level; each later one ends a level before it looks for the
    // next. With `levels` 2 he gets into three and ends two.
    for (int level = 0; level <= levels; ++level) {
      // Between 1 and 20 changes until the burst. It is drawn before the level ends, so the burst
      // can fall into the ending, the results, the menus or the loading.
      changesLeft_ = 1 + dice_.Range(0, 20);
      if (level > 0) {
        LetGo();
        EndLevel();
        if (damages_) ComeBack();
      }
      if (!GetOn()) return Text("no way into level ", level + 1, ": ", Describe());
      // No burst may start during the check, or its keys would be taken for faults of the game.
      changesLeft_ = 0;
      if (const std::string fault = FindFault(); !fault.empty())
        return Text(fault, " in level ", level + 1, ": ", Describe());
    }
    return {};
  }

 private:
  void Begin() {
    world_ = std::make_unique<World>();
    for (int i = dice_.Range(0, 1000); i > 0; --i) Random::ClockSeed();  // or all had the same runs
    // The same folder each time, so that a new world goes on with the profile of the one before.
    Application::SetPersistentDataPath(folder_);
    SceneManager::LoadSceneNow("menu");
    pad_ = InputKit::Connect(ControllerKind::Joystick, "Pad");
    player_ = Wanderer(dice_.Range(0, 1000));
    Run(1);
  }

  /// He has some floors behind him: their records hold more that can be damaged.
  void PlayAhead() {
    // A world for this method alone: it is gone on return, before Begin makes the one that is
    // played.
    const World world;
    Application::SetPersistentDataPath(folder_);
    FeatureSettings::Instance()->skipsIntroduction = true;
    SceneManager::LoadSceneNow("run");
    for (int i = dice_.Range(0, 12); i > 0; --i) RunInventory::CountRunLost();
    ItemPoolManager::Instance()->TakeGifts();
    const auto map = RunMapManager::Instance();
    RunRecord& run = SaveManager::Run();
    run.seed = dice_.Range(1, 10000);
    map->BuildRunMap();
    // Between 1 and 11 floors, each with a drawn choice whose offered items all go into the run.
    // Nothing is played here; the records are filled in directly.
    for (int i = dice_.Range(1, 12); i > 0; --i) {
      run.CurrentFloorChoice()->selectedIndex =
          dice_.Range(0, static_cast<int>(map->CurrentColumnNodes().size()));
      map->selectedChoice = map->SelectedNode()->choice;
      for (const auto& item : map->selectedChoice->offeredItems) run.AddOrUpdateEntry(item, 1);
      run.statistics.AddSample(dice_.Range(1.f, 10.f));
      map->AdvanceFloor();
      // A new map is needed only after the last floor of a segment; until then the next floor
      // comes from the same map.
      if (!run.segmentComplete) continue;
      run.BeginSegment();
      map->BuildRunMap();
    }
    SaveManager::Instance()->profile.introductionDone = true;
    SaveManager::Instance()->MarkRunInProgress();
    // The constructor calls Damage next, which reads this file.
    BackgroundWorker::FinishWrites();
  }

  /// After he has left the game.
  void ComeBack() {
    // Also called from GetOn when a burst has quit the game, so damage is asked about here again.
    // The order matters: the profile has to be on the disk before it is changed, and changed
    // before Begin loads it.
    Frame::Quit();
    BackgroundWorker::FinishWrites();
    if (damages_) Damage();
    Begin();
  }

  /// Puts values that stand elsewhere in his profile, or none that make sense, in a few places.
  void Damage() {
    const std::string path = folder_ + "/saves/slot0/profile.json";
    Json profile = Json::Parse(File::Read(path).value());
    for (int i = dice_.Range(1, 8); i > 0; --i) {
      // Collected anew for each change, since replacing a value does away with everything below it
      // and old pointers would dangle.
      std::vector<Json*> all = {&profile};
      // The list grows while it is walked, which reaches every depth. An index stays valid when
      // push_back moves the elements; an iterator would not.
      for (std::size_t at = 0; at < all.size(); ++at)
        for (Json& item : all[at]->items) all.push_back(&item);
      // Starts at 1 to leave out the root, so the profile itself is never replaced as a whole.
      const auto any = [&] { return all[dice_.Range(1, static_cast<int>(all.size()))]; };
      static const Json kWild[] = {Json::List(), Json(-1.), Json(2147483647.), Json(1e30)};
      Json& place = *any();
      // One time in two a copy from elsewhere in the profile, otherwise a wild value. It has to be
      // a copy, since the source may lie inside the place that is overwritten, or around it.
      Json value = dice_.Range(0, 2) ? *any() : kWild[dice_.Range(0, std::size(kWild))];
      // The place keeps its own key, so the field is still found under its name but holds
      // something else.
      value.key = place.key;
      place = std::move(value);
    }
    File::Write(path, profile.ToText());
  }

  // Passes one frame, then compares what is on with the last look. With changesLeft_ at 3, the
  // third difference starts the burst, after which the count stays at 0 until Play draws a new
  // one.
  void Step(float seconds = 1 / 60.f) {
    world_->Step(seconds);
    if (changesLeft_ <= 0 || isPressing_) return;
    const auto now = WhatIsOn();
    if (std::exchange(before_, now) != now && --changesLeft_ == 0) PressAnything();
  }
  // Counts frames, not time: 0.5 makes 30 steps. A burst that starts within one of them adds its
  // own frames on top.
  void Run(float seconds) {
    for (int i = 0; i < seconds * 60; ++i) Step();
  }
  // The key goes up after the last frame, so the game can notice the release only in the next
  // Step.
  void Tap(KeyCode key, int frames = 6) {
    InputEvents::Press(key);
    for (int i = 0; i < frames; ++i) Step();
    InputEvents::Release(key);
  }

  /// All whose change he sees or hears.
  static std::vector<const void*> WhatIsOn() {
    const auto loader = SceneLoader::Instance();
    const auto lift = RunFlowController::Instance();
    const auto player = PlayerCharacter::Instance();
    const auto level = LevelManager::Instance();
    const auto captions = OverlayCaptionPanel::Instance();
    // A flag becomes the pointer value 0 or 1, so that it fits into one list with the addresses.
    // The list is only compared, never dereferenced.
    const auto flag = [](bool isOn) { return reinterpret_cast<const void*>(std::uintptr_t(isOn)); };
    return {IMenuPage::Current().Get(),
            player.Get(),
            flag(loader && loader->isLoading),
            flag(lift && lift->IsActive()),
            flag(lift && lift->IsBrowsing()),
            flag(player && player->IsDead()),
            flag(player && player->runMode),
            flag(player && player->viewLocked),
            flag(level && level->IsLevelOver()),
            flag(level && level->timeRunning),
            flag(captions && captions->IsOverlayActive()),
            flag(PostProcessFeedbackDriver::IsTransitioning())};
  }

  // Waits first, briefly or up to 59 frames, so that the input hits different moments of the
  // change. Then come 3 to 20 actions, fewer if one of them quits the game.
  void PressAnything() {
    isPressing_ = true;
    for (int i = dice_.Range(0, 2) ? dice_.Range(0, 4) : dice_.Range(0, 60); i > 0; --i) Step();
    // Drawn once for the whole burst, which makes it hasty or slow throughout: keys are held for
    // at most 3 or 12 frames, with fewer than 4 or 30 between them.
    const int longest = dice_.Range(0, 2) ? 3 : 12, pause = dice_.Range(0, 2) ? 4 : 30;  // frames
    for (int i = 3 + dice_.Range(0, 18); i > 0 && !Application::IsQuitting(); --i) {
      // Of 20 draws, one stutters, one loses the focus, two use the pad, three click at a drawn
      // point and thirteen press something from kKeys.
      const int what = dice_.Range(0, 20), frames = 1 + dice_.Range(0, longest);
      if (what == 0) {
        Step(0.33f);  // the game stutters
      } else if (what == 1) {
        Frame::SetFocused(false);
        Run(0.2f);
        Frame::SetFocused(true);
      } else if (what < 4) {
        const char* const button = kButtons[dice_.Range(0, std::size(kButtons))];
        const int id = InputElement::Find(ControllerKind::Joystick, button)->id;
        InputEvents::Set(pad_, id, 1);
        for (int frame = 0; frame < frames; ++frame) Step();
        InputEvents::Set(pad_, id, 0);
      } else {
        if (what < 7) InputEvents::PointMouse({dice_.Range(0.f, 1280.f), dice_.Range(0.f, 720.f)});
        // One press in twelve lasts a whole second, for whatever answers to a held key.
        Tap(what < 7 ? Mouse0 : kKeys[dice_.Range(0, std::size(kKeys))],
            dice_.Range(0, 12) ? frames : 60);
      }
      for (int frame = dice_.Range(0, pause); frame > 0; --frame) Step();
    }
    for (const auto kind : {ControllerKind::Keyboard, ControllerKind::Mouse})
      InputManager::Player()->LoadDefaultMaps(kind);  // or he would have to look for his keys
    isPressing_ = false;
  }

  // GetOn strives for this state, and FindFault asks again after each wait, because he may die or
  // finish the level meanwhile. Player and level have to exist; a missing loader counts as not
  // loading.
  static bool IsInPlay() {
    const auto player = PlayerCharacter::Instance();
    const auto level = LevelManager::Instance();
    const auto loader = SceneLoader::Instance();
    return player && player->runMode && !player->IsDead() && !player->outOfPlay &&
           player->HasCurrentRoom() && level && level->timeRunning && !level->IsLevelOver() &&
           MenuPage::IsAtRoot() && !(loader && loader->isLoading) &&
           !PostProcessFeedbackDriver::IsTransitioning();
  }

  /// Whoever still holds one key for something can't press another one for the same.
  void LetGo() {
    for (const KeyCode key : kKeys) InputEvents::Release(key);
    // These four aren't in kKeys, so the loop above leaves them out.
    for (const KeyCode key : {Q, E, R, Mouse2}) InputEvents::Release(key);
    player_ = Wanderer(dice_.Range(0, 1000));
    Run(0.1f);
  }

  // Two times in five the machines vanish, and once in five each he dies, gives up or ends the
  // run. The dialogs are confirmed by direct calls, so this doesn't depend on the keys.
  void EndLevel() {
    const auto pause = MenuScreenSet::Instance();
    switch (dice_.Range(0, 5)) {
      case 0:
      case 1: {
        const auto machines = LiveActorRegistry::LiveActors();
        for (LiveActorRegistry& machine : Alive(machines)) Object::Destroy(machine.gameObject);
        break;
      }
      case 2:
        // One blow may not be enough, so there are up to 40, 0.2 seconds apart. The player is
        // looked up anew each time, since he may be gone after the frames in between.
        for (int i = 0; i < 40 && PlayerCharacter::Instance(); ++i) {
          if (PlayerCharacter::Instance()->IsDead()) break;
          PlayerCharacter::Instance()->GetComponent<HealthComponent>()->TakeDamage(1000);
          Run(0.2f);
        }
        break;
      case 3:
        pause->OpenPage();
        pause->ShowGiveUpDialog();
        pause->confirmDialog->Confirm();
        break;
      default:
        pause->OpenPage();
        pause->ShowEndRunDialog();
        pause->confirmDialog->Confirm();
    }
    Run(0.2f);
  }

  /// Does what a sensible player would, until he is in a level.
  bool GetOn() {
    constexpr float kPatience = 200;  // seconds
    // Each pass counts as one frame, however many it runs: one that goes back from a page runs 31,
    // which are 6 for the key, 24 to wait and the last Step.
    for (float time = 0; time < kPatience; time += 1 / 60.f) {
      if (IsInPlay()) return true;
      if (Application::IsQuitting()) ComeBack();
      const bool isLoading = SceneLoader::Instance()->isLoading;
      const bool isInGallery = !isLoading && !PlayerCharacter::Instance();
      // The order decides: the main menu comes before any other page, and while something loads
      // without an open menu the wanderer just goes on.
      if (MainMenuController::Instance() && !isLoading)
        UseMenu();
      else if (MenuScreenSet::IsMenuOpen() || isInGallery)
        GoBack();
      else
        player_.Act();
      Step();
    }
    return false;
  }

  /// From the settings, or whatever else he has opened over a pause or from the menu.
  void GoBack() {
    Tap(Escape);
    Run(0.4f);
  }

  // On the first page he moves down until the row is "Play", also when nothing is selected yet. He
  // accepts there and on "Difficulty", and leaves any other page that a burst may have opened.
  void UseMenu() {
    const auto page = MenuPage::CurrentPage();
    if (!page) return;
    const bool isFirst = page == Ref<MenuPage>(MainMenuController::Instance());
    const std::string row = page->selected ? page->selected->transform->Parent()->Name() : "";
    if (isFirst && row != "Play")
      Tap(DownArrow);
    else
      Tap(isFirst || page->Name() == "Difficulty" ? Return : Escape);
    Run(0.4f);
  }

  /// What isn't as it has to be in play.
  std::string FindFault() {
    for (const KeyCode key : kKeys) InputEvents::Release(key);  // or he couldn't press it again
    const auto captions = OverlayCaptionPanel::Instance();
    const auto wait = [&] {
      PlayerCharacter::Instance()->damageHandler->health = 10;  // they don't wait
      Run(0.5f);
    };
    // Up to 30 seconds for a caption to end, then 6 more for things to settle. His health is
    // refilled every half second.
    for (int i = 0; i < 60 && captions->IsOverlayActive() && IsInPlay(); ++i) wait();
    for (int i = 0; i < 12 && IsInPlay(); ++i) wait();
    // Leaving play by himself, by death for example, is no fault, so there is nothing to report.
    if (!IsInPlay() || FirstEncounterTracker::IsCaptionPausing()) return {};
    // Used only up to the next Tap, since he may be gone after further frames.
    const PlayerCharacter& player = *PlayerCharacter::Instance();
    if (player.lethalProtectionUsed) return {};  // a deadly hit slows time
    if (Time::timeScale != 1) return Text("time runs at ", Time::timeScale);
    if (player.IsControlLocked() || player.viewLocked || player.IsInputPaused())
      return "he is held";
    if (player.weaponsDisabled) return "he has no weapons";
    if (HudManager::Instance()->mainGroup->Alpha() < 0.99f) return "the display is gone";
    const auto tracker = FirstEncounterTracker::Instance();  // none where he tries weapons
    if (tracker && tracker->IsSilent()) return "nobody speaks";
    // An open page means he isn't at the root, so IsInPlay has to turn false here. Only when no
    // menu is open either has something else ended play.
    Tap(Escape);
    Run(0.5f);
    if (!IsInPlay() && !MenuScreenSet::IsMenuOpen()) return {};
    if (FirstEncounterTracker::IsCaptionPausing()) return {};  // an alarm, which comes first
    if (!MenuScreenSet::IsMenuOpen()) return "the menu doesn't open";
    Tap(Escape);
    Run(0.6f);
    return MenuPage::IsAtRoot() ? "" : "the menu doesn't close";
  }

  // Called wherever he got stuck, also in menus without player or level, so each object is checked
  // before it is asked.
  std::string Describe() const {
    const auto page = MenuPage::CurrentPage();
    std::string text = page ? Text("page ", page->Name(), ", ") : "";
    const auto say = [&](bool holds, const char* what) { text += holds ? Text(what, ", ") : ""; };
    const auto lift = RunFlowController::Instance();
    const auto player = PlayerCharacter::Instance();
    const auto level = LevelManager::Instance();
    say(!MenuPage::IsAtRoot(), "not at the root");
    say(lift && lift->IsActive(), "the lift is busy");
    say(player && player->IsDead(), "dead");
    say(player && player->viewLocked, "his view is locked");
    say(player && player->runMode, "in play");
    say(player && player->outOfPlay, "outside");
    say(level && level->IsLevelOver(), "the level is over");
    say(RunEndSequence::Instance() && RunEndSequence::Instance()->IsActive(), "the result is told");
    say(RunResultsPresenter::Instance() && RunResultsPresenter::Instance()->IsShown(),
        "the board is shown");
    say(player && player->IsControlLocked(), "control is locked");
    say(player && player->IsInputPaused(), "input is paused");
    say(player && player->cameraDetached, "his eye is elsewhere");
    say(PostProcessFeedbackDriver::IsTransitioning(), "the picture is on its way");
    say(OverlayCaptionPanel::Instance() && OverlayCaptionPanel::Instance()->IsOverlayActive(),
        "somebody speaks");
    say(FirstEncounterTracker::Instance() && FirstEncounterTracker::Instance()->IsSilent(),
        "captions wait");
    text += Text("time runs at ", Time::timeScale, ", ");
    return text + player_.Describe();
  }

  // Later wanderers get their seeds from here too, so one seed settles all draws of an evening as
  // long as the game behaves alike.
  RandomStream dice_;
  Wanderer player_;
  const bool damages_;
  // The process id keeps test processes apart. Two evenings within one process would share the
  // folder, so they must not overlap.
  const std::string folder_ =
      Text(std::filesystem::temp_directory_path().string(), "/restless", getpid());
  std::unique_ptr<World> world_;
  Ref<Controller> pad_;
  int changesLeft_ = 0;  ///< until he presses anything; 0 while he doesn't
  bool isPressing_ = false;
  // From the last look that was counted. It isn't renewed while changesLeft_ is 0, so the first
  // look afterwards may find a difference at once.
  std::vector<const void*> before_;
};

}  // namespace

std::string PlayRestlessly(int seed, int levels, bool damages) {
  // The temporary lives until Play has returned its text, then its destructor clears the folder
  // away.
  return Evening(seed, damages).Play(levels);
}

}  // namespace halvorn
