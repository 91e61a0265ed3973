#include "halvorn/combat/projectiles/ShotLine.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(ShotLine, FIELDS(time, stay))

void ShotLine::Awake() {
  line_ = GetComponent<LineRenderer>();
  startWidth_ = line_->startWidth;
  endWidth_ = line_->endWidth;
}

void ShotLine::OnEnable() {
  end_ = transform->Position();
  age_ = 0;
  Draw();
}

void ShotLine::LateUpdate() {
  constexpr float kShortest = 0.1f;  // metres
  Draw();
  const Vector3 start = transform->Position();
  age_ += Time::deltaTime;
  if (stay == 0) end_ = Vector3::Lerp(end_, start, 1 - std::exp(-Time::deltaTime / time));
  const bool isGone = stay > 0 ? age_ >= stay : Vector3::Distance(start, end_) < kShortest;
  if (!transform->Parent() && isGone) ObjectPool::DespawnObject(gameObject);  // the shot is over
}

void ShotLine::Draw() {
  const float left = stay > 0 ? 1 - Mathf::Clamp01(age_ / stay) : 1;
  line_->startWidth = startWidth_ * left;
  line_->endWidth = endWidth_ * left;
  line_->SetPosition(0, end_);
  line_->SetPosition(1, transform->Position());
}

}  // namespace halvorn
