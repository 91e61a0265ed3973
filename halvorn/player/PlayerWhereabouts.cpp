// Where the player is, and which rooms stay awake for him.

#include <algorithm>
#include <limits>
#include <utility>

#include "engine/base/Time.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/combat/projectiles/GrappleHook.h"
#include "halvorn/combat/weapons/ReturningThrownWeapon.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponModel.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/devices/InteractableDevice.h"

namespace halvorn {

// ---- Where he is -------------------------------------------------------------------------------

void PlayerCharacter::MoveToPosition(Vector3 position) {
  motor->SetPosition(position);
  // What he holds doesn't swing after him over that way.
  for (const auto& weapon : GetComponentsInChildren<FirstPersonWeaponModel>())
    weapon->SnapSprings(1, 1, 0.3f, 0.3f);
  EndPulls();
  for (const auto& blade : FindObjectsOfType<ReturningThrownWeapon>()) blade->Catch();
  for (const auto& hand : GetOwnSequence())
    if (hand->heldObject) hand->heldObject->Follow();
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

/// What he has thrown comes back, and doesn't draw him on.
void PlayerCharacter::EndPulls() {
  for (const auto& hook : FindObjectsOfType<GrappleHook>()) hook->Release();
  for (const auto& blade : FindObjectsOfType<ReturningThrownWeapon>()) blade->Recall();
}

Routine PlayerCharacter::BlurWhileTeleporting() {
  const auto picture = ScreenFeedback::Instance();
  if (!picture) co_return;
  TweenUtility::FadeBlur(picture->feedbackVolume, teleportFlashTime, 20);
  co_await Seconds(teleportFlashTime);
  TweenUtility::FadeBlur(picture->feedbackVolume, teleportRecoverTime, 1);
}

void PlayerCharacter::TeleportToTransform(Ref<Transform> target, Ref<Transform> look) {
  motor->SetPosition(target->Position());
  transform->SetRotation(target->Rotation());
  if (!look) return;
  const Vector3 angles = look->EulerAngles();
  cameraRig->SnapRotation({angles.x, angles.y});
}

void PlayerCharacter::UpdateCurrentArea() {
  const auto before = std::exchange(currentArea, nullptr);
  if (outOfPlay || cameraDetached) return;
  currentArea = RoomArea::FindContaining(transform);
  const auto room = GetCurrentRoom();
  if (!room) return;
  room->RefreshBodies();  // some have flown in since it woke
  if (currentArea != before) room->MarkEntered();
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

bool PlayerCharacter::IsAtStart() const {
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

// ---- Devices -----------------------------------------------------------------------------------

/// The device that the introduction is about.
void PlayerCharacter::LinkNearestDevice() {
  if (linkedDevice || !PresentationSequencer::IsSpecialLevelKind()) return;
  float nearest = std::numeric_limits<float>::max();
  for (InteractableDevice& device : Alive(LevelManager::Instance()->typeTwoDevices)) {
    const float distance = Vector3::Distance(device.transform->Position(), transform->Position());
    if (device.IsSpent() || distance >= nearest) continue;
    nearest = distance;
    linkedDevice = &device;
  }
  if (linkedDevice) linkedDevice->EnableLinkedBehaviour();
}

/// The rooms of the device in which the player isn't, and to which no other tracked device leads.
std::vector<Ref<Room>> PlayerCharacter::RoomsBehind(const InteractableDevice& device) const {
  std::vector<Ref<Room>> rooms = device.rooms;
  std::erase_if(rooms, [&](const Ref<Room>& room) {
    if (!room || room == GetCurrentRoom()) return true;
    for (const InteractableDevice& other : Alive(trackedDevices_))
      if (&other != &device && std::count(other.rooms.begin(), other.rooms.end(), room))
        return true;
    return false;
  });
  return rooms;
}

bool PlayerCharacter::IsTracked(Ref<InteractableDevice> device) const {
  return std::ranges::count(trackedDevices_, device) > 0;
}

/// Wakes the next room that sleeps behind it. Another device that leads there may have woken only
/// its other side.
void PlayerCharacter::RegisterTrackedObject(Ref<InteractableDevice> device) {
  if (IsTracked(device)) return;
  trackedDevices_.push_back(device);
  if (outOfPlay) return;
  const auto next = std::ranges::find_if(device->rooms, [&](const Ref<Room>& room) {
    return room && room->dormant && room != GetCurrentRoom();
  });
  if (next != device->rooms.end()) (*next)->Activate();
}

/// He may have gone through it and on, so both sides of it fall asleep. Outside he sees what lies
/// behind the exits that stand open, however far he flies.
void PlayerCharacter::UnregisterTrackedObject(Ref<InteractableDevice> device) {
  if (std::erase(trackedDevices_, device) == 0 || outOfPlay) return;
  if (const auto level = LevelManager::Instance()) level->LetSleep(RoomsBehind(*device));
}

}  // namespace halvorn
