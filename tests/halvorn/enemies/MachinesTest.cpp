#include <map>

#include "engine/base/Random.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponShooter.h"
#include "halvorn/effects/movers/ScalePulseSequence.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/aiming/PidRotationDriver.h"
#include "halvorn/enemies/flying/FlyingAgent.h"
#include "halvorn/enemies/flying/FlyingAgentRotor.h"
#include "halvorn/enemies/ground/WanderingCreature.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/enemies/hazards/LightBeamHazardProp.h"
#include "halvorn/enemies/hazards/SpinningBeamRotor.h"
#include "halvorn/enemies/spawners/NestSpawner.h"
#include "halvorn/enemies/spawners/PrefabSpawner.h"
#include "halvorn/enemies/turrets/AnimatorProp.h"
#include "halvorn/enemies/turrets/BeamFiringCycle.h"
#include "halvorn/enemies/turrets/PopUpHousing.h"
#include "halvorn/enemies/turrets/TrackingTurret.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/util/space/SpatialGridRegistry.h"
#include "tests/halvorn/enemies/Hunted.h"

namespace halvorn {
namespace {

class Machines : public Hunted {
 protected:
  template <class T = StunnableBody>
  Ref<T> Meet(const char* prefab, Vector3 place) {
    return world.Spawn(prefab, place, Quaternion::Euler({0, 180, 0}))->GetComponent<T>();
  }
};

// ---- What all have in common -------------------------------------------------------------------

struct Life : Machines, testing::WithParamInterface<const char*> {
  /// Marks of shots on the floor stay for long.
  static std::size_t Seen() {
    const auto all = Object::FindObjectsOfType<MeshRenderer>();
    return std::ranges::count_if(
        all, [](const auto& it) { return !it->gameObject->Name().starts_with("Mark"); });
  }
};

/// It lets a hidden player be, else finds and hurts him, does nothing while it is stunned, falls to
/// hits, and nothing of it is left.
TEST_P(Life, BeginsAndEnds) {
  level->musicStarted = true;
  world.Run(1);
  const std::size_t before = Seen();
  const auto machine = Meet(GetParam(), {0, 0, 8});
  player->noiseSuppressed = true;
  EXPECT_GE(Until([&] { return IsHurt(); }, 12), 12) << "he is hidden";
  player->noiseSuppressed = false;
  // A sower throws wherever it likes: it hits after 9 s on average, and took 49 once in 60 tries.
  EXPECT_LT(Until([&] { return IsHurt(); }, 90), 90);
  EXPECT_NE(player->damageHandler->LastInstigator(), player->transform) << "he is shown from where";

  const auto all = level->allBodies;  // what it has bred, too
  for (StunnableBody& body : Alive(all)) body.StunFor(4.5f);
  world.Run(2.5f);  // what flies has landed
  Heal();
  world.Run(1.8f);
  EXPECT_FALSE(IsHurt());

  const auto isGone = [&] {
    Heal();
    const auto living = LiveActorRegistry::LiveActors();
    for (LiveActorRegistry& each : Alive(living))
      if (const auto body = each.GetComponent<DamageableBody>()) body->TakeDamage(0.5f);
    return LiveActorRegistry::LiveActors().empty();
  };
  EXPECT_LT(Until(isGone, 40), 40);
  EXPECT_FALSE(machine);
  EXPECT_TRUE(level->levelCleared);
  world.Run(8);
  EXPECT_EQ(Seen(), before);
}
INSTANTIATE_TEST_SUITE_P(Machines, Life,
                         testing::Values("enemies/dart/dart", "enemies/runner/runner",
                                         "enemies/nest/nest", "enemies/lid/lid",
                                         "enemies/rotor/rotor", "enemies/marksman/marksman",
                                         "enemies/blade/blade", "enemies/mole/mole",
                                         "enemies/sweeper/sweeper", "enemies/gunner/gunner",
                                         "enemies/bearer/bearer", "enemies/sower/sower",
                                         "enemies/lash/lash", "enemies/thorn/thorn"),
                         [](const auto& it) {
                           const std::string path = it.param;
                           return path.substr(path.rfind('/') + 1);
                         });

/// Who only runs round them gets away from a gunner, and from no other.
TEST_F(Machines, AskForMoreThanRunningRoundThem) {
  struct Round {
    const char* machine;
    float distance;  // metres
    bool hurts;
  };
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  for (const auto& [name, distance, hurts] : {Round{"enemies/gunner/gunner", 12, false},
                                              {"enemies/bearer/bearer", 12, true},
                                              {"enemies/marksman/marksman", 12, true},
                                              {"enemies/mole/mole", 12, true},
                                              {"enemies/runner/runner", 5, true}}) {
    player->motor->SetPosition({});
    const auto machine = Meet(name, {0, 0, distance});
    InputEvents::SetAction("MoveX", 1);
    Heal();
    for (int frame = 0; frame < 15 * 60 && !IsHurt(); ++frame) {
      const Vector3 place = machine->transform->Position();
      InputEvents::SetAction("MoveY", Vector3::Distance(place, Position()) - distance);
      Aim(place + Vector3::Up);
    }
    InputEvents::SetAction("MoveX", 0);
    InputEvents::SetAction("MoveY", 0);
    EXPECT_EQ(IsHurt(), hurts) << name;
    Object::Destroy(machine->gameObject);
    world.Run(2);
  }
}

// ---- What one sees of each before it strikes ---------------------------------------------------

constexpr float kWarning = 0.4f;  // seconds, at least

TEST_F(Machines, ADartSpinsUpAndFliesPastWhoStepsAside) {
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {0, 3, 14});
  Until([&] { return dart->IsWaiting(); });
  EXPECT_GT(Until([&] { return dart->IsCharging(); }), kWarning);
  player->transform->SetPosition({6, 0, 0});
  Until([&] { return !dart->IsCharging(); });
  EXPECT_FALSE(IsHurt());
}

/// However fast it went aside before.
TEST_F(Machines, ADartMeetsWhoStandsStill) {
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {0, 3, 14});
  int charges = 0, hits = 0;
  for (; charges < 12; ++charges) {
    Until([&] { return dart->IsCharging(); });
    Until([&] { return IsHurt() || !dart->IsCharging(); });
    hits += IsHurt();
    Heal();
    Until([&] { return !dart->IsCharging(); });
  }
  EXPECT_EQ(hits, charges);
}

