#include "halvorn/world/bodies/StunnableBody.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(StunnableBody)

void StunnableBody::AlertActorsWithin(Ref<StunnableBody> source, float radius) {
  if (!source) return;
  const Vector3 place = source->transform->Position();
  for (StunnableBody& body : Alive(*all_))
    if (&body != source.Get() && Vector3::Distance(body.transform->Position(), place) <= radius)
      body.target = source;
}

}  // namespace halvorn
