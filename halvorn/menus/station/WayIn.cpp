#include "halvorn/menus/station/WayIn.h"

#include <algorithm>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/indicators/OffscreenIndicatorManager.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/lighting/beams/PlaceAir.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"
#include "halvorn/menus/station/WayOutside.h"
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

constexpr float kPatienceAtDoors = 2.5f;  // seconds until a closed way is passed all the same
constexpr float kLeap = 10;               // metres in a step: something else has moved him
constexpr float kClose = 3;               // to the end: what stands there may keep him off it
constexpr float kBend = 4;                // metres before a corner, where he begins to turn
constexpr float kTurn = 6;                // radians a second; slower, he would miss the next one
constexpr float kStraight = 8;            // metres to the end, level and without a bend
constexpr float kGlance = 0.6f;           // seconds by which his eye is behind the door

}  // namespace

void WayIn::Start() { PlayerCharacter::LevelStarted.AddListener(Bind<&WayIn::Begin>(this)); }

void WayIn::Begin() {
  carrying_ = true;
  lastPlace_ = PlayerCharacter::Instance()->transform->Position();
  heading_ = PlayerCharacter::Instance()->motor->Velocity().Normalized();
  FindWay(lastPlace_);
  carrying_ = !way_.empty();
  stuckTime_ = 0;
  pace_ = speed;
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

/// Where the mark of the next machine leads, too, unless that is back in. Else the nearest one that
/// isn't sealed, best into a room where he hasn't been, and not into the one that he has just left.
Ref<InteractableDevice> WayIn::ChooseDoor(Vector3 from) const {
  constexpr float kDetour = 400, kBeside = 10;  // metres
  const auto start = LevelManager::Instance()->startDoorway;
  const auto marks = OffscreenIndicatorManager::Instance();
  const Ref<Transform> marked = marks ? marks->WayOn() : nullptr;
  if (carrying_ && start && start->door && !start->door->IsSpent()) return start->door;
  Ref<InteractableDevice> best;
  float least = Mathf::kInfinity;
  for (InteractableDevice& exit : Alive(LevelManager::Instance()->typeTwoDevices)) {
    if (exit.IsSpent() || exit.rooms.empty() || !exit.rooms[0]) continue;
    if (marked == exit.transform && leftBy_ != &exit) return &exit;
    const Vector3 before = WayOutside::Before(exit);
    const float cost = Vector3::Distance(from, before) + kDetour * exit.rooms[0]->entered +
                       kDetour * WayOutside::IsNear(*exit.rooms[0], from, kBeside) +
                       kDetour / 4 * !WayOutside::IsFree(from, before);
    if (cost >= least) continue;
    least = cost;
    best = &exit;
  }
  return best;
}

void WayIn::FindWay(Vector3 from) {
  way_.clear();
  const auto door = ChooseDoor(from);
  if (!door) return;
  door_ = door->gameObject;
  constexpr float kTurnsIn = 15;  // metres, within which who is carried turns towards it
  const Vector3 ahead = carrying_ ? from + heading_ * kTurnsIn : WayOutside::Ahead(from);
  way_ = WayOutside::To(*door, from, ahead);
  ShowSigns(from);
}

void WayIn::ShowSigns(Vector3 from) {
  HideSigns();
  float at = signDistance;
  for (const Vector3& to : way_) {
    const Vector3 way = to - from;
    // The way in shines enough by itself; another ring right beside it would make a strobe of both.
    const float bare = &to == &way_.back() ? WayOutside::kBehind + signDistance : 0;
    for (; at < way.Magnitude() - bare; at += signDistance)
      signs_.push_back(Instantiate(signPrefab, from + way.Normalized() * at + Vector3::Up * 1.2f,
                                   Quaternion::LookRotation(way)));
    at -= way.Magnitude();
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
  if (isOutside && !carrying_ && isOn && WayOutside::IsLost(player->transform->Position())) Begin();
  if (isOutside && !carrying_ && isOn && HasPassedSigns()) FindWay(player->transform->Position());
  if (player) player->motor->legsRest = carrying_ && isOutside;  // or he would miss the door
}

void WayIn::Leave() {
  const auto level = LevelManager::Instance();
  if (carrying_ || !level || !level->timeRunning) return;  // from the base it begins in a moment
  const Vector3 place = PlayerCharacter::Instance()->transform->Position();
  float least = Mathf::kInfinity;
  for (InteractableDevice& exit : Alive(level->typeTwoDevices)) {
    const float distance = Vector3::Distance(place, exit.Threshold());
    if (distance >= least) continue;
    least = distance;
    leftBy_ = &exit;
  }
  FindWay(place);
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

/// Faster where it is far. He slows down as he arrives, or the lights of the way in would pass like
/// flashes.
float WayIn::PaceWith(float left) const {
  for (std::size_t i = 1; i < way_.size(); ++i) left += Vector3::Distance(way_[i - 1], way_[i]);
  constexpr float kSlowest = 0.45f, kFastest = 1.5f, kBrakes = 50;  // of his speed; metres
  return speed * Mathf::Clamp(left / kBrakes, kSlowest, kFastest);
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
  constexpr float kGains = 8;  // metres a second, in each
  pace_ = std::min(PaceWith(way.Magnitude()), pace_ + kGains * Time::deltaTime);
  const float step = pace_ * Time::deltaTime;
  Pull(*player, heading_ * pace_);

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

/// He flies straight on where they bend, and sees none any more.
bool WayIn::HasPassedSigns() const {
  const Vector3 place = PlayerCharacter::Instance()->transform->Position();
  return !signs_.empty() && std::ranges::none_of(signs_, [&](const Ref<GameObject>& sign) {
    return sign && Vector3::Distance(sign->transform->Position(), place) < 3 * signDistance;
  });
}

void WayIn::HideSigns() {
  for (GameObject& sign : Alive(signs_)) Destroy(&sign);
  signs_.clear();
}

void WayIn::Arrive() {
  HideSigns();
  if (const auto screen = ScreenFeedback::Instance()) screen->StopSpeedFeedback();
  // Machines may fire at him, and he at them.
  const auto captions = OverlayCaptionPanel::Instance();
  if (captions && captions->sequence == CaptionSettings::Instance()->wayOut) captions->Hush(false);
}

}  // namespace halvorn
