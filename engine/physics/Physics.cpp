/*
 * Answers questions about where colliders are, and changes which of them may touch. Each ray,
 * sweep and overlap becomes a Probe; EachSolid lets the world bring itself up to date and hands
 * over the solids nearby that pass the mask, and Meet or Touches then tests the pieces of each
 * one. All that geometry is relative to the probe's origin, and HitOf turns it back into places in
 * the world. ClosestPoint and ComputePenetration do without the world's search and place the
 * shapes where they are told. The lists of solids and pieces are shared between calls, so a query
 * must not start another from inside its visitor.
 */
#include "engine/physics/Physics.h"

#include <algorithm>

#include "engine/base/Scratch.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/scene/Transform.h"

namespace engine {
namespace {

// The usual reach is infinity, which times a zero part of the direction is no number, and
// EachSolid would turn the query away.
constexpr float kFarthest = 1e5f;   // metres; endless ways end here
// A sweep that starts 0.00005 deep still hits; one that starts 0.001 deep counts as inside.
constexpr float kInside = 1e-4f;    // metres; what only touches can still be met
constexpr float kSameTime = 1e-4f;  // metres between hits that count as one

/// What a query moves or lays into the world. All places are relative to where it begins: far from
/// the origin single precision would show.
struct Probe {
  // The only place here in world space. PoseFrom takes it off each solid, and HitOf adds it again.
  Vec origin;
  // A start and the way from there to the other end, not two end points.
  Axis axis = {kZero, kZero};
  float radius = 0;
  bool isBox = false;
  Piece box = {Piece::kBox, nullptr, btTransform::getIdentity()};

  // With both ends in one place this is a sphere, and with radius 0 as well a ray.
  Probe(Vector3 bottom, Vector3 top, float radius)
      : origin(ToBullet(bottom)), axis{kZero, ToBullet(top - bottom)}, radius(radius) {}
  Probe(Vector3 center, Vector3 halfExtents, Quaternion rotation)
      : origin(ToBullet(center)), isBox(true) {
    // A negative extent counts like a positive one.
    box.half = ToBullet(halfExtents).absolute();
    box.pose.setRotation(ToBullet(rotation));
    // Upright bounds of the turned box: half extents of 1, turned by 45 degrees about y, reach
    // 1.41 along x and z.
    btTransformAabb(box.half, 0, box.pose, box.bounds.low, box.bounds.high);
  }

