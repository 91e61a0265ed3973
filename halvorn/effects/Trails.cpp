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

void TrailWidthScaler::ScaleWidths(float factor) {
  scale_ *= factor;
  for (TrailRenderer& trail : Alive(trails_)) {
    trail.startWidth *= factor;
    trail.endWidth *= factor;
  }
}

}  // namespace halvorn
