/*
 * Takes the player from a held lever through the seat into play, and back to the base if he
 * returns before the level has begun. Holding fills the progress; when full, Dock seats him and
 * Update runs the seat by the time since then. StandUp either sends him to the viewer to choose a
 * character or goes on through Exit and Enter, which make the level active. ReturnToBase undoes
 * what Enter did to the level, the doors and the start anchor. Control, input and motor are held
 * separately, so each path has to free the ones it took.
 */
#include "halvorn/menus/station/PlayerDockStation.h"

#include "engine/animation/Animator.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/hud/panels/CanvasGroupFader.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/hud/prompts/AnimatedHudElement.h"
#include "halvorn/hud/prompts/PromptWidget.h"
#include "halvorn/menus/kit/KitReturn.h"
#include "halvorn/menus/kit/ScrollMenuScreen.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/station/AnimatorBoolSwitch.h"
#include "halvorn/menus/station/EventDrivenActivator.h"
#include "halvorn/menus/station/PageViewStation.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/menus/station/ShopCounter.h"
#include "halvorn/menus/station/WeaponSlotsView.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/objects/HierarchyUtility.h"

namespace halvorn {

DESCRIBE(PlayerDockStation,
         FIELDS(dockPoint, activator, screenContentRoot, lever, playerAnchor, viewPreset, seat,
                animator, viewer, seatedCameraOffset, holdDuration, seatTime, focusDuration,
                fadeDuration, standUpWait, decayRate),
         CALLS(ShowPrompt, Hold, Release, Withdraw, ShowScreen, ReopenViewer))

static constexpr float kLeverTurn = 135;

// ---- The lever ---------------------------------------------------------------------------------

void PlayerDockStation::Start() {
  if (const auto probe = lever->GetComponent<AimProbe>())
    probe->condition = Bind<&PlayerDockStation::CanDock>(this);
}

/// There is a level to go to.
bool PlayerDockStation::CanDock() {
  // The level must be built but not yet in play, and no lift, viewer or counter may be occupying
  // him.
  const auto level = LevelManager::Instance();
  return !seated_ && level && level->IsBuilt() && !level->IsLevelOver() && !level->gameplayActive &&
         !RunFlowController::Instance()->IsActive() && !viewer->IsBusy() &&
         !ShopCounter::IsBeforePlayer();
}

void PlayerDockStation::ShowPrompt() {
  if (RunResultsPresenter::Instance()->IsSeen()) return;  // it would lie over the board
  const Ref<NoticeFader> prompt = ShowHoldPrompt();
  prompt->SetText(Localizer::Translate(
      SaveManager::Options().HoldOrPress("Hold to enter the level", "Enter the level")));
  prompt->SetProgress(progress_);  // also 0: while he hasn't let go, nothing fills
}

void PlayerDockStation::Hold() {
  const auto player = PlayerCharacter::Instance();
  // A button that was down already doesn't count until Release has cleared the flag.
  if (seated_ || mustLetGo_) return;
  if (!holding_ && !player->motor->Grounded()) return;  // who jumps lands first, or he hangs there
  if (!std::exchange(holding_, true)) {
    SoundEventManager::PostEvent("Lever_Pull", lever->gameObject);
    player->LockControl();
  }
  // With a hold of 0.35 seconds, a frame of 0.07 adds a fifth. Letting go doesn't clear the
  // progress, it only lets it sink, so a quick second grip goes on from what is left.
  progress_ += Time::deltaTime / holdDuration;
  if (progress_ >= 1) Dock();
}

void PlayerDockStation::Release() {
  // Cleared even when nothing was held, since that is how a button carried over from before is let
  // go. The rest runs only for a hold that began here, so no lock of somebody else's is lifted.
  mustLetGo_ = false;
  if (!std::exchange(holding_, false)) return;
  SoundEventManager::PostEvent("Lever_Release", lever->gameObject);
  if (const auto player = PlayerCharacter::Instance()) player->UnlockControl();
}

void PlayerDockStation::Withdraw() {
  Release();
  HidePrompt();
}

void PlayerDockStation::StepLever() {
  if (Time::timeScale <= 0 || progress_ <= 0) return;
  // A progress of 0.4 stands for 54 degrees. The step that reaches 0 still turns the lever, so it
  // comes fully to rest. Dock sets the progress to 0 as well, but before this runs, so the lever
  // stays pulled while he sits, until ResetSeat.
  if (!seated_ && !holding_)
    progress_ = std::max(progress_ - Time::fixedDeltaTime * decayRate, 0.f);
  lever->SetLocalRotation(Quaternion::Euler({progress_ * kLeverTurn, 0, 0}));
}

// ---- The seat ----------------------------------------------------------------------------------

void PlayerDockStation::Dock() {
  // Ends the hold itself, with the sound, the unlock and the cleared flag; a Release that follows
  // then finds nothing held and repeats none of it.
  SoundEventManager::PostEvent("Lever_Release", lever->gameObject);
  SoundEventManager::PostEvent("Dock");
  HidePrompt();
  const auto player = PlayerCharacter::Instance();
  player->UnlockControl();
  HudManager::Instance()->HideHud(0.5f);
  if (activator) activator->used = true;
  playerAnchor->SetPosition(player->transform->Position());
  // Input and motor stay held from here through the whole seat; Exit gives both back, ReopenViewer
  // only the motor.
  player->inputHandler->inputAllowed = false;
  player->FocusOnTarget(focusDuration, seat, viewPreset);
  player->cameraRig->positionOffset = seatedCameraOffset;  // until he stands up
  player->cameraRig->Refresh();
  player->motor->held = true;
  animator->SetBool("Seated", true);
  seated_ = true;
  holding_ = false;
  progress_ = 0;
  seatStart_ = Time::time;
}

void PlayerDockStation::Update() {
  // What he holds to ride sooner would send him on at once, if he uses things with it, too.
  if (const auto lift = RunFlowController::Instance(); lift && lift->IsActive())
    mustLetGo_ = InputManager::GetButton(InputActionId::GoOn);
  const auto player = PlayerCharacter::Instance();
  // Ends the hold that Enter began: he is taken off the start anchor, and his view is set to the
  // dock point's yaw once more.
  if (releaseTime_ != 0 && Time::time > releaseTime_) {
    releaseTime_ = 0;
    player->transform->SetParent({});  // he may have walked already
    player->cameraRig->SetYaw(dockPoint->EulerAngles().y);
  }
  StepLever();
  if (seated_) StepSeat();
}

// With a seat time of 3 and the other defaults, the anchor follows the seat for 3 seconds, he is
// fixed to it after 0.4, and the fade is asked for after 2.65. Nothing moves him between 3 and
// 3.3, then he stands up.
void PlayerDockStation::StepSeat() {
  const float time = Time::time - seatStart_;
  if (time < seatTime) {
    playerAnchor->SetPositionAndRotation(seat->Position(), seat->Rotation());
    const auto player = PlayerCharacter::Instance();
    if (time > focusDuration) player->TeleportToTransform(playerAnchor, viewPreset);
    if (time > seatTime - fadeDuration) HudManager::Instance()->screenFader->FadeIn(fadeDuration);
  } else if (time > seatTime + standUpWait) {
    StandUp();
  }
}

void PlayerDockStation::StandUp() {
  const auto music = AudioStateController::Instance();
  music->SetPaused(false);
  SoundEventManager::PostEvent("Stand_Up");
  animator->SetTrigger("StandUp");
  animator->SetBool("Seated", false);
  const auto player = PlayerCharacter::Instance();
  player->ReleaseCameraZoom();  // his eye is as high as ever
  // Leaves before a character is assigned, so that the viewer can still offer the choice; Exit
  // isn't reached on this path.
  if (NeedsChoice()) return ReopenViewer();
  if (!player->characterDefinition) {
    // Reached when no choice is due but nobody is set, as in a first run. The catalog must have at
    // least one entry. The name goes to the profile and the run alike, so both agree on who is
    // playing.
    const Ref<ContentCatalog> first = ContentCatalog::GetAll().front();
    SharedHelpers::LogWithPrefix(Text("Goes as ", first->Name()));
    player->AssignProfile(first);
    if (RunRecord* run = SaveManager::CurrentRun())
      run->definitionId = SaveManager::Instance()->profile.lastCharacter = first->Name();
  }
  HudManager::Instance()->ShowHud(0.15f);  // a page that has closed does that by itself
  Exit();
}

// Asks only in a run that has neither a character nor a saved loadout, and after at least one run
// has been played. Without a run or an inventory the answer is no, and StandUp falls back to the
// first character.
bool PlayerDockStation::NeedsChoice() {
  const RunRecord* run = SaveManager::CurrentRun();
  const auto inventory = RunInventory::Instance();
  return !PresentationSequencer::IsSpecialLevelKind() && run && run->definitionId.empty() &&
         !run->loadoutSaved && inventory && inventory->GetRunTally().runsPlayed > 0;
}

void PlayerDockStation::ReopenViewer() {
  PlayerCharacter::Instance()->motor->held = false;
  PlayerCharacter::Instance()->inputHandler->inputAllowed = false;
  // Ends the seated state first, or StepSeat would call StandUp again on the next frame.
  ResetSeat();
  viewer->Activate();
}

// Shared by both ways out of the seat. Clearing the start and the seated flag lets the lever be
// used again, and the activator is no longer marked as used.
void PlayerDockStation::ResetSeat() {
  lever->SetLocalRotation(Quaternion::Identity);  // unseen, ready for the next time
  seated_ = false;
  seatStart_ = 0;
  if (activator) activator->used = false;
  HudManager::Instance()->screenFader->BeginFade();
}

// ---- Into play ---------------------------------------------------------------------------------

void PlayerDockStation::Align() {
  const auto player = PlayerCharacter::Instance();
  player->motor->SetPosition(dockPoint->Position());
  player->transform->SetRotation(dockPoint->Rotation());
}

void PlayerDockStation::Exit() {
  // Full cover before anything moves; ResetSeat then begins the fade from it.
  HudManager::Instance()->screenFader->group->SetAlpha(1);  // what turns now does so unseen
  SetScreenVisible(false);
  ResetSeat();
  const auto player = PlayerCharacter::Instance();
  player->SetControlSuspended(false);
  // The input side gets the dock point's angles as well, before input is allowed again, so that it
  // doesn't start from where he looked in the seat.
  player->hub->Rotation.Set(Vector2(dockPoint->EulerAngles()));
  player->motor->held = false;
  player->inputHandler->inputAllowed = true;
  Enter(true);
}

void PlayerDockStation::Enter(bool hold) {
  Align();
  PlayerCharacter::StationEntered.Raise();
  LevelManager::Instance()->gameplayActive = true;
  const auto player = PlayerCharacter::Instance();
  player->SetupForMode(true);
  SetScreenVisible(false);
  const auto anchor = PlayerStartAnchor::Instance();
  // Parent first, then turn: the anchor carries its children round with it. The second Align puts
  // him at the dock point as it lies after the turn.
  player->transform->SetParent(anchor->transform);
  anchor->TurnAround();
  Align();  // it has carried him round
  player->cameraRig->SnapRotation({0, dockPoint->EulerAngles().y});
  // The setting is added to game time, so it counts as seconds here. Update takes him off the
  // anchor when they are over.
  if (hold) releaseTime_ = Time::time + GameSettings::Instance()->playerHoldHeight;
  player->ForceWeaponsOn();
  player->SetKillHeightBelowRooms();
  if (const auto equipment = ScrollMenuScreen::Instance()) equipment->Close();
  HudManager::Instance()->RefreshItemSlots();
  const bool isIntroduced = !PresentationSequencer::IsSpecialLevelKind();
  if (const auto back = AnimatedHudElement::Instance())
    back->transform->Parent()->gameObject->SetActive(isIntroduced);
  if (isIntroduced) AnimatorBoolSwitch::Instance()->OpenBoth();
}

void PlayerDockStation::ReturnToBase() {
  // Read once at the start, because letting go, putting down and giving back must all follow the
  // same answer.
  const bool givesBack = KitReturn::IsPossible();
  SaveManager::Instance()->MarkRunInProgress();  // what he has changed is his if he leaves now
  LevelManager::Instance()->gameplayActive = false;
  AnimatorBoolSwitch::Instance()->CloseBoth();
  PlayerStartAnchor::Instance()->TurnBack();
  // Drops a release still pending from Enter, which would otherwise detach him and turn his view
  // when he is already back at the base.
  releaseTime_ = 0;
  mustLetGo_ = !givesBack;  // or the button that brought him here would send him off again
  PlayerCharacter::Instance()->PutDown(!givesBack);
  if (givesBack) KitReturn::GiveBack();
  PlayerCharacter::FlowStepReached.Raise();
}

void PlayerDockStation::SetScreenVisible(bool visible) {
  screenContentRoot->gameObject->SetActive(visible);
  if (!visible) return;
  // Before the checks below, so that without a character or a model the screen is empty and
  // doesn't show the one before. Hiding leaves the model in place; the next showing builds it
  // anew.
  HierarchyUtility::DestroyChildren(*screenContentRoot);
  const auto player = PlayerCharacter::Instance();
  Ref<ContentCatalog> character = player->characterDefinition;
  // While nobody is chosen yet, the last character played stands in on the screen; the player
  // himself isn't changed.
  if (!character) character = SaveManager::Instance()->FindLastCharacter();
  if (!character || !character->displayPrefab) return;
  const auto model = Object::Instantiate(character->displayPrefab, screenContentRoot);
  if (const auto slots = model->GetComponentInChildren<WeaponSlotsView>()) slots->ShowEquipped();
}

}  // namespace halvorn
