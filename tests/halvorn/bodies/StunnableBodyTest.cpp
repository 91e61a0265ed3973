/*
 * Stuns, knocks down, buries and drops a small machine built in the fixture, and checks when its
 * parts stop and go on again. A test acts on the body, moves time on with world.Step() or
 * world.Run(), and then looks at the parts, at the health or at the level. Stun, sleep and being
 * held can overlap, and much of what is checked here is that the end of one doesn't undo another.
 */
#include "halvorn/bodies/StunnableBody.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/animation/Animation.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {
namespace {

// Has no code that could notice a stun, so its enabled flag is what the tests go by.
class Legs : public StunPart {
  TYPE(Legs, StunPart)
};
DESCRIBE(Legs)

class Rotor : public StunPart, public IStunPartListener {
 public:
  bool stunned = false;
  // Keeps the latest call, which lets a test see the release as well as the stop.
  void SetStunned(bool now) override { stunned = now; }

  TYPE(Rotor, StunPart)
};
DESCRIBE(Rotor)

struct StunnableBodyTest : testing::Test {
  StunnableBodyTest() {
    world.Create<ObjectPool>();
    level = world.Create<LevelManager>();
    const auto object = world.Create("Runner");
    // Inactive while it is put together, so that it goes live only with its Rigidbody, its parts
    // and its StunnableBody all in place.
    object->SetActive(false);
    // Without gravity it stays where a test puts it, and a knock-down has something to switch on.
    object->AddComponent<Rigidbody>()->useGravity = false;
    legs = object->AddComponent<Legs>();
    rotor = object->AddComponent<Rotor>();
    body = object->AddComponent<StunnableBody>();
    object->SetActive(true);
  }
  /// How long it takes until it acts again.
  float TimeUntilItRecovers() {
    // Steps of 0.1 s make the answer good to about one step. A body that doesn't recover yields
    // about 200, which the case "dead" below counts on.
    const float start = Time::time;
    while (body->isStunned && Time::time < start + 200) world.Step(0.1f);
    return Time::time - start;
  }

