/*
 * Turns Bullet's state after a step into enter, stay and exit messages for collisions and
 * triggers. Tell keeps the previous step's meetings, gathers the new ones from the contact
 * manifolds and the noted trigger pairs, sorts them and walks both lists side by side to find each
 * pair's phase. Whatever has to be told is first written as letters and only then sent, since
 * handlers may change the world. Separately, a content check registered at start reports
 * components that wait for touches they can't get.
 */
#include "engine/physics/Contacts.h"

#include <algorithm>
#include <tuple>

#include "engine/base/AtStart.h"
#include "engine/base/Scratch.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Messenger.h"
#include "engine/scene/Transform.h"

namespace engine {
namespace {

/// Bullet knows of contacts a little before things touch.
constexpr float kTouching = 0.01f;

// The values are offsets into the message table in Write, so their order has to match the order
// there.
enum Phase { kEnter, kStay, kExit };

constexpr std::uint64_t kCollisionMessages = Bit(MessageIndex::OnCollisionEnter) |
                                             Bit(MessageIndex::OnCollisionStay) |
                                             Bit(MessageIndex::OnCollisionExit);
constexpr std::uint64_t kTriggerMessages = Bit(MessageIndex::OnTriggerEnter) |
                                           Bit(MessageIndex::OnTriggerStay) |
                                           Bit(MessageIndex::OnTriggerExit);

/// What only acts on what touches it does nothing where nothing can.
std::string WhyUntouched(const Component& component) {
  constexpr std::uint64_t kActsByItself =
      Bit(MessageIndex::Update) | Bit(MessageIndex::FixedUpdate) | Bit(MessageIndex::LateUpdate) |
      Bit(MessageIndex::OnParticleCollision);
  const std::uint64_t messages = component.Type().messages;
  if (!(messages & (kCollisionMessages | kTriggerMessages))) return {};
  // A component that also runs by itself, say with Update, may be useful without any collider, so
  // it passes unless it is marked as ActsOnTouch.
  if (messages & kActsByItself && !dynamic_cast<const ActsOnTouch*>(&component)) return {};
  // Only a component without any collision message insists on a trigger; with both kinds, any
  // collider will do.
  const bool wantsTrigger = !(messages & kCollisionMessages);
  const auto serves = [&](const Ref<Collider>& it) { return !wantsTrigger || it->IsTrigger(); };
  if (std::ranges::any_of(component.GetComponents<Collider>(), serves)) return {};
  // A body hears of the colliders below it too, so beside a Rigidbody one in a child is enough.
  if (component.GetComponent<Rigidbody>() &&
      std::ranges::any_of(component.GetComponentsInChildren<Collider>(true), serves))
    return {};
  return Text(component.Type().name, " does nothing without a collider beside it",
              wantsTrigger ? " that has \"isTrigger\": true" : "");
}
AT_START(AlsoCheck(&WhyUntouched));

/// The object that hears of a collider's contacts beside its own; none if that is the same.
GameObject* BodyObject(const Solid& solid) {
  GameObject* object = solid.body ? solid.body->component.gameObject : nullptr;
  return object == solid.collider.gameObject ? nullptr : object;
}

// True if the collider's own object or its body's object handles at least one of the given
// messages. It spares the work for pairs nobody asks about.
bool Listens(const Solid& solid, std::uint64_t messages) {
  const GameObject* body = BodyObject(solid);
  return (solid.collider.gameObject->Messages() | (body ? body->Messages() : 0)) & messages;
}

/// The collider behind one side of a contact. Bullet names the part of a compound by its number,
/// but for meshes, of which it names the triangle.
Solid* SolidOf(const btCollisionObject& object, int part, int index) {
  const btCollisionShape* shape = object.getCollisionShape();
  if (shape->isCompound()) {
    const auto& compound = static_cast<const btCompoundShape&>(*shape);
    // Here the index is a triangle's or otherwise no child number, so the last concave child is
    // taken. With three children the loop tries 2, then 1, and settles for 0 untested, which keeps
    // the index valid for a compound that has children.
    if (part != -1 || index < 0 || index >= compound.getNumChildShapes()) {
      for (index = compound.getNumChildShapes() - 1; index > 0; --index)
        if (compound.getChildShape(index)->isConcave()) break;
    }
    shape = compound.getChildShape(index);
  }
  return static_cast<Solid*>(shape->getUserPointer());
}

// Exact test after the broadphase's rough one: each shape is cut into pieces near the other's
// bounding box, and one pair of pieces at distance 0 or less is enough. The static lists keep
// their memory between calls, so this must not run on two threads at once.
bool Overlap(const Solid& a, const Solid& b) {
  static std::vector<Piece> piecesA, piecesB;
  piecesA.clear();
  piecesB.clear();
  Box box;
  a.shape->getAabb(a.Pose(), box.low, box.high);
  AddPieces(&b, *b.shape, b.Pose(), box, kZero, piecesB);
  if (piecesB.empty()) return false;
  b.shape->getAabb(b.Pose(), box.low, box.high);
  AddPieces(&a, *a.shape, a.Pose(), box, kZero, piecesA);
  for (const Piece& p : piecesA)
    for (const Piece& q : piecesB)
      if (Between(p, q).distance <= 0) return true;
  return false;
}

bool MayMeet(const Solid& trigger, const Solid& other) {
  // Colliders of one body never trigger each other. Two without a body both have null here, which
  // must not count as the same body.
  if (trigger.body && trigger.body == other.body) return false;
  // A character's own zones don't tell it of itself.
  const Transform &a = *trigger.collider.transform, &b = *other.collider.transform;
  if ((other.isController && a.IsChildOf(b)) || (trigger.isController && b.IsChildOf(a)))
    return false;
  return PhysicsWorld::MayTouch(trigger, other);
}

}  // namespace

// Compares order numbers rather than the Refs, so the sorting holds even when a collider is gone
// by the next step. The trigger flag keeps a collision and a trigger meeting of the same two
// colliders apart.
bool Contacts::Meeting::operator<(const Meeting& other) const {
  return std::tie(orderA, orderB, isTrigger) <
         std::tie(other.orderA, other.orderB, other.isTrigger);
}

// Keeps bare pointers, so both objects have to live until FindTriggered has read them. A pair
// noted twice does no harm, as Tell drops duplicates.
void Contacts::AddTriggerPair(const btCollisionObject& a, const btCollisionObject& b) {
  triggerPairs_.push_back({&a, &b});
}

// Removing the meetings from the current list is enough: the next Tell makes that list its old one
// and so finds nothing to end.
void Contacts::Forget(const Collider& collider) {
  const Ref<Collider> left = const_cast<Collider*>(&collider);
  std::erase_if(touching_, [&](const Meeting& m) { return m.a == left || m.b == left; });
}

void Contacts::Add(Solid& a, Solid& b, btPersistentManifold* manifold, bool isAwake) {
  // The lower order number goes first, so a pair is the same however Bullet lists it: orders 7 and
  // 3 are stored as 3 and 7.
  if (a.order > b.order) return Add(b, a, manifold, isAwake);
  touching_.push_back({&a.collider, &b.collider, a.order, b.order, !manifold, isAwake, manifold});
}

struct Contacts::Letter {
  Ref<GameObject> to;
  Ref<Collider> other;
  Phase phase;
  bool isTrigger;
  Collision collision;

