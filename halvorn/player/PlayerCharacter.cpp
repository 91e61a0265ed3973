#include "halvorn/player/PlayerCharacter.h"

#include "engine/scene/Describe.h"
#include "engine/services/Console.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/body/AnimationSoundRelay.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/world/bodies/StunnableBody.h"

namespace halvorn {

DESCRIBE(PlayerCharacter, FIELDS(runMode, jumpGraceTime))

void PlayerCharacter::Awake() {
  SingletonBehaviour::Awake();
  hub = GetComponent<PlayerAbilityHub>();
  motor = GetComponent<FirstPersonMotor>();
  cameraRig = GetComponentInChildren<FirstPersonCameraRig>();
  inputHandler = GetComponentInChildren<FirstPersonInputHandler>();
  soundRelay = GetComponentInChildren<AnimationSoundRelay>();
  body = GetComponent<StunnableBody>();
  if (const auto console = Console::Instance()) {
    console->Opened.Add(Bind<&PlayerCharacter::OnConsoleOpened>(this));
    console->Closed.Add(Bind<&PlayerCharacter::OnConsoleClosed>(this));
  }
}

void PlayerCharacter::OnConsoleOpened() {
  PauseController::Instance()->AddPauser(Console::Instance());
}
void PlayerCharacter::OnConsoleClosed() {
  PauseController::Instance()->RemovePauser(Console::Instance());
}

void PlayerCharacter::Update() { started_ = true; }

bool PlayerCharacter::IsDead() const { return {}; }
float PlayerCharacter::HealthFraction() const { return {}; }
bool PlayerCharacter::CanAct() const { return {}; }
void PlayerCharacter::SetupForMode(bool, bool) {}
void PlayerCharacter::SetActiveState(bool) {}
void PlayerCharacter::AssignProfile(Ref<ContentCatalog>) {}
void PlayerCharacter::TearDownRunEnd() {}
void PlayerCharacter::LockControl() {}
void PlayerCharacter::UnlockControl() {}
void PlayerCharacter::SetControlSuspended(bool) {}
void PlayerCharacter::SetMenuOpen(bool) {}
bool PlayerCharacter::IsInputPaused() const { return hub->Paused.Get(); }
void PlayerCharacter::SetCameraDetached(bool) {}
void PlayerCharacter::RefreshCrosshairHidden() {}
void PlayerCharacter::SetViewLocked(bool) {}
void PlayerCharacter::ApplyViewLock(bool) {}
void PlayerCharacter::InvokeAfterDelay(float) {}
void PlayerCharacter::FocusOnTarget(float, Ref<Transform>, Ref<Transform>) {}
void PlayerCharacter::FocusOnTargetAndLock(float, Ref<Transform>, Ref<Transform>) {}
void PlayerCharacter::FocusOnTargetQuiet(float, Ref<Transform>, Ref<Transform>) {}
void PlayerCharacter::ApplyViewPreset(std::string_view) {}
void PlayerCharacter::ApplyViewPresetA() {}
void PlayerCharacter::ApplyViewPresetB() {}
void PlayerCharacter::OverrideCameraZoom(float, float) {}
void PlayerCharacter::ReleaseCameraZoom() {}
void PlayerCharacter::MoveToPosition(Vector3) {}
void PlayerCharacter::TeleportToTransform(Ref<Transform>, Ref<Transform>) {}
void PlayerCharacter::UpdateCurrentArea() {}
bool PlayerCharacter::IsInCurrentArea(Ref<GameObject>) const { return {}; }
bool PlayerCharacter::ContainsObject(Ref<Component>) { return {}; }
Ref<Room> PlayerCharacter::GetCurrentRoom() const { return {}; }
bool PlayerCharacter::IsCurrentAreaOfKind() const { return {}; }
void PlayerCharacter::SetKillHeightBelowRooms() {}
void PlayerCharacter::ClearKillHeight() {}
void PlayerCharacter::ShowThrottledNotice() {}
void PlayerCharacter::PlayHurtFeedback() {}
float PlayerCharacter::NoiseFactor() const { return {}; }
void PlayerCharacter::MakeNoise(float) {}
void PlayerCharacter::SpawnLinkedObject(float) {}
void PlayerCharacter::PushAlongFacing(float) {}
void PlayerCharacter::SetThrottleLift(float) {}
void PlayerCharacter::SetRigState(std::string_view) {}
void PlayerCharacter::RebuildItemSlots() {}
Ref<WeaponController> PlayerCharacter::GetEquipSlot(int) const { return {}; }
Ref<WeaponController> PlayerCharacter::GetHolderForKind(WeaponSlotKind) const { return {}; }
Ref<WeaponController> PlayerCharacter::GetItemAt(int) const { return {}; }
bool PlayerCharacter::AnyEquipSlotActive() const { return {}; }
bool PlayerCharacter::AnyTriggerHeld() const { return {}; }
std::vector<Ref<WeaponController>> PlayerCharacter::GetOwnSequence() const { return {}; }
std::vector<Ref<WeaponController>> PlayerCharacter::GetItemSequence() const { return {}; }
std::vector<Ref<WeaponController>> PlayerCharacter::GetSlotContainerSequence() const { return {}; }
bool PlayerCharacter::SequenceContains(Ref<ContentDefinition>) const { return {}; }
void PlayerCharacter::RefreshAllItemHuds() {}
int PlayerCharacter::AcquireItem(Ref<ContentDefinition>) { return {}; }
int PlayerCharacter::GrantItem(Ref<ContentDefinition>) { return {}; }
int PlayerCharacter::RefillOwnedItem(Ref<ContentDefinition>) { return {}; }
Ref<WeaponController> PlayerCharacter::AddCarriedItem(Ref<StatModifierDefinition>) { return {}; }
void PlayerCharacter::RemoveCarriedItem(Ref<StatModifierDefinition>) {}
void PlayerCharacter::SetTool(Ref<PlayerModifierAsset>) {}
void PlayerCharacter::DisableWeapons() {}
void PlayerCharacter::EnableWeapons() {}
void PlayerCharacter::ResetWeaponsFlag() {}
void PlayerCharacter::RepressHeldTriggers() {}
void PlayerCharacter::PostItemSounds() {}
void PlayerCharacter::RegisterTrackedObject(Ref<InteractableDevice>) {}
void PlayerCharacter::UnregisterTrackedObject(Ref<InteractableDevice>) {}
int PlayerCharacter::GetMovementMode() const { return {}; }
int PlayerCharacter::GetJumpsAvailable() const { return {}; }
bool PlayerCharacter::CanDash() const { return {}; }
bool PlayerCharacter::IsDashCoolingDown() const { return {}; }
bool PlayerCharacter::IsDashGliding() const { return {}; }
bool PlayerCharacter::IsThrottleMoving() const { return {}; }
void PlayerCharacter::Start() {}
void PlayerCharacter::FixedUpdate() {}
void PlayerCharacter::LateUpdate() {}
void PlayerCharacter::OnControllerColliderHit(const ControllerColliderHit&) {}

}  // namespace halvorn
