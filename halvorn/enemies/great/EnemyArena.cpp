/*
 * Keeps a body inside the level rectangle spanned by the corners and inside a circle round the
 * arena's own place, and sinks walls that something lands on. The rectangle is measured once, at
 * the first use of Inside, so corners that move later change nothing. Only x and z are limited;
 * the height stays.
 */
#include "halvorn/enemies/great/EnemyArena.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Mathf.h"
#include "engine/graphics/Gizmos.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/movers/LocalSlideMover.h"

namespace halvorn {

DESCRIBE(EnemyArena, FIELDS(corners, floor, slideMover, walls, radius))

void ArenaBounds::Include(Vector3 point) {
  minX = std::min(minX, point.x);
  maxX = std::max(maxX, point.x);
  minZ = std::min(minZ, point.z);
  maxZ = std::max(maxZ, point.z);
}

Vector3 ArenaBounds::Clamp(Vector3 point) const {
  return {Mathf::Clamp(point.x, minX, maxX), point.y, Mathf::Clamp(point.z, minZ, maxZ)};
}

Ref<EnemyArena> EnemyArena::Around(Vector3 place) {
  Ref<EnemyArena> nearest;
  for (const auto& arena : FindObjectsOfType<EnemyArena>())
    if (!nearest || Vector3::Distance(arena->transform->Position(), place) <
                        Vector3::Distance(nearest->transform->Position(), place))
      nearest = arena;
  return nearest;
}

/// Its room may have been turned and moved before the first who asks.
const ArenaBounds& EnemyArena::Bounds() {
  if (std::exchange(measured_, true)) return bounds_;
  for (const Transform& corner : Alive(corners)) bounds_.Include(corner.Position());
  return bounds_;
}

Vector3 EnemyArena::Inside(Vector3 place) {
  if (!corners.empty()) place = Bounds().Clamp(place);
  const Vector3 middle = transform->Position();
  // The rectangle comes first, the circle has the last word. With the middle at 0 and a radius of
  // 24, x = 30 and z = 40 lie 50 away and become 14.4 and 19.2.
  const Vector3 way = Vector3::ClampMagnitude({place.x - middle.x, 0, place.z - middle.z}, radius);
  return {middle.x + way.x, place.y, middle.z + way.z};
}

void EnemyArena::Crush(Vector3 place, float width) {
  for (LocalSlideMover& wall : Alive(walls)) {
    const auto body = wall.GetComponent<Collider>();
    if (!body || wall.atB || wall.IsRunning()) continue;
    // Zero if the place is within the bounds. Height doesn't count: a width of 4 sinks walls less
    // than 2 metres away to the side.
    const Vector3 way = body->WorldBounds().ClosestPoint(place) - place;
    if (std::hypot(way.x, way.z) < width / 2) wall.Reverse();
  }
}

void EnemyArena::OnDrawGizmos() {
  Gizmos::DrawWireDisc(transform->Position(), Vector3::Up, radius);
}

}  // namespace halvorn