  void Send() const {
    // A handler called for an earlier letter may have destroyed either of them.
    if (!to || !other) return;
    if (isTrigger) {
      if (phase == kEnter) Tell<&Messenger::OnTriggerEnter>(MessageIndex::OnTriggerEnter, *other);
      if (phase == kStay) Tell<&Messenger::OnTriggerStay>(MessageIndex::OnTriggerStay, *other);
      if (phase == kExit) Tell<&Messenger::OnTriggerExit>(MessageIndex::OnTriggerExit, *other);
    } else {
      if (phase == kEnter)
        Tell<&Messenger::OnCollisionEnter>(MessageIndex::OnCollisionEnter, collision);
      if (phase == kStay)
        Tell<&Messenger::OnCollisionStay>(MessageIndex::OnCollisionStay, collision);
      if (phase == kExit)
        Tell<&Messenger::OnCollisionExit>(MessageIndex::OnCollisionExit, collision);
    }
  }

 private:
  template <auto Message, class Argument>
  void Tell(MessageIndex index, Argument& argument) const {
    Messenger::Send<Message>(*to, index, argument);
  }
};

/// What `own` is told of it.
static Collision CollisionFor(btPersistentManifold* manifold, const Solid& own,
                              const Solid& other) {
  // With a body, its object is named as the other one, even if the collider sits on a child.
  Component& thing = other.body ? static_cast<Component&>(other.body->component)
                                : static_cast<Component&>(other.collider);
  const auto velocity = [](const Solid& solid) {
    return solid.body ? FromBullet(solid.body->velocityBefore) : Vector3::Zero;
  };
  Collision collision;
  collision.gameObject = thing.gameObject;
  collision.transform = thing.transform;
  collision.collider = &other.collider;
  collision.rigidbody = other.body ? &other.body->component : nullptr;
  // Without a body the velocity counts as zero: a ball falling at (0, -5, 0) onto fixed ground is
  // told (0, 5, 0).
  collision.relativeVelocity = velocity(other) - velocity(own);
  // An exit comes without a manifold and so has neither contacts nor impulse.
  for (int i = 0; manifold && i < manifold->getNumContacts(); ++i) {
    const btManifoldPoint& point = manifold->getContactPoint(i);
    // Bullet's normal points from its second object to its first.
    const btCollisionObject* first = manifold->getBody0();
    const bool isFirst = own.own ? own.own.get() == first : &own.body->bullet == first;
    const Vector3 normal = FromBullet(point.m_normalWorldOnB) * (isFirst ? 1 : -1);
    collision.contacts.push_back({FromBullet(point.getPositionWorldOnB()), normal, &own.collider});
    // Adds up over the points: two that each push with 3 along (0, 1, 0) give (0, 6, 0), and the
    // other side is told (0, -6, 0).
    collision.impulse += normal * point.getAppliedImpulse();
  }
  return collision;
}

/// Letters to the collider's object and to its body's, on both sides.
void Contacts::Write(const Meeting& meeting, int phase, std::vector<Letter>& letters) {
  const Solid* sides[] = {PhysicsWorld::StandIn(*meeting.a), PhysicsWorld::StandIn(*meeting.b)};
  if (!sides[0] || !sides[1]) return;
  static constexpr MessageIndex kMessages[] = {
      MessageIndex::OnCollisionEnter, MessageIndex::OnCollisionStay, MessageIndex::OnCollisionExit,
      MessageIndex::OnTriggerEnter,   MessageIndex::OnTriggerStay,   MessageIndex::OnTriggerExit};
  // Trigger messages follow three places after those for collisions: kStay is 1, so a trigger's
  // stay is entry 4.
  const std::uint64_t message = Bit(kMessages[phase + (meeting.isTrigger ? 3 : 0)]);

  for (int side : {0, 1}) {
    const Solid &own = *sides[side], &other = *sides[1 - side];
    if (!Listens(own, message)) continue;
    Letter letter{own.collider.gameObject, &other.collider, Phase(phase), meeting.isTrigger, {}};
    if (!meeting.isTrigger) letter.collision = CollisionFor(meeting.manifold, own, other);
    letters.push_back(letter);
    // The letter is pushed as a copy first, so it can be readdressed to the body's object and
    // moved.
    if (GameObject* body = BodyObject(own)) {
      letter.to = body;
      letters.push_back(std::move(letter));
    }
  }
}

void Contacts::FindCollisions(btCollisionDispatcher& dispatcher) {
  for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
    btPersistentManifold* manifold = dispatcher.getManifoldByIndexInternal(i);
    if (manifold->getNumContacts() == 0) continue;
    // The first point decides for the whole manifold which colliders have met.
    const btManifoldPoint& point = manifold->getContactPoint(0);
    const btCollisionObject &first = *manifold->getBody0(), &second = *manifold->getBody1();
    Solid* a = SolidOf(first, point.m_partId0, point.m_index0);
    Solid* b = SolidOf(second, point.m_partId1, point.m_index1);
    if (!Listens(*a, kCollisionMessages) && !Listens(*b, kCollisionMessages)) continue;
    bool touches = false;
    for (int j = 0; j < manifold->getNumContacts(); ++j) {
      // A gap of 0.03 without an impulse is no touch; the same gap with an impulse is one.
      const btManifoldPoint& each = manifold->getContactPoint(j);
      // Who was stopped in time never came that near.
      touches |= each.getDistance() <= kTouching || each.getAppliedImpulse() > 0;
    }
    if (touches) Add(*a, *b, manifold, first.isActive() || second.isActive());
  }
}

