/*
 * Lets components do random things to random objects in the middle of any message and checks that
 * each still gets its messages in a lawful order. World::Step tells a Gust something, Hear checks
 * it against the flags of that Gust, and Act then creates, copies, moves, switches or destroys
 * something, which may bring further messages before the first has returned. The budget actsLeft
 * ends such chains, and the seed decides each throw of the dice.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/scene/Describe.h"

namespace engine {
namespace {

RandomStream dice;
std::vector<Ref<GameObject>> objects;
int actsLeft = 0;  // in this frame

/// Does anything to anybody whenever it is told something, and knows what it may be told next.
class Gust : public Behaviour {
 public:
  void Act() {
    // Acts nest, as one may cause messages that act again. Below zero each call returns at once,
    // so a frame holds at most 30 acts.
    if (--actsLeft < 0 || objects.empty()) return;
    const auto any = [] { return objects[dice.Range(0, static_cast<int>(objects.size()))]; };
    // Copies, not references into the list, because the acts below may make it grow and move its
    // entries.
    const Ref<GameObject> object = any(), other = any();
    const Ref<Transform> parent = other ? other->transform : nullptr;
    // Dead entries are cleared out only between frames, so one may be drawn here.
    if (!object) return;
    const Ref<Gust> gust = object->GetComponent<Gust>();
    switch (dice.Range(0, 20)) {
      case 0:
        objects.push_back(GameObject::Create("Gust", parent));
        objects.back()->AddComponent<Gust>();
        return;
      case 1:
        if (objects.size() < 60) objects.push_back(Object::Instantiate(object, parent));
        return;
      case 2:
        return Object::Destroy(object);
      case 3:
        return Object::Destroy(object, 0.05f);
      case 4:
        return Object::DestroyImmediate(object);
      case 5:
        return Object::Destroy(gust);
      case 6:
        return Object::DestroyImmediate(gust);
      case 7:
        return object->SetActive(false);
      case 8:
      case 9:
        return object->SetActive(true);
      case 10:
        // An object must not be hung below itself or its own descendants, which would close a
        // loop. An empty parent makes it a root.
        if (!parent || !parent->IsChildOf(*object->transform)) object->transform->SetParent(parent);
        return;
      case 11:
        return object->transform->DetachChildren();
      case 12:
        return object->BroadcastMessage("Act");
      case 13:
        object->AddComponent<Gust>();
        return;
      default:
        break;
    }
    if (!gust) return;
    switch (dice.Range(0, 5)) {
      case 0:
        return gust->SetEnabled(false);
      case 1:
        return gust->SetEnabled(true);
      case 2:
        return StopCoroutine(gust->routine_);
      case 3:
        return gust->StopAllCoroutines();
      default:
        // This Gust hosts a routine that belongs to another, so either may die first.
        routine_ = StartCoroutine(gust->Blow());
    }
  }

 protected:
  // The exchange returns the old value, so a second Awake counts as out of order. The flag is set
  // before Hear acts, so messages that arrive inside the act already see the new state.
  void Awake() override { Hear(!std::exchange(awake_, true)); }
  void OnEnable() override { Hear(awake_ && !std::exchange(enabled_, true)); }
  void Start() override { Hear(enabled_ && !std::exchange(started_, true)); }
  void FixedUpdate() override { Hear(enabled_ && started_); }
  void Update() override { Hear(isActiveAndEnabled() && enabled_ && started_); }
  void LateUpdate() override { Hear(enabled_ && started_); }
  void OnDisable() override { Hear(std::exchange(enabled_, false)); }
  // Lawful only once, after Awake, and with OnDisable already told if it had been enabled.
  void OnDestroy() override { Hear(awake_ && !enabled_ && !std::exchange(ended_, true)); }

 private:
  void Hear(bool isInOrder) {
    EXPECT_TRUE(isInOrder);
    Act();
  }
  Routine Blow() {
    co_await NextFrame();
    Act();
    co_await Calm();
    Act();
    // The handle may be empty, ended, replaced since or that of this very routine; none of these
    // may upset the world.
    co_await routine_;
    Act();
  }
  Routine Calm() {
    co_await Seconds(0.03f);
    Act();
    co_await FixedStep();
  }

  RoutineHandle routine_;
  bool awake_ = false, enabled_ = false, started_ = false, ended_ = false;

  TYPE(Gust, Behaviour)
};
DESCRIBE(Gust, CALLS(Act))

TEST(Storm, LeavesLifeInOrder) {
  // Stops at the first seed that fails, and the trace names it, so that the same run can be
  // repeated.
  for (int seed = 0; seed < 100 && !testing::Test::HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    World world;
    LogCapture log;
    dice = RandomStream(seed);
    objects.clear();
    for (int frame = 0; frame < 60; ++frame) {
      // Forgets the dead and fills up to ten, so that each frame has something to act on.
      std::erase_if(objects, [](const auto& object) { return !object; });
      while (objects.size() < 10) objects.push_back(world.Create<Gust>()->gameObject);
      actsLeft = 30;
      world.Step(0.02f);
    }
    // The world is destroyed at the end of this block. Its last messages are still checked, but no
    // longer cause any acts.
    actsLeft = 0;
  }
}

}  // namespace
}  // namespace engine
