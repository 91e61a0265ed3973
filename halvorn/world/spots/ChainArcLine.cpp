/*
 * Draws a line from the player to an objective along the navigation nodes. Update picks the target
 * and the starting point, has FindPath refresh the stored nodes now and then, and hands the points
 * to the line renderer.
 */
#include "halvorn/world/spots/ChainArcLine.h"

#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/LevelManager.h"
#include "halvorn/world/bodies/StunnableBody.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(ChainArcLine)

void ChainArcLine::Awake() { line_ = GetComponent<LineRenderer>(); }

void ChainArcLine::FindPath(Vector3 from) {
  constexpr float kInterval = 0.5f, kReach = 50;  // seconds, metres
  // Between searches the old path stays in use, while both ends of the line still move every
  // frame.
  if (Time::time < nextSearchTime_) return;
  nextSearchTime_ = Time::time + kInterval;
  path_ = NodePath::Find(NodePath::Nearest(from, kReach), NodePath::Nearest(target_, kReach));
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
  // Without a path there is no line at all, rather than a straight one from end to end.
  line_->SetEnabled(item && !path_.empty());
  if (!line_->enabled()) return;
  std::vector<Vector3> points{from};
  for (NavNode& node : Alive(path_)) points.push_back(node.transform->Position());
  points.push_back(target_);
  line_->SetPositions(std::move(points));
}

}  // namespace halvorn