/// Also when it has to come nearer first, or has lost sight of him.
TEST_F(Machines, ADartShinesBeforeEachCharge) {
  Box({0, 4, 6}, {4, 8, 1});
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {0, 3, 16});
  const auto glow = dart->GetComponent<FlyingAgentRotor>()->chargeRenderers.front();
  int charges = 0;
  float shone = 0, least = 9;  // seconds
  for (int frame = 0; frame < 60 * 60; ++frame) {
    InputEvents::SetAction("MoveX", frame % 240 < 120 ? 1 : -1);
    const bool wasCharging = dart->IsCharging();
    world.Step();
    if (IsHurt()) Heal();
    dart->GetComponent<DamageableBody>()->ResetHealth();
    shone = glow->enabled() ? shone + 1 / 60.f : 0;
    if (!dart->IsCharging() || wasCharging) continue;
    ++charges;
    least = std::min(least, shone);
    shone = 0;
  }
  EXPECT_GT(charges, 5);
  EXPECT_GT(least, kWarning);
}

TEST_F(Machines, ARunnerIsThrownAsideAndComesBack) {
  const auto runner = Meet("enemies/runner/runner", {0, 0, 20});
  Until([&] { return runner->transform->Position().z < 16; });
  runner->GetComponent<Rigidbody>()->AddForce({7, 0, 0}, ForceMode::VelocityChange);
  world.Run(0.5f);
  EXPECT_GT(runner->transform->Position().x, 1.2f);
  EXPECT_LT(Until([&] { return IsHurt(); }), 10);
}

TEST_F(Machines, ARunnerLeapsUpTerracesToWhoeverStandsThere) {
  Box({0, 2, 0}, {22, 4, 22});
  Box({0, 4, 0}, {12, 8, 12});
  player->motor->SetPosition({0, 8.1f, -4});
  const auto runner = Meet("enemies/runner/runner", {0, 0, -20});
  runner->tracker->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }), 15);
  EXPECT_GT(runner->transform->Position().y, 7);
}

/// What is too high to walk up and too low for a wall kept it below whoever stood further in.
TEST_F(Machines, ARunnerLeapsOntoLowStages) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  for (const float height : {0.6f, 1.f}) {
    Box({0, height - 1, 0}, {16, 2, 16});
    for (const float fromEdge : {5.f, 8.f}) {
      player->motor->SetPosition({0, height + 0.1f, 8 - fromEdge});
      const auto runner = Meet("enemies/runner/runner", {0, 0.1f, 22});
      EXPECT_LT(Until([&] { return IsHurt(); }, 9), 9) << height << ", " << fromEdge;
      Object::Destroy(runner->gameObject);
      Heal();
    }
  }
}

/// Its body struck the corner at each leap, and it fell back to leap anew.
TEST_F(Machines, ARunnerLeapsPastACornerAtWhoeverTakesCoverThere) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  for (const float side : {-1.f, 1.f}) {
    const auto wall = Box({2.5f * side, 2, 2.3f}, {4, 4, 0.6f});
    for (const float aside : {0.f, 0.5f, 1.f, 1.5f}) {
      player->motor->SetPosition({0, 0.1f, 0});
      const auto runner = Meet("enemies/runner/runner", {aside * side, 0, 14});
      EXPECT_LT(Until([&] { return IsHurt(); }, 8), 8) << side << ", " << aside;
      Object::Destroy(runner->gameObject);
      Heal();
    }
    Object::Destroy(wall->gameObject);
  }
}

/// It stood above him, as near as it leaps from, and looked down.
TEST_F(Machines, ARunnerDropsFromAGalleryToWhoeverStandsBelow) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  Box({0, 9.5f, 20}, {30, 1, 30});
  for (const float fromEdge : {2.f, 5.f}) {
    player->motor->SetPosition({0, 0.1f, 5 - fromEdge});
    const auto runner = Meet("enemies/runner/runner", {1, 10, 18});
    runner->tracker->alwaysSeesPlayer = true;
    EXPECT_LT(Until([&] { return IsHurt(); }, 12), 12) << fromEdge;
    Object::Destroy(runner->gameObject);
    Heal();
  }
}

/// It wanted back, where there was no ground, and stood before him for good.
TEST_F(Machines, ARunnerLeapsFromTheEdgeThatItHangsAt) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  for (const float width : {2.5f, 6.f}) {
    const auto way = Box({0, 9.5f, -width / 2}, {40, 1, width});
    player->motor->SetPosition({0, 10.1f, -1});
    const auto runner = Meet("enemies/runner/runner", {0, 10, 0.4f});
    runner->transform->SetEulerAngles({0, 180, 0});
    EXPECT_LT(Until([&] { return IsHurt(); }, 3), 3) << width;
    Object::Destroy(runner->gameObject);
    Object::Destroy(way->gameObject);
    Heal();
  }
}

