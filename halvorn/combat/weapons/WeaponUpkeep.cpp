// The trigger, and what goes on in a weapon between its shots.
#include "engine/base/Time.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/gadgets/CloakField.h"
#include "halvorn/combat/weapons/ContactDamageZone.h"
#include "halvorn/combat/weapons/ReturningThrownWeapon.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponRig.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponShooter.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/combat/weapons/view/Unfolding.h"
#include "halvorn/core/InputService.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/eye/CrosshairOverlay.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

// ---- The trigger -------------------------------------------------------------------------------

/// Time stands, or is about to: whoever holds a trigger goes on holding it.
static bool IsPaused() {
  const auto hud = HudManager::Instance();
  return Time::timeScale == 0 || (hud && hud->pausePage.IsCurrent());
}

/// Also as he hangs from an edge, where he needs help most.
bool WeaponController::MayPlayerAct() const {
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  return !IsPaused() && LevelManager::CanAct() && !player.IsDead() &&
         !player.cameraRig->inputLocked && !player.IsControlLocked() &&
         !HudManager::IsInputBlocked();
}

bool WeaponController::MayPlayerFire() const {
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  return MayPlayerAct() && player.hub->InputAllowed.Get() && !player.weaponsDisabled &&
         !player.outOfPlay;
}

/// Another weapon wants to be alone, or his hands are needed elsewhere.
bool WeaponController::IsPutAway() const {
  return weaponRig && !weaponRig->WeaponModel()->IsViewModelVisible();
}

void WeaponController::Update() {
  if (isPlayer_ && IsWeaponMode() && !IsWeaponEmpty()) ReadButton();
  if (isPlayer_ && kind == WeaponSlotKind::Gadget && MayPlayerAct() &&
      InputService::GetButtonDown(fireActionName))
    UseGadget();
  LetRipeShotGo();
  if (isPlayer_ && heat_.spread > 0) CrosshairOverlay::Widen(WidestStray() * heat_.spread);
  if (firingObject_) firingObject_->transform->SetLocalRotation(Quaternion::Identity);
  const auto weapon = HeldWeapon();
  // After the button: who has pulled again meanwhile goes on with it.
  if (Time::time > firingObjectHideTime_) HideFiringObject();
  if (isPlayer_ && IsInOwnBlast()) CrosshairOverlay::Warn();
  if (hudPanel && IsWeaponMode() && weapon && (thrown_ || !weapon->ShowsAmmo()) &&
      (nextFireTime > Time::time || hudPanel->GetLinkedValue() < 1))
    RefreshHud();  // shows how it gets ready again
  else if (showsWaitingShot_ != bool(detonatable_.Target()))
    RefreshHud();
}

void WeaponController::ReadButton() {
  if (IsPaused()) return;
  const bool wasHeld = std::exchange(triggerHeld, false);
  if (!MayPlayerFire()) {
    earlyClick_.Forget();
    if (wasHeld) DropTrigger();
    return;
  }
  const bool isHeld = InputService::GetButton(fireActionName) || scriptTriggerHeld;
  const bool isPressed =
      InputService::GetButtonDown(fireActionName) || (scriptTriggerHeld && !wasHeld);
  if (pulledForLast_) {
    pulledForLast_ = isHeld && !isPressed;
    // Or what he has just taken would fly as he lets go.
    if (HeldWeapon()->fireOnRelease && pulledForLast_) return;
  }
  if (const auto cloak = CloakField::Current(); cloak && isHeld)
    cloak->DropCloak();  // before the shot, which others shall hear
  ReadClick(isPressed, isHeld);
  if (isHeld) HoldTrigger();
  const bool isLetGo = InputService::GetButtonUp(fireActionName);
  if (wasHeld && isLetGo && !isHeld) FireWhatWasDue();
  // He may also have let go of it behind a page, or of a button on that page.
  const bool wasPulled = wasHeld || isPressed;
  if (wasPulled && (isLetGo || !isHeld)) ReleaseTrigger();
}

/// Before he let go, within this frame: who taps on a slow computer would lose every fourth shot.
void WeaponController::FireWhatWasDue() {
  const auto weapon = HeldWeapon();
  const bool isOfThisFrame = nextFireTime > Time::time - Time::deltaTime;
  if (weapon && weapon->automatic && isOfThisFrame) CatchUp(*weapon);
}

void WeaponController::ReadClick(bool isPressed, bool isHeld) {
  const bool mustWait = nextFireTime > Time::time || MustRest() || StandsBack();
  if (isPressed) {
    const bool isForLastShot = detonatable_.Target() || (thrown_ && thrown_->IsOut());
    mustWait && !isForLastShot ? earlyClick_.Remember() : earlyClick_.Forget();
    PressTrigger();
  } else if (!mustWait && earlyClick_.Take()) {
    const auto weapon = HeldWeapon();
    if (weapon && weapon->automatic && !isHeld) return HoldTrigger();  // for this frame
    PressTrigger();
    if (weapon && !isHeld) Interrupt(*weapon);
  }
}

