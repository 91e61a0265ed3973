/*
 * Joins a body's colliders into one Bullet shape and converts between the transform's pose and
 * Bullet's, whose origin is the centre of mass. Build works out that centre and sets shape, mass
 * and pose to match; Follow, TargetPose and PlaceOf then rely on the centre it left. MovePart
 * shifts one part in place, or marks the body so that the next Build makes a shape that allows it.
 */
#include "engine/physics/Solid.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/scene/Transform.h"

namespace engine {

/// In cubic metres, roughly; only used to weigh the parts of a body against each other.
static float VolumeOf(const btCollisionShape& shape) {
  // The volume is that of the bounding box, so a sphere weighs as much as the cube around it.
  Vec low, high;
  shape.getAabb(btTransform::getIdentity(), low, high);
  const Vec size = high - low;
  return size.x() * size.y() * size.z();
}

btTransform Solid::Pose() const {
  return own ? own->getWorldTransform() : body->bullet.getWorldTransform() * place;
}

btTransform Solid::PoseAt(Vector3 position, Quaternion rotation) const {
  const bool isUpright =  // terrain and character controllers never turn
      isController || form.shape->getShapeType() == TERRAIN_SHAPE_PROXYTYPE;
  return ToBullet(position, isUpright ? Quaternion::Identity : rotation) * form.place;
}

Body::Body(Rigidbody& component)
    : component(component), bullet(btRigidBody::btRigidBodyConstructionInfo(1, nullptr, nullptr)) {
  // Bullet keeps this address, so a Body must not be copied or moved.
  bullet.setUserPointer(this);
  // Bullet's own limits put slow things to sleep in mid-air.
  bullet.setSleepingThresholds(0.1f, 0.15f);
}

void Body::Freeze() {
  const int freeze = component.Constraints();
  const auto free = [&](int x, int y, int z) {
    // A factor of 0 holds an axis: with freeze at 4, the linear factor is (1, 0, 1).
    return Vec(!(freeze & x), !(freeze & y), !(freeze & z));
  };
  bullet.setLinearFactor(free(2, 4, 8));
  bullet.setAngularFactor(free(16, 32, 64));
}

void Body::Build() {
  std::vector<Solid*> parts;
  float volume = 0;
  // The centre must be zero here, because PlaceOf subtracts it and the sum needs places seen from
  // the object's origin.
  Vec sum = center = kZero;
  std::sort(solids.begin(), solids.end(),
            [](const Solid* a, const Solid* b) { return a->order < b->order; });
  for (Solid* solid : solids) {
    solid->place = PlaceOf(*solid);
    if (IsDynamic() && solid->shape->isConcave()) {
      Log::Warning("A moving body can only have meshes that are convex; this one is left out",
                   &solid->collider);
      continue;
    }
    parts.push_back(solid);
    const float share = VolumeOf(*solid->shape);
    volume += share;
    sum += solid->place.getOrigin() * share;
  }
  // Volumes 1 and 3 at x = 0 and 4 give 12 / 4 = 3, and the places become -3 and 1. Without volume
  // the centre stays at the object's origin.
  if (volume > 0) center = sum / volume;
  for (Solid* solid : solids) solid->place.setOrigin(solid->place.getOrigin() - center);

  if (parts.empty()) {
    shape = std::make_shared<btEmptyShape>();
  } else if (parts.size() == 1 && !hasMovingParts &&
             parts[0]->place.getRotation().w() > 0.9999999f) {
    shape = parts[0]->shape;
  } else {
    std::vector<std::shared_ptr<btCollisionShape>> kept;
    for (const Solid* solid : parts) kept.push_back(solid->shape);
    // A compound holds bare pointers to its children; the deleter's copy of `kept` keeps them
    // alive as long as it.
    const std::shared_ptr<btCompoundShape> compound(
        new btCompoundShape, [kept](btCompoundShape* compound) { delete compound; });
    for (const Solid* solid : parts) compound->addChildShape(solid->place, solid->shape.get());
    shape = compound;
  }

  Vec inertia = IsDynamic() ? Vec(1, 1, 1) : kZero;  // none: nothing turns what is kinematic
  if (IsDynamic() && !parts.empty()) shape->calculateLocalInertia(component.Mass(), inertia);
  bullet.setCollisionShape(shape.get());
  bullet.setMassProps(IsDynamic() ? component.Mass() : 0, inertia);
  const int fixed = btCollisionObject::CF_STATIC_OBJECT | btCollisionObject::CF_KINEMATIC_OBJECT;
  // Comes after setMassProps, which marks a body with zero mass as static.
  bullet.setCollisionFlags((bullet.getCollisionFlags() & ~fixed) |
                           (IsDynamic() ? 0 : btCollisionObject::CF_KINEMATIC_OBJECT));
  Freeze();
  Follow();
}

btTransform Body::PlaceOf(const Solid& solid) const {
  const Transform &own = *component.transform, &at = *solid.collider.transform;
  btTransform place = ToBullet(own.Position(), own.Rotation()).inverse() *
                      ToBullet(at.Position(), at.Rotation()) * solid.form.place;
  place.setOrigin(place.getOrigin() - center);
  return place;
}

bool Body::MovePart(Solid& solid, const btTransform& place) {
  solid.place = place;
  // The first call only sets the flag and fails; from the next Build on, even a single part gets a
  // compound.
  if (!std::exchange(hasMovingParts, true) || !shape->isCompound()) return false;
  auto& compound = static_cast<btCompoundShape&>(*shape);
  for (int i = 0; i < compound.getNumChildShapes(); ++i)
    if (compound.getChildShape(i) == solid.shape.get())
      compound.updateChildTransform(i, place, false);
  return true;
}

void Body::Follow() {
  const Transform& transform = *component.transform;
  btTransform pose = ToBullet(transform.Position(), transform.Rotation());
  // Turns with the object: a centre of (0, 1, 0) under a half turn about z lies one below the
  // position.
  pose.setOrigin(pose * center);
  seen = transform.ChangeCount();
  Place(pose);
}

btTransform Body::TargetPose() const {
  btTransform pose = ToBullet(*target.position, *target.rotation);
  pose.setOrigin(pose * center);
  return pose;
}

void Body::Place(const btTransform& pose) {
  bullet.setWorldTransform(pose);
  // Were the old pose left here, Bullet would take the jump of a kinematic body for speed.
  bullet.setInterpolationWorldTransform(pose);
  bullet.updateInertiaTensor();
}

}  // namespace engine