TEST_F(Machines, ARunnerGoesRoundAWallThatIsTooHighToWhereItGetsUp) {
  world.Spawn("modules/terraces/terraces", {0, 20, 0});  // it comes from beside their highest step
  player->motor->SetPosition({5, 12.1f, 0});
  const auto runner = Meet("enemies/runner/runner", {16, 0, -4});
  runner->tracker->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }, 120), 120);
}

/// It would leap at the wall below him for ever, and never look for a way up.
TEST_F(Machines, ARunnerLeapsAtNobodyWhoStandsTooHigh) {
  Box({0, 2.5f, 0}, {8, 5, 8});
  player->motor->SetPosition({0, 5.1f, 0});
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {3, 0, 22});
  runner->GetComponent<TargetTracker>()->alwaysSeesPlayer = true;
  EXPECT_GE(Until([&] { return runner->IsAirborne(); }, 12), 12);
}

TEST_F(Machines, AHitThrowsADartOutOfItsCharge) {
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {0, 3, 14});
  Until([&] { return dart->IsCharging(); });
  dart->GetComponent<DamageableBody>()->TakeDamage(1);
  EXPECT_FALSE(dart->IsCharging());
  world.Run(0.6f);
  EXPECT_TRUE(dart->IsWaiting());
  EXPECT_LT(dart->GetComponent<Rigidbody>()->Velocity().Magnitude(), 12);
  EXPECT_TRUE(dart->GetComponent<PidRotationDriver>()->enabled());
}

TEST_F(Machines, AStunnedDartIsHeldStraightByNothing) {
  const auto dart = Meet("enemies/dart/dart", {0, 3, 14});
  Until([&] { return dart->GetComponent<FlyingAgent>()->IsWaiting(); });
  dart->KnockDown(4);
  dart->body->SetAngularVelocity({0, 5, 0});
  const Quaternion before = dart->transform->Rotation();
  world.Run(1);
  EXPECT_GT(Quaternion::Angle(before, dart->transform->Rotation()), 30);
}

TEST_F(Machines, ADartBreaksWithWhatItRunsInto) {
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {0, 3, 14});
  Until([&] { return dart->IsCharging(); });
  player->motor->SetPosition({8, 0, 0});
  const auto other = Meet("enemies/gunner/gunner", {});  // where he was
  Until([&] { return !dart; }, 2);
  EXPECT_FALSE(dart);
  EXPECT_LT(other->damageBody->health, other->damageBody->maxHealth);
  EXPECT_FALSE(IsHurt());
}

TEST_F(Machines, ASweeperLightsUpBeforeItFires) {
  const auto sweeper = Meet("enemies/sweeper/sweeper", {0, 0, 12});
  const auto eye = sweeper->GetComponentInChildren<TrackingTurret>();
  Until([&] { return bool(eye->Target()); });
  EXPECT_GT(Until([&] { return IsHurt(); }), kWarning);
}

TEST_F(Machines, ASweeperHitsTheWallThatItsMuzzleIsIn) {
  const auto shooter =
      Meet("enemies/sweeper/sweeper", {0, 0, 10})->GetComponentInChildren<WeaponShooter>();
  Box({0, 2, 9.2f}, {6, 4, 0.1f});
  for (int shot = 0; shot < 10; ++shot) {
    world.Step();
    shooter->Fire();
  }
  world.Run(0.2f);
  EXPECT_FALSE(IsHurt());
}

TEST_F(Machines, ADartFindsItsWayRoundAWall) {
  world.Create<SpatialGridRegistry>();
  const Vector3 places[] = {{0, 4, 26}, {-26, 4, 24}, {-26, 4, 6}, {0, 4, 6}};
  Ref<NavNode> last;
  for (const Vector3 place : places) {
    const auto node = world.Create<NavNode>(place);
    if (last) {
      node->links = {last};
      last->links.push_back(node);
    }
    last = node;
  }
  Box({0, 10, 15}, {40, 40, 2});
  Meet("enemies/lantern/lantern", places[1]);  // it hovers right on its way
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {3, 3, 28});
  world.Run(1);
  EXPECT_EQ(dart->Mode(), FlyingMode::Idle);
  dart->GetComponent<TargetTracker>()->SetTarget(player->body);
  EXPECT_LT(Until([&] { return dart->Mode() == FlyingMode::Engage; }), 12);
  EXPECT_LT(dart->transform->Position().z, 26);
}

/// It stood before him for good, with its back to him.
TEST_F(Machines, ARunnerForgetsNobodyWhileItIsHeld) {
  const auto runner = Meet("enemies/runner/runner", {0, 0, 12});
  world.Run(0.5f);
  ASSERT_TRUE(runner->tracker->target);
  runner->DropDead();
  world.Run(runner->tracker->forgetTime + 2);
  runner->transform->SetRotation(Quaternion::Identity);
  runner->EndStunNow();
  EXPECT_LT(Until([&] { return IsHurt(); }, 10), 10);
}

TEST_F(Machines, ARunnerCrouchesBeforeItLeapsAndStopsAtAWell) {
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {0, 0, 25});
  const auto body = runner->GetComponent<Rigidbody>();
  Until([&] { return body->Velocity().Magnitude() > 5; });
  Until([&] { return body->Velocity().Magnitude() < 2; });
  EXPECT_GT(Until([&] { return runner->IsAirborne(); }), kWarning / 2);
  Until([&] { return IsHurt(); });

  Box({0, 20, 0}, {20, 1, 20});  // a roof to run about on
  Box({0, 20, 60}, {9, 1, 9});   // and his, too far away to leap there
  const auto above = Meet<WanderingCreature>("enemies/runner/runner", {0, 20.6f, 0});
  player->motor->Stop();
  player->motor->SetPosition({0, 20.6f, 60});
  above->GetComponent<TargetTracker>()->alwaysSeesPlayer = true;
  world.Run(5);
  EXPECT_GT(above->transform->Position().y, 20);
}

