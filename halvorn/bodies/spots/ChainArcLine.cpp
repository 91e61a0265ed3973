#include "halvorn/bodies/spots/ChainArcLine.h"

#include <algorithm>
#include <span>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/WayUp.h"
#include "halvorn/enemies/spawners/Stragglers.h"
#include "halvorn/hud/indicators/OffscreenIndicatorEntry.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(ChainArcLine, NEEDS(LineRenderer))

void ChainArcLine::Awake() {
  line_ = GetComponent<LineRenderer>();
  volume_ = GetComponent<PostProcessVolume>();
}

/// What has to be taken or beaten for the level to be won.
static Ref<WorldItem> Wanted() {
  const auto level = LevelManager::Instance();
  if (!level) return {};
  for (const WorldItemKind kind : {WorldItemKind::Objective, WorldItemKind::Machine})
    for (WorldItem& item : Alive(level->ItemsOf(kind))) return &item;
  return {};
}

/// Of those that can be seen from there, as it leads round walls and not into them; if there are
/// any. He walks, so one on his storey is nearer than one above his head.
static Ref<NavNode> NearestTo(Vector3 place) {
  constexpr float kClimb = 3;  // times as far
  std::vector<std::pair<float, Ref<NavNode>>> nodes;
  for (NavNode& node : Alive(LevelManager::Instance()->navNodes)) {
    Vector3 way = node.transform->Position() - place;
    way.y *= kClimb;
    if (node.isActiveAndEnabled()) nodes.emplace_back(way.Magnitude(), &node);
  }
  if (nodes.empty()) return {};
  std::ranges::sort(nodes, {}, [](const auto& it) { return it.first; });
  const auto seen = std::ranges::find_if(nodes, [&](const auto& it) {
    return !SceneObjectUtility::IsLineBlocked(place, it.second->transform->Position());
  });
  return (seen == nodes.end() ? nodes.front() : *seen).second;
}

/// Without a room one is outside, where all ways out lead.
static bool LeadsTo(const InteractableDevice& door, const Ref<RoomArea>& room) {
  return room ? std::ranges::count(door.rooms, room) > 0
              : door.deviceType == InteractableDevice::Type::WayOut;
}
static bool ShareARoom(const InteractableDevice& a, const InteractableDevice& b) {
  return std::ranges::any_of(a.rooms, [&](const auto& room) { return room && LeadsTo(b, room); });
}
static bool AreJoined(const InteractableDevice& a, const InteractableDevice& b) {
  return (LeadsTo(a, {}) && LeadsTo(b, {})) || ShareARoom(a, b);
}

/// The shortest way from room to room, the next door first. Nodes don't tell: those of rooms that
/// sleep are out of play, and many halls are too wide for their links.
static std::vector<Ref<InteractableDevice>> DoorsBetween(Vector3 from, Vector3 to,
                                                         const Ref<RoomArea>& here,
                                                         const Ref<RoomArea>& there) {
  constexpr float kSealed = 1000;  // metres that it may be longer without a key
  struct Stop {
    InteractableDevice* door;
    float way;
    const Stop* before = nullptr;
    bool isDone = false;

    Vector3 Place() const { return door->transform->Position(); }
  };
  if (here == there) return {};
  std::vector<Stop> stops;
  for (InteractableDevice& door : Alive(LevelManager::Instance()->devices)) {
    if (door.deviceType == InteractableDevice::Type::Wall) continue;
    const float way =
        Vector3::Distance(from, door.transform->Position()) + kSealed * door.IsSpent();
    stops.push_back({&door, LeadsTo(door, here) ? way : Mathf::kInfinity});
  }
  const Stop* last = nullptr;
  float least = Mathf::kInfinity;
  for (std::size_t i = 0; i < stops.size(); ++i) {
    Stop& next = *std::ranges::min_element(
        stops, {}, [](const Stop& it) { return it.isDone ? Mathf::kInfinity : it.way; });
    if (next.isDone || next.way == Mathf::kInfinity) break;
    next.isDone = true;
    const float whole = next.way + Vector3::Distance(next.Place(), to);
    if (LeadsTo(*next.door, there) && whole < least) {
      least = whole;
      last = &next;
    }
    for (Stop& other : stops) {
      const float way = next.way + Vector3::Distance(next.Place(), other.Place()) +
                        kSealed * other.door->IsSpent();
      if (way >= other.way || !AreJoined(*next.door, *other.door)) continue;
      other.way = way;
      other.before = &next;
    }
  }
  std::vector<Ref<InteractableDevice>> doors;
  for (; last; last = last->before) doors.insert(doors.begin(), last->door);
  return doors;
}

