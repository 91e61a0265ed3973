/*
 * Adds up the frame times and, once they exceed the delay, ends the object through ObjectPool.
 */
#include "halvorn/util/scenery/TimedSelfDestroy.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(TimedSelfDestroy, FIELDS(delay, onlyWhenDetached), MUST_HAVE(delay))

void TimedSelfDestroy::Update() {
  // Returning before the sum pauses the count; time gathered so far is kept.
  if (onlyWhenDetached && transform->Parent()) return;
  elapsed_ += Time::deltaTime;
  if (elapsed_ > delay) ObjectPool::End(gameObject);
}

}  // namespace halvorn