/// Nobody is safe with his back to an abyss.
TEST_F(Machines, ARunnerLeapsFromTheSideWhereItWouldFallBehindHim) {
  Box({0, 20, 60}, {40, 1, 20});
  const auto runner = Meet("enemies/runner/runner", {0, 20.6f, 66});
  for (const float fromEdge : {2.f, 1.f, 0.2f}) {
    player->motor->SetPosition({0, 20.6f, 50 + fromEdge});
    EXPECT_LT(Until([&] { return IsHurt(); }, 12), 12) << fromEdge;
    Heal();
  }
  EXPECT_GT(runner->transform->Position().y, 20);
}

/// Nor at the end of a jetty, where nothing leads round him.
TEST_F(Machines, ARunnerLeapsNoFartherThanHeStandsWhereItWouldFall) {
  const auto runner = Meet("enemies/runner/runner", {0, 0.1f, 66});
  for (const float wide : {1.5f, 2.5f, 4.f}) {
    Box({20 * wide, 20, 60}, {wide, 1, 20});
    for (const float fromEdge : {2.f, 0.5f}) {
      runner->transform->SetPosition({20 * wide, 20.6f, 62});
      player->motor->SetPosition({20 * wide, 20.6f, 50 + fromEdge});
      EXPECT_LT(Until([&] { return IsHurt(); }, 12), 12) << wide << ", " << fromEdge;
      world.Run(1.5f);
      EXPECT_GT(runner->transform->Position().y, 20) << wide << ", " << fromEdge;
      Heal();
    }
  }
}

/// Where a door's sill doesn't quite meet the floor, the edges hold him.
TEST_F(Machines, ARunnerLeapsAtWhoStandsOnAGap) {
  Box({0, 20, 39.9f}, {40, 1, 20});
  Box({0, 20, 60.1f}, {40, 1, 20});
  player->motor->SetPosition({0, 20.6f, 50});
  Meet("enemies/runner/runner", {0, 20.6f, 62});
  EXPECT_LT(Until([&] { return IsHurt(); }, 12), 12);
}

/// They stood still before the pit for as long as he did behind it; and who came behind one at its
/// edge pushed it down.
TEST_F(Machines, RunnersGoAlongAPitToWhereItEnds) {
  Box({0, 20, 20}, {40, 1, 20});
  Box({0, 20, 50}, {40, 1, 20});
  Box({16, 20, 35}, {8, 1, 10});
  player->motor->SetPosition({0, 20.6f, 20});
  int fallen = 0;
  for (int group = 0; group < 4; ++group) {
    std::vector<Ref<StunnableBody>> runners;
    for (int i = 0; i < 7; ++i)
      runners.push_back(
          Meet("enemies/runner/runner", {-15 + 5.f * i, 20.6f, 50 + Random::Range(-6.f, 6.f)}));
    EXPECT_LT(Until([&] { return IsHurt(); }, 40), 40);
    Heal();
    for (const auto& runner : runners) {
      if (runner->transform->Position().y < 20) ++fallen;
      Object::Destroy(runner->gameObject);
    }
  }
  EXPECT_LE(fallen, 5) << "of 28";
}

/// Nobody is safe there: on a record that turns, for one.
TEST_F(Machines, ARunnerLeapsOnWhatMoves) {
  Box({0, 0.4f, 10}, {40, 0.8f, 40})->gameObject->layer = Layer::Platform;
  player->motor->SetPosition({0, 0.9f, 0});
  Meet("enemies/runner/runner", {0, 0.9f, 14});
  for (int leap = 0; leap < 3; ++leap) {
    EXPECT_LT(Until([&] { return IsHurt(); }), 20) << leap;
    Heal();
  }
}

TEST_F(Machines, ARunnerCrossesTheLowEdgesOfAFloor) {
  world.Spawn("modules/columns/columns", {0, 20, 0});  // whose rings stand out by 8 cm
  player->motor->SetPosition({-32, 0.1f, 24});
  const auto runner = Meet("enemies/runner/runner", {-58, 0.1f, 39});
  runner->GetComponent<TargetTracker>()->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }), 12);
}

/// It sees over what it can't climb.
TEST_F(Machines, ARunnerThatStrollsIntoALowWallGoesElsewhere) {
  world.Create<SpatialGridRegistry>();
  player->noiseSuppressed = true;
  Box({4, 0.5f, 30}, {1, 1, 12});
  const Vector3 beyond(9, 1, 30), open(-5, 1, 30);
  for (const Vector3 place : {beyond, open}) world.Create<NavNode>(place);
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {0, 0, 30});
  const auto isThere = [&] { return runner->transform->Position().x < open.x + 2; };
  for (int visit = 0; visit < 2; ++visit) {
    EXPECT_LT(Until(isThere, 40), 40) << visit;
    Until([&] { return !isThere(); });
  }
}