  Box Bounds() const { return isBox ? box.bounds : axis.Bounds(radius); }
  /// To the piece; negative inside.
  float Distance(const Piece& piece) const {
    return isBox ? Between(box, piece).distance : Nearest(axis, piece).distance - radius;
  }
  bool Meets(const Piece& piece, const Vec& way, Touch& first) const {
    return isBox ? SweepBox(piece, box, way, first) : Sweep(piece, axis, radius, way, first);
  }
};

// Only shifted, not turned: the probe's axes are those of the world.
btTransform PoseFrom(const Probe& probe, const Solid& solid) {
  btTransform pose = solid.Pose();
  pose.setOrigin(pose.getOrigin() - probe.origin);
  return pose;
}

const std::vector<Piece>& PiecesOf(const Solid& solid, const Probe& probe, const Vec& way) {
  // Kept between calls to spare allocations. The result holds only until the next call.
  static std::vector<Piece> pieces;
  pieces.clear();
  AddPieces(&solid, *solid.shape, PoseFrom(probe, solid), probe.Bounds(), way, pieces);
  return pieces;
}

/// A great blast meets thousands of triangles of a hall; the first one that it touches will do.
bool Touches(const Solid& solid, const Probe& probe) {
  bool touches = false;
  // The visitor gives false to stop, which it does at the first piece at distance 0 or less.
  VisitPieces(&solid, *solid.shape, PoseFrom(probe, solid), probe.Bounds(), kZero,
              [&](const Piece& piece) { return !(touches = probe.Distance(piece) <= 0); });
  return touches;
}

// Visits in order of creation, as Around sorts them, until `visit` gives false.
template <class Visit>
void EachSolid(const Probe& probe, const Vec& way, LayerMask mask, Triggers triggers, Visit visit) {
  Box space = probe.Bounds();
  space.low += probe.origin;
  space.high += probe.origin;
  // A single infinite or undefined number in the bounds or the way spoils the sum, so one test
  // keeps them all from the broadphase.
  if (!mask || !std::isfinite((space.low + space.high + way).length2())) return;
  for (const Solid* solid : PhysicsWorld::Get().Around(space, way))
    if (mask.Contains(solid->Layer()) && (!solid->isTrigger || triggers == Triggers::Include))
      if (!visit(*solid)) return;
}

enum class Start { Outside, Inside };

/// The first touch with one collider on the way. A sweep that starts inside of a solid thing never
/// meets it; in a mesh only the triangles that it starts in are passed over.
Start Meet(const Solid& solid, const Probe& probe, const Vec& direction, Touch& first) {
  Start start = Start::Outside;
  // Holds the caller's reach and no solid: the limit for each touch below, and what to go back to
  // when all touches are void.
  const Touch none = first;
  for (const Piece& piece : PiecesOf(solid, probe, direction * first.time)) {
    // A ray has no thickness and a triangle no inside, so that pair needs no test.
    if (probe.isBox || probe.radius > 0 || piece.kind != Piece::kTriangle) {
      if (probe.Distance(piece) < -kInside) {
        start = Start::Inside;
        continue;
      }
    }
    if (piece.kind == Piece::kTriangle && piece.face.dot(direction) >= 0) continue;  // its back
    Touch touch;
    // Looks a little past the best touch so as not to miss its equals, but never past the caller's
    // reach: with a best of 2 and a reach of 2.00005 the limit is 2.00005, not 2.0001.
    touch.time = std::min(first.time + kSameTime, none.time);
    if (!probe.Meets(piece, direction, touch)) continue;
    touch.normal = FaceBehind(piece, touch, direction);
    // Where two faces meet, the one that stands more against the way counts.
    const bool isSame = first.solid && touch.time > first.time - kSameTime;
    // On a way straight down a floor gives -1 and a steep slope perhaps -0.5, so the floor wins in
    // whichever order they come.
    if (isSame && touch.normal.dot(direction) >= first.normal.dot(direction)) continue;
    // Keeps the earlier time, or a row of near equals could move the hit further away bit by bit.
    if (isSame) touch.time = std::min(touch.time, first.time);
    first = touch;
  }
  // Such a shape may have several pieces, and starting in one voids touches with the others. That
  // is known only after the last piece.
  if (start == Start::Inside && !solid.shape->isConcave()) first = none;
  return start;
}

RaycastHit HitOf(const Probe& probe, const Touch& touch) {
  RaycastHit hit;
  const Solid& solid = *touch.solid;
  hit.collider = &solid.collider;
  hit.transform = solid.collider.transform;
  // The body's transform takes the place of the collider's own.
  if (solid.body) {
    hit.rigidbody = &solid.body->component;
    hit.transform = solid.body->component.transform;
  }
  hit.point = FromBullet(probe.origin + touch.point);
  hit.normal = FromBullet(touch.normal);
  // The direction has length 1, so time along it is in metres.
  hit.distance = touch.time;
  return hit;
}

RaycastHit Cast(const Probe& probe, Vector3 towards, float maxDistance, LayerMask mask,
                Triggers triggers) {
  const Vec direction = ToBullet(towards.Normalized());
  Touch first;
  first.time = std::min(maxDistance, kFarthest);
  // Written as a negation so that a distance that is no number is refused, too.
  if (direction.isZero() || !(first.time > 0)) return {};
  EachSolid(probe, direction * first.time, mask, triggers, [&](const Solid& solid) {
    Touch touch;
    // Each solid is searched only as far as the best hit so far. At equal times the one created
    // first stays.
    touch.time = first.time;
    Meet(solid, probe, direction, touch);
    if (touch.solid && (!first.solid || touch.time < first.time)) first = touch;
    return true;
  });
  return first.solid ? HitOf(probe, first) : RaycastHit();
}

std::vector<RaycastHit> CastAll(const Probe& probe, Vector3 towards, float maxDistance,
                                LayerMask mask, Triggers triggers) {
  std::vector<RaycastHit> hits;
  const Vec direction = ToBullet(towards.Normalized());
  const float reach = std::min(maxDistance, kFarthest);
  if (direction.isZero() || !(reach > 0)) return hits;
  const bool isRay = !probe.isBox && probe.radius == 0;
  EachSolid(probe, direction * reach, mask, triggers, [&](const Solid& solid) {
    Touch touch;
    touch.time = reach;
    // This also replaces what Meet found further on in a mesh. The hit faces against the way, and
    // its point is the probe's origin, not a place on the collider.
    if (Meet(solid, probe, direction, touch) == Start::Inside && !isRay)
      touch = {0, -direction, kZero, &solid, 0};
    if (touch.solid) hits.push_back(HitOf(probe, touch));
    return true;
  });
  // Stable, so hits at equal distance stay in order of creation.
  std::stable_sort(hits.begin(), hits.end(), [](const RaycastHit& a, const RaycastHit& b) {
    return a.distance < b.distance;
  });
  return hits;
}

std::vector<Ref<Collider>> Overlap(const Probe& probe, LayerMask mask, Triggers triggers,
                                   bool onlyFirst = false) {
  std::vector<Ref<Collider>> found;
  EachSolid(probe, kZero, mask, triggers, [&](const Solid& solid) {
    if (Touches(solid, probe)) found.push_back(&solid.collider);
    // Goes on until something is found, or to the end when all are wanted.
    return found.empty() || !onlyFirst;
  });
  return found;
}

}  // namespace

// ---- Rays and sweeps ---------------------------------------------------------------------------

RaycastHit Physics::Raycast(Vector3 origin, Vector3 direction, float maxDistance,
                            LayerMask layerMask, Triggers triggers) {
  return Cast({origin, origin, 0}, direction, maxDistance, layerMask, triggers);
}

RaycastHit Physics::CapsuleCast(Vector3 bottom, Vector3 top, float radius, Vector3 direction,
                                float maxDistance, LayerMask layerMask, Triggers triggers) {
  return Cast({bottom, top, radius}, direction, maxDistance, layerMask, triggers);
}

RaycastHit Physics::BoxCast(Vector3 center, Vector3 halfExtents, Vector3 direction,
                            Quaternion rotation, float maxDistance, LayerMask layerMask,
                            Triggers triggers) {
  return Cast({center, halfExtents, rotation}, direction, maxDistance, layerMask, triggers);
}

std::vector<RaycastHit> Physics::RaycastAll(Vector3 origin, Vector3 direction, float maxDistance,
                                            LayerMask layerMask, Triggers triggers) {
  // Unlike the sweeps below, a ray gives no hit for a solid thing that it starts in.
  return CastAll({origin, origin, 0}, direction, maxDistance, layerMask, triggers);
}

std::vector<RaycastHit> Physics::CapsuleCastAll(Vector3 bottom, Vector3 top, float radius,
                                                Vector3 direction, float maxDistance,
                                                LayerMask layerMask, Triggers triggers) {
  return CastAll({bottom, top, radius}, direction, maxDistance, layerMask, triggers);
}

// ---- Overlaps ----------------------------------------------------------------------------------

std::vector<Ref<Collider>> Physics::OverlapCapsule(Vector3 bottom, Vector3 top, float radius,
                                                   LayerMask layerMask, Triggers triggers) {
  return Overlap({bottom, top, radius}, layerMask, triggers);
}

std::vector<Ref<Collider>> Physics::OverlapBox(Vector3 center, Vector3 halfExtents,
                                               Quaternion rotation, LayerMask layerMask,
                                               Triggers triggers) {
  return Overlap({center, halfExtents, rotation}, layerMask, triggers);
}

bool Physics::CheckCapsule(Vector3 bottom, Vector3 top, float radius, LayerMask layerMask,
                           Triggers triggers) {
  return !Overlap({bottom, top, radius}, layerMask, triggers, true).empty();
}

// ---- Single colliders --------------------------------------------------------------------------

Vector3 Physics::ClosestPoint(Vector3 point, const Collider& collider, Vector3 position,
                              Quaternion rotation) {
  // Makes the shape if need be, so the collider needn't be in the world.
  const Solid& solid = PhysicsWorld::Shaped(collider);
  if (!solid.form.shape) return position;
  btTransform pose = solid.PoseAt(position, rotation);
  // Puts the point at zero, where the bounds and pieces are then measured from.
  pose.setOrigin(pose.getOrigin() - ToBullet(point));
  Box box;
  solid.form.shape->getAabb(pose, box.low, box.high);
  // Meshes are answered by their bounds alone, so the result may lie off their surface, and a
  // point within the bounds comes back as it is.
  if (solid.form.shape->isConcave())
    return Bounds::MinMax(FromBullet(box.low), FromBullet(box.high)).ClosestPoint({}) + point;
  Scratch<std::vector<Piece>> pieces;
  AddPieces(&solid, *solid.form.shape, pose, box, kZero, *pieces);
  Touch nearest{Mathf::kInfinity};
  for (const Piece& piece : *pieces) nearest = std::min(nearest, Nearest({kZero, kZero}, piece));
  return nearest.distance > 0 ? point + FromBullet(nearest.point) : point;
}

Penetration Physics::ComputePenetration(const Collider& a, Vector3 positionA, Quaternion rotationA,
                                        const Collider& b, Vector3 positionB,
                                        Quaternion rotationB) {
  const Solid* solids[] = {&PhysicsWorld::Shaped(a), &PhysicsWorld::Shaped(b)};
  if (!solids[0]->form.shape || !solids[1]->form.shape) return {};
  // Relative to `a`, to keep precision far from the origin.
  const btTransform poses[] = {solids[0]->PoseAt(Vector3::Zero, rotationA),
                               solids[1]->PoseAt(positionB - positionA, rotationB)};
  std::vector<Piece> pieces[2];
  for (int i : {0, 1}) {
    Box other;
    // Each gives only its pieces within the other's bounds, which spares most of a large mesh.
    solids[1 - i]->form.shape->getAabb(poses[1 - i], other.low, other.high);
    AddPieces(solids[i], *solids[i]->form.shape, poses[i], other, kZero, pieces[i]);
  }
  Touch deepest;
  for (const Piece& p : pieces[0])
    for (const Piece& q : pieces[1]) deepest = std::min(deepest, Between(p, q));
  if (deepest.distance >= 0) return {};
  // A distance of -0.3 becomes a way out of 0.3.
  return {FromBullet(deepest.normal), -deepest.distance};
}

// ---- Who may touch whom ------------------------------------------------------------------------

void Physics::IgnoreLayerCollision(int layerA, int layerB, bool ignore) {
  // The lines below flip bits, so they may run only when something changes.
  if (GetIgnoreLayerCollision(layerA, layerB) == ignore) return;
  PhysicsWorld& world = PhysicsWorld::Get();
  // Layers wrap at 32. For 3 and 8 this flips bit 8 of row 3, and the next one bit 3 of row 8; for
  // a layer with itself a second flip would undo the first.
  PhysicsWorld::ignoredLayers[layerA & 31] ^= 1u << (layerB & 31);
  if ((layerA & 31) != (layerB & 31))
    PhysicsWorld::ignoredLayers[layerB & 31] ^= 1u << (layerA & 31);
  world.JudgeAllAnew();
}

bool Physics::GetIgnoreLayerCollision(int layerA, int layerB) {
  // One row is enough, as both are kept alike.
  return PhysicsWorld::ignoredLayers[layerA & 31] >> (layerB & 31) & 1;
}

void Physics::IgnoreCollision(Ref<Collider> a, Ref<Collider> b, bool ignore) {
  if (!a || !b || a == b) return;
  // Both must know of it, because MayTouch looks only into the shorter of the two lists.
  for (const auto& [one, other] : {std::pair(a, b), std::pair(b, a)}) {
    Solid& solid = PhysicsWorld::Shaped(*one);
    // Drops the old entry, so none is ever there twice, and clears out colliders that are gone.
    std::erase_if(solid.ignored,
                  [id = other.Id()](Handle known) { return known == id || !Slots::Find(known); });
    if (ignore) solid.ignored.push_back(other.Id());
  }
  const Solid* solid = PhysicsWorld::StandIn(*a);
  if (!solid || (!solid->own && !solid->body)) return;  // it comes into the world with this
  // Drops the pairs found before and wakes what is near. One of the two is enough, as their pair
  // goes with either.
  PhysicsWorld::Get().JudgeAnew(solid->own ? *solid->own : solid->body->bullet);
}

}  // namespace engine
