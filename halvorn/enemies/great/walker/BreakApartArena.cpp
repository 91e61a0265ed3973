#include "halvorn/enemies/great/walker/BreakApartArena.h"

#include <utility>

#include "engine/base/Random.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/movers/LocalSlideMover.h"

namespace halvorn {

DESCRIBE(BreakApartArena, FIELDS(homePoint, returnPoint, aimHeightRef, floorRef, riseHeightRef,
                                 ceilingRef, limbHeightRef, candidatePoints, cornerA, cornerB,
                                 boxCornerA, boxCornerB, startHidden, door))
Ref<BreakApartArena> BreakApartArena::Around(Vector3 place) {
  return Ref<BreakApartArena>(dynamic_cast<BreakApartArena*>(EnemyArena::Around(place).Get()));
}

static Vector3 Between(Vector3 a, Vector3 b) {
  return {Random::Range(a.x, b.x), Random::Range(a.y, b.y), Random::Range(a.z, b.z)};
}

Vector3 BreakApartArena::RandomPointBetweenCorners() const {
  const Vector3 a = cornerA->Position(), b = cornerB->Position();
  return {Random::Range(a.x, b.x), a.y, Random::Range(a.z, b.z)};
}

Vector3 BreakApartArena::RandomPointInBox() const {
  return Between(boxCornerA->Position(), boxCornerB->Position());
}

std::vector<Ref<Transform>> BreakApartArena::RandomSubset(int count) const {
  auto points = candidatePoints;
  while (static_cast<int>(points.size()) > count)
    points.erase(points.begin() + Random::Range(0, points.size()));
  return points;
}

void BreakApartArena::SetDoorShut(bool shut) {
  if (std::exchange(isShut_, shut) == shut || !door) return;
  shut ? door->Reverse() : door->BeginMove();
}

}  // namespace halvorn