TEST_F(Machines, ARunnerStrollsToAndFroWhereItSeesOnlyOneWay) {
  world.Create<SpatialGridRegistry>();
  player->noiseSuppressed = true;
  world.Create<NavNode>({10, 1, 30});
  Box({5, 0.8f, 30}, {1, 1.6f, 2});  // it sees over that only until it has come down
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {0, 0.7f, 30});
  for (const float end : {10.f, 0.f, 10.f})
    EXPECT_LT(Until([&] { return std::abs(runner->transform->Position().x - end) < 2; }, 15), 15);
}

TEST_F(Machines, ARunnerStrollsBetweenSpotsWhereItSeesNoWay) {
  player->noiseSuppressed = true;
  level->actorSpawnPoints = {world.Create<ActorSpawnPoint>({0, 0, 30}),
                             world.Create<ActorSpawnPoint>({10, 0, 30})};
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {0, 0, 30});
  for (const float end : {10.f, 0.f})
    EXPECT_LT(Until([&] { return std::abs(runner->transform->Position().x - end) < 2; }, 15), 15);
}

TEST_F(Machines, ARunnerStrollsOnWhereItHasLostSomebody) {
  world.Create<SpatialGridRegistry>();
  for (const float x : {-10.f, 60.f, 75.f}) world.Create<NavNode>({x, 1, 30});
  Box({30, 5, 30}, {1, 10, 40});
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {0, 0, 30});
  const auto tracker = runner->GetComponent<TargetTracker>();
  world.Run(0.5f);
  EXPECT_TRUE(tracker->HasTarget());
  player->noiseSuppressed = true;
  tracker->ClearTarget();
  runner->GetComponent<Rigidbody>()->SetPosition({67, 0, 30});
  for (const float end : {60.f, 75.f})
    EXPECT_LT(Until([&] { return std::abs(runner->transform->Position().x - end) < 2; }, 60), 60);
}

/// One can dodge each, and Darts don't meet where he was.
TEST_F(Machines, RunnersAndDartsComeOneAfterTheOther) {
  const auto expectTurns = [&](const auto& pack, auto comes) {
    std::map<const Object*, bool> came;
    float since = 10, shortest = 10;  // seconds
    int times = 0;
    for (int frame = 0; frame < 900; ++frame, since += 1 / 60.f) {
      Heal();
      world.Step();
      for (const auto& each : pack)
        if (each && std::exchange(came[each.Get()], comes(*each)) < comes(*each)) {
          shortest = std::min(shortest, std::exchange(since, 0.f));
          ++times;
        }
    }
    EXPECT_GE(times, 6);
    EXPECT_GT(shortest, 0.5f);
    for (const auto& each : pack)
      if (each) Object::Destroy(each->gameObject);
  };
  std::vector<Ref<WanderingCreature>> runners;
  std::vector<Ref<FlyingAgent>> darts;
  for (const float x : {-5.f, 0.f, 5.f})
    runners.push_back(Meet<WanderingCreature>("enemies/runner/runner", {x, 0, 14}));
  expectTurns(runners, [](auto& runner) { return runner.IsAirborne(); });
  for (const float x : {-8.f, 0.f, 8.f})
    darts.push_back(Meet<FlyingAgent>("enemies/dart/dart", {x, 3, 16}));
  expectTurns(darts, [](auto& dart) { return dart.IsCharging(); });
}

TEST_F(Machines, HatchlingsClimbStairsAndJumpDown) {
  Box({0, 1.5f, 0}, {8, 3, 10});
  for (int i = 0; i < 12; ++i)
    Box({0, 1.5f - 0.125f * i, 5.2f + 0.45f * i}, {8, 3 - 0.25f * i, 0.45f});
  player->motor->SetPosition({0, 3, 0});
  Meet("enemies/runner/hatchling", {0, 0, 16});
  EXPECT_LT(Until([&] { return IsHurt(); }), 10);
  Heal();
  player->motor->SetPosition({0, 0, -9});
  EXPECT_LT(Until([&] { return IsHurt(); }), 10);
}

TEST_F(Machines, APackGetsThroughADoor) {
  Box({-5.8f, 2, 8}, {10, 4, 0.5f});
  Box({5.8f, 2, 8}, {10, 4, 0.5f});
  std::vector<Ref<StunnableBody>> pack;
  for (int i = -2; i <= 2; ++i) pack.push_back(Meet("enemies/runner/hatchling", {1.5f * i, 0, 14}));
  for (const auto& each : pack) each->GetComponent<TargetTracker>()->SetTarget(player->body);
  const auto areThrough = [&] {
    Heal();
    return std::ranges::all_of(
        pack, [](const auto& each) { return each->transform->Position().z < 7.5f; });
  };
  EXPECT_LT(Until(areThrough), 15);
}

TEST_F(Machines, APackInACorridorDoesntStandOnItself) {
  for (const float x : {-1.7f, 1.7f}) Box({x, 2, 10}, {1, 4, 34});
  Box({0, 2, -4}, {10, 4, 1});
  std::vector<Ref<WanderingCreature>> pack;
  for (int i = 0; i < 10; ++i)
    pack.push_back(Meet<WanderingCreature>("enemies/runner/hatchling",
                                           {i % 2 - 0.5f, 0, 12 + 1.7f * (i / 2)}));
  for (const auto& each : pack) each->GetComponent<TargetTracker>()->SetTarget(player->body);
  std::map<const WanderingCreature*, int> frames;
  int longest = 0;
  for (int frame = 0; frame < 900; ++frame) {
    Heal();
    world.Step();
    for (const auto& each : pack) {
      const bool stands = !each->IsAirborne() && each->transform->Position().y > 0.25f &&
                          each->GetComponent<Rigidbody>()->Velocity().Magnitude() < 1;
      longest = std::max(longest, frames[each.Get()] = stands ? frames[each.Get()] + 1 : 0);
    }
  }
  EXPECT_LT(longest, 60);
}

