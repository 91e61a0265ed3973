// The player's modes, what holds him and his eye, and where he is.

#include <algorithm>
#include <limits>

#include "engine/base/Time.h"
#include "engine/input/InputPlayer.h"
#include "engine/physics/CharacterController.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponModel.h"
#include "halvorn/effects/NoiseRings.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/indicators/OffscreenIndicatorManager.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/lighting/beams/VolumetricLightCamera.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/eye/CrosshairOverlay.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/ItemDisplayStand.h"

namespace halvorn {

// ---- Run and base ------------------------------------------------------------------------------

void PlayerCharacter::SetupForMode(bool run, bool force) {
  if (run == runMode && !force) return;
  runMode = run;
  if (run)
    EnterRun();
  else
    EnterBase();
  ApplyModeSettings();
}

void PlayerCharacter::ApplyModeSettings() {
  if (!modeSettingsTarget) return;
  modeSettingsTarget->scattering = runMode ? runModeValueA : baseModeValueA;
  modeSettingsTarget->ambientIntensity = runMode ? runModeValueB : baseModeValueB;
}

void PlayerCharacter::SetPresenceObjectActive(bool active) {
  if (presenceObject) presenceObject->SetActive(active);
}

void PlayerCharacter::EnterRun() {
  motor->Controller()->stepOffset = GameSettings::Instance()->runModeStepOffset;
  if (!characterDefinition) {
    const auto saves = SaveManager::Instance();
    const auto chosen = saves ? saves->FindRunDefinition() : nullptr;
    AssignProfile(chosen ? chosen : ContentCatalog::GetAll().front());
  }
  FirstEncounterTracker::MarkSeen("Run");
  SetPresenceObjectActive(false);
  TakeLoadout();
  SetTool(characterDefinition->movementModifier);
  motor->SetProfileActive(PlayerState::kBase, false);
  if (const auto hud = HudManager::Instance()) hud->ShowCaptionGroupSlow();
  if (const auto marks = OffscreenIndicatorManager::Instance()) marks->UseInsetLayout();
  if (std::exchange(rerollStandsRequested, false)) RerollStands();
}

void PlayerCharacter::EnterBase() {
  motor->Controller()->stepOffset = GameSettings::Instance()->baseModeStepOffset;
  if (const auto hud = HudManager::Instance()) hud->ClearCaptionGroup();
  if (const auto marks = OffscreenIndicatorManager::Instance()) marks->UseFullLayout();
  motor->SetProfileActive(PlayerState::kBase, true);
  RebuildItemSlots();
  for (const auto& slot : GetOwnSequence()) slot->SpawnHeldModel();
  if (toolHolder && toolHolder->HeldTool()) toolHolder->HeldTool()->ApplyToPlayer();
  DisableWeapons();
  hoverReplacesJump = true;  // nobody jumps there
  keepDefaultJumpLimit = true;
}

/// What he has already shall not be offered to him.
void PlayerCharacter::RerollStands() {
  const auto reroll = [](ItemDisplayStand& stand) {
    stand.ResetVisible();
    stand.RollItem();
  };
  if (const auto anchor = PlayerStartAnchor::Instance())
    for (const auto& stand : anchor->GetComponentsInChildren<ItemDisplayStand>()) reroll(*stand);
  const auto& own = characterDefinition->startingItems;
  for (ItemDisplayStand& stand : Alive(LevelManager::Instance()->itemStands))
    if (stand.weapon && std::count(own.begin(), own.end(), stand.weapon)) reroll(stand);
}

void PlayerCharacter::AssignProfile(Ref<ContentCatalog> character) {
  characterDefinition = character;
  damageHandler->maxHealth = character->hitPoints;
  damageHandler->HealToFull();
  motor->speedScale = character->speedMultiplier;
}

void PlayerCharacter::HaltMotion() {
  hub->MotorThrottle.Set(Vector3::Zero);
  hub->Jump.Deactivate();
  hub->Stop.Send();
}

void PlayerCharacter::SetActiveState(bool out) {
  if (out == outOfPlay) return;
  if (out && !runMode) return Log::Error("Who is in no level can't be taken out of it", this);
  if (out) HaltMotion();
  if (rigState_ != PlayerState::kDefault) hub->Broadcast(rigState_, !out);
  hub->Broadcast(PlayerState::kOutOfPlay, out);
  if (const auto music = AudioStateController::Instance())
    out ? music->SetStateAndPostB() : music->SetStateAndPostA();
  if (out) {
    RepressHeldTriggers();
    DisableWeapons();
  }
  outOfPlay = out;
  motor->gravityOff = IsHeldUp();
  const auto base = PlayerStartAnchor::Instance();
  const auto level = LevelManager::Instance();
  SetPresenceObjectActive(!out && base && base->showsPresence && level && level->timeRunning);
  RefreshCrosshairHidden();
}

void PlayerCharacter::SetRigState(std::string_view name) {
  if (name == rigState_) return;
  if (rigState_ != PlayerState::kDefault) hub->Broadcast(rigState_, false);
  rigState_ = name;
  hub->Broadcast(rigState_, true);
}

// ---- The end of a level ------------------------------------------------------------------------

void PlayerCharacter::TearDownRunEnd() {
  if (IsDead()) damageHandler->ResetHealth();
  RemoveSpentConsumables();
  if (LevelManager::Instance()->levelCleared) {
    constexpr float kRested = 0.5f;  // of his health, at least, with which he begins the next level
    damageHandler->health = std::max(damageHandler->health, kRested * damageHandler->maxHealth);
    ItemPoolManager::BuildOwnedRecords();
  }
  RunResultsPresenter::MovePlayerToStandPoint();
  AssignDefaultSlotItems();
  SetupForMode(false, true);
  SetActiveState(false);
  DisableWeapons();
  if (const auto music = AudioStateController::Instance()) {
    music->PlayEndMusic();
    music->StopAndPause();
  }
  DropCarriedItems();
  SetControlSuspended(false);
  flaggedItemCount = 0;
  ReturnedToBase.Raise();
  if (const auto hud = HudManager::Instance()) hud->ShowPanelB(0.5f);  // it went with the picture
  pendingOutcome = true;
  StartCoroutine(BeginAnew());
}

/// A new player takes his place. Only who has won keeps his character and his wounds.
Routine PlayerCharacter::BeginAnew() {
  co_await NextFrame();
  const auto level = LevelManager::Instance();
  const bool goesOn = level && level->levelCleared;
  const auto character = characterDefinition;
  const float health = damageHandler->health;
  DestroyImmediate(gameObject);
  // Levels come and go; he belongs to the scene of the base.
  if (const auto anchor = PlayerStartAnchor::Instance())
    SceneManager::SetActiveScene(anchor->gameObject->GetScene());
  Instantiate(GameSettings::Instance()->playerPrefab);
  Instance()->runMode = false;
  if (!goesOn || !character) co_return;
  Instance()->AssignProfile(character);
  Instance()->damageHandler->health = health;
}

// ---- What holds him ----------------------------------------------------------------------------

/// Everything that holds him counts by itself: he is free when the last of them lets go.
void PlayerCharacter::RefreshControl() {
  const bool hasHisEye = !suspended_ && !cameraDetached;
  const bool canLook = hasHisEye && !menuOpen_ && !viewHeld_;
  cameraRig->resting = !hasHisEye;
  cameraRig->inputLocked = !canLook;
  hub->InputAllowed.Set(canLook && !controlLocked_ && !motor->held && !IsDead());
}

void PlayerCharacter::LockControl() {
  if (std::exchange(controlLocked_, true)) return;
  motor->SetProfileActive(PlayerState::kLocked, true);
  HaltMotion();
  RefreshControl();
  if (weaponsDisabled) return;
  weaponsDisabledByLock_ = true;
  DisableWeapons();
}

void PlayerCharacter::UnlockControl() {
  if (!std::exchange(controlLocked_, false)) return;
  motor->SetProfileActive(PlayerState::kLocked, false);
  RefreshControl();
  if (std::exchange(weaponsDisabledByLock_, false)) EnableWeapons();
}

void PlayerCharacter::SetControlSuspended(bool suspended) {
  suspended_ = suspended;
  RefreshControl();
  if (!suspended) return;
  DisableWeapons();
  HaltMotion();
}

void PlayerCharacter::SetMenuOpen(bool open) {
  menuOpen_ = open;
  RefreshControl();
  if (const auto pause = PauseController::Instance())
    open ? pause->AddPauser(this) : pause->RemovePauser(this);
  if (!open) RepressHeldTriggers();
}

// ---- His eye -----------------------------------------------------------------------------------

void PlayerCharacter::SetCameraDetached(bool detached) {
  cameraDetached = detached;
  RefreshControl();
}

void PlayerCharacter::RefreshCrosshairHidden() {
  if (!crosshair) return;
  crosshair->crosshairHidden = outOfPlay || !runMode || viewLocked || !MenuPage::IsAtRoot() ||
                               CheatCommands::hudHidden || !SaveManager::Options().showCrosshair;
}

void PlayerCharacter::SetViewLocked(bool locked) {
  viewLocked = locked;
  ApplyViewLock(locked);
}

void PlayerCharacter::ApplyViewLock(bool locked) {
  viewHeld_ = locked;
  RefreshControl();
  const Vector3 angles = cameraRig->EulerAngles();  // something else may have turned it
  cameraRig->SetRotation({angles.x, angles.y});
  if (locked)
    HaltMotion();
  else
    RepressHeldTriggers();
}

void PlayerCharacter::InvokeAfterDelay(float seconds) {
  StartCoroutine(SceneObjectUtility::DelayedBoolCallRoutine(
      Bind<&PlayerCharacter::SetViewLocked>(this), false, seconds));
}

void PlayerCharacter::FocusOnTargetQuiet(float seconds, Ref<Transform> target,
                                         Ref<Transform> look) {
  StartCoroutine(
      TweenUtility::PositionRoutine(this, target, false, seconds, {}, Easing::InOutCubic));
  if (look)
    StartCoroutine(TweenUtility::RotateSlerpRoutine(this, look->Rotation(), false, seconds,
                                                    Easing::InOutCubic));
}

void PlayerCharacter::FocusOnTarget(float seconds, Ref<Transform> target, Ref<Transform> look) {
  FocusOnTargetQuiet(seconds, target, look);
  ApplyViewPreset(PlayerState::kSeated);
}

void PlayerCharacter::FocusOnTargetAndLock(float seconds, Ref<Transform> target,
                                           Ref<Transform> look) {
  FocusOnTargetQuiet(seconds, target, look);
  ApplyViewPresetB();
  SetViewLocked(true);
}

void PlayerCharacter::ApplyViewPreset(std::string_view name) {
  zoomPreset_ = name;
  cameraRig->SetProfileActive(name, true);
  cameraRig->fieldOfViewOverride = true;
  cameraRig->Zoom();
}
void PlayerCharacter::ApplyViewPresetA() { ApplyViewPreset(PlayerState::kPresented); }
void PlayerCharacter::ApplyViewPresetB() { ApplyViewPreset(PlayerState::kBeforeBoard); }

void PlayerCharacter::OverrideCameraZoom(float seconds, float fieldOfView) {
  cameraRig->fieldOfView = fieldOfView;
  cameraRig->zoomDuration = seconds;
  cameraRig->fieldOfViewOverride = true;
  cameraRig->Zoom();
}

void PlayerCharacter::ReleaseCameraZoom() {
  if (zoomPreset_.empty())
    cameraRig->ReloadParameters();
  else
    cameraRig->SetProfileActive(std::exchange(zoomPreset_, {}), false);
  cameraRig->fieldOfViewOverride = false;
  cameraRig->Zoom();
}

// ---- Where he is -------------------------------------------------------------------------------

void PlayerCharacter::MoveToPosition(Vector3 position) {
  motor->SetPosition(position);
  // What he holds doesn't swing after him over that way.
  for (const auto& weapon : GetComponentsInChildren<FirstPersonWeaponModel>())
    weapon->SnapSprings(1, 1, 0.3f, 0.3f);
  UpdateCurrentArea();
  if (const auto level = LevelManager::Instance()) {
    level->sleepOtherRooms = true;  // nobody sees what he has left behind
    level->UpdateRoomActivation();
    level->refreshActivation = true;
  }
  StopCoroutine(teleportEffect_);
  teleportEffect_ = StartCoroutine(BlurWhileTeleporting());
  protectedUntil = Time::time + teleportRecoverTime;  // he doesn't see yet who waits there
}

Routine PlayerCharacter::BlurWhileTeleporting() {
  const auto picture = ScreenFeedback::Instance();
  if (!picture) co_return;
  TweenUtility::FadePostEffectA(picture->feedbackVolume, teleportFlashTime, 20);
  co_await Seconds(teleportFlashTime);
  TweenUtility::FadePostEffectA(picture->feedbackVolume, teleportRecoverTime, 1);
}

void PlayerCharacter::TeleportToTransform(Ref<Transform> target, Ref<Transform> look) {
  motor->SetPosition(target->Position());
  transform->SetRotation(target->Rotation());
  if (!look) return;
  const Vector3 angles = look->EulerAngles();
  cameraRig->SnapRotation({angles.x, angles.y});
}

/// Somebody is after him and sees him or is near, or has just hurt him. Who sleeps in his room, or
/// looks for him elsewhere, leaves the music calm.
static bool IsFought(const PlayerCharacter& player) {
  constexpr float kFelt = 4, kNear = 12;  // seconds, metres
  const float lastHit = player.damageHandler ? player.damageHandler->lastHitTime : 0;
  if (lastHit > 0 && Time::time - lastHit < kFelt) return true;
  const auto level = LevelManager::Instance();
  if (!level || !LevelManager::CanAct()) return false;
  const Vector3 place = player.transform->Position();
  for (const StunnableBody& other : Alive(level->allBodies)) {
    const auto& eyes = other.tracker;  // asleep they may still hold on to whom they saw last
    if (eyes && eyes->HasTarget() && other.IsAlive() && !other.isStunned && !other.isAsleep &&
        eyes->CurrentTarget() == player.gameObject &&
        (eyes->hasSight || Vector3::Distance(other.transform->Position(), place) < kNear))
      return true;
  }
  return false;
}

void PlayerCharacter::UpdateCurrentArea() {
  const auto before = std::exchange(currentArea, nullptr);
  const auto music = AudioStateController::Instance();
  if (outOfPlay && music) music->ScheduleStateRestore();
  if (outOfPlay || cameraDetached) return;
  currentArea = RoomArea::FindContaining(transform);
  const auto room = GetCurrentRoom();
  const auto alert = LevelAlertManager::Instance();
  const bool isAlert = alert && alert->alertEndTime > Time::time;  // not one just called off
  if (isAlert && music) music->ApplyStateNow();
  if (room && currentArea != before) room->MarkEntered();

  if (!music || isAlert || Time::unscaledTime < nextDangerCheck_) return;
  nextDangerCheck_ = Time::unscaledTime + 1;
  IsFought(*this) ? music->ApplyStateNow() : music->ScheduleStateRestore();
}

bool PlayerCharacter::IsInCurrentArea(Ref<GameObject> object) const {
  if (outOfPlay) return false;
  const auto level = LevelManager::Instance();
  if (!currentArea) return level && level->levelRooms.empty();  // all is one place
  return currentArea->ContainsGameObject(object);
}

bool PlayerCharacter::ContainsObject(Ref<Component> component) {
  const auto player = Instance();
  return player && component && player->IsInCurrentArea(component->gameObject);
}

Ref<Room> PlayerCharacter::GetCurrentRoom() const { return dynamic_cast<Room*>(currentArea.Get()); }

bool PlayerCharacter::IsCurrentAreaOfKind() const {
  return dynamic_cast<PlayerStartAnchor*>(currentArea.Get());
}

void PlayerCharacter::SetKillHeightBelowRooms() {
  ClearKillHeight();
  const auto level = LevelManager::Instance();
  if (!level || level->levelRooms.empty()) return;
  float lowest = std::numeric_limits<float>::max();
  for (const Room& room : Alive(level->levelRooms))
    lowest = std::min(lowest, room.transform->Position().y);
  killHeight_ = lowest - 80;
}

void PlayerCharacter::ClearKillHeight() { killHeight_ = std::numeric_limits<float>::lowest(); }

// ---- What others notice ------------------------------------------------------------------------

void PlayerCharacter::ShowThrottledNotice() {
  const double now = Time::unscaledTime;
  if (nextNoticeTime_ > now) return;
  nextNoticeTime_ = now + 3;
  if (const auto hud = HudManager::Instance())
    hud->SpawnUiElement(Localizer::Translate("It throws your shots back", "Notices"), false, 2.5f,
                        false);
}

void PlayerCharacter::PlayHurtFeedback() {
  if (!hurtSoundEvent.empty()) SoundEventManager::PostEvent(hurtSoundEvent, gameObject);
}

void PlayerCharacter::Vibrate(float strength, float seconds) {
  if (!SaveManager::Options().vibration) return;
  for (int motor : {0, 1}) InputManager::Player()->SetVibration(motor, strength, seconds);
}

float PlayerCharacter::NoiseFactor() const { return std::clamp(1 - noiseReduction, 0.f, 4.f); }

void PlayerCharacter::MakeNoise(float radius) {
  if (noiseSuppressed) return;
  radius *= NoiseFactor();
  if (const auto ring = NoiseRingIndicator::Instance()) ring->Show(radius);
  StunnableBody::AlertActorsWithin(body, radius);
}

void PlayerCharacter::SpawnLinkedObject(float radius) {
  if (const auto ring = noiseMarkerPrefab ? Instantiate(noiseMarkerPrefab, transform->Position(),
                                                        Quaternion::Identity)
                                          : nullptr)
    ring->GetComponent<NoiseRingPulse>()->SetAmount(radius, true);
  StunnableBody::AlertActorsWithin(body, radius);
}

void PlayerCharacter::PushAlongFacing(float force) {
  AddToThrottle(cameraRig->transform->Forward() * (force / Time::timeScale));
}

void PlayerCharacter::AddToThrottle(Vector3 push) {
  hub->MotorThrottle.Set(hub->MotorThrottle.Get() + push);
}

void PlayerCharacter::SetThrottleLift(float force) {
  const Vector3 throttle = hub->MotorThrottle.Get();
  hub->MotorThrottle.Set({throttle.x, force / Time::timeScale, throttle.z});
}

}  // namespace halvorn
