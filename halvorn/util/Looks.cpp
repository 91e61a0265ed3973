#include "halvorn/util/Looks.h"

#include "engine/graphics/Camera.h"
#include "engine/scene/Transform.h"

namespace halvorn {

float Looks::MostSizeAt(Vector3 place) {
  constexpr float kMost = 0.25f, kLeast = 0.05f;  // for each metre of distance, and at all
  const auto eye = Camera::main();
  if (!eye) return Mathf::kInfinity;
  return Mathf::Max(kMost * Vector3::Distance(eye->transform->Position(), place), kLeast);
}

}  // namespace halvorn
