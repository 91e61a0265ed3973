#include "halvorn/util/splines/SplineDecorator.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/splines/BezierSpline.h"

namespace halvorn {

DESCRIBE(SplineDecorator, FIELDS(spline, frequency, lookForward, items), MUST_HAVE(spline, items))

void SplineDecorator::Awake() {
  if (frequency <= 0 || items.empty()) return;
  // The last copy stands at the end; on a closed spline that would be the first one's place.
  const int count = frequency * static_cast<int>(items.size());
  const float step = 1 / static_cast<float>(spline->Loop() || count == 1 ? count : count - 1);
  for (int i = 0; i < count; ++i) {
    const float t = static_cast<float>(i) * step;
    const auto copy = Instantiate(items[i % items.size()]);
    const Vector3 position = spline->GetPoint(t);
    copy->SetPosition(position);
    if (lookForward) copy->LookAt(position + spline->GetDirection(t));
    copy->SetParent(transform);
  }
}

}  // namespace halvorn
