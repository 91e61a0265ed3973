#include "halvorn/enemies/spawners/Stragglers.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/spawners/PrefabSpawner.h"
#include "halvorn/enemies/spawners/TakenPlaces.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/prompts/PromptWidget.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(Stragglers, FIELDS(share, patience, standoff, lull, nearest, noticeTime))

constexpr float kLookInterval = 1;  // seconds

Stragglers::Bodies Stragglers::MachinesLeft() {
  Bodies left;
  for (const LiveActorRegistry& actor : Alive(LiveActorRegistry::LiveActors())) {
    const auto body = actor.GetComponentInParent<StunnableBody>();
    if (body && body->kind == BodyKind::Machine && body->IsAlive() &&
        !HeldPhysicsObject::IsInHand(*body))
      left.push_back(body);
  }
  return left;
}

/// In its hall, or through the way into that. One that he has met and left only waits for him.
static bool IsGreatFight(const Room& his) {
  return std::ranges::any_of(EnemyBase::LiveEnemies(), [&](const Ref<EnemyBase>& enemy) {
    return enemy && enemy->IsHalted() && !enemy->IsDead() &&
           enemy->gameObject->activeInHierarchy() &&
           (his.hostsFixedItems || IsPlayerNear(*enemy->transform, Mathf::kInfinity));
  });
}

/// There is something before him that he could use.
static bool SeesWork() {
  const auto hud = HudManager::Instance();
  return hud && hud->noticeParent && hud->noticeParent->GetComponentInChildren<PromptWidget>();
}

/// An alarm bars his ways, and he can do nothing but wait for somebody.
static bool IsShutInAlone(const Stragglers::Bodies& left) {
  const auto alerts = LevelAlertManager::Instance();
  return alerts && alerts->HasAlertTime() && std::ranges::none_of(left, [](const auto& machine) {
           return PlayerCharacter::ContainsObject(machine) && machine->tracker &&
                  machine->tracker->HasTarget();
         });
}

/// Nobody is left to answer it but a great machine, which stays where it is.
void Stragglers::CallOffAlarm() const {
  const auto alerts = LevelAlertManager::Instance();
  const float rest = GameSettings::Level().alertDuration - patience;
  if (alerts && alerts->HasAlertTime() && alerts->alertEndTime < Time::time + rest)
    alerts->CallOff();
}

void Stragglers::Update() {
  if (Time::time < nextLook_) return;
  nextLook_ = Time::time + kLookInterval;
  const auto player = PlayerCharacter::Instance();
  if (!player || !player->GetCurrentRoom() || !LevelManager::CanAct()) return;
  Bodies left = MachinesLeft();
  HeedBlows(left);
  if (IsGreatFight(*player->GetCurrentRoom()) || player->IsControlLocked())
    quiet_ = 0;  // his hands are full
  quiet_ += kLookInterval;
  if (left.empty() && quiet_ >= patience) CallOffAlarm();
  constexpr float kWell = 0.4f;  // of his health; below it he looks for healing, not for a fight
  const bool areFew = AreFew(left);
  if (quiet_ < (IsShutInAlone(left) ? patience / 2 : areFew ? patience : lull)) return;
  if (!areFew && (player->HealthFraction() < kWell || SeesWork())) return;
  std::erase_if(
      left, [&](const auto& machine) { return !CanCome(*machine, areFew && quiet_ >= standoff); });
  if (left.empty() || (LiveActorRegistry::LiveActors().size() == 1 && !IsHeard(*left[0]))) return;
  // Those near him he finds by himself.
  const Vector3 place = player->transform->Position();
  std::ranges::sort(left, std::greater(), [&](const auto& machine) {
    return Vector3::Distance(machine->transform->Position(), place);
  });
  if (std::ranges::any_of(left, [&](const auto& machine) { return Call(machine); })) quiet_ = 0;
}

bool Stragglers::AreFew(const Bodies& left) const {
  const auto level = LevelManager::Instance();
  const int first = level->trackedTotalZero + level->trackedTotalOne;
  return std::ssize(left) <= std::max(1, static_cast<int>(share * static_cast<float>(first)));
}

void Stragglers::HeedBlows(const Bodies& left) {
  float health = PlayerCharacter::Instance()->damageHandler->health;
  for (const auto& machine : left)
    if (machine->damageBody) health += machine->damageBody->health;
  if (std::exchange(health_, health) > health) quiet_ = 0;
}

