#include "tests/playtest/Referee.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/run/level/LevelManager.h"
#include "tests/halvorn/level/Walk.h"
#include "tests/playtest/Surroundings.h"
#include "tests/playtest/Wanderer.h"

namespace halvorn {
namespace {

constexpr float kDeep = 0.35f;     // metres behind a face that count as beyond it: of a door
constexpr int kLookInterval = 30;  // frames
constexpr int kPatience = 5;       // looks at something wrong that may pass

/// Something that stands fast and begins on the way from one place to the other, unless the second
/// lies hardly behind it. Floors may be no walls.
bool IsWallBetween(Vector3 from, Vector3 to, Ref<Transform> root, bool countsFloors = true) {
  constexpr float kFloor = 0.7f;  // upwards or downwards
  for (const RaycastHit& hit :
       Physics::RaycastAll(from, to - from, Vector3::Distance(from, to), kSolidLayers)) {
    const bool isWall = !hit.collider->IsTrigger() && !hit.rigidbody &&
                        hit.collider->transform->Root() != root &&
                        (countsFloors || std::abs(hit.normal.y) < kFloor);
    if (isWall && Vector3::Dot(to - hit.point, hit.normal) < -kDeep) return true;
  }
  return false;
}

/// An edge that a shot grazes is none.
bool FliesThroughWall(Vector3 from, Vector3 to, Ref<Transform> root) {
  constexpr float kGraze = 0.1f;  // metres
  const Vector3 side = Vector3::Cross(Vector3::Up, to - from).Normalized() * kGraze;
  const Vector3 over = Vector3::Cross(side, to - from).Normalized() * kGraze;
  return std::ranges::all_of(std::array{Vector3(), side, -side, over, -over}, [&](Vector3 aside) {
    return IsWallBetween(from + aside, to + aside, root);
  });
}

}  // namespace

void Referee::Watch() {
  const auto level = LevelManager::Instance();
  const auto player = PlayerCharacter::Instance();
  if (player && hub_ != player->hub) {
    hub_ = player->hub;
    if (hub_) hub_->DamageTaken.handlers.Add(Bind<&Referee::OnHurt>(this));
  }
  if (!level || !level->musicStarted || !LevelManager::CanAct()) {
    machines_.clear();
    shots_.clear();
    astray_.clear();
    return;
  }
  WatchMachines();
  WatchShots();
}

void Referee::WatchMachines() {
  constexpr float kLeap = 3;  // metres in a frame; then it has been put elsewhere
  Places<StunnableBody> now;
  for (StunnableBody& body : Alive(LevelManager::Instance()->allBodies)) {
    if (body.isPlayerBody || !body.gameObject->activeInHierarchy()) continue;
    const auto loose = body.GetComponent<HeldPhysicsObject>();
    if (loose && loose->IsHeld()) continue;  // nothing is in its way
    const auto root = body.transform->Root();
    const Vector3 place = now[&body] = body.GetAimTransform()->Position();
    const auto before = machines_.find(&body);
    const bool isGreat = body.kind == BodyKind::GreatMachine;  // they come out of the floor
    if (before != machines_.end() && Vector3::Distance(before->second, place) < kLeap &&
        IsWallBetween(before->second, place, root, !isGreat))
      Blame(*root, "came through a wall", place);
    if (body.kind != BodyKind::Machine || Time::frameCount % kLookInterval != 0) continue;
    const Vector3 middle = body.GetCentre()->Position() + Vector3::Up * 0.3f;  // above its feet
    const char* fault = !RoomAt(place)                         ? "left its level"
                        : SceneObjectUtility::IsBuried(middle) ? "is in a wall"
                                                               : nullptr;
    int& looks = astray_[&body];
    looks = fault ? looks + 1 : 0;
    if (looks == kPatience) Blame(*root, fault, place);
  }
  machines_ = std::move(now);
}

/// From frame to frame, and from who fires to where his shot is first seen.
void Referee::WatchShots() {
  constexpr float kLongestBarrel = 6;  // metres
  Places<Projectile> now;
  const auto shots = Object::FindObjectsOfType<Projectile>();
  for (Projectile& shot : Alive(shots)) {
    const auto owner = shot.Owner();
    if (!owner || owner->isPlayerBody || !shot.Weapon()) continue;
    const Vector3 place = now[&shot] = shot.transform->Position();
    const auto before = shots_.find(&shot);
    const bool isNew = before == shots_.end();
    const Vector3 from = isNew ? owner->GetAimTransform()->Position() : before->second;
    const float most =
        isNew ? kLongestBarrel : shot.Velocity().Magnitude() * Time::deltaTime * 2 + kDeep;
    if (Vector3::Distance(from, place) > most) continue;  // out of the pool again, or out of a pod
    if (FliesThroughWall(from, place, owner->transform->Root()))
      Blame(*owner->transform->Root(), "fired through a wall", place);
  }
  shots_ = std::move(now);
}

/// By beams, blasts and touch; shots are watched on their way.
void Referee::OnHurt(DamageInfo damage) {
  if (!damage.source || !damage.instigator || damage.source->GetComponent<Projectile>()) return;
  const auto root = damage.instigator->Root();
  const Vector3 feet = PlayerCharacter::Instance()->transform->Position();
  const auto body = root->GetComponentInChildren<StunnableBody>();
  // Great ones strike the ground wherever he stands, and reach through floors.
  if (body && body->kind == BodyKind::GreatMachine) return;
  const auto eye = body ? body->GetAimTransform() : damage.instigator;  // its feet are in the floor
  for (const Vector3 from : {damage.source->Position(), eye->Position()}) {
    constexpr float kAside = 0.6f;  // metres; shots scatter
    const Vector3 aside = Vector3::Cross(Vector3::Up, feet - from).Normalized() * kAside;
    for (const Vector3 part : {feet, feet + aside, feet - aside})
      for (const float height : {0.2f, 1.f, 1.75f})
        if (!IsWallBetween(from, part + Vector3::Up * height, root)) return;
  }
  Blame(*root, "hurt him through a wall", damage.source->Position());
}

void Referee::Blame(const Transform& who, const char* what, Vector3 place) {
  const std::string kind = NameOf(who);
  const auto room = RoomAt(place);
  faults_.try_emplace(kind + what, Text(kind, ' ', what, " at ", place.x, ' ', place.y, ' ',
                                        place.z, " in ", room ? NameOf(*room) : "no room"));
}

std::vector<std::string> Referee::Faults() const {
  std::vector<std::string> texts;
  for (const auto& [key, text] : faults_) texts.push_back(text);
  return texts;
}

}  // namespace halvorn
