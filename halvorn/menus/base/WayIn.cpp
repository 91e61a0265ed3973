/*
 * Carries the player in two straight stretches, to a point before the start doorway and then to
 * one behind it. `Begin` runs when a level starts and sets the points, the signs and the clear
 * air. `FixedUpdate` moves him and strikes off each point reached; when none is left, or he is no
 * longer out of play, `End` clears up and hands him back.
 */
#include "halvorn/menus/base/WayIn.h"

#include "engine/base/Time.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/run/LevelManager.h"
#include "halvorn/world/zones/PlayerStateZone.h"

namespace halvorn {

DESCRIBE(WayIn, FIELDS(signPrefab, signDistance, speed, clearAir))

namespace {

constexpr float kFloor = 3.8f;     // below the middle of a way on
constexpr float kOutside = 42;     // metres before it
constexpr float kInside = 7;       // behind it
constexpr float kPatience = 2.5f;  // seconds until a closed way is passed all the same

}  // namespace

void WayIn::Start() { PlayerCharacter::LevelStarted.AddListener(Bind<&WayIn::Begin>(this)); }

void WayIn::Begin() {
  const auto level = LevelManager::Instance();
  if (!level->startDoorway) return;
  const Doorway& door = *level->startDoorway;
  const Vector3 place = door.transform->Position() - Vector3::Up * kFloor;
  Vector3 inwards = door.room->transform->Position() - door.transform->Position();
  inwards.y = 0;
  // Keeps only the longer axis, so the way runs square through the door: (5, 0, -12) becomes (0,
  // 0, -1), and the points lie at z + 42 and z - 7.
  inwards = std::abs(inwards.x) > std::abs(inwards.z)
                ? Vector3(std::copysign(1.f, inwards.x), 0, 0)
                : Vector3(0, 0, std::copysign(1.f, inwards.z));
  way_ = {place - inwards * kOutside, place + inwards * kInside};
  carrying_ = true;
  stuckTime_ = 0;
  ShowSigns(PlayerCharacter::Instance()->transform->Position());
  levelAir_ = Environment::Get();
  if (clearAir) Environment::Use(clearAir);
}

void WayIn::ShowSigns(Vector3 from) {
  for (const Vector3 to : way_) {
    const Vector3 way = to - from;
    const Quaternion turn = Quaternion::LookRotation(way);
    // No sign stands at either end: 20 metres at a distance of 7 get signs at 7 and 14. The
    // distance must be above 0 for the loop to end.
    for (float at = signDistance; at < way.Magnitude(); at += signDistance)
      signs_.push_back(
          Instantiate(signPrefab, from + way.Normalized() * at + Vector3::Up * 1.2f, turn));
    from = to;
  }
}

void WayIn::FixedUpdate() {
  if (!carrying_) return;
  const auto player = PlayerCharacter::Instance();
  if (!player->outOfPlay || way_.empty()) return End();
  const Vector3 way = way_.front() - player->transform->Position();
  const float step = speed * Time::deltaTime;
  const Vector3 before = player->transform->Position();
  // The last move is just the remainder, so he doesn't overshoot the point.
  player->hub->Move.Send(way.Magnitude() > step ? way.Normalized() * step : way);
  const float covered = Vector3::Distance(before, player->transform->Position());
  // Less than a quarter of the step counts as stuck; at 22 metres per second and 0.02 seconds that
  // is under 0.11 of 0.44 metres. One better move sets the time back to 0.
  stuckTime_ = covered < step / 4 ? stuckTime_ + Time::deltaTime : 0;
  if (stuckTime_ > kPatience) player->MoveToPosition(way_.front());
  if (way.Magnitude() <= step || stuckTime_ > kPatience) way_.erase(way_.begin());
}

void WayIn::End() {
  carrying_ = false;
  way_.clear();
  for (GameObject& sign : Alive(signs_)) Destroy(&sign);
  signs_.clear();
  // If something else has changed the air meanwhile, that change stays.
  if (Environment::Get() == clearAir) Environment::Use(levelAir_);

  const auto player = PlayerCharacter::Instance();
  if (player->outOfPlay) player->SetActiveState(false);
  player->EnableWeapons();
  if (!LevelManager::Instance()->musicStarted) PlayerStateZone::ReturnToPlay();
}

}  // namespace halvorn
