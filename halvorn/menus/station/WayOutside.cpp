#include "halvorn/menus/station/WayOutside.h"

#include <algorithm>

#include "engine/physics/Physics.h"
#include "engine/scene/Transform.h"
#include "halvorn/Layers.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/devices/InteractableDevice.h"

namespace halvorn {
namespace {

constexpr float kBefore = 30;   // metres; no room has anything solid so near, nor 4 m on
constexpr float kAbove = 16;    // the highest roof; it bends down right beside it
constexpr float kWidth = 2.5f;  // metres from the middle of the way to what is solid

/// Out of the room that it leads into.
Vector3 Outwards(const InteractableDevice& exit) {
  const Vector3 ahead = exit.transform->Forward();
  const Vector3 way = exit.transform->Position() - exit.rooms[0]->transform->Position();
  return Vector3::Dot(way, ahead) < 0 ? -ahead : ahead;
}

bool IsNearAny(Vector3 place, float metres) {
  return std::ranges::any_of(LevelManager::Instance()->levelRooms, [&](const Ref<Room>& room) {
    return room && WayOutside::IsNear(*room, place, metres);
  });
}

bool IsBelowAny(Vector3 place) {
  return std::ranges::any_of(LevelManager::Instance()->levelRooms, [&](const Ref<Room>& room) {
    return room && room->cachedBounds.Max().y > place.y &&
           WayOutside::IsNear(*room, {place.x, room->cachedBounds.center.y, place.z}, kWidth);
  });
}

/// The first place that way which no hall hangs over; `from` if there is none.
Vector3 UnderTheSky(Vector3 from, Vector3 way) {
  constexpr float kStep = 7, kMost = 40;  // metres
  for (float at = 0; at < kMost; at += kStep)
    if (!IsBelowAny(from + way * at)) return from + way * at;
  return from;
}

/// Corners become bends, so that he sees the next ring from each.
std::vector<Vector3> Rounded(Vector3 from, const std::vector<Vector3>& way) {
  constexpr float kBend = 25;  // metres before and behind a corner
  constexpr int kParts = 5;
  std::vector<Vector3> round;
  for (std::size_t i = 0; i + 1 < way.size(); ++i) {
    const Vector3 corner = way[i], back = (i > 0 ? way[i - 1] : from) - corner,
                  on = way[i + 1] - corner;
    const float half = i > 0 ? 0.5f : 0.8f;  // nothing bends before the first corner
    const float bend = std::min({kBend, back.Magnitude() * half, on.Magnitude() / 2});
    const Vector3 first = corner + back.Normalized() * bend, last = corner + on.Normalized() * bend;
    for (int part = 0; part <= kParts; ++part) {
      const float t = static_cast<float>(part) / kParts;
      round.push_back(
          Vector3::Lerp(Vector3::Lerp(first, corner, t), Vector3::Lerp(corner, last, t), t));
    }
  }
  round.push_back(way.back());
  return round;
}

/// Touches nothing, but for what stands right beside its beginning and the door at its end.
bool IsFree(const std::vector<Vector3>& way) {
  constexpr float kBeside = 15;  // metres
  for (std::size_t i = 1; i + 1 < way.size(); ++i) {
    const Vector3 leg = way[i] - way[i - 1];
    const float from = std::max(kBeside - Vector3::Distance(way[0], way[i - 1]), 0.f);
    if (from < leg.Magnitude() && Physics::SphereCast(way[i - 1] + leg.Normalized() * from, kWidth,
                                                      leg, leg.Magnitude() - from, kSolidLayers))
      return false;
  }
  return true;
}

float Length(const std::vector<Vector3>& way) {
  float length = 0;
  for (std::size_t i = 1; i < way.size(); ++i) length += Vector3::Distance(way[i - 1], way[i]);
  return length;
}

std::vector<Vector3> OverRoofs(Vector3 from, Vector3 before, Vector3 out) {
  before = UnderTheSky(before, out);
  float top = from.y;
  for (const Room& room : Alive(LevelManager::Instance()->levelRooms))
    top = std::max(top, room.cachedBounds.Max().y + kAbove);
  return {from, {from.x, top, from.z}, {before.x, top, before.z}, before};
}

/// The shortest way past what stands between two places: beside it, or over all roofs.
std::vector<Vector3> WayPast(Vector3 start, Vector3 from, Vector3 before, Vector3 out) {
  constexpr float kStep = 20, kMost = 160;  // metres aside
  const std::vector<Vector3> over = OverRoofs(from, before, out);
  std::vector<std::vector<Vector3>> ways{over};
  const Vector3 side = Vector3::Cross(Vector3::Up, before - from).Normalized();
  for (float at = -kMost; at <= kMost; at += kStep) {
    const Vector3 aside = side * at;
    ways.push_back({from, from + aside, before});
    ways.push_back({from, before + aside, before});
    ways.push_back({from, from + aside, before + aside, before});
    ways.push_back({from, Vector3::Lerp(from, before, 0.5f) + aside, before});
  }
  std::ranges::sort(ways, {}, Length);
  return *std::ranges::find_if(ways, [&](std::vector<Vector3> way) {
    if (way == over) return true;
    way.push_back(before - out * kBefore);
    return IsFree(Rounded(start, way));
  });
}

/// Else he would float out into empty haze, and the way would lie behind him.
bool IsInSight(Vector3 place) {
  constexpr float kAside = 35;  // degrees
  const Transform& eye = *PlayerCharacter::Instance()->transform;
  return Vector3::Angle(eye.Forward(), place - eye.Position()) < kAside;
}

}  // namespace

bool WayOutside::IsFree(Vector3 from, Vector3 to) {
  const Vector3 way = to - from;
  const float beside = std::min(15.f, way.Magnitude() / 2);
  return !Physics::SphereCast(from + way.Normalized() * beside, kWidth, way,
                              way.Magnitude() - beside - kWidth, kSolidLayers);
}

bool WayOutside::IsNear(const Room& room, Vector3 place, float metres) {
  engine::Bounds around = room.cachedBounds;
  around.Expand(2 * metres);
  return around.Contains(place);
}

Vector3 WayOutside::Ahead(Vector3 from) {
  constexpr float kFar = 40, kFrame = 5;  // metres; beyond the door's own frame
  Vector3 way = PlayerCharacter::Instance()->transform->Forward();
  if (IsNearAny(from + way * kFrame, 0)) way = -way;  // he has backed out, and looks into the hall
  const RaycastHit wall =
      Physics::SphereCast(from + way * kFrame, kWidth, way, kFar - kFrame, kSolidLayers);
  return UnderTheSky(from + way * (wall ? kFrame + wall.distance : kFar), -way);
}

bool WayOutside::IsLost(Vector3 place) {
  constexpr float kFar = 200;  // metres from the nearest one
  return !LevelManager::Instance()->levelRooms.empty() && !IsNearAny(place, kFar);
}

Vector3 WayOutside::Before(const InteractableDevice& door) {
  return door.transform->Position() + Outwards(door) * kBefore;
}

std::vector<Vector3> WayOutside::To(const InteractableDevice& door, Vector3 from, Vector3 ahead) {
  const Vector3 place = door.Threshold(), out = Outwards(door), before = place + out * kBefore;
  const bool turns = !IsInSight(before);  // perhaps back past the hall beside him
  std::vector<Vector3> way;
  if (!IsFree(turns ? ahead : from, before))
    way = WayPast(from, ahead, before, out);
  else if (turns)
    way = {ahead, before};
  else
    way = {before};
  way.push_back(place - out * kBehind);
  return Rounded(from, way);
}

}  // namespace halvorn