/// Nothing of them goes much farther in one frame than in those beside it.
TEST_F(Machines, RunnersAndHatchlingsMoveWithoutALeap) {
  struct Path {
    Vector3 place, step, before;
    int frames = 0;
  };
  Meet("enemies/runner/runner", {0, 0, 25});
  Meet("enemies/nest/nest", {0, 0, 18});
  Box({6, 2, 8}, {1, 4, 8});
  std::map<const Renderer*, Path> paths;
  float worst = 0;
  std::string which;
  for (int frame = 0; frame < 1800; ++frame) {
    Heal();
    if (frame % 240 == 0)
      player->motor->SetPosition({frame % 480 ? 9.f : -9.f, 0, frame % 720 ? 0.f : 20.f});
    world.Step();
    for (const auto& creature : Object::FindObjectsOfType<WanderingCreature>())
      for (const auto& renderer : creature->GetComponentsInChildren<MeshRenderer>()) {
        Path& path = paths[renderer.Get()];
        const Vector3 place = renderer->DrawnMatrix().Position(), next = place - path.place;
        const float length = path.step.Magnitude();
        const float others =
            std::max({0.f, Vector3::Dot(path.before, path.step), Vector3::Dot(next, path.step)});
        const float leap = path.frames > 5 && length > 0 ? length - 2.5f * others / length : 0;
        if (leap > worst) {
          worst = leap;
          which = creature->gameObject->Name() + ", " + renderer->gameObject->Name();
        }
        path = {place, next, path.step, path.frames + 1};
      }
  }
  EXPECT_LT(worst, 0.35f) << which;  // as far as a foot swings in a frame
}

/// Its body moves in frames, and its feeler in steps on that.
TEST_F(Machines, ARunnersFeelerSwingsEvenly) {
  const auto runner = Meet("enemies/runner/runner", {0, 0, 16});
  const auto all = runner->GetComponentsInChildren<MeshRenderer>();
  const auto bud =
      std::ranges::find(all, "Bud", [](const auto& it) { return it->gameObject->Name(); });
  ASSERT_NE(bud, all.end());
  Vector3 place, step;
  float jerk = 0;  // metres from where it would be, had it gone straight on
  for (int frame = 0; frame < 240; ++frame) {
    Heal();
    world.Step();
    const Vector3 next = (*bud)->DrawnMatrix().Position() - place;
    if (frame > 180) jerk = std::max(jerk, Vector3::Distance(next, step));
    step = next;
    place += next;
  }
  EXPECT_LT(jerk, 0.035f);
}

TEST_F(Machines, ANestBreedsNoMoreThanItCanHoldAndCanBeHurtOnceItIsOpen) {
  const auto nest = Meet<NestSpawner>("enemies/nest/nest", {0, 0, 30});
  const auto body = nest->GetComponent<DamageableBody>();
  world.Step();
  body->TakeDamage(5);
  EXPECT_TRUE(body->IsFull());
  int most = 0;
  Until(
      [&] {
        Heal();
        const int hatched = Object::FindObjectsOfType<WanderingCreature>().size();
        most = std::max(most, hatched);
        return false;
      },
      40);
  EXPECT_GE(most, 3);
  EXPECT_LE(most, nest->mostAlive);
  for (int hatched = 0, rest = 0; rest < 20; ++rest) {  // it doesn't go on for ever
    for (const auto& each : Object::FindObjectsOfType<WanderingCreature>()) {
      Object::Destroy(each->gameObject);
      ASSERT_LE(++hatched, nest->mostEver);
    }
    world.Run(3);
    Heal();
  }
  body->TakeDamage(5);
  world.Run(2);
  EXPECT_EQ(body->health, body->maxHealth - 5) << "an empty one stays hurt";
}

TEST_F(Machines, ANestBreedsNobodyIntoAWallBesideIt) {
  Box({0, 2, 34}, {12, 4, 6.6f});
  Meet<NestSpawner>("enemies/nest/nest", {0, 0, 30});
  std::size_t hatched = 0;
  const auto isInWall = [&] {
    const auto brood = Object::FindObjectsOfType<WanderingCreature>();
    hatched = std::max(hatched, brood.size());
    return std::any_of(brood.begin(), brood.end(),
                       [](const auto& child) { return child->transform->Position().z > 30.9f; });
  };
  EXPECT_GE(Until(isInWall), 20);
  EXPECT_GE(hatched, 3u);
}

TEST_F(Machines, ALidIsOnlyHurtWhileItIsOpen) {
  const auto lid = Meet<AnimatorProp>("enemies/lid/lid", {0, 0, 30});
  const auto body = lid->GetComponent<DamageableBody>();
  for (int turn = 0; turn < 2; ++turn) {
    Until([&] { return lid->IsOpen() == (turn == 1); });
    body->TakeDamage(2);
    EXPECT_EQ(body->IsFull(), turn == 0);
  }
}

TEST_F(Machines, AMarksmanAimsWithALineThatAWallKeepsOff) {
  const auto marksman = Meet<BeamFiringCycle>("enemies/marksman/marksman", {0, 0, 40});
  Until([&] { return marksman->IsAiming(); });
  EXPECT_GT(Until([&] { return IsHurt(); }), 1.5f);
  Heal();
  Box({0, 2, 3}, {8, 6, 1});
  world.Run(1);
  Heal();
  world.Run(8);
  EXPECT_FALSE(IsHurt());
}

