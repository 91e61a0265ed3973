// What the button of the gadget slot does.
#include "engine/base/Time.h"
#include "engine/physics/Rigidbody.h"
#include "engine/ui/Label.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/gadgets/CloakField.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/panels/TimedEffectRunner.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/items/TimedStatBuff.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

constexpr std::string_view kSetOff = "Activate";  ///< sent to a device that waits for it
constexpr float kReach = 1.4f;                    ///< metres; how far ahead devices are put
constexpr float kUsePause = 1;                    ///< seconds of real time from one use to the next
constexpr float kSlip = 0.3f;                     ///< and so long a second press is none

/// Of these the player has one at a time.
static bool IsAtWork(const GameObject& devicePrefab) {
  return (CloakField::Current() && devicePrefab.GetComponent<CloakField>()) ||
         (TimedStatBuff::Current() && devicePrefab.GetComponent<TimedStatBuff>());
}

void WeaponController::SetOffPlacedGadget() {
  // Who presses twice at once doesn't want it to burst in his hands.
  if (Time::unscaledTime < nextGadgetUseTime_ - kUsePause + kSlip) return;
  const auto gadget = HeldGadget();
  std::exchange(placedGadget_, {})->SendMessage(kSetOff, ReceiverNeed::Required);
  --ammo;
  RefreshHud();
  if (ammo <= 0 && gadget && gadget->rechargeTime <= 0) DropSpentGadget();
}

void WeaponController::RefuseGadget(std::string_view why) {
  SoundLibrary::PlayWeaponCue(gameObject);
  if (!gadgetMessage_) gadgetMessage_ = PooledRef(ShowNotice(why));
}

void WeaponController::UseGadget() {
  if (placedGadget_) return SetOffPlacedGadget();
  const auto gadget = HeldGadget();
  const auto level = LevelManager::Instance();
  if (!gadget || gadget->statFlag || gadget->HasKind() || !level) return;
  const float now = Time::unscaledTime;
  if (now < nextGadgetUseTime_ - kUsePause + kSlip) return;
  if (!level->timeRunning) return RefuseGadget("{0} waits until you have left the lift");
  if (gadget->blockedWhileActive && PlayerCharacter::Instance()->outOfPlay)
    return RefuseGadget("{0} needs a floor");
  if (gadget->rechargeTime > 0 && ammo < 1) {
    RefuseGadget("{0} is recharging");
    return EndOnceReady(gadgetMessage_.Target());
  }
  const bool rests = gadget->useCooldown != 0 && nextFireTime > Time::time;
  if (rests || now < nextGadgetUseTime_ || ammo == 0 ||
      (gadget->devicePrefab && IsAtWork(*gadget->devicePrefab)))
    return SoundLibrary::PlayWeaponCue(gameObject);

  --ammo;
  if (gadget->devicePrefab) PlaceDevice(*gadget);
  if (gadget->useCooldown != 0) {
    lastFireTime = Time::time;
    nextFireTime = lastFireTime + gadget->useCooldown;
  }
  nextGadgetUseTime_ = Time::unscaledTime + kUsePause;
  if (ammo <= 0 && gadget->rechargeTime <= 0) DropSpentGadget();
  RefreshHud();
}

/// As much of the way as keeps a device off walls: what touches a thin one as it is thrown passes
/// it.
static Vector3 RoomFor(Vector3 from, Vector3 way) {
  constexpr float kWide = 0.5f;  // metres
  const float length = way.Magnitude();
  const RaycastHit wall = SceneObjectUtility::RaycastNearestSolid({from, way.Normalized()},
                                                                  length + kReach, kFirmLayers);
  if (!wall) return way;
  const float room = Mathf::Clamp(wall.distance - kWide, 0, wall.distance / 2);
  return way * Mathf::Min(1.f, room / length);
}

