#include "halvorn/enemies/great/serpent/TetherPortal.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/great/serpent/TetherEnemy.h"
#include "halvorn/enemies/great/serpent/TetherSegment.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(TetherPortal, FIELDS(radius, interval, growTime, openSound))

void TetherPortal::Start() {
  transform->SetLocalScale(Vector3::Zero);
  if (!openSound.empty()) SoundEventManager::PostEvent(openSound, gameObject);
}

void TetherPortal::FixedUpdate() {
  age_ += Time::fixedDeltaTime;
  const float open = Mathf::Clamp01(age_ / growTime);
  const float shut = closedAt_ > 0 ? Mathf::Clamp01((age_ - closedAt_) / growTime) : 0;
  transform->SetLocalScale(Vector3::One * (open - shut));
  if (shut >= 1) return Destroy(gameObject);
  if (closedAt_ > 0 || open < 1) return;
  if (!owner || owner->IsDead()) return Close();

  sinceLast_ += Time::fixedDeltaTime;
  if (!IsNextThrough()) return;
  Process(*owner->allSegments[next_]);
  ++next_;
  sinceLast_ = 0;
  if (next_ < owner->allSegments.size()) return;
  Close();
  hideMode ? owner->StartSpawning() : owner->Release();
}

bool TetherPortal::IsNextThrough() const {
  const auto& segments = owner->allSegments;
  const Vector3 here = transform->Position();
  if (hideMode) {
    // The first one may take as long as its way does.
    const bool isNear = Vector3::Distance(segments[next_]->transform->Position(), here) < radius;
    return isNear || (next_ > 0 && sinceLast_ > interval);
  }
  if (next_ == 0) return true;
  const TetherSegment& last = *segments[next_ - 1];
  return Vector3::Distance(last.transform->Position(), here) >= last.RestLength() ||
         sinceLast_ > interval;
}

void TetherPortal::Process(TetherSegment& segment) {
  if (hideMode) {
    segment.Hide();
    segment.transform->SetPosition(transform->Position());  // the others are drawn in here
    return;
  }
  segment.Show(transform->Position(), transform->Rotation());
  segment.body->SetVelocity(transform->Forward() * owner->launchSpeedCap);
}

void TetherPortal::Close() { closedAt_ = age_; }

}  // namespace halvorn