TEST_F(Machines, HitWhoStandsBesideTheirBarrels) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  for (const auto& [name, distance] :
       {std::pair("enemies/marksman/marksman", 1.7f), {"enemies/sweeper/sweeper", 1.4f}}) {
    const auto machine = Meet(name, {0, 0, distance});
    EXPECT_LT(Until([&] { return IsHurt(); }), 10) << name;
    Object::Destroy(machine->gameObject);
    world.Run(1);
    Heal();
  }
}

/// It sees only whom its barrel reaches.
TEST_F(Machines, AMarksmanOnAMoundDoesntFireIntoIt) {
  Box({0, 1.5f, 12}, {8, 3, 8});
  const auto weapon = Meet<WeaponController>("enemies/marksman/marksman", {0, 3, 14});
  player->motor->SetPosition({0, 0.1f, 2});
  world.Run(12);
  EXPECT_EQ(weapon->lastFireTime, 0);
  player->motor->SetPosition({0, 0.1f, -1});
  EXPECT_LT(Until([&] { return IsHurt(); }), 10);
}

TEST_F(Machines, AMarksmanFoldsUpThatLosesHimInItsVolley) {
  const auto gunner = Meet<EnemyGunner>("enemies/marksman/marksman", {0, 0, 40});
  const Transform& head = *gunner->pivot->transform;
  const Quaternion folded = head.LocalRotation();
  world.Step();
  Until([&] { return !gunner->holdFire; });
  EXPECT_GT(Quaternion::Angle(folded, head.LocalRotation()), 30);
  level->timeRunning = false;
  world.Run(1);
  EXPECT_LT(Quaternion::Angle(folded, head.LocalRotation()), 2);
}

TEST_F(Machines, AMoleIsOnlyHurtWhileItIsOut) {
  const auto mole = Meet<PopUpHousing>("enemies/mole/mole", {0, 0, 14});
  const auto collider = mole->GetComponent<Collider>();
  EXPECT_FALSE(collider->enabled());
  Until([&] { return mole->IsShown(); });
  EXPECT_TRUE(collider->enabled());
  EXPECT_GT(Until([&] { return IsHurt(); }), kWarning);
  Until([&] { return !mole->IsShown(); });
  world.Run(0.7f);
  EXPECT_FALSE(collider->enabled());
}

TEST_F(Machines, AMoleBeginsOnTheSameSideEachTimeItComesUp) {
  const auto mole = Meet<PopUpHousing>("enemies/mole/mole", {0, 0, 14});
  mole->activeDuration = 2.4f;  // for a fourth shot, as hasty ones have
  const auto weapon = mole->GetComponent<WeaponController>();
  for (int time = 0; time < 2; ++time) {
    std::string order;
    const auto fired = [&, last = weapon->lastFireTime]() mutable {
      if (std::exchange(last, weapon->lastFireTime) != weapon->lastFireTime)
        order += weapon->firePoint->Name()[0];
      return order.size() == 4;
    };
    Until(fired);
    EXPECT_EQ(order, "RMLR") << "its right is his left";
    Until([&] { return !mole->IsShown(); });
  }
}

TEST_F(Machines, AMoleThatWakesFromAStunLeavesHimTime) {
  const auto mole = Meet<PopUpHousing>("enemies/mole/mole", {0, 0, 14});
  const auto body = mole->GetComponent<StunnableBody>();
  const auto weapon = mole->GetComponent<WeaponController>();
  Until([&] { return mole->IsShown(); });
  for (const char* next : {"first", "next"}) {
    world.Run(0.5f);  // soon it would fire
    body->StunFor(0.4f);
    Until([&] { return !body->isStunned; });
    const float last = weapon->lastFireTime;
    EXPECT_GT(Until([&] { return weapon->lastFireTime != last; }), kWarning) << next << " shot";
  }
}

TEST_F(Machines, ARotorsBeamsPassBelowWhoJumps) {
  const auto rotor = Meet<SpinningBeamRotor>("enemies/rotor/rotor", {0, 0, 8});
  EXPECT_GT(Until([&] { return rotor->HasBeamsOn(); }), kWarning);
  player->motor->SetPosition({0, 1.6f, 0});
  Box({0, 1.1f, 0}, {2, 1, 2});
  world.Run(6);
  EXPECT_FALSE(IsHurt());
}

TEST_F(Machines, ABladeBurnsWhoStaysInItsLight) {
  const auto blade = Meet<LightBeamHazardProp>("enemies/blade/blade", {0, 0, 30});
  Until([&] { return blade->IsOpen(); });
  EXPECT_GT(Until([&] { return blade->IsFiring(); }), 1.5f);
  EXPECT_FALSE(IsHurt());
  EXPECT_LT(Until([&] { return IsHurt(); }), 1);
}

TEST_F(Machines, ABladeLetsBeWhomItHasOnlyHeardFromFarAway) {
  const auto blade = Meet<LightBeamHazardProp>("enemies/blade/blade", {0, 0, 70});
  world.Run(0.5f);
  blade->tracker->SetTarget(player->body);
  EXPECT_TRUE(blade->tracker->HasTarget());
  EXPECT_GE(Until([&] { return blade->IsOpen(); }, 4), 4);
}

TEST_F(Machines, ABladeStunnedAsItSearchesBeginsAnewWithoutALeap) {
  const auto blade = Meet<LightBeamHazardProp>("enemies/blade/blade", {0, 0, 25});
  Until([&] { return blade->searchBeam->line->enabled(); });
  world.Run(0.6f);
  blade->GetComponent<StunnableBody>()->StunFor(1);
  Vector3 last = blade->head->Forward();
  float most = 0;
  for (int frame = 0; frame < 240; ++frame) {
    world.Step();
    most = std::max(most, Vector3::Angle(last, blade->head->Forward()));
    last = blade->head->Forward();
  }
  EXPECT_LT(most, 2) << "degrees in a frame";
}