void WeaponController::PlaceDevice(StatModifierDefinition& gadget) {
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  const auto hud = HudManager::Instance();
  if (gadget.runsHudEffect && hud && hud->timedEffectHost)
    hud->timedEffectHost->Run(&gadget, gadget.hudEffectTime);

  const Transform& eye = *player.cameraRig->transform;
  // Below his line of sight, or it would fill the picture.
  const Vector3 ahead = eye.Position() + RoomFor(eye.Position(), eye.Forward() * kReach);
  Vector3 place = ahead + RoomFor(ahead, eye.Up() * -0.45f);
  // It would touch the rail over which he throws it, or the edge from which he looks down.
  constexpr float kWide = 0.3f;  // metres
  const auto nearer = [&](float part) { return Vector3::Lerp(ahead, eye.Position(), part); };
  for (const Vector3 freer :
       {Vector3::Lerp(place, ahead, 0.5f), ahead, nearer(0.25f), nearer(0.5f)})
    if (Physics::CheckSphere(place, kWide, kFirmLayers)) place = freer;
  const auto device = Instantiate(gadget.devicePrefab, place, eye.Rotation());
  if (gadget.runsHudEffect)  // what works on him ends with him, at the latest after the level
    device->transform->SetParent(player.transform);
  // He stands right before a wall, and would press it through.
  SceneObjectUtility::IgnoreCollisions(device, player.gameObject);
  if (const auto body = device->GetComponent<Rigidbody>())
    body->SetVelocity(eye.Forward() * (gadget.throwSpeed + player.SpeedAlong(eye.Forward())) +
                      player.LiftVelocity());
  if (gadget.throwSpeed > 0) {  // the whole arm goes along
    SoundEventManager::PostEvent("Gadget_Thrown", gameObject);
    player.cameraRig->Punch(0.8f, 0.6f);
  }
  if (const auto blast = device->GetComponent<Explosion>()) blast->SetSource(player.body, {});
  if (const auto shot = device->GetComponent<Projectile>(); shot && gadget.armsProjectile) {
    shot->SetOwner(ownerBody);
    shot->ignoresPlayer = gadget.deviceIgnoresPlayer;
    shot->Setup(gadget.deviceWeapon, this);
    shot->Launch();
    if (const auto lift = player.Lift())
      SceneObjectUtility::IgnoreCollisions(device, lift->gameObject);  // which rises on
  }
  if (gadget.waitsForTrigger) {
    placedGadget_ = device;
    ++ammo;  // it is spent when the device is set off
  }
  FirstEncounterTracker::MarkSeen(gadget.encounterKey.empty() ? gadget.Id() : gadget.encounterKey);
}

/// Far below the level it serves nobody, and would take him along for ever.
void WeaponController::TakeBackFallenGadget() {
  const auto player = PlayerCharacter::Instance();
  if (!placedGadget_ || !player || !player->IsFarBelow(placedGadget_->transform->Position()))
    return;
  Destroy(std::exchange(placedGadget_, {}));  // it has cost nothing yet
  RefreshHud();
}

/// Nothing is left of it, and the slot is free.
void WeaponController::DropSpentGadget() {
  const auto gadget = HeldGadget();
  if (!gadget || gadget->startingCharges < 2) return RefreshHud();
  const auto sounds = SoundLibrary::Instance();
  SoundEventManager::PostEventDelayed("Gadget_Spent", sounds ? sounds->gadgetDropDelay : 0);
  ShowNotice("{0} is used up");
  if (RunRecord* run = SaveManager::CurrentRun()) run->RemoveEntry(gadget);
  EquipSecondary({});
  ranOut = true;
}

void WeaponController::RechargeGadget() {
  const auto gadget = HeldGadget();
  if (!gadget || gadget->rechargeTime <= 0 || ammo >= 1) return;
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  const float factor = difficulty ? difficulty->rechargeFactor : 1;
  ammo = Mathf::Min(ammo + Time::fixedDeltaTime / (factor * gadget->rechargeTime), 1.f);
  RefreshHudIfAmmoChanged();
  if (ammo < 1 || !isPlayer_) return;
  SoundEventManager::PostEvent("Gadget_Ready", gameObject);
  if (hudPanel) hudPanel->Swell();
}

}  // namespace halvorn