/// Doors don't stop him: they open as he comes near.
static bool IsBarred(Vector3 from, Vector3 to) {
  const Vector3 way = to - from;
  return std::ranges::any_of(
      Physics::RaycastAll(from, way, way.Magnitude(), kSolidLayers), [](const RaycastHit& hit) {
        const auto door = hit.collider->GetComponentInParent<InteractableDevice>();
        return !door || door->deviceType == InteractableDevice::Type::Wall;
      });
}

/// He stands below it, or climbs to no such height.
static bool IsOverhead(Vector3 point, Vector3 from) {
  const Vector3 way = point - from;
  return way.y > Vector2(way.x, way.z).Magnitude();
}

/// Nobody goes back to a node to go on from there: straight to the last point that he sees. Nor
/// does anybody who walks take a flyer's long way over all that stands here.
static void Straighten(std::vector<Vector3>& points) {
  constexpr float kDetour = 2;  // times as long
  while (points.size() > 2 && (IsOverhead(points[1], points[0]) || !IsBarred(points[0], points[2])))
    points.erase(points.begin() + 1);
  float length = 0;
  for (std::size_t i = 1; i < points.size(); ++i)
    length += Vector3::Distance(points[i - 1], points[i]);
  if (length > kDetour * Vector3::Distance(points.front(), points.back()))
    points.erase(points.begin() + 1, points.end() - 1);
}

/// Where to go first to get past what stands between two places, by the shortest way.
static std::vector<Vector3> FindWayPast(Vector3 from, Vector3 to) {
  constexpr float kEach = 15, kFurthest = 105;       // degrees
  constexpr float kDistances[] = {3, 5, 8, 12, 17};  // metres
  const Vector3 way = SpatialMath::Flatten(to - from).Normalized();
  float shortest = Mathf::kInfinity;
  std::vector<Vector3> best;
  for (float turn = -kFurthest; turn <= kFurthest; turn += kEach)
    for (const float distance : kDistances) {
      const Vector3 corner = from + Quaternion::Euler(0, turn, 0) * way * distance;
      const float length = distance + Vector3::Distance(corner, to);
      if (length >= shortest || IsBarred(from, corner) || IsBarred(corner, to)) continue;
      shortest = length;
      best = {corner};
    }
  return best;
}

/// Outside he flies, and whole halls stand in his way: past them on one side of the door that he
/// goes to, and into it from before it.
static std::vector<Vector3> FindWayRound(Vector3 from, const Transform& door) {
  constexpr float kBefore = 15;                           // metres
  constexpr float kAside[] = {15, 30, 50, 80, 120, 170};  // the same
  const Vector3 before = door.Position() + door.Forward() * kBefore;
  std::vector<std::vector<Vector3>> ways{{before}};
  for (const Vector3 side : {door.Up(), -door.Up(), door.Right(), -door.Right(), door.Forward()})
    for (const float distance : kAside) {
      const Vector3 aside = side * distance;
      ways.push_back({before + aside, before});
      ways.push_back({from + aside, before + aside, before});
    }
  const auto length = [&](const std::vector<Vector3>& way) {
    float sum = Vector3::Distance(from, way.front());
    for (std::size_t i = 1; i < way.size(); ++i) sum += Vector3::Distance(way[i - 1], way[i]);
    return sum;
  };
  std::ranges::sort(ways, {}, length);
  // Nobody flies along an edge if he needn't.
  constexpr float kRooms[] = {3, 0.7f};  // metres to each side
  for (const float room : kRooms)
    for (const auto& way : ways) {
      Vector3 last = from;
      const bool isFree = std::ranges::all_of(way, [&](Vector3 next) {
        const Vector3 begin = std::exchange(last, next), leg = next - begin;
        return !IsBarred(begin, next) &&
               !Physics::SphereCast(begin, room, leg, leg.Magnitude(), kSolidLayers);
      });
      if (isFree) return way;
    }
  return {};
}