/// He draws back what he throws as he lets go.
static void DrawBack(const Ref<FirstPersonWeaponShooter>& rig, bool on) {
  constexpr std::string_view kRaised = FirstPersonWeaponRig::kReadyState;
  const auto hand = rig ? rig->WeaponModel() : nullptr;
  if (hand && hand->IsProfileActive(kRaised) != on) hand->SetProfileActive(kRaised, on);
}

static Routine SwingArm(Ref<FirstPersonWeaponBase> hand) {
  constexpr std::string_view kSwung = FirstPersonWeaponRig::kSwingState;
  constexpr float kTime = 0.1f;  // seconds
  hand->SetProfileActive(kSwung, true);
  co_await Seconds(kTime);
  if (hand) hand->SetProfileActive(kSwung, false);
}

void WeaponController::PressTrigger() {
  const auto weapon = HeldWeapon();
  if (IsPutAway()) return;
  if (thrown_ && thrown_->IsOut()) {
    constexpr float kSlip = 0.2f;  // real seconds; who clicks twice at once wants it to get there
    if (Time::time - lastFireTime > kSlip * Time::timeScale) thrown_->Recall();
    return;
  }
  if (weapon && weapon->fireOnRelease && detonatable_.Target()) {
    constexpr float kClick = 0.3f;  // real seconds; who holds it for longer throws the next one
    TryFire();                      // sets off the last
    nextFireTime = Mathf::Max(nextFireTime, Time::time + kClick * Time::timeScale);
    return;
  }
  if (!weapon || !weapon->FiresOnPress() || !TryFire()) return;
  BeginFiring();
  Rumble(*weapon);
}

void WeaponController::HoldTrigger() {
  triggerHeld = true;
  const auto weapon = HeldWeapon();
  if (!weapon) return;
  if (IsPutAway()) return Interrupt(*weapon);
  if (weapon->fireOnRelease) DrawBack(weaponRig, true);
  if (weapon->automatic) {
    if (TryFire()) {
      Rumble(*weapon);
      BeginFiring();
      CatchUp(*weapon);
    } else if (!heldBeam_) {
      EndFiring();
    }
  }
  if (IsDry(*weapon))
    StopHoldSound();
  else if (weapon->soundMode >= 3 && !std::exchange(holdSoundPlaying_, true))
    SoundEventManager::PostEvent(weapon->chargeStartSoundEvent, Voice());
  if (!weapon->overrideLookSensitivity || !isPlayer_) return;
  Vector2& sensitivity = PlayerCharacter::Instance()->inputHandler->lookSensitivity;
  if (weapon->heldLookSensitivity.SqrMagnitude() < sensitivity.SqrMagnitude())
    sensitivity = weapon->heldLookSensitivity;
}

void WeaponController::ReleaseTrigger() {
  triggerHeld = false;
  const auto weapon = HeldWeapon();
  if (weapon && weapon->fireOnRelease && TryFire()) {
    Rumble(*weapon);
    if (weaponRig) StartCoroutine(SwingArm(weaponRig->WeaponModel()));
  }
  DropTrigger();
}

void WeaponController::DropTrigger() {
  triggerHeld = false;
  if (const auto cloak = CloakField::Current(); cloak && isPlayer_) cloak->RearmAfterDelay();
  if (const auto weapon = HeldWeapon()) Interrupt(*weapon);
}

/// All that goes on while its trigger is held.
void WeaponController::Interrupt(const WeaponItem& weapon) {
  lastKickTime_ = -1;
  if (weapon.fireOnRelease) DrawBack(weaponRig, false);
  StopHoldSound();
  if (weapon.continuousContactZone && contactZone_) contactZone_->LetGo(*this);
  EndFiring();
  glow_.TurnOff();
  if (weapon.overrideLookSensitivity && isPlayer_)
    PlayerCharacter::Instance()->inputHandler->RestoreLookSensitivity();
}

/// Each hand has its own, or it would silence the other as it ends.
Ref<GameObject> WeaponController::Voice() const {
  return weaponRig ? weaponRig->gameObject : gameObject;
}

void WeaponController::StopHoldSound() {
  if (std::exchange(holdSoundPlaying_, false))
    SoundEventManager::PostEvent(HeldWeapon()->releaseSoundEvent, Voice());
}

void WeaponController::HideFiringObject() {
  const auto weapon = HeldWeapon();
  if (!weapon || !IsModelVisible()) return;
  if (const auto fan = firingObject_->GetComponentInChildren<Unfolding>()) fan->LeaveLikeness();
  firingObject_->SetActive(false);
  SoundEventManager::PostEvent(weapon->releaseSoundEvent, gameObject);
}

void WeaponController::EndSound() {
  StopHoldSound();
  HideFiringObject();
}

/// The side of the controller on which the weapon is held.
void WeaponController::Rumble(const WeaponItem& weapon) const {
  if (!isPlayer_ || !weapon.rumble) return;
  InputManager::Vibrate(IsInLeftHand() ? 0 : 1, weapon.rumbleStrength, weapon.rumbleDuration);
}

// ---- While it fires ----------------------------------------------------------------------------

