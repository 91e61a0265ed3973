/*
 * Checks things that hover or turn by themselves: a companion drawn to its anchor, a watcher
 * turning at a limited speed, wisps that come up to a hidden player and a web that can be stunned.
 * Simple objects come from Float, the others from prefabs. The tests move an anchor, raise a level
 * event or knock a body down, and then measure positions and angles after a set time.
 */
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/aiming/RigidbodyLookSmoother.h"
#include "halvorn/world/movers/RigidbodyFollower.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// What floats about.
class Floating : public Arena {
 protected:
  // The place is meant in world space with a parent too: the true in SetParent keeps the object
  // where it was created instead of reading its place as an offset.
  Ref<GameObject> Float(Vector3 place, Ref<Transform> parent = {}) {
    const auto object = world.Create("Thing", place);
    if (parent) object->transform->SetParent(parent, true);
    object->AddComponent<SphereCollider>();
    object->AddComponent<Rigidbody>()->useGravity = false;
    return object;
  }
};

TEST_F(Floating, ACompanionTrailsBehindAndIsOnlyKnockedOut) {
  const auto anchor = world.Create("Anchor", {0, 3, 10});
  const auto object = Float({0, 3, 10}, anchor->transform);
  const auto body = object->AddComponent<DamageableBody>();
  // Three points of health against hits of 5 below, so a hit that counted in full would finish the
  // body. That it lives on with 3 shows that it is merely knocked out.
  body->maxHealth = body->health = 3;
  const auto companion = object->AddComponent<RigidbodyFollower>();
  companion->body = body;
  companion->maxSpeed = companion->acceleration = 8;
  world.Step();
  body->TakeDamage(5);
  EXPECT_EQ(body->health, 3) << "it sleeps";
  // It has to wake without LevelStarted, as it may be made when that event is already past. The
  // event, raised below, puts it to sleep once more.
  world.Run(2.5f);
  EXPECT_TRUE(companion->IsAwake()) << "the level has begun before it came";

  PlayerCharacter::LevelStarted.Raise();
  EXPECT_FALSE(companion->IsAwake());
  world.Run(2.5f);
  EXPECT_TRUE(companion->IsAwake());
  anchor->transform->SetPosition({0, 3, 30});
  // As a child it has just been carried along with the anchor, so it is set back by hand. It then
  // has 20 metres to go and must cover more than 4 of them in four seconds.
  object->GetComponent<Rigidbody>()->SetPosition({0, 3, 10});
  world.Run(4);
  EXPECT_GT(object->transform->Position().z, 14);

  body->TakeDamage(5);
  world.Run(0.1f);
  ASSERT_TRUE(body);
  EXPECT_FALSE(companion->IsAwake());
  EXPECT_EQ(body->health, 3);
  // The event brings it to its anchor within a second, although it was knocked out a moment ago.
  PlayerCharacter::StationEntered.Raise();
  world.Run(1);
  EXPECT_NEAR(object->transform->Position().z, 30, 0.1f) << "called back to its place";
}

TEST_F(Floating, AWatcherTurnsNoFasterThanItCan) {
  const auto watcher = Float({0, 2, 40})->AddComponent<RigidbodyLookSmoother>();
  watcher->tracker = world.Spawn("enemies/gunner/gunner", {0, 0, 20}, Quaternion::Euler(0, 180, 0))
                         ->GetComponent<TargetTracker>();
  watcher->turnSpeed = 30;
  // The first second lets the gunner find its target. That lies behind the watcher, about half a
  // turn away, so at 30 degrees a second it is still turning all through the second that is
  // measured.
  world.Run(1);
  ASSERT_TRUE(watcher->tracker->HasTarget());
  const Quaternion before = watcher->transform->Rotation();
  world.Run(1);
  EXPECT_NEAR(Quaternion::Angle(before, watcher->transform->Rotation()), 30, 2);
}

TEST_F(Floating, AWispFindsWhoHidesFromIt) {
  world.Spawn("modules/hall/hall", {0, 20, 0});
  const auto wisp = world.Spawn("enemies/dart/wisp", {0, 3, 150});
  player->noiseSuppressed = true;  // no machine notices him
  world.Run(14);
  player->noiseSuppressed = false;
  // Twenty seconds have passed by now, six of them with the player noticeable again, and the wisp
  // is still far off. Within the next eight it has to be near him.
  world.Run(6);
  EXPECT_GT(Vector3::Distance(wisp->transform->Position(), Position()), 60);
  const auto trail = wisp->GetComponentInChildren<ParticleSystem>();
  int most = 0;
  for (int frame = 0; frame < 8 * 60; ++frame) {
    world.Step();
    most = std::max(most, trail->particleCount());
  }
  EXPECT_LT(Vector3::Distance(wisp->transform->Position(), Position()), 40);
  // A trail drawn along the whole way to him would need more particles than this. More than 0
  // shows that there is a trail at all.
  EXPECT_TRUE(most > 0 && most < 60) << "its trail doesn't reach to where it was";
}

/// They lose him in the same moment.
TEST_F(Floating, WispsComeUpInNobodyElse) {
  world.Spawn("modules/hall/hall", {0, 20, 0});
  // Where they would, one of them hidden in the floor.
  const auto marksman = world.Spawn("enemies/marksman/marksman", {4, 1, 8});
  const auto mole = world.Spawn("enemies/mole/mole", {-10, 0, 4});
  mole->GetComponent<TargetTracker>()->SetEnabled(false);
  std::vector<Ref<Transform>> wisps;
  for (const float x : {-12.f, 12.f})
    wisps.push_back(world.Spawn("enemies/dart/wisp", {x, 3, 150})->transform);
  const auto isNear = [this](const auto& it) {
    return Vector3::Distance(it->Position(), Position()) < 60;
  };
  // Stops at the first step in which both are near, so the distances below are those of their
  // arrival. After 900 steps it gives up and the assertion fails.
  for (int frame = 0; frame < 900 && !std::ranges::all_of(wisps, isNear); ++frame) world.Step();
  ASSERT_TRUE(std::ranges::all_of(wisps, isNear));
  wisps.push_back(marksman->transform);
  wisps.push_back(mole->transform);
  // With j below i each pair is compared once and nothing with itself: four transforms make six
  // pairs.
  for (std::size_t i = 0; i < wisps.size(); ++i)
    for (std::size_t j = 0; j < i; ++j)
      EXPECT_GT(Vector3::Distance(wisps[i]->Position(), wisps[j]->Position()), 3);
}

TEST_F(Floating, AWebStandsStillWhileItIsStunned) {
  const auto web = world.Spawn("props/web", {0, 0, 20})->GetComponentInChildren<StunnableBody>();
  const auto turnsIn = [&](float seconds) {
    const Quaternion before = web->transform->Rotation();
    world.Run(seconds);
    return Quaternion::Angle(before, web->transform->Rotation());
  };
  EXPECT_GT(turnsIn(0.5f), 10);
  web->KnockDown(1, true);
  EXPECT_LT(turnsIn(0.5f), 1);
  // The knockdown lasts one second. Half of it went into the measurement above, and 0.6 more lead
  // past its end before the turning is measured again.
  world.Run(0.6f);
  EXPECT_GT(turnsIn(0.5f), 10);
}

}  // namespace
}  // namespace halvorn
