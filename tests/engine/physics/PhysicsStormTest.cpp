/*
 * Lets a dozen objects do random things to each other from inside their own physics callbacks,
 * then checks that queries still agree with the scene. The world's step calls a Pebble, which
 * checks the message it got and calls Act; Act may destroy, disable, reparent or change any
 * pebble, and so set off further callbacks. The shared dice are seeded per run, so a failing seed
 * can be repeated. The budget actsLeft must be filled before a step and emptied after it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <stdexcept>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"

namespace engine {
namespace {

RandomStream dice;
std::vector<Ref<GameObject>> pebbles;
// Acts can nest, since disabling a pebble makes it act again; this budget ends such chains. At
// zero or below, Act does nothing.
int actsLeft = 0;      // in this frame
bool mayHang = false;  // on each other: then a body hears of the contacts of whatever joins it

template <class T>
T Any(const std::vector<T>& all) {
  // The upper bound of the integer Range is exclusive, so the index stays inside a list that must
  // not be empty.
  return all[dice.Range(0, static_cast<int>(all.size()))];
}
// Braces fix the order of the three draws, which keeps a seed repeatable.
Vector3 Somewhere() { return {dice.Range(-2, 2.f), dice.Range(0, 3.f), dice.Range(-2, 2.f)}; }

/// Does anything to anybody whenever it is told something, and knows what it may be told next.
class Pebble : public Behaviour {
 public:
  void Act() {
    if (--actsLeft < 0) return;
    const Ref<GameObject> object = Any(pebbles), other = Any(pebbles);
    // Pebbles destroyed during this frame stay in the list until the next one begins.
    if (!object || !other) return;
    const Ref<Transform> at = object->transform;
    const auto collider = object->GetComponent<Collider>();
    const auto body = object->GetComponent<Rigidbody>();
    const auto joint = object->GetComponent<Joint>();
    // Draws 0 to 21. The tests below overlap for 0 to 4, so that enough switched-off pebbles are
    // switched on again.
    const int act = dice.Range(0, 22);
    if (act == 0) Object::Destroy(Any<Ref<Object>>({object, collider, body, joint}));
    if (act == 1) Object::DestroyImmediate(Any<Ref<Object>>({object, collider, body, joint}));
    if (act == 2) object->SetActive(false);
    if (act <= 4) other->SetActive(true);
    if (act == 5)
      object->AddComponent(*Any<const TypeInfo*>(
          {&BoxCollider::Info(), &SphereCollider::Info(), &CharacterController::Info()}));
    if (act == 6) object->AddComponent<MeshCollider>()->SetSharedMesh(Mesh::Primitive({}));
    if (act == 7 && !body) object->AddComponent<Rigidbody>();
    if (act == 8 && !joint) other->AddComponent<HingeJoint>()->connectedBody = body;
    // A scale of 0 flattens the shape and -2 mirrors it.
    if (act == 9 && !mayHang) at->SetLocalScale({1, Any<float>({1, 0, -2}), 1});
    // Hanging a transform below its own descendant would close a loop, hence the check.
    if (act == 10 && mayHang && !other->transform->IsChildOf(*at)) at->SetParent(other->transform);
    if (act == 11) at->SetParent(nullptr);
    if (act == 12) at->SetPosition(Somewhere());
    if (act == 13) object->layer = dice.Range(0, 2);
    if (act == 14) Physics::IgnoreLayerCollision(0, 1, dice.Range(0, 2));
    if (act == 15) Physics::SphereCastAll(Somewhere(), 0.3f, dice.onUnitSphere());
    // The test does not catch this, so an exception that got out of the world's step would fail
    // it.
    if (act == 16) throw std::runtime_error("an accident");
    if (act == 17 && collider) collider->SetTrigger(!collider->IsTrigger());
    if (act == 18 && collider) collider->SetEnabled(!collider->enabled());
    if (act == 19 && body) body->SetKinematic(!body->IsKinematic());
    if (act == 20 && body) body->AddForce(dice.onUnitSphere() * 50, ForceMode::VelocityChange);
    if (act == 21 && body) body->continuous = !body->continuous;
  }

 protected:
  void FixedUpdate() override {
    if (dice.Range(0, 4) == 0) Act();
  }
  void OnDisable() override { Act(); }
  // Counts open meetings by collider and kind. Enter raises the count before the check, exit
  // lowers it after reading: one enter and one exit both pass 1 and leave 0, while a second exit
  // would pass 0 and fail.
  void OnTriggerEnter(Collider& other) override { Hear(++meetings_[{&other, true}]); }
  void OnTriggerStay(Collider& other) override { Hear(meetings_[{&other, true}]); }
  void OnTriggerExit(Collider& other) override { Hear(meetings_[{&other, true}]--); }
  void OnCollisionEnter(const Collision& hit) override { Hear(++meetings_[{hit.collider, false}]); }
  void OnCollisionStay(const Collision& hit) override { Hear(meetings_[{hit.collider, false}]); }
  void OnCollisionExit(const Collision& hit) override { Hear(meetings_[{hit.collider, false}]--); }

 private:
  void Hear(int meetings) {
    EXPECT_TRUE(gameObject->activeInHierarchy());
    EXPECT_TRUE(meetings > 0 || mayHang);
    // This comes last because it may destroy this very pebble.
    Act();
  }

  std::map<std::pair<Ref<Collider>, bool>, int> meetings_;

  TYPE(Pebble, Behaviour)
};
DESCRIBE(Pebble)

TEST(PhysicsStorm, LeavesEverythingWhereItIsSeen) {
  for (int seed = 0; seed < 20 && !testing::Test::HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    World world;
    LogCapture log;
    dice = RandomStream(seed);
    // Odd seeds let pebbles hang on each other, which loosens the check on meetings; even seeds
    // keep it strict.
    mayHang = seed % 2;
    pebbles.clear();
    world.Create<BoxCollider>({0, -0.5f, 0})->SetSize({20, 1, 20});
    for (int frame = 0; frame < 60; ++frame) {
      std::erase_if(pebbles, [](const auto& pebble) { return !pebble; });
      while (pebbles.size() < 12) {
        pebbles.push_back(world.Create<Pebble>(Somewhere())->gameObject);
        pebbles.back()->AddComponent<CapsuleCollider>();
        pebbles.back()->AddComponent<Rigidbody>();
      }
      actsLeft = 20;
      world.Step(0.02f);
      // Keeps refilling the list and tearing down the world from setting off more acts.
      actsLeft = 0;
      // Passing true includes inactive objects, so the check works both ways: an active and
      // enabled collider is found exactly once, any other not at all.
      for (const auto& collider : Object::FindObjectsOfType<Collider>(true)) {
        const Bounds bounds = collider->WorldBounds();
        // A flat collider has no inside to find, and the middle of a mesh's bounds need not lie in
        // the mesh.
        if (bounds.extents == Vector3::Zero || dynamic_cast<MeshCollider*>(collider.Get()))
          continue;
        const auto found =
            Physics::OverlapSphere(bounds.center, 0.001f, Physics::kAllLayers, Triggers::Include);
        EXPECT_EQ(std::count(found.begin(), found.end(), collider), collider->isActiveAndEnabled())
            << collider->Type().name << " in frame " << frame;
      }
    }
  }
}

}  // namespace
}  // namespace engine
