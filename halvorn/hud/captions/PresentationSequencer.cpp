#include "halvorn/hud/captions/PresentationSequencer.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/input/InputPlayer.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Graphic.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/IntroductionFilm.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/menus/FeatureSettings.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/station/AnimatorBoolSwitch.h"
#include "halvorn/menus/station/BaseSceneSwitchboard.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/saves/SaveNotices.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/start/PopupRequestQueue.h"

namespace halvorn {

DESCRIBE(PresentationSequencer, FIELDS(filmPrefab, stepsRoot, stepDiscs))

// What he has done, for captions that wait for it.
constexpr std::string_view kDoorsKey = "IntroductionDoors";
constexpr std::string_view kLeaveKey = "IntroductionLeft";
constexpr std::string_view kGiftKey = "IntroductionGift";
constexpr std::string_view kOutsideKey = "LeftBase";

// ---- What he learns in the level ---------------------------------------------------------------

struct PresentationSequencer::Step {
  std::string_view key;  ///< he has done it
  Ref<CaptionSequence> CaptionSettings::*caption;
  bool (*isDue)(const PlayerCharacter& player);
  bool (*isDone)(const PlayerCharacter& player);
  float longest = Mathf::kInfinity;  ///< seconds that it is told for, done or not
};

/// Whoever clicks in a menu, or closes it by that, hasn't fired.
bool PresentationSequencer::Fires(std::string_view action) const {
  return !wasPaused_ && !PauseController::IsPlayerPaused() &&
         InputManager::Player()->GetButtonDown(action);
}

/// A machine stands before him, and he sees it, whatever hall it has come from.
static bool MeetsMachine(const PlayerCharacter& player) {
  constexpr float kNear = 50, kAside = 40;  // metres, from where they fire too, and degrees
  const Transform& eye = *player.cameraRig->transform;
  return std::ranges::any_of(LevelManager::Instance()->allBodies, [&](const auto& body) {
    if (!body || body->kind != BodyKind::Machine || !body->IsAlive()) return false;
    const Vector3 place = body->GetAimTransform()->Position();
    const Vector3 way = place - eye.Position();
    return way.Magnitude() < kNear && Vector3::Angle(eye.Forward(), way) < kAside &&
           !Physics::Linecast(eye.Position(), place, kSolidLayers);
  });
}

/// Also by what his other hand holds.
static bool HasBeatenOne() { return LevelManager::Instance()->machinesBeaten > 0; }

const PresentationSequencer::Step PresentationSequencer::kSteps[] = {
    {"IntroductionFire", &CaptionSettings::introductionFire, MeetsMachine,
     [](const PlayerCharacter&) { return Instance()->Fires("Fire1") || HasBeatenOne(); }},
    {"IntroductionOtherHand", &CaptionSettings::introductionOtherHand, MeetsMachine,
     [](const PlayerCharacter&) { return Instance()->Fires("Fire2"); },
     15},  // its button is named beside it anyway, and the next one may save him
    {"IntroductionDash", &CaptionSettings::introductionDash,
     [](const PlayerCharacter&) { return true; },
     [](const PlayerCharacter& player) { return player.IsDashGliding(); }},
    {"Overview", &CaptionSettings::introductionEnd,
     [](const PlayerCharacter&) { return HasBeatenOne(); },
     [](const PlayerCharacter&) {
       const auto& known = FirstEncounterTracker::Instance()->markedKeys;
       return std::ranges::count(known, "Overview") > 0;
     },
     15},
};

// ---- Whether -----------------------------------------------------------------------------------

bool PresentationSequencer::IsSpecialLevelKind() {
  const auto saves = SaveManager::Instance();
  return saves && saves->profile.currentRun.floor == 1 && !SaveManager::KnowsIntroduction() &&
         !FeatureSettings::Instance()->skipsIntroduction && !PopupRequestQueue::Exists();
}

bool PresentationSequencer::IsTeaching() {
  const auto sequencer = Instance();
  return sequencer && sequencer->isOn_;
}

bool PresentationSequencer::IsFilmOn() {
  const auto sequencer = Instance();
  return sequencer && sequencer->isOn_ && !sequencer->filmDone_;
}

void PresentationSequencer::Awake() {
  SingletonBehaviour::Awake();
  isOn_ = IsSpecialLevelKind();
  filmDone_ = !filmPrefab || FeatureSettings::Instance()->skipsFilm;
  if (!isOn_) return;
  PlayerCharacter::StationEntered.AddListener(Bind<&PresentationSequencer::OnStationEntered>(this));
  PlayerCharacter::LevelStarted.AddListener(Bind<&PresentationSequencer::OnLevelStarted>(this));
  PlayerCharacter::LevelEnded.AddListener(Bind<&PresentationSequencer::OnLevelEnded>(this));
  FirstEncounterTracker::KeySeen.AddListener(Bind<&PresentationSequencer::OnKeySeen>(this));
}

void PresentationSequencer::Start() {
  if (stepsRoot) stepsRoot->SetActive(false);
  if (!isOn_) return SetEnabled(false);
  if (const auto base = BaseSceneSwitchboard::Instance()) base->DisableGroups();
  if (filmDone_) return;
  PlayerCharacter::Instance()->SetViewLocked(true);
  Instantiate(filmPrefab)->onEnded = Bind<&PresentationSequencer::OnFilmEnded>(this);
}

void PresentationSequencer::OnFilmEnded(bool skipped) {
  filmDone_ = true;
  readyTime_ = Time::time + 1;
  PlayerCharacter::Instance()->SetViewLocked(false);
  SaveNotices::Added.Raise();  // those that would have lain behind it
  if (skipped) End();
}

void PresentationSequencer::End() {
  if (!isOn_) return;
  const bool isAtBase = IsSpecialLevelKind();
  Skip();
  if (isAtBase) BringToLevel();
}

/// As every later run begins. The first level is built behind the film, with nobody held there.
void PresentationSequencer::BringToLevel() {
  const auto level = LevelManager::Instance();
  level->holdPlayer = true;
  if (level->IsFilled()) PlayerStartAnchor::Instance()->HoldPlayerForBuild();
  RunResultsPresenter::Instance()->PlaceForMode();
}

void PresentationSequencer::Complete() {
  const auto saves = SaveManager::Instance();
  if (std::exchange(saves->profile.introductionDone, true)) return;
  ShowWayOut(false);
  if (const auto base = BaseSceneSwitchboard::Instance()) base->EnableGroups();
  saves->MarkRunInProgress();
}

void PresentationSequencer::Skip() {
  Complete();
  isOn_ = false;
  ShowSteps();
  SetEnabled(false);
}

// ---- On the way --------------------------------------------------------------------------------

void PresentationSequencer::Tell(const Ref<CaptionSequence>& caption, bool pause) {
  if (caption) FirstEncounterTracker::Instance()->Show(caption, pause, true);
}

/// He has taken the seat; its caption opens the doors.
void PresentationSequencer::OnStationEntered() {
  if (!IsSpecialLevelKind()) return;
  FirstEncounterTracker::MarkSeen(kGiftKey);
  Tell(CaptionSettings::Instance()->introductionDoors);
}

void PresentationSequencer::OnKeySeen(const std::string& key) {
  if (!IsSpecialLevelKind()) return;
  if (key == kDoorsKey) {
    AnimatorBoolSwitch::Instance()->OpenBoth();
    ShowWayOut(true);
  }
  if (key == kGiftKey) PlayerStartAnchor::Instance()->OfferGift();
  if (key == kLeaveKey) StartOver();
}

void PresentationSequencer::ShowWayOut(bool shown) {
  const auto base = BaseSceneSwitchboard::Instance();
  if (base && base->holdBehaviour) base->holdBehaviour->SetEnabled(shown);
}

/// He will be told all of it again.
void PresentationSequencer::StartOver() {
  const auto saves = SaveManager::Instance();
  saves->SetCurrency(0);
  saves->StartNewRun();
  MainMenuController::ReturnToMainMenu();
}

/// He has left the base. All that is different for new players ends here.
void PresentationSequencer::OnLevelStarted() {
  if (IsSpecialLevelKind()) Complete();
}

/// Captions that wait for what he hasn't tried would hold back all that comes now. The next level
/// tells him in short.
void PresentationSequencer::OnLevelEnded() {
  if (!isOn_) return;
  FirstEncounterTracker::MarkSeen(kOutsideKey);  // developers get there without the doors
  for (const Step& step : kSteps) FirstEncounterTracker::MarkSeen(step.key);
  Skip();
}

bool PresentationSequencer::IsBusy() const {
  const auto loader = SceneLoader::Instance();
  const auto captions = OverlayCaptionPanel::Instance();
  return !filmDone_ || Time::time < readyTime_ || (loader && loader->isLoading) ||
         (captions && captions->IsOverlayActive());
}

void PresentationSequencer::Update() {
  if (!IsBusy() && !std::exchange(beginTold_, true))
    Tell(CaptionSettings::Instance()->introductionBegin);
  const auto player = PlayerCharacter::Instance();
  if (player && player->IsDead() && stepsRoot) stepsRoot->SetActive(false);  // no lesson any more
  const bool isThere = player && player->HasCurrentRoom() && !player->outOfPlay;
  if (IsSpecialLevelKind() || !isThere || !LevelManager::CanAct()) return;
  WatchAlarm();
  TeachNextStep();
  wasPaused_ = PauseController::IsPlayerPaused();
}

void PresentationSequencer::WatchAlarm() {
  const auto alerts = LevelAlertManager::Instance();
  if (!alarmTold_ && alerts && alerts->HasAlertTime()) {
    alarmTold_ = true;
    stepTold_ = false;  // what it cuts off is told again
    Tell(CaptionSettings::Instance()->introductionAlarm, true);
  }
}

void PresentationSequencer::TeachNextStep() {
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  const Step& step = kSteps[step_];
  if (step.isDone(player) || (stepTold_ && Time::time - stepTime_ > step.longest)) {
    FirstEncounterTracker::MarkSeen(step.key);
    stepTold_ = false;
    if (++step_ == static_cast<int>(std::size(kSteps))) {
      SaveManager::Instance()->profile.MarkSeen(CaptionSettings::Instance()->levelBegun->Name());
      return Skip();
    }
  } else if (!stepTold_ && !IsBusy() && step.isDue(player)) {
    stepTold_ = true;
    stepTime_ = Time::time;
    Tell(*CaptionSettings::Instance().*step.caption);
  }
  ShowSteps();
}

/// The present one is a ring.
void PresentationSequencer::ShowSteps() {
  if (stepsRoot) stepsRoot->SetActive(isOn_ && stepTold_);
  for (int i = 0; i < static_cast<int>(stepDiscs.size()); ++i) {
    stepDiscs[i]->color.a = i <= step_ ? 1 : 0.3f;
    stepDiscs[i]->lineWidth = i == step_ ? 3 : 0;
  }
}

}  // namespace halvorn
