#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class RectTransform;
}

namespace halvorn {

// Keep the size of one rectangle in step with others, wherever those hang. Lengths are canvas
// units.

/// As high as another one.
class HeightFollower : public Behaviour {
 public:
  Ref<RectTransform> target, source;
  float extra = 0;

 protected:
  void Update() override;

  TYPE(HeightFollower, Behaviour)
};

/// As high as two things are apart.
class SpanHeightFitter : public Behaviour {
 public:
  Ref<RectTransform> target;
  Ref<Transform> top, bottom;
  float extra = 0;

 protected:
  void Update() override;

  TYPE(SpanHeightFitter, Behaviour)
};

/// As wide as all its active parts together.
class WidthSumFitter : public Behaviour {
 public:
  Ref<RectTransform> target;
  std::vector<Ref<RectTransform>> parts;

 protected:
  void Update() override;

 private:
  float lastWidth_ = -1;

  TYPE(WidthSumFitter, Behaviour)
};

}  // namespace halvorn
