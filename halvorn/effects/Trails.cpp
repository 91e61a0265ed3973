/*
 * Gathers the trails of an object in Awake, for subclasses that wait for their end, switch their
 * self-destruction or scale their widths.
 */
#include "halvorn/effects/Trails.h"

#include <algorithm>

#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(TrailSet)
DESCRIBE(TrailsGoneDestroyer)
DESCRIBE(TrailAutoDestructSwitch, CALLS(SetAutoDestruct))
DESCRIBE(TrailWidthScaler, CALLS(ScaleWidths))

void TrailSet::Awake() { trails_ = GetComponentsInChildren<TrailRenderer>(); }

void TrailsGoneDestroyer::Update() {
  if (std::ranges::none_of(trails_, [](const auto& trail) { return bool(trail); }))
    Destroy(gameObject);
}

void TrailAutoDestructSwitch::SetAutoDestruct(bool on) {
  for (TrailRenderer& trail : Alive(trails_)) trail.autodestruct = on;
}

void TrailWidthScaler::Awake() {
  TrailSet::Awake();
  // Runs parallel to trails_: the same index means the same trail, so neither list may be changed
  // alone.
  for (const auto& trail : trails_) widths_.emplace_back(trail->startWidth, trail->endWidth);
}

void TrailWidthScaler::OnDisable() {
  for (std::size_t i = 0; i < trails_.size(); ++i) {
    // A destroyed trail keeps its place, so the indices still fit.
    if (!trails_[i]) continue;
    trails_[i]->startWidth = widths_[i].x;
    trails_[i]->endWidth = widths_[i].y;
  }
}

// Factors add up by multiplying: 2 and then 3 makes six times the width, until OnDisable restores
// it.
void TrailWidthScaler::ScaleWidths(float factor) {
  for (TrailRenderer& trail : Alive(trails_)) {
    trail.startWidth *= factor;
    trail.endWidth *= factor;
  }
}

}  // namespace halvorn