void Contacts::FindTriggered() {
  for (const auto& [first, second] : triggerPairs_) {
    // A rigid body leads to the list of all its solids, any other object to the single one its
    // shape points to.
    const auto visit = [](const btCollisionObject& object, auto look) {
      if (object.getInternalType() != btCollisionObject::CO_RIGID_BODY)
        return look(*static_cast<Solid*>(object.getCollisionShape()->getUserPointer()));
      for (Solid* solid : static_cast<const Body*>(object.getUserPointer())->solids) look(*solid);
    };
    visit(*first, [&, other = second](Solid& a) {
      visit(*other, [&](Solid& b) {
        // The cheap questions come before Overlap, which has to go through pieces.
        if (!Listens(a, kTriggerMessages) && !Listens(b, kTriggerMessages)) return;
        if (MayMeet(a, b) && Overlap(a, b)) Add(a, b, nullptr, true);
      });
    });
  }
}

// Both lists are sorted alike, so one pass finds the phases. If 1-2 and 1-5 touched before and 1-5
// and 2-3 do now, 1-2 gets an exit, 1-5 a stay and 2-3 an enter.
void Contacts::Tell(btCollisionDispatcher& dispatcher) {
  before_.swap(touching_);
  touching_.clear();
  FindCollisions(dispatcher);
  FindTriggered();
  std::sort(touching_.begin(), touching_.end());
  // Several manifolds or trigger pairs can yield the same two colliders; a second entry would pass
  // for a new meeting and send another enter.
  touching_.erase(std::unique(touching_.begin(), touching_.end(),
                              [](const Meeting& a, const Meeting& b) { return !(a < b); }),
                  touching_.end());

  // Handlers may do anything: everything is written before the first is called.
  Scratch<std::vector<Letter>> letters;
  auto old = before_.begin();
  const auto part = [&] {
    // The old manifold pointer may be stale by now, so none is passed on. If either collider is
    // gone, no exit is written.
    if (old->a && old->b)
      Write({old->a, old->b, 0, 0, old->isTrigger, false, nullptr}, kExit, *letters);
    ++old;
  };
  for (const Meeting& meeting : touching_) {
    while (old != before_.end() && *old < meeting) part();
    const bool isKnown = old != before_.end() && !(meeting < *old);
    if (isKnown) ++old;
    // A sleeping pair gets no stay but remains in the list, so it is neither ended nor entered
    // again on waking.
    if (!isKnown || meeting.isAwake) Write(meeting, isKnown ? kStay : kEnter, *letters);
  }
  while (old != before_.end()) part();
  // Handlers may lead to Forget, which changes the list of meetings; this loop only reads the
  // letters.
  for (const Letter& letter : *letters) letter.Send();
}

}  // namespace engine