/// Where the mark leads that he sees of it: a door, or a key for one. None if it has no such mark.
static Ref<Transform> MarkedWay(const Ref<StunnableBody>& machine) {
  const auto& target = machine ? machine->indicatorAnchor : Ref<IndicatorTarget>();
  return target && target->entry && target->entry->sought ? target->entry->wayOut : nullptr;
}

/// Best one to which a mark leads him.
static Ref<StunnableBody> NearestMachine(Vector3 from) {
  constexpr float kUnmarked = 1000;  // metres that others seem further off
  const auto left = Stragglers::MachinesLeft();
  const auto nearest = std::ranges::min_element(left, {}, [&](const auto& machine) {
    return Vector3::Distance(machine->transform->Position(), from) +
           (MarkedWay(machine) ? 0 : kUnmarked);
  });
  return nearest == left.end() ? nullptr : *nearest;
}

/// Whether there still is one.
bool ChainArcLine::FindTarget(Vector3 from) {
  constexpr float kMiddle = 2;  // metres above a thing's feet; below it lies in something solid
  const auto item = Wanted();
  const bool isThere = machine_ && machine_->IsAlive() && !HeldPhysicsObject::IsInHand(*machine_);
  if (!item && !isThere) machine_ = NearestMachine(from);
  if (!item && !machine_) return false;
  const Ref<Transform> goal = item ? item->transform : machine_->GetAimTransform();
  if (std::exchange(goal_, goal) != goal) passed_.clear();
  target_ = goal->Position() + Vector3::Up * (item ? kMiddle : 0);
  return true;
}

void ChainArcLine::FindPath(Vector3 from) {
  const auto player = PlayerCharacter::Instance();
  const Ref<RoomArea> here = player->GetCurrentRoom(), there = RoomArea::FindContaining(goal_);
  const auto before = std::exchange(doors_, DoorsBetween(from, target_, here, there));
  // Of several ways he takes the one that the mark shows, too.
  const auto way = MarkedWay(goal_->GetComponentInParent<StunnableBody>());
  const auto marked = way ? way->GetComponent<InteractableDevice>() : nullptr;
  if (marked && !doors_.empty() && doors_.front() != marked) {
    const auto next =
        std::ranges::find_if(marked->rooms, [&](const auto& it) { return it != here; });
    doors_ = DoorsBetween(marked->transform->Position(), target_,
                          next == marked->rooms.end() ? nullptr : *next, there);
    doors_.insert(doors_.begin(), marked);
  }
  if (doors_ != before) passed_.clear();
  const Vector3 next = doors_.empty() ? target_ : doors_.front()->transform->Position();
  // Outside there are no nodes, and the nearest one would lead him back in.
  path_ = player->outOfPlay ? NodePath::Nodes()
                            : NodePath::Find(NearestTo(from), NearestTo(next), true);
}

/// From aside he would fly into its frame.
static bool IsBefore(Vector3 place, const Transform& door) {
  return Vector3::Dot((place - door.Position()).Normalized(), door.Forward()) > 0.5f;
}

/// Where the thread would begin through something solid, it leads past that first.
void ChainArcLine::LeadPast(std::vector<Vector3>& points, bool searches) {
  const bool isOutside = PlayerCharacter::Instance()->outOfPlay && !doors_.empty();
  const auto door = isOutside && doors_.front() ? doors_.front()->transform : nullptr;
  if ((!door || IsBefore(points[0], *door)) && !IsBarred(points[0], points[1]))
    past_.clear();
  else if (searches)
    past_ = door ? FindWayRound(points[0], *door) : FindWayPast(points[0], points[1]);
  points.insert(points.begin() + 1, past_.begin(), past_.end());
}

/// From door to door. Where they lead him outside, only out of the first: from there on whole halls
/// stand in the way, and he is led round them once he flies.
std::vector<Vector3> ChainArcLine::PlacesAhead() const {
  constexpr float kOut = 15;  // metres
  std::vector<Vector3> places;
  const InteractableDevice* last = nullptr;
  for (const InteractableDevice& door : Alive(doors_)) {
    if (last && !ShareARoom(*last, door)) {
      places.push_back(places.back() + last->transform->Forward() * kOut);
      return places;
    }
    places.push_back(door.transform->Position());
    last = &door;
  }
  places.push_back(target_);
  return places;
}

