#include "engine/physics/PhysicsWorld.h"

#include <BulletCollision/CollisionDispatch/btCompoundCollisionAlgorithm.h>
#include <BulletCollision/CollisionDispatch/btInternalEdgeUtility.h>

#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/OnTriangles.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Life.h"
#include "engine/scene/Transform.h"

extern btShapePairCallback
    gCompoundCompoundChildShapePairCallback;  // Bullet declares only the other

namespace engine {
namespace {

// Fixed things never meet each other.
enum Group { kFixed = 1, kMoving = 2 };

std::unique_ptr<PhysicsWorld> world;

AT_START(Frame::On(Frame::kPhysics, [] { PhysicsWorld::Get().Step(Time::deltaTime); }));
AT_START(Frame::On(Frame::kReset, &PhysicsWorld::Reset));

Solid* SolidOf(const btCollisionShape& shape) {
  return static_cast<Solid*>(shape.getUserPointer());
}

Box BoxAround(const btCollisionShape& shape, const btTransform& pose) {
  Box box;
  shape.getAabb(pose, box.low, box.high);
  return box;
}

bool IsDynamic(const btCollisionObject& object) {
  const btRigidBody* body = btRigidBody::upcast(&object);
  return body && body->getInvMass() > 0;
}

/// Lets bodies slide over the seams between the triangles of a plane, where Bullet would see edges.
bool LevelSeams(btManifoldPoint& point, const btCollisionObjectWrapper* body, int, int,
                const btCollisionObjectWrapper* mesh, int part, int triangle) {
  auto* shape = const_cast<btBvhTriangleMeshShape*>(
      static_cast<const btBvhTriangleMeshShape*>(mesh->getCollisionObject()->getCollisionShape()));
  static_cast<Seams*>(shape->getTriangleInfoMap())->Find(*shape);
  const btManifoldPoint seen = point;
  btAdjustInternalEdgeContacts(point, mesh, body, part, triangle);
  // A ball on top of a low step also meets the seam in its side, which would be a wall to it.
  constexpr btScalar kOnTop = 0.8f, kSide = 0.3f;  // how much they face upwards
  if (body->getCollisionShape()->getShapeType() == SPHERE_SHAPE_PROXYTYPE &&
      seen.m_normalWorldOnB.y() > kOnTop && std::fabs(point.m_normalWorldOnB.y()) < kSide)
    point = seen;
  return true;
}

/// What bodies lie on holds them on slopes of up to 31 degrees. They slip off one another sooner,
/// and along walls, or whoever runs against one would cling to it.
btScalar FrictionAt(const btPersistentManifold& meeting, const btManifoldPoint& point) {
  constexpr btScalar kGround = 0.6f, kElse = 0.36f, kLevel = 0.8f;  // how much it faces upwards
  const bool isFixed = !IsDynamic(*meeting.getBody0()) || !IsDynamic(*meeting.getBody1());
  return isFixed && std::fabs(point.m_normalWorldOnB.y()) > kLevel ? kGround : kElse;
}

/// Pushes apart what has got into one another at a pace that one can see; Bullet takes a fifth of
/// the way in each step, however far that is.
class CalmSolver : public btSequentialImpulseConstraintSolver {
  void convertContacts(btPersistentManifold** manifolds, int count,
                       const btContactSolverInfo& info) override {
    constexpr btScalar kDeepest = 0.5f;  // metres: 5 metres a second
    for (int i = 0; i < count; ++i)
      for (int k = 0; k < manifolds[i]->getNumContacts(); ++k) {
        btManifoldPoint& point = manifolds[i]->getContactPoint(k);
        point.setDistance(std::max(point.getDistance(), -kDeepest));
        point.m_combinedFriction = FrictionAt(*manifolds[i], point);
      }
    btSequentialImpulseConstraintSolver::convertContacts(manifolds, count, info);
  }
};

}  // namespace

Solid& PhysicsWorld::Shaped(const Collider& collider) {
  auto& shaped = const_cast<Collider&>(collider);
  if (!shaped.solid_) shaped.solid_ = new Solid(shaped);
  Solid& solid = *shaped.solid_;
  const Vector3 scale = collider.transform->LossyScale();
  if (solid.isFormed && scale == solid.scale && collider.Fits(solid.form)) return solid;
  solid.isFormed = true;
  solid.scale = scale;
  solid.form = collider.MakeForm();
  if (solid.form.shape) solid.form.shape->setUserPointer(&solid);
  if (solid.isPresent) world->Changed(shaped);
  return solid;
}

Ref<Rigidbody> PhysicsWorld::RigidbodyOf(const Collider& collider) {
  const Body* body = BodyAbove(collider.transform);
  return body ? &body->component : nullptr;
}

Bounds PhysicsWorld::BoundsOf(const Body& body) {
  Vec low, high;
  body.bullet.getAabb(low, high);
  return Bounds::MinMax(FromBullet(low), FromBullet(high));
}

// ---- The world ---------------------------------------------------------------------------------

PhysicsWorld& PhysicsWorld::Get() {
  if (!world) world = std::make_unique<PhysicsWorld>();
  return *world;
}

void PhysicsWorld::Reset() {
  world.reset();
  Transform::TakeMoved(Transform::kPhysics);
  std::fill_n(ignoredLayers, 32, 0);
}

PhysicsWorld::PhysicsWorld()
    : configuration_(std::make_unique<btDefaultCollisionConfiguration>()),
      dispatcher_(std::make_unique<btCollisionDispatcher>(configuration_.get())),
      broadphase_(std::make_unique<Broadphase>()),
      solver_(std::make_unique<CalmSolver>()),
      bullet_(std::make_unique<btDiscreteDynamicsWorld>(dispatcher_.get(), broadphase_.get(),
                                                        solver_.get(), configuration_.get())) {
  bullet_->setGravity(kZero);  // each body feels it as its Rigidbody says
  bullet_->setForceUpdateAllAabbs(false);
  static OnTriangles::Maker onTriangles;
  for (const int shape : {BOX_SHAPE_PROXYTYPE, CONVEX_HULL_SHAPE_PROXYTYPE})
    dispatcher_->registerCollisionCreateFunc(shape, TRIANGLE_SHAPE_PROXYTYPE, &onTriangles);
  dispatcher_->setNearCallback(&PhysicsWorld::Near);
  gContactAddedCallback = &LevelSeams;
  gCompoundChildShapePairCallback = gCompoundCompoundChildShapePairCallback =
      [](const btCollisionShape* a, const btCollisionShape* b) {
        return !SolidOf(*a) || !SolidOf(*b) || MayTouch(*SolidOf(*a), *SolidOf(*b));
      };
}

PhysicsWorld::~PhysicsWorld() = default;

void PhysicsWorld::Enter(Collider& collider) {
  Solid& solid = Shaped(collider);
  collider.transform->Watch(Transform::kPhysics, true);
  if (solid.order == 0) solid.order = nextOrder_++;
  solid.isPresent = true;
  solid.isController = collider.Type().IsA(CharacterController::Info());
  if (solid.isController) controllers_.push_back(&solid);
  Changed(collider);
}

void PhysicsWorld::Leave(Collider& collider) {
  Solid* solid = collider.solid_;
  if (!solid || !solid->isPresent) return;
  TakeOut(*solid);
  solid->isPresent = false;
  std::erase(controllers_, solid);
  contacts_.Forget(collider);
}

void PhysicsWorld::Changed(Collider& collider) {
  Solid* solid = collider.solid_;
  if (!solid || !solid->isPresent || solid->isWaiting) return;
  solid->isWaiting = true;
  waitingColliders_.push_back(&collider);
}

void PhysicsWorld::Enter(Rigidbody& rigidbody) {
  auto* body = new Body(rigidbody);
  rigidbody.body_ = body;
  bodies_.push_back(body);
  rigidbody.transform->Watch(Transform::kPhysics, true);
  body->bullet.setLinearVelocity(ToBullet(rigidbody.velocity_));
  body->bullet.setAngularVelocity(ToBullet(rigidbody.angularVelocity_));
  body->Freeze();
  isOutOfOrder_ = true;
  Changed(rigidbody);
  for (const auto below = rigidbody.GetComponentsInChildren<Collider>(true);
       Collider & collider : Alive(below))
    Changed(collider);
}

void PhysicsWorld::Leave(Rigidbody& rigidbody) {
  Body* body = rigidbody.body_;
  if (!body) return;
  rigidbody.body_ = nullptr;
  while (!body->solids.empty()) {
    Solid& solid = *body->solids.back();
    TakeOut(solid);
    Changed(solid.collider);
  }
  for (const auto below = rigidbody.GetComponentsInChildren<Collider>(true);
       Collider & collider : Alive(below))
    if (collider.solid_ && collider.solid_->body == body) {  // its triggers
      collider.solid_->body = nullptr;
      Changed(collider);
    }
  ties.Leave(*body);
  TakeOut(*body);
  std::erase(bodies_, body);
  isOutOfOrder_ = hasNews_ = true;
  delete body;
}

void PhysicsWorld::Changed(Rigidbody& rigidbody) {
  Body* body = rigidbody.body_;
  if (!body || body->isWaiting) return;
  body->isWaiting = true;
  waitingBodies_.push_back(&rigidbody);
}

// ---- From the scene into Bullet ----------------------------------------------------------------

void PhysicsWorld::Sync() {
  for (Transform& transform : Alive(Life::TakeMoved(Transform::kPhysics))) Follow(transform);
  for (Body* body : shifted_) {
    static_cast<btCompoundShape&>(*body->shape).recalculateLocalAabb();
    bullet_->updateSingleAabb(&body->bullet);
    body->bullet.activate(true);
    hasNews_ = true;
  }
  shifted_.clear();
  for (Solid* solid : controllers_)
    if (!solid->collider.Fits(solid->form)) Changed(solid->collider);
  if (waitingColliders_.empty() && waitingBodies_.empty()) return;
  // Bringing one in may log, but calls no component: the lists only grow by what is done here.
  for (std::size_t i = 0; i < waitingColliders_.size(); ++i)
    if (Collider* collider = waitingColliders_[i].Get(); collider && collider->solid_->isWaiting)
      Bring(*collider->solid_);
  waitingColliders_.clear();
  for (std::size_t i = 0; i < waitingBodies_.size(); ++i)
    if (Rigidbody* rigidbody = waitingBodies_[i].Get(); rigidbody && rigidbody->body_)
      Assemble(*rigidbody->body_);
  waitingBodies_.clear();
}

/// A pose that is no number would spread through all that touches it: the object goes back to where
/// it was last known to be.
void PhysicsWorld::Refuse(Transform& transform) {
  const auto isSound = [](const Transform& at) {
    const Quaternion turn = at.Rotation();
    return std::isfinite(at.Position().SqrMagnitude() + Quaternion::Dot(turn, turn));
  };
  if (isSound(transform)) return;
  Transform* worst = &transform;
  while (worst->Parent() && !isSound(*worst->Parent())) worst = worst->Parent().Get();
  Log::Error("Refused a pose that is no number", worst);
  worst->SetLocalPosition({});
  worst->SetLocalRotation(Quaternion::Identity);
  for (Component* component : worst->gameObject->Components()) {
    if (!component->Type().IsA(Collider::Info())) continue;
    const Solid* solid = StandIn(*static_cast<Collider*>(component));
    if (!solid || (!solid->own && !solid->body)) continue;
    const btTransform known = solid->Pose() * solid->form.place.inverse();
    worst->SetPositionAndRotation(FromBullet(known.getOrigin()), FromBullet(known.getRotation()));
    break;
  }
}

void PhysicsWorld::Follow(Transform& transform) {
  transform.ChangeCount();  // or it won't be listed again
  Refuse(transform);
  bool isNeeded = false;
  for (Component* component : transform.gameObject->Components()) {
    if (component->Type().IsA(Collider::Info())) {
      Solid* solid = static_cast<Collider*>(component)->solid_;
      if (!solid || !solid->isPresent) continue;
      isNeeded = true;
      Follow(*solid);
    } else if (component->Type().IsA(Rigidbody::Info())) {
      Body* body = static_cast<Rigidbody*>(component)->body_;
      if (!body) continue;
      isNeeded = true;
      Follow(*body);
    }
  }
  if (!isNeeded) transform.Watch(Transform::kPhysics, false);
}

void PhysicsWorld::Follow(Solid& solid) {
  if (solid.isWaiting) return;
  const Transform& transform = *solid.collider.transform;
  if (BodyAbove(solid.collider.transform) != solid.body || transform.LossyScale() != solid.scale) {
    Changed(solid.collider);
  } else if (solid.own) {
    Place(solid);
  } else if (solid.body && !solid.body->isWaiting &&
             solid.body->component.gameObject != solid.collider.gameObject) {
    // Most often it has only moved along with its body.
    const btTransform place = solid.body->PlaceOf(solid);
    const float moved = (place.getOrigin() - solid.place.getOrigin()).length2();
    const float turned = place.getRotation().dot(solid.place.getRotation());
    if (moved < 1e-7f && std::fabs(turned) > 0.999999f) return;
    if (!solid.body->MovePart(solid, place)) return Changed(solid.body->component);
    if (shifted_.empty() || shifted_.back() != solid.body) shifted_.push_back(solid.body);
  }
}

void PhysicsWorld::Follow(Body& body) {
  if (body.component.transform->ChangeCount() == body.seen) return;
  const btTransform before = body.bullet.getWorldTransform();
  body.Follow();
  const btBroadphaseProxy* proxy = body.bullet.getBroadphaseHandle();
  if (!proxy) return;
  hasNews_ = true;
  if (!(body.bullet.getWorldTransform() == before)) Wake(body);
  bullet_->updateSingleAabb(&body.bullet);
}

Body* PhysicsWorld::BodyAbove(Ref<Transform> transform) {
  for (const Transform* up = transform.Get(); up; up = up->Parent().Get())
    for (Component* component : up->gameObject->Components())
      if (component->Type().IsA(Rigidbody::Info()))
        if (Body* body = static_cast<Rigidbody*>(component)->body_) return body;
  return nullptr;
}

void PhysicsWorld::Bring(Solid& solid) {
  TakeOut(solid);
  if (solid.isPresent) Shaped(solid.collider);
  solid.isWaiting = false;
  if (!solid.isPresent) return;
  solid.shape = solid.form.shape;
  if (!solid.shape) return;
  Refuse(*solid.collider.transform);
  solid.isTrigger = solid.collider.IsTrigger();
  solid.layer = solid.Layer();
  solid.isSeenOnly = !solid.isTrigger && !solid.isController && PassesAll(solid);
  solid.body = BodyAbove(solid.collider.transform);
  hasNews_ = true;
  if (solid.body && !solid.isTrigger && !solid.isController && !solid.isSeenOnly) {
    solid.body->solids.push_back(&solid);
    Changed(solid.body->component);
    return;
  }
  solid.own = std::make_unique<btCollisionObject>();
  solid.own->setCollisionShape(solid.shape.get());
  solid.own->setCollisionFlags(btCollisionObject::CF_KINEMATIC_OBJECT);
  if (solid.isTrigger)
    solid.own->setCollisionFlags(btCollisionObject::CF_KINEMATIC_OBJECT |
                                 btCollisionObject::CF_NO_CONTACT_RESPONSE);
  if (solid.shape->getShapeType() == TRIANGLE_MESH_SHAPE_PROXYTYPE)
    solid.own->setCollisionFlags(solid.own->getCollisionFlags() |
                                 btCollisionObject::CF_CUSTOM_MATERIAL_CALLBACK);
  solid.own->forceActivationState(ISLAND_SLEEPING);
  Place(solid);
}

void PhysicsWorld::TakeOut(Solid& solid) {
  if (solid.own) {
    std::erase(restless_, &solid);
    btBroadphaseProxy* proxy = solid.own->getBroadphaseHandle();
    if (!solid.isTrigger) WakeAround({proxy->m_aabbMin, proxy->m_aabbMax});
    broadphase_->getOverlappingPairCache()->cleanProxyFromPairs(proxy, dispatcher_.get());
    broadphase_->destroyProxy(proxy, dispatcher_.get());
    solid.own.reset();
    hasNews_ = true;
  } else if (solid.body) {
    std::erase(solid.body->solids, &solid);
    Changed(solid.body->component);
  }
  solid.body = nullptr;
}

/// What leant on it or lay on it wakes, and falls.
void PhysicsWorld::TakeOut(Body& body) {
  const btBroadphaseProxy* proxy = body.bullet.getBroadphaseHandle();
  if (!proxy) return;
  WakeAround({proxy->m_aabbMin, proxy->m_aabbMax});
  bullet_->removeRigidBody(&body.bullet);
}

/// Puts a Bullet object of its own where its collider is.
void PhysicsWorld::Place(Solid& solid) {
  const Transform& transform = *solid.collider.transform;
  const btTransform pose = solid.PoseAt(transform.Position(), transform.Rotation());
  const Box box = BoxAround(*solid.shape, pose);
  btCollisionObject& object = *solid.own;
  object.setWorldTransform(pose);
  object.setInterpolationWorldTransform(pose);
  hasNews_ = true;
  if (solid.isSeenOnly && !PassesAll(solid)) Changed(solid.collider);  // it may be touched by now
  const bool setsOff = !solid.isTrigger && !solid.isSeenOnly && !object.isActive();
  if (btBroadphaseProxy* proxy = object.getBroadphaseHandle()) {
    // What lies on it has to notice, though it may be out of reach by the next step.
    if (setsOff && !solid.isController) WakeAround({proxy->m_aabbMin, proxy->m_aabbMax});
    broadphase_->setAabb(proxy, box.low, box.high, dispatcher_.get());
  } else {
    // Not through Bullet's world: that would look at each fixed thing in every step.
    const bool moves = (solid.body && !solid.isSeenOnly) || solid.isController;
    object.setBroadphaseHandle(broadphase_->createProxy(
        box.low, box.high, solid.shape->getShapeType(), &object, moves ? kMoving : kFixed,
        moves ? kMoving | kFixed : kMoving, dispatcher_.get()));
  }
  if (!setsOff) return;
  object.forceActivationState(ACTIVE_TAG);  // wakes what leans on it
  restless_.push_back(&solid);
}

void PhysicsWorld::Assemble(Body& body) {
  body.isWaiting = false;
  Refuse(*body.component.transform);
  TakeOut(body);
  body.Build();
  bullet_->addRigidBody(&body.bullet, kMoving, body.solids.empty() ? 0 : kMoving | kFixed);
  body.bullet.activate(true);
  hasNews_ = true;
}

// ---- Who is near whom --------------------------------------------------------------------------

bool PhysicsWorld::MayTouch(const Solid& a, const Solid& b) {
  if (ignoredLayers[a.Layer() & 31] >> (b.Layer() & 31) & 1) return false;
  const auto& ignored = a.ignored.size() < b.ignored.size() ? a.ignored : b.ignored;
  const Handle other = (&ignored == &a.ignored ? b : a).collider.Id();
  return std::find(ignored.begin(), ignored.end(), other) == ignored.end();
}

bool PhysicsWorld::PassesAll(const Solid& solid) {
  return ignoredLayers[solid.Layer() & 31] == ~0u;
}

void PhysicsWorld::JudgeAnew(btCollisionObject& object) {
  btBroadphaseProxy* proxy = object.getBroadphaseHandle();
  if (!proxy) return;
  broadphase_->getOverlappingPairCache()->cleanProxyFromPairs(proxy, dispatcher_.get());
  WakeAround({proxy->m_aabbMin, proxy->m_aabbMax});
  hasNews_ = true;
}

void PhysicsWorld::JudgeAllAnew() {
  auto& pairs = *broadphase_->getOverlappingPairCache();
  for (int i = 0; i < pairs.getNumOverlappingPairs(); ++i)
    pairs.cleanOverlappingPair(pairs.getOverlappingPairArray()[i], dispatcher_.get());
  for (Body* body : bodies_) body->bullet.activate(true);
}

/// Bullet asks for each pair of objects whose bounds overlap.
void PhysicsWorld::Near(btBroadphasePair& pair, btCollisionDispatcher& dispatcher,
                        const btDispatcherInfo& info) {
  const auto& a = *static_cast<const btCollisionObject*>(pair.m_pProxy0->m_clientObject);
  const auto& b = *static_cast<const btCollisionObject*>(pair.m_pProxy1->m_clientObject);
  if (!a.hasContactResponse() || !b.hasContactResponse()) {
    world->contacts_.AddTriggerPair(a, b);
    return;
  }
  if (!IsDynamic(a) && !IsDynamic(b)) return;
  // Bullet filters the parts of compounds by itself, but keeps the contacts they had.
  bool isNew = false, mayTouch = true;
  const auto look = [&](const btCollisionShape& shape) {
    Solid* solid = SolidOf(shape);
    if (!solid || solid->layer == solid->Layer()) return solid;
    solid->layer = solid->Layer();
    isNew = true;
    return solid;
  };
  const auto lookAll = [&](const btCollisionObject& object) -> Solid* {
    const btCollisionShape& shape = *object.getCollisionShape();
    if (!shape.isCompound()) return look(shape);
    const auto& compound = static_cast<const btCompoundShape&>(shape);
    for (int i = 0; i < compound.getNumChildShapes(); ++i) look(*compound.getChildShape(i));
    return nullptr;
  };
  Solid *const onlyA = lookAll(a), *const onlyB = lookAll(b);
  if (onlyA && onlyB) mayTouch = MayTouch(*onlyA, *onlyB);
  for (Solid* only : {onlyA, onlyB}) {
    if (!only || !only->isSeenOnly) continue;
    mayTouch = false;
    if (!PassesAll(*only)) world->Changed(only->collider);  // from now on it may be touched
  }
  if (pair.m_algorithm && (isNew || !mayTouch)) {
    world->broadphase_->getOverlappingPairCache()->cleanOverlappingPair(pair, &dispatcher);
    a.activate();
    b.activate();
  }
  if (mayTouch) btCollisionDispatcher::defaultNearCallback(pair, dispatcher, info);
}

const std::vector<Solid*>& PhysicsWorld::Around(const Box& space, const Vec& way) {
  struct Finder : btBroadphaseRayCallback {
    std::vector<Solid*>& found;
    explicit Finder(std::vector<Solid*>& found) : found(found) {}
    bool process(const btBroadphaseProxy* proxy) override {
      const auto& object = *static_cast<const btCollisionObject*>(proxy->m_clientObject);
      if (object.getInternalType() == btCollisionObject::CO_RIGID_BODY) {
        const auto& solids = static_cast<const Body*>(object.getUserPointer())->solids;
        found.insert(found.end(), solids.begin(), solids.end());
      } else {
        found.push_back(SolidOf(*object.getCollisionShape()));
      }
      return true;
    }
  };
  Sync();
  found_.clear();
  Finder finder(found_);
  const float length = way.length();
  if (length < 1) {
    const Box box = space.Along(way);
    broadphase_->aabbTest(box.low, box.high, finder);
  } else {
    for (int i = 0; i < 3; ++i) {
      finder.m_rayDirectionInverse[i] = way[i] == 0 ? 1e18f : length / way[i];
      finder.m_signs[i] = finder.m_rayDirectionInverse[i] < 0;
    }
    finder.m_lambda_max = length;
    const Vec center = (space.low + space.high) / 2;
    broadphase_->rayTest(center, center + way, finder, space.low - center, space.high - center);
  }
  std::sort(found_.begin(), found_.end(),
            [](const Solid* a, const Solid* b) { return a->order < b->order; });
  return found_;
}

/// With what lies on it: that may be out of its reach by the next step.
void PhysicsWorld::Wake(Body& body) {
  const btBroadphaseProxy* proxy = body.bullet.getBroadphaseHandle();
  if (proxy && !body.bullet.isActive()) WakeAround({proxy->m_aabbMin, proxy->m_aabbMax});
  body.bullet.activate(true);
}

void PhysicsWorld::WakeAround(const Box& space) {
  struct Waker : btBroadphaseAabbCallback {
    bool process(const btBroadphaseProxy* proxy) override {
      static_cast<btCollisionObject*>(proxy->m_clientObject)->activate();
      return true;
    }
  } waker;
  const Box box = space.Grown(0.05f);
  broadphase_->aabbTest(box.low, box.high, waker);
}

// ---- Time passes -------------------------------------------------------------------------------

void PhysicsWorld::Step(float delta) {
  if (delta <= 0) return;
  Sync();
  if (isOutOfOrder_) Order();
  for (Body* body : bodies_) Prepare(*body, delta);
  ties.Prepare(*bullet_, delta);
  for (const Body* body : bodies_) hasNews_ |= body->bullet.isActive();
  if (hasNews_) {
    hasNews_ = false;
    contacts_.ForgetTriggerPairs();
    // Joints need more rounds than contacts, or limbs come off their sockets when they land.
    bullet_->getSolverInfo().m_numIterations = bullet_->getNumConstraints() > 0 ? 20 : 10;
    bullet_->stepSimulation(delta, 0);
    for (Body* body : bodies_)
      if (body->target) body->Place(body->TargetPose());
    bullet_->updateAabbs();  // those it leaves are from before anything was pushed
    for (Solid* solid : restless_) solid->own->forceActivationState(ISLAND_SLEEPING);
    restless_.clear();
    for (Body* body : bodies_)
      if (body->component.continuous && body->wasAwake && body->IsDynamic()) Catch(*body, delta);
    WriteBack();
    ties.Break();
  }
  contacts_.Tell(*dispatcher_);
}

/// Bodies below other bodies come after them, so that each can write its own pose.
void PhysicsWorld::Order() {
  isOutOfOrder_ = false;
  for (Body* body : bodies_) {
    body->depth = 0;
    for (const Body* above = body; (above = BodyAbove(above->component.transform->Parent()));)
      ++body->depth;
  }
  std::stable_sort(bodies_.begin(), bodies_.end(),
                   [](const Body* a, const Body* b) { return a->depth < b->depth; });
}

void PhysicsWorld::Prepare(Body& body, float delta) {
  btRigidBody& bullet = body.bullet;
  if (body.target) {
    const Transform& now = *body.component.transform;
    body.target = {body.target.position.value_or(now.Position()),
                   body.target.rotation.value_or(now.Rotation())};
    bullet.activate(true);
    // Bullet works out its speed from the pose before, so that is put as far back as it has to go.
    // Were it ahead by itself, it would push what lies on it ahead of it, too.
    const btTransform from = bullet.getWorldTransform(), to = body.TargetPose();
    const btMatrix3x3 turn = to.getBasis() * from.getBasis().transpose();
    bullet.setInterpolationWorldTransform(
        btTransform(turn.transpose() * from.getBasis(), from.getOrigin() * 2 - to.getOrigin()));
  }
  body.wasAwake = bullet.isActive();
  if (!body.wasAwake) return;
  body.velocityBefore = bullet.getLinearVelocity();
  body.placeBefore = bullet.getWorldTransform().getOrigin();
  if (!body.IsDynamic()) return;
  const Rigidbody& rigidbody = body.component;
  const float kept = std::max(0.f, 1 - rigidbody.drag * delta);
  const float spinKept = std::max(0.f, 1 - rigidbody.angularDrag * delta);
  Vec spin = bullet.getAngularVelocity() * bullet.getAngularFactor() * spinKept;
  const float speed = spin.length();
  if (speed > rigidbody.maxAngularVelocity) spin *= rigidbody.maxAngularVelocity / speed;
  bullet.setLinearVelocity(bullet.getLinearVelocity() * bullet.getLinearFactor() * kept);
  bullet.setAngularVelocity(spin);
  if (rigidbody.useGravity)
    bullet.applyCentralForce(ToBullet(*Physics::gravity) * rigidbody.Mass());
}

/// What the pieces of a body first meet on its way, of others beside it. What is slow can pass
/// through triangles only, and would be seen to get into people.
static Touch FirstOnWay(const std::vector<Piece>& own, const std::vector<Piece>& others,
                        const Vec& way, bool isFast) {
  constexpr float kNear = 0.01f;  // what was so near before the step has mostly been dealt with
  constexpr float kCore = 0.8f;   // of the radius of a ball
  Touch first;
  for (const Piece& part : own) {
    if (part.kind == Piece::kTriangle) continue;  // the hull's core serves for all of it
    const Box passed = part.bounds.Along(way).Grown(kNear);
    for (const Piece& piece : others) {
      if (!passed.Meets(piece.bounds)) continue;
      if (!PhysicsWorld::MayTouch(*part.solid, *piece.solid)) continue;
      if (!isFast && piece.kind != Piece::kTriangle && !piece.solid->isController) continue;
      if (Between(part, piece).distance < kNear) {
        // It may slide along what it touches and sink in a little, but its middle never gets
        // through it. Bullet sees a flat triangle only once a ball has reached it.
        const Axis middle = {(part.a + part.b) / 2, kZero};
        const float core = part.kind == Piece::kRound ? part.radius * kCore : 0;
        Touch through;
        if ((isFast || piece.kind == Piece::kTriangle) && Sweep(piece, middle, core, way, through))
          first.solid = piece.solid, first.time = 0;
        continue;
      }
      if (part.kind == Piece::kRound)
        Sweep(piece, {part.a, part.b - part.a}, part.radius, way, first);
      else
        SweepBox(piece, part, way, first);
    }
  }
  return first;
}

/// How far a lift, or the like, has taken that place along in the last step.
static Vec CarriedBy(const Solid& solid, const Vec& place, float delta) {
  if (!solid.body || !solid.body->target) return kZero;
  const btRigidBody& lift = solid.body->bullet;
  return lift.getVelocityInLocalPoint(place - lift.getWorldTransform().getOrigin()) * delta;
}

/// Puts a fast body back to where it first met something on its way; the next step then sees the
/// two touch. Bullet does this too, but not for bodies of several parts, nor on lifts.
void PhysicsWorld::Catch(Body& body, float delta) {
  btTransform pose = body.bullet.getWorldTransform();
  const Vec way = pose.getOrigin() - body.placeBefore;
  Box start = BoxAround(*body.bullet.getCollisionShape(), pose);
  const Vec size = start.high - start.low;
  const btScalar thickness = std::min({size.x(), size.y(), size.z()});
  if (way.length() < thickness / 16) return;
  start.low -= way;
  start.high -= way;

  static std::vector<Piece> own, others;
  own.clear();
  pose.setOrigin(kZero);  // all places are relative to where it was
  for (const Solid* solid : body.solids)
    AddPieces(solid, *solid->shape, pose * solid->place, Box{size * -2, size * 2}, kZero, own);
  Touch first;
  Vec carried = kZero;
  for (const Solid* solid : Around(start, way)) {
    if (solid->isTrigger || solid->body == &body) continue;
    // As whoever rides on the other one sees it.
    const Vec ride = CarriedBy(*solid, body.placeBefore, delta), past = way - ride;
    if (past.length() < thickness / 16) continue;
    btTransform at = solid->Pose();
    at.setOrigin(at.getOrigin() - body.placeBefore - ride);
    others.clear();
    AddPieces(solid, *solid->shape, at,
              {start.low - body.placeBefore, start.high - body.placeBefore}, past, others);
    const Touch touch = FirstOnWay(own, others, past, past.length() >= thickness / 2);
    if (touch.solid && (!first.solid || touch.time < first.time)) first = touch, carried = ride;
  }
  if (!first.solid) return;
  // Who runs on meanwhile would be out of its reach again, step by step.
  constexpr float kInto = 0.15f, kTouch = 0.01f;  // metres; balls that only nearly meet don't touch
  const Vec past = way - carried;
  const btScalar into = (first.solid->isController ? kInto : kTouch) / past.length();
  pose.setOrigin(body.placeBefore + carried + past * std::min<btScalar>(first.time + into, 1));
  body.bullet.setWorldTransform(pose);
  body.bullet.setInterpolationWorldTransform(pose);
  bullet_->updateSingleAabb(&body.bullet);
}

/// Bullet gives up on what is too fast, without a word and for ever.
static bool IsGivenUp(const btRigidBody& body) {
  return body.getActivationState() == DISABLE_SIMULATION ||
         !std::isfinite(body.getWorldTransform().getOrigin().length2());
}

void PhysicsWorld::Stop(Body& body) {
  body.bullet.forceActivationState(ACTIVE_TAG);
  body.component.SetVelocity({});
  body.component.SetAngularVelocity({});
  body.Follow();
  JudgeAnew(body.bullet);  // contacts remember the last impulse
}

void PhysicsWorld::WriteBack() {
  const auto write = [](Body& body) {
    const btTransform& pose = body.bullet.getWorldTransform();
    Transform& transform = *body.component.transform;
    if (body.target)
      transform.SetPositionAndRotation(*body.target.position, *body.target.rotation);
    else
      transform.SetPositionAndRotation(FromBullet(pose.getOrigin() - pose.getBasis() * body.center),
                                       FromBullet(pose.getRotation()));
    body.seen = transform.ChangeCount();
  };
  for (Body* body : bodies_) {
    const bool moves = body->wasAwake || body->bullet.isActive();
    if (moves) {
      body->component.velocity_ = FromBullet(body->bullet.getLinearVelocity());
      body->component.angularVelocity_ = FromBullet(body->bullet.getAngularVelocity());
    }
    // A body below another one goes its own way, even asleep.
    const bool isDragged = body->depth > 0 && body->IsDynamic() &&
                           body->component.transform->ChangeCount() != body->seen;
    if (IsGivenUp(body->bullet)) {
      Log::Error("Its speed has grown beyond all numbers; it stops", &body->component);
      Stop(*body);
    } else if ((moves && body->IsDynamic()) || body->target || isDragged) {
      write(*body);
    }
    body->target = {};
  }
  TakeAlong();
}

/// What hangs on bodies that have moved.
void PhysicsWorld::TakeAlong() {
  for (Transform& transform : Alive(Life::TakeMoved(Transform::kPhysics))) {
    transform.ChangeCount();
    for (Component* component : transform.gameObject->Components()) {
      if (component->Type().IsA(Collider::Info())) {
        Solid* solid = static_cast<Collider*>(component)->solid_;
        if (solid && solid->own && !solid->isWaiting) Place(*solid);
      } else if (component->Type().IsA(Rigidbody::Info())) {
        if (Body* body = static_cast<Rigidbody*>(component)->body_) Follow(*body);
      }
    }
  }
}

}  // namespace engine