/// Only what lies within its discs.
TEST_F(Machines, AThornLightsUpTheFloorWhereItStrikes) {
  level->musicStarted = true;
  Meet("enemies/thorn/thorn", {0, 0, 10});
  const auto strike = [&] { return Object::FindObjectOfType<ScalePulseSequence>(); };
  Until([&] { return bool(strike()); });
  const Vector3 place = strike()->transform->Position();
  player->motor->SetPosition(place);
  EXPECT_GT(Until([&] { return IsHurt(); }), 0.9f);
  world.Run(0.2f);
  Heal();
  Until([&] { return bool(strike()); });
  player->motor->SetPosition({0, 0, -10});
  world.Run(2);
  EXPECT_FALSE(IsHurt());
}

TEST_F(Machines, AThornStrikesWhereHeStandsAndFellsWhoeverStandsThere) {
  level->musicStarted = true;
  Meet("enemies/thorn/thorn", {0, 0, 25});
  const auto other = Meet("enemies/sower/sower", {1.5f, 0, 0});
  EXPECT_LT(Until([&] { return IsHurt(); }), 4);
  EXPECT_TRUE(other->isStunned);
}

TEST_F(Machines, AThornThatFallsTakesTheOthersOffTheirFeet) {
  const auto thorn = Meet("enemies/thorn/thorn", {0, 0, 20});
  const auto near = Meet("enemies/gunner/gunner", {5, 0, 20});
  const auto far = Meet("enemies/gunner/gunner", {13, 0, 20});
  const auto farther = Meet("enemies/gunner/gunner", {22, 0, 20});
  world.Run(0.2f);
  thorn->damageBody->Kill();
  world.Run(0.5f);
  EXPECT_TRUE(near->isStunned);
  EXPECT_FALSE(far->isStunned);
  world.Run(0.7f);
  EXPECT_TRUE(far->isStunned);
  EXPECT_FALSE(farther->isStunned);
  EXPECT_FALSE(IsHurt());
}

TEST_F(Machines, ASowersPodCracksBeforeItsSeedsComeDown) {
  Random::InitState(2);  // which throws it upwards
  Meet("enemies/sower/sower", {0, 0, 20});
  const auto shots = [] { return Object::FindObjectsOfType<Projectile>(); };
  Until([&] { return shots().size() == 1; });
  EXPECT_GT(Until([&] { return shots().size() > 5; }), 0.5f);
  const auto all = shots();
  for (Projectile& shot : Alive(all)) EXPECT_GT(shot.transform->Position().y, 2);
}

TEST_F(Machines, AHoopClosesBeforeAMachineAppears) {
  const auto spot = world.Create<ActorSpawnPoint>({0, 0, 30});
  const auto arrival = world.Spawn("enemies/arrival");
  arrival->GetComponent<PrefabSpawner>()->Setup(
      Resources::Load<GameObject>("enemies/runner/runner")->GetComponent<ModuleIdentity>(), spot);
  const auto runner = [&] { return Object::FindObjectOfType<WanderingCreature>(); };
  EXPECT_GT(Until([&] { return bool(runner()); }, 5), kWarning);
  ASSERT_TRUE(runner());
  EXPECT_NEAR(runner()->transform->Position().z, 30, 1);
  world.Run(1);
  EXPECT_FALSE(arrival);
}

TEST_F(Machines, StandOnAStageThoughTheirSpotLiesJustInIt) {
  constexpr float kStage = 0.5f;
  Box({0, kStage / 2, 20}, {8, kStage, 8});
  const auto gunner = Resources::Load<GameObject>("enemies/gunner/gunner");
  for (const float height : {kStage - 0.04f, kStage, kStage + 1.5f}) {
    const auto spot = world.Create("Spot", {0, height, 20})->transform;
    const auto there = gunner->GetComponent<ModuleIdentity>()->AppearAt(*spot);
    EXPECT_NEAR(there->transform->Position().y, kStage, 0.01f) << height;
    Object::DestroyImmediate(there);
  }
}

/// Else it throws him onto its head.
TEST_F(Machines, AHoopWaitsUntilHeHasSteppedOutOfIt) {
  const auto spot = world.Create<ActorSpawnPoint>(player->transform->Position());
  world.Spawn("enemies/arrival")
      ->GetComponent<PrefabSpawner>()
      ->Setup(Resources::Load<GameObject>("enemies/blade/blade")->GetComponent<ModuleIdentity>(),
              spot);
  const auto blade = [] { return Object::FindObjectOfType<LightBeamHazardProp>(); };
  world.Run(3);
  EXPECT_FALSE(blade());
  player->motor->SetPosition({0, 0.1f, 8});
  world.Run(0.1f);
  EXPECT_TRUE(blade());
}

TEST_F(Machines, ATripwireRaisesTheAlarm) {
  const auto alerts = world.Create<LevelAlertManager>();
  const auto wire = Meet("enemies/wire/wire", {-8, 0, 6});
  wire->transform->SetRotation(Quaternion::Euler({0, 90, 0}));
  world.Run(0.5f);
  EXPECT_FALSE(alerts->HasAlertTime());
  Walk(2);
  EXPECT_TRUE(alerts->HasAlertTime());
}

}  // namespace
}  // namespace halvorn
