#include "halvorn/menus/station/WayIn.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/Layers.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/lighting/beams/PlaceAir.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/zones/PlayerStateZone.h"

namespace halvorn {

DESCRIBE(WayIn, FIELDS(signPrefab, signDistance, speed, clearAir, airTime))

namespace {

constexpr float kBefore = 30, kBehind = 3;  // no room has anything solid so near, nor 4 m on
constexpr float kAbove = 10;                // the highest roof
constexpr float kPatienceAtDoors = 2.5f;    // seconds until a closed way is passed all the same
constexpr float kWidth = 2.5f;              // metres from the middle of the way to what is solid
constexpr float kLeap = 10;                 // metres in a step: something else has moved him
constexpr float kClose = 3;                 // to the end: what stands there may keep him off it
constexpr float kBend = 4;                  // metres before a corner, where he begins to turn
constexpr float kTurn = 6;                  // radians a second; slower, he would miss the next one
constexpr float kStraight = 8;              // metres to the end, level and without a bend
constexpr float kGlance = 0.6f;             // seconds by which his eye is behind the door

/// Out of the room that it leads into.
Vector3 Outwards(const InteractableDevice& exit) {
  const Vector3 ahead = exit.transform->Forward();
  const Vector3 way = exit.transform->Position() - exit.rooms[0]->transform->Position();
  return Vector3::Dot(way, ahead) < 0 ? -ahead : ahead;
}

/// What stands right beside him doesn't count.
bool IsFree(Vector3 from, Vector3 to) {
  constexpr float kBeside = 15;
  const Vector3 way = to - from;
  return !Physics::SphereCast(from + way.Normalized() * kBeside, kWidth, way,
                              way.Magnitude() - kBeside, kSolidLayers);
}

/// Out of what he comes from, to where he sees the way turn.
Vector3 Ahead(Vector3 from) {
  constexpr float kFar = 14;
  const Vector3 way = PlayerCharacter::Instance()->transform->Forward();
  const RaycastHit wall = Physics::SphereCast(from, kWidth, way, kFar, kSolidLayers);
  return from + way * (wall ? wall.distance : kFar);
}

/// Else he would float out into empty haze, and the way would lie behind him.
bool IsInSight(Vector3 place) {
  constexpr float kAside = 35;  // degrees
  const Transform& eye = *PlayerCharacter::Instance()->transform;
  return Vector3::Angle(eye.Forward(), place - eye.Position()) < kAside;
}

/// From there one sees no hall any more, nor how to get back.
bool IsLost(Vector3 place) {
  constexpr float kFar = 200;  // metres from the nearest one
  const auto& rooms = LevelManager::Instance()->levelRooms;
  return !rooms.empty() && std::ranges::none_of(rooms, [&](const Ref<Room>& room) {
    if (!room) return false;
    engine::Bounds around = room->cachedBounds;
    around.Expand(2 * kFar);
    return around.Contains(place);
  });
}

}  // namespace

void WayIn::Start() { PlayerCharacter::LevelStarted.AddListener(Bind<&WayIn::Begin>(this)); }

void WayIn::Begin() {
  carrying_ = true;
  lastPlace_ = PlayerCharacter::Instance()->transform->Position();
  FindWay(lastPlace_);
  carrying_ = !way_.empty();
  stuckTime_ = 0;
  heading_ = PlayerCharacter::Instance()->motor->Velocity().Normalized();
  ownTurn_ = 0;
}

/// To the door, unless he looks elsewhere: the lift has turned aside, and he would see nothing but
/// haze and come in with his face to a wall.
void WayIn::LookAhead() {
  constexpr float kOwnWill = 3, kFastest = 90;  // degrees; degrees a second
  const auto player = PlayerCharacter::Instance();
  if (!carrying_ || !player || !door_ || Time::deltaTime <= 0) return;
  ownTurn_ += player->hub->SmoothLook.Get().Magnitude();
  FirstPersonCameraRig& eye = *player->cameraRig;
  const Vector3 way =
      SpatialMath::Flatten(door_->transform->Position() - eye.transform->Position());
  if (ownTurn_ > kOwnWill || way.Magnitude() < kStraight) {
    turnSpeed_ = {};
    return;
  }
  const Vector2 angles = eye.Rotation(), goal(Quaternion::LookRotation(way).EulerAngles());
  const auto turn = [](float from, float to, float& turnSpeed) {
    return from + Mathf::SmoothDamp(0, Mathf::DeltaAngle(from, to), turnSpeed, kGlance, kFastest);
  };
  eye.SnapRotation({turn(angles.x, goal.x, turnSpeed_.x), turn(angles.y, goal.y, turnSpeed_.y)});
}

/// To the nearest way in that isn't sealed, best into a room where he hasn't been; over the roofs
/// if something stands between.
void WayIn::FindWay(Vector3 from) {
  way_.clear();
  constexpr float kDetour = 400;
  Ref<InteractableDevice> nearest;
  float least = Mathf::kInfinity;
  for (InteractableDevice& exit : Alive(LevelManager::Instance()->typeTwoDevices)) {
    if (exit.IsSpent() || exit.rooms.empty() || !exit.rooms[0]) continue;
    const Vector3 before = exit.transform->Position() + Outwards(exit) * kBefore;
    float cost = Vector3::Distance(from, before) + kDetour * exit.rooms[0]->entered +
                 kDetour / 4 * !IsFree(from, before);
    const auto start = LevelManager::Instance()->startDoorway;
    if (carrying_ && start && start->door.Get() == &exit) cost = 0;
    if (cost >= least) continue;
    least = cost;
    nearest = &exit;
  }
  if (!nearest) return;
  door_ = nearest->gameObject;

  const Vector3 place = nearest->Threshold();
  const Vector3 before = place + Outwards(*nearest) * kBefore;
  if (!IsFree(from, before)) {
    float top = from.y;
    for (const Room& room : Alive(LevelManager::Instance()->levelRooms))
      top = std::max(top, room.cachedBounds.Max().y + kAbove);
    Vector3 ahead = Ahead(from);
    way_ = {ahead};
    if (!carrying_) {  // it bends up, so that from each ring he sees the next
      const Vector3 out = SpatialMath::Flatten(ahead - from).Normalized();
      for (float rise = 20; rise < 90; rise += 20) {
        const Vector3 on = (out * std::cos(rise * Mathf::kDeg2Rad) +
                            Vector3::Up * std::sin(rise * Mathf::kDeg2Rad)) *
                           (signDistance + 1);
        if (Physics::SphereCast(ahead, kWidth, on, on.Magnitude(), kSolidLayers)) break;
        way_.push_back(ahead += on);
      }
    }
    way_.insert(way_.end(),
                {{ahead.x, std::max(top, ahead.y), ahead.z}, {before.x, top, before.z}});
  } else if (!carrying_ && !IsInSight(before)) {
    way_ = {Ahead(from)};
  }
  way_.insert(way_.end(), {before, place - Outwards(*nearest) * kBehind});
  ShowSigns(from);
}

void WayIn::ShowSigns(Vector3 from) {
  HideSigns();
  for (const Vector3& to : way_) {
    const Vector3 way = to - from;
    const Quaternion turn = Quaternion::LookRotation(way);
    // The way in shines enough by itself; another ring right beside it would make a strobe of both.
    const float bare = &to == &way_.back() ? kBehind + signDistance : 0;
    for (float at = signDistance; at < way.Magnitude() - bare; at += signDistance)
      signs_.push_back(
          Instantiate(signPrefab, from + way.Normalized() * at + Vector3::Up * 1.2f, turn));
    from = to;
  }
}

void WayIn::FixedUpdate() {
  const auto player = PlayerCharacter::Instance();
  const bool isOutside = player && player->runMode && player->outOfPlay;
  if (std::exchange(isOutside_, isOutside) != isOutside) isOutside ? Leave() : Arrive();
  if (carrying_) Carry();
  const auto level = LevelManager::Instance();
  const bool isOn = level && level->timeRunning && !level->IsLevelOver();
  // Maybe he has only stepped back from a machine, and is in again before he could read it.
  if (isOutside && !carrying_ && isOn && clearness_ == 1)
    FirstEncounterTracker::Mention(CaptionSettings::Instance()->wayOut);
  if (isOutside && !carrying_ && isOn && IsLost(player->transform->Position())) Begin();
  if (player) player->motor->legsRest = carrying_ && isOutside;  // or he would miss the door
}

void WayIn::Leave() {
  const auto level = LevelManager::Instance();
  if (carrying_ || !level || !level->timeRunning) return;  // from the base it begins in a moment
  FindWay(PlayerCharacter::Instance()->transform->Position());
}

void WayIn::Update() {
  LookAhead();
  const float last = clearness_;
  clearness_ = Mathf::MoveTowards(clearness_, isOutside_ ? 1.f : 0.f,
                                  Time::deltaTime / std::max(airTime, 0.01f));
  if (!clearAir || clearness_ == last) return;
  if (clearness_ == 0) return PlaceAir::Set(*this, {});
  // Only clearer: its colours stay those of the place.
  PlaceAir::Set(*this, [this](Environment& air) {
    for (float Environment::*value :
         {&Environment::hazeDistance, &Environment::hazeGround, &Environment::beams})
      air.*value = Mathf::SmoothStep(air.*value, (*clearAir).*value, clearness_);
  });
}

void WayIn::OnDisable() {
  if (std::exchange(clearness_, 0.f) != 0) PlaceAir::Set(*this, {});
}

/// He slows down as he arrives, or the lights of the way in would pass like flashes.
float WayIn::PaceWith(float left) const {
  for (std::size_t i = 1; i < way_.size(); ++i) left += Vector3::Distance(way_[i - 1], way_[i]);
  constexpr float kSlowest = 0.45f, kBrakes = 50;  // of his speed; metres
  return speed * Mathf::Clamp(left / kBrakes, kSlowest, 1.f);
}

/// It is stronger than he. But behind the door his legs join in, and as it lets go of him he runs
/// or glides on.
static void Pull(const PlayerCharacter& player, Vector3 velocity) {
  const Vector3 legs =
      player.outOfPlay ? Vector3::Zero : SpatialMath::Flatten(player.hub->MotorThrottle.Get());
  player.hub->MotorThrottle.Set(legs);
  player.hub->Velocity.Set(velocity - legs * (60 * Time::timeScale));
}

void WayIn::Carry() {
  const auto player = PlayerCharacter::Instance();
  carrying_ = player && player->runMode && !LevelManager::IsLevelOver();
  if (!carrying_) return;
  const Vector3 place = player->transform->Position();
  // Since the last time: what he stands on may take him back in between.
  const float covered = Vector3::Distance(std::exchange(lastPlace_, place), place);
  if (covered > kLeap && !player->outOfPlay) {  // he is in the level already
    carrying_ = false;
    return HideSigns();
  }
  while (way_.size() > 1 && Vector3::Distance(way_.front(), place) <= kBend) {
    way_.erase(way_.begin());
    if (way_.size() == 1) ownTurn_ = 0;
  }
  const bool isLast = way_.size() == 1;
  Vector3 way = way_.front() - place;
  const bool arrives = isLast && SpatialMath::Flatten(way).Magnitude() < kStraight;
  if (isLast) way.y *= arrives ? 0 : 4;  // soon as high as the door, then in on any floor
  const float turn = arrives || heading_ == Vector3::Zero ? Mathf::kPi : kTurn * Time::deltaTime;
  heading_ = Vector3::RotateTowards(heading_, way.Normalized(), turn, 1).Normalized();
  const float pace = PaceWith(way.Magnitude()), step = pace * Time::deltaTime;
  Pull(*player, heading_ * pace);

  stuckTime_ = covered < step / 4 ? stuckTime_ + Time::deltaTime : 0;
  const bool hasWaited = stuckTime_ > kPatienceAtDoors;
  if (hasWaited) player->MoveToPosition(lastPlace_ = way_.front());
  const float reach = isLast && stuckTime_ > 0 ? kClose : step;
  if (way.Magnitude() <= reach || hasWaited) way_.erase(way_.begin());
  if (!way_.empty()) return;
  carrying_ = false;
  player->protectedUntil = Time::time + player->teleportRecoverTime;  // he hasn't looked about yet
  if (!player->outOfPlay) return;  // the way in has put him back already
  player->SetActiveState(false);
  PlayerStateZone::ReturnToPlay();
}

void WayIn::HideSigns() {
  for (GameObject& sign : Alive(signs_)) Destroy(&sign);
  signs_.clear();
}

void WayIn::Arrive() {
  HideSigns();
  const auto player = PlayerCharacter::Instance();
  if (player && player->runMode) player->EnableWeapons();
  if (const auto screen = ScreenFeedback::Instance()) screen->StopSpeedFeedback();
}

}  // namespace halvorn
