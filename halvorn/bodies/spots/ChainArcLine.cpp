#include "halvorn/bodies/spots/ChainArcLine.h"

#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(ChainArcLine)

void ChainArcLine::Awake() { line_ = GetComponent<LineRenderer>(); }

/// Rooms that sleep have no nodes, so the target may be far from the nearest one.
static Ref<NavNode> NearestTo(Vector3 place) {
  Ref<NavNode> best;
  float nearest = Mathf::kInfinity;
  for (NavNode& node : Alive(LevelManager::Instance()->navNodes)) {
    const float distance = Vector3::Distance(node.transform->Position(), place);
    if (!node.isActiveAndEnabled() || distance >= nearest) continue;
    nearest = distance;
    best = &node;
  }
  return best;
}

void ChainArcLine::FindPath(Vector3 from) {
  constexpr float kInterval = 0.5f;  // seconds
  if (Time::time < nextSearchTime_) return;
  nextSearchTime_ = Time::time + kInterval;
  path_ = NodePath::Find(NearestTo(from), NearestTo(target_), true);
}

void ChainArcLine::Update() {
  if (!line_) return;
  const auto level = LevelManager::Instance();
  Ref<WorldItem> item;
  if (level)
    for (WorldItem& each : Alive(level->ItemsOf(WorldItemKind::Objective)))
      if (!item) item = &each;
  const auto player = PlayerCharacter::Instance();
  const Vector3 from = (player ? player->body->GetAimTransform() : transform)->Position();
  if (item) {
    target_ = item->transform->Position();
    FindPath(from);
  }
  line_->SetEnabled(item && !path_.empty());
  if (!line_->enabled()) return;
  std::vector<Vector3> points{from};
  for (NavNode& node : Alive(path_)) points.push_back(node.transform->Position());
  points.push_back(target_);
  constexpr float kBefore = 1.5f;  // metres; nearer it would hang before his eyes
  points[0] = Vector3::MoveTowards(from, points[1], kBefore);
  line_->SetPositions(std::move(points));
}

}  // namespace halvorn
