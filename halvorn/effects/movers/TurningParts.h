#pragma once

#include <vector>

#include "engine/scene/Component.h"
#include "halvorn/Engine.h"

namespace halvorn {

class RotationWobble;
class SimpleRotator;

/// All that turns and swings on one thing, and stops and goes on together.
class TurningParts {
 public:
  TurningParts() = default;
  explicit TurningParts(const Component& whole);

  void SetMoving(bool on) const;

 private:
  std::vector<Ref<SimpleRotator>> rotators_;
  std::vector<Ref<RotationWobble>> wobbles_;
};

}  // namespace halvorn