void WeaponController::BeginFiring() {
  if (std::exchange(isFiring_, true)) return;
  if (model_) model_->BeginAim();
  const WeaponItem& weapon = *HeldWeapon();
  if (weapon.aimHideDuration > 0) {
    ShowOtherWeapons(false);
    StartCoroutine(ShowOtherWeaponsAfter(weapon.aimHideDuration));
  } else if (GameSettings::Instance()->hideOtherWeapons || weapon.hideOthersWhileAiming) {
    ShowOtherWeapons(false);
    hidesOthers_ = true;
  }
  glow_.TurnOn(weapon.aimEmissionRate);
}

void WeaponController::EndFiring() {
  if (!std::exchange(isFiring_, false)) return;
  Destroy(std::exchange(heldBeam_, {}));
  if (model_) model_->EndAim();
  if (std::exchange(hidesOthers_, false)) ShowOtherWeapons(true);
}

void WeaponController::ShowOtherWeapons(bool shown) {
  if (!isPlayer_) return;
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  if (shown && (player.outOfPlay || !player.HasFreeHands())) return;  // he takes them up himself
  for (const WeaponController& other : Alive(player.equipSlots)) {
    if (&other == this || !other.weaponRig) continue;
    const auto weapon = other.weaponRig->WeaponModel();
    if (weapon->IsViewModelVisible() != shown) weapon->Wield(shown);
  }
}

Routine WeaponController::ShowOtherWeaponsAfter(float seconds) {
  const float since = Time::time;
  co_await Seconds(seconds);
  ShowOtherWeapons(true);
  if (!isPlayer_) co_return;
  // Whoever clicked for one of them meanwhile means its next shot, however early that was.
  for (WeaponController& other : Alive(PlayerCharacter::Instance()->equipSlots))
    other.earlyClick_.RenewSince(since);
}

void WeaponController::UpdateSpread() {
  const auto weapon = HeldWeapon();
  if (!weapon || std::exchange(warmedAt_, Time::time) == Time::time) return;
  heat_.WarmUp(*weapon);
  if (weapon->ownerRateChange != 0 && ownerBody)
    ownerBody->appearFraction =
        Mathf::Max(ownerBody->appearFraction + weapon->ownerRateChange * Time::deltaTime,
                   weapon->ownerRateFloor);
  if (!weapon->sustainedKick || !weaponRig) return;
  if (lastKickTime_ == -1 || IsDry(*weapon)) lastKickTime_ = Time::time;
  if (Time::time - lastKickTime_ <= weapon->sustainedKickInterval) return;
  lastKickTime_ = Time::time;
  Recoil(weapon->sustainedKickOffset, weaponRig->recoilRotationForce);
}

// ---- Between shots -----------------------------------------------------------------------------

void WeaponController::FixedUpdate() {
  if (isPlayer_ && PlayerCharacter::Instance()->IsDead()) return;  // nothing gets ready any more
  if (!IsWeaponMode()) {
    TakeBackFallenGadget();
    return RechargeGadget();
  }
  const auto weapon = HeldWeapon();
  if (!weapon) return;
  if (Time::time > refillTime_ && !IsRelieved()) {
    const bool wasDry = IsDry(*weapon);
    Refill(*weapon);
    if (wasDry && !IsDry(*weapon)) BeReadyAgain(*weapon);
  }
  if (!triggerHeld) heat_.CoolDown(*weapon);
  if (volley_.EndRest()) volleyReady_();
  if (!salvo_.IsNextDue()) return;
  if ((weapon->ShowsAmmo() && ammo == 0) || IsPutAway())
    salvo_.Break();
  else
    TryFire(true);
}

/// It had run dry.
void WeaponController::BeReadyAgain(const WeaponItem& weapon) {
  ranDry_ = false;
  ShowReadyCue();
  if (!earlyClick_.Counts())  // else the shot tells
    SoundEventManager::PostEvent("Weapon_Ready", gameObject);
  const bool isSingle = weapon.FiresOnPress() && weapon.salvoCount < 2;
  if (isSingle || weapon.automatic)
    nextFireTime = Mathf::Min(nextFireTime, Time::time);  // whatever he clicked meanwhile
}

/// By the same shield: four that draw breath in turn would protect him for ever.
bool WeaponController::IsRelieved() const {
  const auto other = ShieldingHand();
  return other && other->heldItem == heldItem;
}

void WeaponController::Refill(const WeaponItem& weapon) {
  if (!weapon.Refills()) return;
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  const float amount =
      Time::deltaTime * weapon.reloadRate * (difficulty ? difficulty->rechargeFactor : 1);
  if (weapon.HasMagazine()) {
    if (loadedAmmo >= weapon.magazineSize) return;
    loadedAmmo = Mathf::Min(loadedAmmo + amount, Mathf::Min(ammo, weapon.magazineSize));
  } else {
    const auto player = PlayerCharacter::Instance();
    if (weapon.jumpOnShot && isPlayer_ && !player->motor->Grounded() && !player->outOfPlay &&
        !player->motor->IsProfileActive(PlayerState::kAloft))
      return;
    if (ammo >= maxAmmo) return;
    ammo = Mathf::Min(ammo + amount, maxAmmo);
  }
  RefreshHudIfAmmoChanged();
}

}  // namespace halvorn