/// Those that he hasn't come to yet.
void ChainArcLine::AddNodes(std::vector<Vector3>& points) {
  constexpr float kThere = 2;  // metres
  for (NavNode& node : Alive(path_)) {
    const Vector3 place = node.transform->Position();
    if (Vector3::Distance(place, points[0]) < kThere) passed_.insert(&node);
    if (!passed_.contains(&node)) points.push_back(place);
  }
}

/// Back past him it runs below his eyes: close before them it would be a beam across all he sees.
static void KeepOffEyes(std::vector<Vector3>& points, Vector3 eyes) {
  constexpr float kOff = 0.8f, kFree = 1.3f;  // metres
  const Vector3 leg = points[1] - points[0], flat = SpatialMath::Flatten(leg);
  const float there = Vector3::Dot(eyes - points[0], flat) / Mathf::Max(flat.SqrMagnitude(), 0.01f);
  Vector3 beside = points[0] + leg * Mathf::Clamp01(there);
  const float aside = SpatialMath::Flatten(beside - eyes).Magnitude();
  if (aside >= kFree) return;
  const float low = Mathf::Min(beside.y, eyes.y - kOff);
  beside.y = Mathf::Lerp(low, beside.y, Mathf::InverseLerp(kOff, kFree, aside));
  points.insert(points.begin() + 1, beside);
}

/// After his eye has moved.
void ChainArcLine::LateUpdate() {
  const auto player = PlayerCharacter::Instance();
  if (!line_ || !player) return;
  constexpr float kInterval = 0.5f;  // seconds; searches cost too much for each frame
  const bool searches = Time::time >= nextSearchTime_;
  if (searches) nextSearchTime_ = Time::time + kInterval;
  const Vector3 from = player->body->GetAimTransform()->Position();
  line_->SetEnabled(FindTarget(from));
  if (searches && line_->enabled()) FindPath(from);
  const bool isNew = !std::exchange(isShown_, line_->enabled());
  if (!isShown_) return;
  std::span<const Vector3> stairs;
  if (!doors_.empty() && doors_.front()) stairs = WayUp::To(*doors_.front(), true).Places();
  std::vector<Vector3> points{from};
  std::vector<Vector3> ahead = PlacesAhead();
  if (stairs.empty()) {
    if (!player->outOfPlay && ahead.size() > 1 && IsOverhead(ahead.front(), from))
      ahead.erase(ahead.begin());
    AddNodes(points);
    points.push_back(ahead.front());
    Straighten(points);
    LeadPast(points, searches);
    ahead.erase(ahead.begin());
  }
  constexpr std::size_t kEach = 3;  // metres
  for (std::size_t i = 0; i < stairs.size(); i += kEach) points.push_back(stairs[i] + Vector3::Up);
  points.insert(points.end(), ahead.begin(), ahead.end());

  constexpr float kSlide = 6;  // of the way to another corner, per second: it never leaps
  const float share = isNew ? 1 : Mathf::Clamp01(Time::deltaTime * kSlide);
  points[1] = corner_ = Vector3::Lerp(corner_, points[1], share);
  // Before him, so he sees which way it turns wherever he looks.
  constexpr float kBefore = 2, kBelow = 0.5f;  // metres, from his eye
  points[0] = player->cameraRig->transform->Position() + player->transform->Forward() * kBefore -
              Vector3::Up * kBelow;
  // The next steps of stairs may reach up there.
  constexpr float kAbove = 0.4f, kMost = 0.3f;  // metres
  const RaycastHit step = Physics::Raycast(points[0] + Vector3::Up * kMost, Vector3::Down,
                                           kMost + kAbove, kSolidLayers);
  lift_ =
      Mathf::Lerp(lift_, step ? std::min(kAbove + step.point.y - points[0].y, kMost) : 0, share);
  points[0].y += lift_;
  KeepOffEyes(points, player->cameraRig->transform->Position());
  line_->SetPositions(std::move(points));
  line_->startColor.a = line_->endColor.a = volume_ ? volume_->weight : 1;
}

}  // namespace halvorn
