#include "halvorn/bodies/spots/ChainArcLine.h"

#include <algorithm>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(ChainArcLine)

void ChainArcLine::Awake() { line_ = GetComponent<LineRenderer>(); }

/// What has to be taken or beaten for the level to be won.
static Ref<WorldItem> Wanted() {
  const auto level = LevelManager::Instance();
  if (!level) return {};
  for (const WorldItemKind kind : {WorldItemKind::Objective, WorldItemKind::Machine})
    for (WorldItem& item : Alive(level->ItemsOf(kind))) return &item;
  return {};
}

/// Of those that can be seen from there, as it leads round walls and not into them; if there are
/// any. Rooms that sleep have no nodes, so the target may be far from the nearest one.
static Ref<NavNode> NearestTo(Vector3 place) {
  std::vector<std::pair<float, Ref<NavNode>>> nodes;
  for (NavNode& node : Alive(LevelManager::Instance()->navNodes))
    if (node.isActiveAndEnabled())
      nodes.emplace_back(Vector3::Distance(node.transform->Position(), place), &node);
  if (nodes.empty()) return {};
  std::ranges::sort(nodes, {}, [](const auto& it) { return it.first; });
  const auto seen = std::ranges::find_if(nodes, [&](const auto& it) {
    return !SceneObjectUtility::IsLineBlocked(place, it.second->transform->Position());
  });
  return (seen == nodes.end() ? nodes.front() : *seen).second;
}

/// Nobody goes back to a node to go on from there: straight to the last point that he sees.
static void Straighten(std::vector<Vector3>& points) {
  while (points.size() > 2 && !SceneObjectUtility::IsLineBlocked(points[0], points[2]))
    points.erase(points.begin() + 1);
}

void ChainArcLine::FindPath(Vector3 from) {
  constexpr float kInterval = 0.5f;  // seconds
  if (Time::time < nextSearchTime_) return;
  nextSearchTime_ = Time::time + kInterval;
  path_ = NodePath::Find(NearestTo(from), NearestTo(target_), true);
}

void ChainArcLine::Update() {
  if (!line_) return;
  constexpr float kMiddle = 2;  // metres; below it lies in something solid
  const auto item = Wanted();
  const auto player = PlayerCharacter::Instance();
  const Vector3 from = (player ? player->body->GetAimTransform() : transform)->Position();
  if (item) {
    target_ = item->transform->Position() + Vector3::Up * kMiddle;
    FindPath(from);
  }
  line_->SetEnabled(item && !path_.empty());
  const bool isNew = !std::exchange(isShown_, line_->enabled());
  if (!isShown_) return;
  std::vector<Vector3> points{from};
  for (NavNode& node : Alive(path_)) points.push_back(node.transform->Position());
  points.push_back(target_);
  Straighten(points);
  constexpr float kSlide = 6;      // of the way to another corner, per second: it never leaps
  constexpr float kBefore = 1.5f;  // metres; nearer it would hang before his eyes
  const float share = isNew ? 1 : Mathf::Clamp01(Time::deltaTime * kSlide);
  points[1] = corner_ = Vector3::Lerp(corner_, points[1], share);
  points[0] = Vector3::MoveTowards(from, points[1], kBefore);
  line_->SetPositions(std::move(points));
}

}  // namespace halvorn