  World world;
  Ref<LevelManager> level;
  Ref<StunnableBody> body;
  Ref<Legs> legs;
  Ref<Rotor> rotor;
};

TEST_F(StunnableBodyTest, IsBeatenWhenItHasFallenOutOfTheLevel) {
  const auto health = body->gameObject->AddComponent<DamageableBody>();
  body->damageBody = health;
  world.Run(0.1f);
  ASSERT_TRUE(body->IsAlive());
  body->transform->SetPosition(Vector3::Down * 400);
  world.Run(0.1f);
  // The health may be gone together with its object, and a Ref to something destroyed tests as
  // false. Either way it is beaten.
  EXPECT_TRUE(!health || health->IsDead());
}

TEST_F(StunnableBodyTest, IsBeatenWhenItIsStuckInAFloor) {
  world.Spawn("modules/shaft/shaft");
  body->kind = BodyKind::Machine;
  const auto health = body->damageBody = body->gameObject->AddComponent<DamageableBody>();
  // The free place has to come first, since the body doesn't survive the second one.
  for (const auto& [place, isBeaten] : {std::pair(Vector3(25, 14, 0), false),
                                        std::pair(Vector3(25, 11.4f, 0), true)}) {  // its gallery
    for (int i = 0; i < 80; ++i) {
      // Put back before each of the 80 steps, 8 s in all, so that it can neither drop nor be
      // pushed out. In the floor it may vanish before the loop is done.
      if (body) body->transform->SetPosition(place);
      world.Step(0.1f);
    }
    EXPECT_EQ(!health || health->IsDead(), isBeaten);
  }
}

TEST_F(StunnableBodyTest, ComesOutOfAWallSoonerOrLater) {
  const auto wall = world.Create<BoxCollider>();
  wall->SetSize(Vector3::One * 3);
  wall->gameObject->layer = Layer::Solid;
  // The nearer point, 12 away, is occupied by a collider on the actors' layer. The body must pass
  // it over for the free one at z = -30.
  const auto taken = world.Create<ActorSpawnPoint>({12, 0, 0});
  taken->gameObject->AddComponent<SphereCollider>();
  taken->gameObject->layer = Layer::Actor;
  level->actorSpawnPoints = {taken, world.Create<ActorSpawnPoint>({0, 0, -30})};
  const auto eye = world.Create<Camera>();
  eye->gameObject->tag = "MainCamera";
  body->kind = BodyKind::Machine;
  body->damageBody = body->gameObject->AddComponent<DamageableBody>();
  // At -60 the camera is turned by 180 degrees and looks away from the wall, and the body gets out
  // after about 2 s. At -2.5 it looks straight at it, and that takes about 10 s.
  for (const auto& [from, seconds] : {std::pair(-60.f, 2.f), {-2.5f, 10.f}}) {
    eye->transform->SetPosition({0, 0, from});
    eye->transform->SetEulerAngles({0, from < -30 ? 180.f : 0, 0});
    body->transform->SetPosition(Vector3::Zero);
    float time = 0;
    // Passing z = -20 means that it has gone to the free point. If it never does, time ends near
    // 20, too far from either expected value.
    for (; time < 20 && body->transform->Position().z > -20; time += 0.1f) world.Step(0.1f);
    EXPECT_NEAR(time, seconds, 1.5f) << "seen from " << from;
  }
}

TEST_F(StunnableBodyTest, StopsItsPartsUntilItRecovers) {
  body->StunFor(1);
  EXPECT_FALSE(legs->enabled());
  EXPECT_TRUE(rotor->stunned);
  EXPECT_EQ(body->transform->ChildCount(), 1) << "the effect";
  // The stun lasts 1 s. The hoop has its full size at 0.5 s, is shrinking at 1.1 s, and is no
  // longer a child of the body at 1.2 s.
  const auto hoop = body->GetComponentInChildren<Animation>();
  world.Run(0.5f);
  EXPECT_NEAR(hoop->transform->LocalScale().x, 1, 0.01f);
  world.Run(0.6f);
  EXPECT_FALSE(body->isStunned);
  EXPECT_TRUE(legs->enabled());
  EXPECT_FALSE(rotor->stunned);
  EXPECT_LT(hoop->transform->LocalScale().x, 0.8f) << "it closes";
  world.Run(0.1f);
  EXPECT_EQ(body->transform->ChildCount(), 0);
}

TEST_F(StunnableBodyTest, LeavesOffWhatWasOffBeforeItsStun) {
  legs->SetEnabled(false);
  body->StunFor(1);
  world.Run(1.1f);
  EXPECT_FALSE(body->isStunned || legs->enabled());
}

TEST_F(StunnableBodyTest, SleepsOnAfterItsStun) {
  body->StunFor(1);
  body->Sleep();
  // The stun runs out during the sleep. That removes one of two reasons to keep still, and only
  // Wake() removes the other.
  world.Run(1.1f);
  EXPECT_FALSE(body->isStunned || legs->enabled());
  body->Wake();
  EXPECT_TRUE(legs->enabled());
}

TEST_F(StunnableBodyTest, GoesOnOnlyOnceNothingKeepsItStill) {
  const auto sleepAndWake = [&] {
    body->Sleep();
    body->Wake();
  };
  body->SetHeld(true);
  sleepAndWake();
  EXPECT_FALSE(legs->enabled()) << "it is held";
  body->SetHeld(false);
  EXPECT_TRUE(legs->enabled());

  body->StunFor(1);
  // In a stun this decides what the legs return to, not what they do now. They were on when the
  // stun began and must still be off after it.
  body->SwitchPart(*legs, false);
  sleepAndWake();
  world.Run(1.1f);
  EXPECT_FALSE(legs->enabled()) << "it was switched off in its stun";

  body->Sleep();
  body->StunFor(1);
  // The reverse: the legs, off until now, are switched on while the body is both asleep and
  // stunned, and have to wait until neither holds.
  body->SwitchPart(*legs, true);
  body->Wake();
  EXPECT_FALSE(legs->enabled()) << "it is stunned";
  world.Run(1.1f);
  EXPECT_TRUE(legs->enabled());
}

TEST_F(StunnableBodyTest, IsStunnedForSoLong) {
  using Deed = void (*)(StunnableBody&);
  // Stuns add up, 1 + 2 making 3, but 1 + 20 is held to 5. That limit is for extending, as a
  // single stun may last 8. A knock-down of 1 s within a stun of 4 adds nothing.
  const struct {
    const char* what;
    Deed deed;
    float seconds;
  } kCases[] = {
      {"a long one", [](auto& it) { it.StunFor(8); }, 8},
      {"extended", [](auto& it) { it.StunFor(1), it.StunFor(2); }, 3},
      {"extended too far", [](auto& it) { it.StunFor(1), it.StunFor(20); }, 5},
      {"knocked down meanwhile", [](auto& it) { it.StunFor(4), it.KnockDown(1); }, 4},
      {"dead", [](auto& it) { it.DropDead(), it.StunFor(1); }, 200},
      {"dead and risen", [](auto& it) { it.DropDead(), it.EndStunNow(); }, 0},
      {"too heavy", [](auto& it) { it.kind = BodyKind::Prop, it.StunFor(2), it.KnockDown(2); }, 0},
      {"but forced", [](auto& it) { it.KnockDown(2, true); }, 2},
  };
  // The order matters: "too heavy" leaves the kind at Prop, and "but forced" needs it to show that
  // force overcomes just that.
  for (const auto& it : kCases) {
    SCOPED_TRACE(it.what);
    it.deed(*body);
    EXPECT_NEAR(TimeUntilItRecovers(), it.seconds, 0.25f);
    // Ends what is left of a case, above all the stun of the dead one, which would otherwise run
    // on into the next.
    body->EndStunNow();
    world.Step(0.1f);
  }
}

TEST_F(StunnableBodyTest, FallsWhenItIsKnockedDown) {
  for (const bool fellBefore : {false, true}) {  // great ones switch that as they fight
    body->body->useGravity = fellBefore;
    body->KnockDown(1);
    EXPECT_TRUE(body->body->useGravity);
    world.Run(1.1f);
    EXPECT_EQ(body->body->useGravity, fellBefore);
  }
  // Gravity is on here, left so by the last round. Simply restoring that value after the
  // knock-down would pull down a body that has begun to fly meanwhile.
  body->KnockDown(1);
  body->body->useGravity = false;  // it has woken, and flies
  world.Run(1.1f);
  EXPECT_FALSE(body->body->useGravity);
}

TEST_F(StunnableBodyTest, IsKnownToTheLevelWhileItLives) {
  EXPECT_EQ(level->allBodies, std::vector{body});
  Object::Destroy(body->gameObject);
  world.Step();
  EXPECT_TRUE(level->allBodies.empty());
}

TEST_F(StunnableBodyTest, IsHeardWithinARadius) {
  // One stands just inside the radius of 10 and one exactly on it, which is already too far.
  const auto near = world.Create<TargetTracker>({9.9f, 0, 0}),
             edge = world.Create<TargetTracker>({10, 0, 0});
  level->trackers = {near, edge};
  StunnableBody::AlertActorsWithin(body, 10);
  EXPECT_EQ(near->target, body->gameObject);
  EXPECT_FALSE(edge->target);
  const auto alerts = world.Create<LevelAlertManager>();
  alerts->playerSafe = true;
  // A radius of 11 takes in the edge as well, so distance no longer explains why it hears nothing.
  StunnableBody::AlertActorsWithin(body, 11);
  EXPECT_FALSE(edge->target) << "it would forget it at once, and cry out again and again";
  alerts->playerSafe = false;
  level->levelCleared = true;
  StunnableBody::AlertActorsWithin(body, 11);
  EXPECT_FALSE(edge->target) << "there is nothing left to fight for";
}

}  // namespace
}  // namespace halvorn
