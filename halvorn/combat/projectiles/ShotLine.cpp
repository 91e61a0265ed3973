#include "halvorn/combat/projectiles/ShotLine.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(ShotLine, FIELDS(time))

void ShotLine::Awake() { line_ = GetComponent<LineRenderer>(); }

void ShotLine::OnEnable() {
  end_ = transform->Position();
  Draw();
}

void ShotLine::LateUpdate() {
  constexpr float kShortest = 0.1f;  // metres
  Draw();
  const Vector3 start = transform->Position();
  end_ = Vector3::Lerp(end_, start, 1 - std::exp(-Time::deltaTime / time));
  if (!transform->Parent() && Vector3::Distance(start, end_) < kShortest)
    ObjectPool::DespawnObject(gameObject);  // the shot is over
}

void ShotLine::Draw() {
  line_->SetPosition(0, end_);
  line_->SetPosition(1, transform->Position());
}

}  // namespace halvorn
