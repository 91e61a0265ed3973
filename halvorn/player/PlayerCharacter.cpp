/*
 * Carries the player from waking to destruction and runs his frame. Awake gathers the parts of the
 * rig, Start fills his slots and joins the hub, and the first Update sets up the mode, so code
 * that needs the finished player has to wait for HasStarted. After that Update refreshes what is
 * true in this frame, FixedUpdate turns it into movement, and LateUpdate settles what the
 * surroundings have asked for. LevelStarted brings the run's record up to date and starts the
 * clock, while a pending outcome sends a newly made player to the results board instead.
 */
#include "halvorn/player/PlayerCharacter.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/services/Console.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/lighting/beams/VolumetricLightCamera.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/input/InputSensitivityScaler.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/body/AnimationSoundRelay.h"
#include "halvorn/player/eye/CrosshairOverlay.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"
#include "halvorn/start/PauseController.h"

namespace halvorn {

DESCRIBE(PlayerCharacter,
         FIELDS(runMode, jumpGraceTime, bonusJumps, energy, hoverDrainRate, groundedRechargeRate,
                airborneRechargeRate, verticalFlySpeed, dashForce, dashCooldown, dashGlideWindow,
                suppressDashGlide, dashEnergyCost, jetEffectEnabled, hoverStartSound,
                hoverStopSound, hurtSoundEvent, noiseMarkerPrefab, presenceObject, jetEffectRoot,
                noiseReduction, viewModelHolder, mainCamera, overlayCamera, teleportFlashTime,
                teleportRecoverTime, lastStandFeedbackScale, modeSettingsTarget, runModeValueA,
                baseModeValueA, runModeValueB, baseModeValueB),
         CALLS(CanStart_Jump, OnStart_Jump, CanStart_AirJump, OnEvent_FallImpact),
         MUST_HAVE(viewModelHolder))

// ---- Life --------------------------------------------------------------------------------------

void PlayerCharacter::Awake() {
  SingletonBehaviour::Awake();
  InputSensitivityScaler::host = this;
  InputSensitivityScaler::ApplyFromOptions();
  hub = GetComponent<PlayerAbilityHub>();
  motor = GetComponent<FirstPersonMotor>();
  damageHandler = GetComponent<PlayerDamageHandler>();
  cameraRig = GetComponentInChildren<FirstPersonCameraRig>();
  inputHandler = GetComponentInChildren<FirstPersonInputHandler>();
  crosshair = GetComponentInChildren<CrosshairOverlay>();
  soundRelay = GetComponentInChildren<AnimationSoundRelay>();
  jumpAbility = GetComponentInChildren<JumpAbility>();
  body = GetComponent<StunnableBody>();
  // Before the first jump, or jumpAbility would count with a limit of its own.
  if (jumpAbility) jumpAbility->jumpLimit = bonusJumps;
  if (body) body->isPlayerBody = true;
  // What he wakes with counts as full, so energy must hold its starting value by now.
  maxEnergy = energy;

  if (const auto captions = OverlayCaptionPanel::Instance()) captions->ResetPanels();
  if (const auto music = AudioStateController::Instance()) music->PlayEndMusic();
  LevelStarted.AddListener(Bind<&PlayerCharacter::OnLevelStarted>(this));
  LevelEnded.AddListener(Bind<&PlayerCharacter::PostItemSounds>(this));
  // Listeners can use the parts found above, but Start hasn't run yet and his slots aren't
  // rebuilt.
  PlayerCreated.Raise();
  if (RunResultsPresenter::Instance()) RunResultsPresenter::MovePlayerToStandPoint();
}

void PlayerCharacter::Start() {
  RebuildItemSlots();
  flight_.Start();
  hub->Register(this);
  // Also works out for the first time whether he may look and move, which needs the hub, motor and
  // camera rig from Awake.
  SetMenuOpen(false);
  if (const auto console = Console::Instance()) {
    console->Opened.Add(Bind<&PlayerCharacter::OnConsoleOpened>(this));
    console->Closed.Add(Bind<&PlayerCharacter::OnConsoleClosed>(this));
  }
  const auto music = AudioStateController::Instance();
  // The flag is static and so outlives the player who set it off. It stays set until
  // PresentRunOutcome has waited a frame, and whoever reads it before then still sees it.
  if (*pendingOutcome) {
    if (music) music->StopAndPause();
    StartCoroutine(PresentRunOutcome());
  }
  if (music && RunResultsPresenter::Instance()) music->PlayMusicAndReset();
}

void PlayerCharacter::OnConsoleOpened() {
  // The console pauses under its own name and an open menu under the player's, so closing one
  // doesn't take away the entry of the other.
  PauseController::Instance()->AddPauser(Console::Instance());
}
void PlayerCharacter::OnConsoleClosed() {
  PauseController::Instance()->RemovePauser(Console::Instance());
}

/// A level has ended, and this is the player who stands before the board.
Routine PlayerCharacter::PresentRunOutcome() {
  co_await NextFrame();
  pendingOutcome = false;
  PlayerStartAnchor::Instance()->TurnBack();
  RunResultsPresenter::Instance()->FocusPlayerOnBoard(0.05f);
  // A cleared level goes to the end sequence and leaves here; otherwise he gets the choices on the
  // board.
  if (LevelManager::Instance()->levelCleared) {
    RunEndSequence::Instance()->Begin();
    co_return;
  }
  RunResultsPresenter::Instance()->ShowOutcome(RunResultsPresenter::Outcome::Choices);
  RunFlowController::Instance()->StartSequence();
}

void PlayerCharacter::OnLevelStarted() {
  const auto lift = RunFlowController::Instance();
  // While the lift is active none of the level's start happens: no record, no clock, no effects.
  if (lift && lift->IsActive()) return;
  LinkNearestDevice();
  // Without a run there is nothing to record, but the clock and the start effects still follow.
  // The health sample is taken before those effects are applied.
  if (RunRecord* run = SaveManager::CurrentRun()) {
    run->kitReceipt = {};
    run->kitsBought.clear();
    run->statistics.AddSample(damageHandler->health);
    SaveManager::Instance()->MarkRunInProgress();  // however he leaves, he comes back like this
    run->itemsBefore = run->items;
  }
  LevelManager::Instance()->timeRunning = true;
  ApplyLevelStartEffects();
  RunModifierDispatcher::ForwardZoneEntered();
  if (!PresentationSequencer::IsTeaching())  // the same, step by step
    FirstEncounterTracker::Mention(CaptionSettings::Instance()->levelBegun, true);
}

// ---- Each frame --------------------------------------------------------------------------------

void PlayerCharacter::Update() {
  // Forced, because runMode already has the value asked for and SetupForMode would otherwise see
  // nothing to do.
  if (!std::exchange(started_, true)) SetupForMode(runMode, true);
  // Worked out once, so that all who ask during the frame get the same answer. At exactly
  // protectedUntil the protection is over.
  isProtected = Time::time < protectedUntil;
  RefreshCrosshairHidden();
  CrosshairOverlay::ResetColor();
  lastStand_.Update(*this);
  UpdateCurrentArea();
  fightMusic_.Update(*this);
  UpdateAim();
  if (runMode) flight_.Update();
  const bool isDead = IsDead();
  // Acts just on the change: dying hides the weapons, and coming back to life shows them unless
  // they are disabled for another reason.
  if (std::exchange(seenDead_, isDead) != isDead) ShowWeapons(!isDead && !weaponsDisabled);
  // The dead don't fall out of play, and their time isn't counted as play time.
  if (isDead) return;

  const Vector3 velocity = motor->Velocity();
  // The square of 0.1 metres a second; a slower velocity gives no dependable direction to face.
  if (jetEffectRoot && velocity.SqrMagnitude() > 0.01f)
    jetEffectRoot->transform->SetRotation(Quaternion::LookRotation(velocity));
  // Here true means out of play. The check of outOfPlay keeps it from happening again in the next
  // frame, and without a kill height the limit is the lowest float, which nobody falls below.
  if (!outOfPlay && IsFarBelow(transform->Position()) && LevelManager::CanAct())
    SetActiveState(true);
  PlaceViewModel();
  CountPlayTime();
}

void PlayerCharacter::FixedUpdate() {
  const bool isFree = !IsDead() && !controlLocked_;
  // Hover is updated even while he is held or dead, with false, so that it learns that input has
  // ended.
  flight_.UpdateHover(isFree && hub->InputAllowed.Get());
  // Cleared in each physics step, so a push added to the throttle while he is held doesn't carry
  // him off afterwards.
  if (!isFree) return hub->MotorThrottle.Set(Vector3::Zero);
  flight_.Fly();
  // Written anew in each step of a run, so a speedScale set elsewhere doesn't last while he has a
  // character.
  if (runMode && characterDefinition) motor->speedScale = characterDefinition->speedMultiplier;
}

/// He aims while he holds something back that flies when he lets go.
void PlayerCharacter::UpdateAim() {
  const bool draws = std::any_of(equipSlots.begin(), equipSlots.end(), [](const auto& slot) {
    const auto weapon = slot && slot->triggerHeld ? slot->HeldWeapon() : nullptr;
    return weapon && weapon->fireOnRelease;
  });
  // An Aim that something else has begun is ended here too, unless he is drawing. If the hub
  // refuses, it is asked again in the next frame.
  if (draws && !hub->Aim.IsActive())
    hub->Aim.TryActivate();
  else if (!draws && hub->Aim.IsActive())
    hub->Aim.TryDeactivate();
}

/// He may leave in the middle of a fight, and the sound outlives him.
void PlayerCharacter::OnDestroy() {
  SingletonBehaviour::OnDestroy();
  const auto music = AudioStateController::Instance();
  if (!music) return;
  // The next player starts with areaEffectApplied_ and outOfPlay false and would see no change to
  // report, so what this one has switched on must be undone here.
  music->EndLastChance();
  music->EndFight();
  if (areaEffectApplied_) music->SetInside(false);
  if (outOfPlay) music->EnterPlay();
}

/// What he holds stays about as large in the picture, however wide he sees, and at its lower edge.
void PlayerCharacter::PlaceViewModel() {
  if (!viewModelHolder) return;
  const float degrees = SaveManager::Options().fieldOfView;
  constexpr float kHeld = 0.56f;  // metres ahead, where his hands are
  constexpr float kWide = 90;     // degrees; from there on a straight line would end in his eye
  // Falls by 0.01 for each degree: 0.25 at 60, 0.15 at 70, -0.05 at 90. Exactly 80 has its own
  // value, 0.07 instead of 0.05.
  float z = degrees == 80 ? 0.07f : 0.25f - (std::min(degrees, kWide) - 60) * 0.01f;
  // Keeps distance times the tangent of half the angle constant, and with it the size in the
  // picture. At 90 the tangent is 1 and z stays -0.05, so there is no jump; at 100 it is about
  // 0.51 / 1.19 - 0.56 = -0.13.
  if (degrees > kWide) z = (kHeld + z) / std::tan(degrees / 2 * Mathf::kDeg2Rad) - kHeld;
  // 0 at 16:9 and wider. At 4:3 it is 1.78 / 1.33 - 1 = 0.33, which lowers his hands by about
  // 0.09.
  const float narrow = mainCamera ? Mathf::Max(0.f, 16 / 9.f / mainCamera->aspect() - 1) : 0;
  constexpr float kOut = 0.55f;  // metres, out of the picture
  const Vector3 place{0, -0.26f * narrow - kOut * handsLowered, z};
  if (viewModelHolder->LocalPosition() != place) viewModelHolder->SetLocalPosition(place);
}

void PlayerCharacter::CountPlayTime() {
  const auto saves = SaveManager::Instance();
  if (!saves || Time::timeScale == 0) return;  // whoever has paused may be away for hours
  // Unscaled, so a second in slow motion counts as a full second.
  saves->profile.playTime += Time::unscaledDeltaTime;
  saves->profile.currentRun.playTime += Time::unscaledDeltaTime;
}

void PlayerCharacter::LateUpdate() {
  // Copied late in the frame, after Update may have changed the zoom, so that both cameras draw
  // with the same angle.
  if (mainCamera && overlayCamera) overlayCamera->fieldOfView = mainCamera->fieldOfView;
  // Taken and cleared at once: whatever he stands in must ask again in each frame, and one frame
  // without a request ends the effect.
  const bool isInArea = std::exchange(areaEffectRequested, false);
  // Stores the new state and compares it with the old one, so sound and picture hear of entering
  // and leaving, not of the frames between.
  if (isInArea == std::exchange(areaEffectApplied_, isInArea)) return;
  if (const auto sound = AudioStateController::Instance()) sound->SetInside(isInArea);
  const auto picture = ScreenFeedback::Instance();
  if (!picture) return;
  if (isInArea)
    picture->HoldTint(*this, false);
  else
    picture->EndTint(*this);
}

/// Shots that he walks into hit him, too.
void PlayerCharacter::OnControllerColliderHit(const ControllerColliderHit& hit) {
  if (!hit.rigidbody) return;
  // Looked up at the root, since the collider he touches may belong to a child of the shot.
  const auto shot = hit.collider->transform->Root()->GetComponent<Projectile>();
  // The normal points from the shot towards him. For the shot he is the surface that was struck,
  // so it is turned round.
  if (shot && !shot->ignoresPlayer)
    shot->HandleHit(*gameObject, *hit.collider, -hit.normal, hit.point);
}

// ---- How he is ---------------------------------------------------------------------------------

Ref<PlayerCharacter> PlayerCharacter::WhoseBody(const Collider& touching) {
  const bool isBody = touching.gameObject->layer == Layer::Player && !touching.IsTrigger();
  return isBody ? touching.GetComponentInParent<PlayerCharacter>() : nullptr;
}

bool PlayerCharacter::IsDead() const { return hub->Dead.IsActive(); }

float PlayerCharacter::HealthFraction() const {
  return damageHandler ? std::max(damageHandler->HealthFraction(), 0.f) : 1;
}

bool PlayerCharacter::IsInputPaused() const { return hub->Paused.Get(); }

bool PlayerCharacter::CanAct() const {
  return !outOfPlay && !hoverReplacesJump && !IsControlLocked() && !IsDead() &&
         !LevelManager::IsLevelOver();
}

int PlayerCharacter::GetJumpsAvailable() const {
  // Out of play the full number is reported, whatever he has used up. Otherwise the ground is
  // worth one: with one jump remaining he has 2 standing and 1 in the air.
  if (outOfPlay) return bonusJumps + 1;
  return (motor->Grounded() ? 1 : 0) + jumpAbility->RemainingJumps();
}

bool PlayerCharacter::IsThrottleMoving() const {
  const Vector3 throttle = hub->MotorThrottle.Get();
  // Height is left out, or an upward push would count as walking.
  return std::hypot(throttle.x, throttle.z) > 0.1f;
}

float PlayerCharacter::SpeedAlong(Vector3 way) const {
  constexpr float kMost = 12;  // a dash is quicker, but only for a moment
  // The way must have length 1. Moving against it gives 0 rather than a negative speed, and 20
  // metres a second along it gives 12.
  return std::clamp(Vector3::Dot(motor->Velocity(), way), 0.f, kMost);
}

Ref<Rigidbody> PlayerCharacter::Lift() const {
  const auto floor = hub->Platform.Get();
  return floor ? floor->GetComponent<Rigidbody>() : nullptr;
}

Vector3 PlayerCharacter::LiftVelocity() const {
  const auto lift = Lift();
  // Taken at his place because a turning floor is faster further out: at one radian a second, 2
  // metres from the axis, it moves at 2 metres a second.
  return lift ? lift->GetPointVelocity(transform->Position()) : Vector3::Zero;
}

bool PlayerCharacter::IsDashCoolingDown() const { return dashReadyTime > Time::time; }

void PlayerCharacter::OnStart_Jump() {
  if (body) body->AlertNearby();
}

/// As hard as the ground feels: a tenth is a jump, a third a fall from the next storey.
void PlayerCharacter::OnEvent_FallImpact(float speed) { Vibrate(std::min(speed * 3, 1.f), 0.12f); }

}  // namespace halvorn