/// Whether he has just fired. First he is told that it helps, where it has a place to come to.
bool Stragglers::IsHeard(const StunnableBody& last) {
  if (!hasTold_) {
    hasTold_ = bool(FindSpot(last));
    if (!hasTold_) return false;
    ShowNotice(
        Localizer::Translate("The last machine ends the level. Fire, and it comes", kHudTexts),
        noticeTime, [self = Ref(this)] {
          const auto player = PlayerCharacter::Instance();
          return self && self->quiet_ >= self->patience / 2 &&  // so soon in an alarm
                 LiveActorRegistry::LiveActors().size() == 1 && player &&
                 !player->outOfPlay;  // nobody can fire outside
        });
    return false;
  }
  const auto& hands = PlayerCharacter::Instance()->equipSlots;
  return std::ranges::any_of(hands, [](const auto& hand) {
    return hand && hand->nextFireTime > Time::time - kLookInterval;
  });
}

bool Stragglers::CanCome(const StunnableBody& machine, bool evenInSight) const {
  const auto identity = machine.GetComponent<ModuleIdentity>();
  if (!identity || !identity->original) return false;
  const Vector3 eye = PlayerCharacter::Instance()->body->GetAimTransform()->Position();
  const Vector3 place = machine.GetAimTransform()->Position();
  return evenInSight || (Vector3::Distance(eye, place) >= 2 * nearest &&
                         Physics::Linecast(eye, place, kSolidLayers));
}

/// How far he would go to meet somebody there, in metres.
static float EffortTo(const Transform& place) {
  constexpr float kClimb = 4;    // metres that he would rather walk than climb one
  constexpr float kTurn = 20;    // the same, than find it behind his back
  constexpr float kSearch = 30;  // or behind a hill
  const auto player = PlayerCharacter::Instance();
  const Vector3 way = place.Position() - player->transform->Position();
  const auto hill = Physics::Linecast(player->body->GetAimTransform()->Position(),
                                      place.Position() + Vector3::Up, kSolidLayers);
  return way.Magnitude() + kClimb * std::abs(way.y) + (IsBeforePlayer(place) ? 0 : kTurn) +
         (hill ? kSearch : 0);
}

/// Beside him, and on the same floor if there is one, where he sees it arrive. One that is in his
/// room already only comes nearer: from far corners it would flee to others, shot by shot.
Ref<SpatialGridTag> Stragglers::FindSpot(const StunnableBody& machine) const {
  constexpr float kSize = 0.9f;  // metres to each side
  const auto level = LevelManager::Instance();
  const auto player = PlayerCharacter::Instance();
  const TakenPlaces taken;
  Ref<SpatialGridTag> best;
  const bool isHere = player->IsInCurrentArea(machine.gameObject) && quiet_ < standoff;
  float least = isHere ? EffortTo(*machine.transform) : Mathf::kInfinity;
  const auto consider = [&](const auto& spots, float apart) {
    for (SpatialGridTag& spot : Alive(spots)) {
      if (spot.blocked || spot.owner != player->GetCurrentRoom()) continue;
      const float cost = EffortTo(*spot.transform);
      const Vector3 place = spot.transform->Position() + Vector3::Up * kSize;
      if (Vector3::Distance(spot.transform->Position(), player->transform->Position()) < apart ||
          cost >= least || taken.AreNear(spot.transform->Position()) ||
          SceneObjectUtility::IsTaken(place, kSize))
        continue;
      least = cost;
      best = &spot;
    }
  };
  const bool flies = machine.GetComponent<ModuleIdentity>()->original->HasTag(ActorTag::InTheAir);
  const auto search = [&](float apart) {
    flies ? consider(level->navNodes, apart) : consider(level->standardActorSpawnPoints, apart);
  };
  search(nearest);
  if (!best && !isHere) search(nearest / 2);  // small halls have no place farther off
  return best;
}

bool Stragglers::Call(Ref<StunnableBody> machine) const {
  const auto spot = FindSpot(*machine);
  const auto arrival = spot ? Instantiate(GameSettings::Instance()->spawnAsset) : nullptr;
  if (!arrival) return false;
  arrival->GetComponent<PrefabSpawner>()->Setup(machine->GetComponent<ModuleIdentity>()->original,
                                                spot, machine);
  return true;
}

}  // namespace halvorn
