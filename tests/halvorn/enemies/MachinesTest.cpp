/*
 * Plays out encounters between the player and hostile machines, and checks that they warn before
 * they strike, can be hurt where and when they should be, and end without leaving anything behind.
 * A test usually places a machine with Meet, lets time pass in Until, Run or Step, and then judges
 * how long something took or whether he was hurt. Until gives back the seconds it waited, so a
 * lower bound on it checks a warning, and an upper bound checks that the thing happens at all.
 * Heal parts one phase of a test from the next, so that an earlier hit isn't taken for a later
 * one. Boxes serve as walls and floors, and their sizes and places are chosen to leave or close a
 * certain line of sight.
 */
#include <map>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Random.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/projectiles/SeenSurface.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/WeaponShooter.h"
#include "halvorn/effects/movers/ScalePulseSequence.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/ShieldedActor.h"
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
#include "halvorn/lighting/beams/VolumetricLightSource.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/space/SpatialGridRegistry.h"
#include "tests/halvorn/enemies/Hunted.h"

namespace halvorn {
namespace {

// Adds nothing of its own: it gives the tests below a common suite name, while the world, the
// player, the level and helpers such as Meet and Until are inherited.
class Machines : public Hunted {};

// ---- What all have in common -------------------------------------------------------------------

struct Life : Machines, testing::WithParamInterface<const char*> {
  /// Marks of shots on the floor stay for long.
  static std::size_t Seen() {
    // Whatever has a name beginning with "Mark" is left out, or the count after the fight would
    // exceed the one before it by each mark that still lies there.
    const auto all = Object::FindObjectsOfType<MeshRenderer>();
    return std::ranges::count_if(
        all, [](const auto& it) { return !it->gameObject->Name().starts_with("Mark"); });
  }
};

/// It lets a hidden player be, else finds and hurts him, does nothing while it is stunned, falls to
/// hits, and nothing of it is left.
TEST_P(Life, BeginsAndEnds) {
  // The tests that wait for a Thorn's lightning set this too. Here it is set for whichever prefab
  // is the parameter, as one body serves the whole list.
  level->musicStarted = true;
  world.Run(1);
  // Has to be counted before the machine is there, since the end of the test compares it with what
  // is left once the machine is gone.
  const std::size_t before = Seen();
  const auto machine = Meet(GetParam(), {0, 0, 8});
  // Until stops at its limit, so 12 seconds out of 12 mean that no hit came. A smaller number
  // would be the moment at which it found him in spite of his hiding.
  player->noiseSuppressed = true;
  EXPECT_GE(Until([&] { return IsHurt(); }, 12), 12) << "he is hidden";
  player->noiseSuppressed = false;
  // A sower throws wherever it likes: it hits after 9 s on average, and took 49 once in 60 tries.
  EXPECT_LT(Until([&] { return IsHurt(); }, 90), 90);
  EXPECT_NE(player->damageHandler->LastInstigator(), player->transform) << "he is shown from where";

  // A machine with no break point of its own bursts at its transform. That has to lie within 0.6 m
  // of the point one aims at, which a transform on the floor under a tall body would not.
  const auto& burst = machine->damageBody->breakSpawnPoint;
  EXPECT_LT(Vector3::Distance((burst ? burst : machine->transform)->Position(),
                              machine->GetAimTransform()->Position()),
            0.6f)
      << "it bursts at its feet";

  const auto all = level->allBodies;  // what it has bred, too
  // The stun lasts 4.5 s and the two runs below take 2.5 + 1.8 = 4.3 s, so the check ends just
  // before it can act again. Heal comes between them to forgive what was still on its way when the
  // stun began.
  for (StunnableBody& body : Alive(all)) body.StunFor(4.5f);
  world.Run(2.5f);  // what flies has landed
  Heal();
  world.Run(1.8f);
  EXPECT_FALSE(IsHurt());

  // A condition that also acts: whenever Until asks it, he is healed and whatever lives loses
  // another half point. The list is fetched anew each time, so that what is bred in the meantime
  // is hit too, and once more for the answer, since the first list still holds those that have
  // just fallen.
  const auto isGone = [&] {
    Heal();
    const auto living = LiveActorRegistry::LiveActors();
    for (LiveActorRegistry& each : Alive(living))
      if (const auto body = each.GetComponent<DamageableBody>()) body->TakeDamage(0.5f);
    return LiveActorRegistry::LiveActors().empty();
  };
  // Much longer than the damage alone would need, because some can be hurt only at times, such as
  // a Lid while it is open or a Mole while it is out.
  EXPECT_LT(Until(isGone, 40), 40);
  EXPECT_FALSE(machine);
  EXPECT_TRUE(level->levelCleared);
  // Leaves time for debris and effects to vanish before the renderers are counted again.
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
                           // Turns "enemies/dart/dart" into "dart". GoogleTest takes only letters,
                           // digits and underscores in the name of a parameter, so the slashes
                           // can't stay, and the last parts must differ from one another.
                           const std::string path = it.param;
                           return path.substr(path.rfind('/') + 1);
                         });

/// Who only runs round them gets away from a gunner, and from no other.
TEST_F(Machines, AskForMoreThanRunningRoundThem) {
  // One row of the table: which machine, how far from it he keeps, and whether it is expected to
  // hit him within 15 seconds.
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
    // The last round has led him away from the origin, and the distance below is meant from there.
    player->motor->SetPosition({});
    const auto machine = Meet(name, {0, 0, distance});
    InputEvents::SetAction("MoveX", 1);
    Heal();
    for (int frame = 0; frame < 15 * 60 && !IsHurt(); ++frame) {
      const Vector3 place = machine->transform->Position();
      // Keeps him on his circle: at 14 m with 12 wanted this gives 2 and he goes towards it, at 11
      // m it gives -1 and he backs off. MoveX carries him sideways meanwhile.
      InputEvents::SetAction("MoveY", Vector3::Distance(place, Position()) - distance);
      Aim(place + Vector3::Up);
    }
    InputEvents::SetAction("MoveX", 0);
    InputEvents::SetAction("MoveY", 0);
    EXPECT_EQ(IsHurt(), hurts) << name;
    Object::Destroy(machine->gameObject);
    // What the destroyed machine has already fired may still hit him in this time. The next round
    // heals him before it looks.
    world.Run(2);
  }
}

// ---- What one sees of each before it strikes ---------------------------------------------------

constexpr float kWarning = 0.4f;  // seconds, at least

/// It saw him under a wall, rose, lost him behind that, and turned back to see him again.
TEST_F(Machines, ADartFliesRoundWhatHidesHimAgainAndAgain) {
  // The registry is there before the first NavNode is made, an order that the other tests with
  // nodes of their own keep as well.
  world.Create<SpatialGridRegistry>();
  // This wall reaches from 3.7 m up to 17.7 m, so there is a gap beneath it. The block after it is
  // 7 m high and he stands on top. From the first node, 2 m up, the line to his feet passes the
  // wall at about 3.2 m and so just fits under it.
  Box({0, 10.7f, 8}, {80, 14, 1});
  Box({0, 3.5f, 40}, {20, 7, 14});
  player->motor->SetPosition({0, 7.1f, 34});
  std::vector<Ref<NavNode>> nodes;
  for (const Vector3 place : {Vector3(0, 2, 0), Vector3(0, 2, 24), Vector3(0, 12, 26)}) {
    nodes.push_back(world.Create<NavNode>(place));
    // The first node has none before it. A link leads one way only, so each pair needs two for the
    // Dart to be able to turn back.
    if (nodes.size() < 2) continue;
    const auto before = nodes[nodes.size() - 2];
    nodes.back()->links.push_back(before);
    before->links.push_back(nodes.back());
  }
  Meet("enemies/dart/dart", {0, 2, 0})->tracker->SetTarget(player->body);
  EXPECT_LT(Until([&] { return IsHurt(); }, 30), 30);
}

// He steps aside only once the charge has begun. The Dart must hold to the way it has chosen then,
// rather than bend after him, or the warning would be of no use to him.
TEST_F(Machines, ADartSpinsUpAndFliesPastWhoStepsAside) {
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {0, 3, 14});
  Until([&] { return dart->IsWaiting(); });
  EXPECT_GT(Until([&] { return dart->IsCharging(); }), kWarning);
  player->transform->SetPosition({6, 0, 0});
  Until([&] { return !dart->IsCharging(); });
  EXPECT_FALSE(IsHurt());
}

/// Shots flew through its ring and the gap inside: most of what one sees of it. And what goes
/// through it meets its body, too.
TEST_F(Machines, ADartIsHurtOnceWhereverAShotMeetsIt) {
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {0, 1.8f, 6});
  // With its agent off and its body kinematic it neither steers nor gives way to a hit, so the
  // places aimed at below stay where they are.
  dart->SetEnabled(false);
  dart->GetComponent<Rigidbody>()->SetKinematic(true);
  const auto body = dart->GetComponent<DamageableBody>();
  const auto hand = player->GetEquipSlot(0);
  for (const char* name : {"finch", "falcon", "oxpecker", "hoopoe"}) {
    const auto weapon = Resources::Load<WeaponItem>(Text("weapons/", name));
    hand->Equip(weapon);
    world.Run(0.5f);
    for (const float aside : {0.f, 0.7f, 0.87f}) {
      Aim(dart->transform->TransformPoint({aside, 0, -0.35f}));
      // Enough health that a shot doesn't break it, and a round number to count from: a weapon of
      // damage 10 has to leave 90. A shot that met both ring and body and counted twice would
      // leave 80, and one that flew through would leave 100.
      body->health = body->maxHealth = 100;
      Fire(0.05f);
      world.Run(1.2f);
      EXPECT_NEAR(body->health, 100 - weapon->damage, 0.01f) << name << " " << aside;
    }
  }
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
    // After a hit the same charge may still be going on. Without waiting for its end the next turn
    // would count it a second time, and find no second hit in it.
    Until([&] { return !dart->IsCharging(); });
  }
  // Each of the twelve charges has to hit. One miss is enough to fail.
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
    // He changes direction every 120 frames, that is every 2 seconds, and so goes in and out of
    // sight behind the post again and again.
    InputEvents::SetAction("MoveX", frame % 240 < 120 ? 1 : -1);
    const bool wasCharging = dart->IsCharging();
    world.Step();
    if (IsHurt()) Heal();
    dart->GetComponent<DamageableBody>()->ResetHealth();
    // Counts only unbroken light: a single dark frame sets it back to 0, so that an earlier flash
    // isn't added to the warning.
    shone = glow->enabled() ? shone + 1 / 60.f : 0;
    // Goes on only in the frame in which a charge begins. The time is then cleared, so that light
    // from before this charge can't serve as the warning for the next.
    if (!dart->IsCharging() || wasCharging) continue;
    ++charges;
    least = std::min(least, shone);
    shone = 0;
  }
  // Needed for the check after it: had it never charged, the least time would still be the 9 it
  // began with, and pass.
  EXPECT_GT(charges, 5);
  EXPECT_GT(least, kWarning);
}

// The wait is broken off in the middle by a wall that hides him. What it had waited until then
// must not count once the wall is gone, or it would charge the moment he shows himself.
TEST_F(Machines, ADartSpinsUpAnewForWhoComesOutOfHiding) {
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {0, 3, 14});
  Until([&] { return dart->IsWaiting(); });
  const auto wall = Box({0, 10, 2}, {60, 20, 0.3f});
  EXPECT_LT(Until([&] { return !dart->IsWaiting(); }), 0.5f);
  world.Run(4);
  Object::Destroy(wall->gameObject);
  Until([&] { return dart->IsWaiting(); });
  EXPECT_GT(Until([&] { return dart->IsCharging(); }), kWarning);
}

/// Or one would dodge what doesn't come.
TEST_F(Machines, AreNotHeardToWarnOnceTheyAreStunnedOrBeaten) {
  world.Create<SoundEventManager>();
  SoundEngine::LoadBank("enemies/machines");
  for (const bool beaten : {false, true}) {
    const auto lash = Meet("enemies/lash/lash", {0, 0, 7});
    const auto warns = [] { return SoundEngine::IsPlaying("Lash_Warns"); };
    Until(warns);
    // Taken at the moment when the warning has begun and the blow hasn't come, since only then is
    // there a sound to cut off.
    beaten ? lash->damageBody->Kill() : lash->StunFor(9);
    world.Run(0.25f);
    EXPECT_FALSE(warns()) << beaten;
    // The one that was beaten may be gone by itself by now. The stunned one has to be removed, or
    // it would warn in the next round too.
    if (lash) Object::Destroy(lash->gameObject);
  }
}

/// Who only hears them needs it to turn.
TEST_F(Machines, GiveMoreTimeToWhoeverLooksElsewhere) {
  // Measures the time from warning to strike twice with the same machine, first while he looks at
  // it and then while he looks the other way, and demands at least 0.4 s more for the second. It
  // destroys the machine at the end and gives back the longer time.
  const auto expectMore = [&](const Component& machine, auto isHeard, auto strikes) {
    const auto warning = [&](float turn) {
      // Has to be called again at each step, because the machine moves: the view is set to the
      // direction in which it is now, plus the turn. 0 looks straight at it, 180 straight away.
      const auto look = [&] {
        const Vector3 way = machine.transform->Position() - Position();
        player->cameraRig->SnapRotation({0, Quaternion::LookRotation(way).EulerAngles().y + turn});
      };
      // Lets a strike that is under way end first. Otherwise the next wait could begin in the
      // middle of a warning, or the last one end at once.
      Until([&] { return look(), !strikes(); });
      Until([&] { return look(), isHeard(); });
      return Until([&] { return look(), strikes(); });
    };
    const float seen = warning(0), unseen = warning(180);
    EXPECT_GT(unseen, seen + 0.4f) << machine.gameObject->Name();
    Object::Destroy(machine.gameObject);
    return unseen;
  };
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {0, 3, 14});
  const float spins = expectMore(
      *dart, [&] { return dart->IsWaiting(); }, [&] { return dart->IsCharging(); });
  // The clip must be longer than even the longer warning, or it would fall silent before the
  // charge comes.
  EXPECT_LT(spins, Resources::Load<AudioClip>("enemies/dart/winds-up")->Length());
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {0, 0, 14});
  world.Create<SoundEventManager>();
  const SoundCapture sounds;
  // The latest post counts, as later ones overwrite the time found before. If it crouches twice
  // before one leap, this is the time since the second. With no post yet it is the whole time
  // since 0.
  const auto sinceItWoundUp = [&] {
    float at = 0;
    for (const auto& post : sounds.Posts())
      if (post.event == "Runner_Crouches") at = post.time;
    return Time::time - at;
  };
  // Less than 0.05 s since the sound means that it has only just begun: about three frames at 60 a
  // second.
  expectMore(
      *runner, [&] { return sinceItWoundUp() < 0.05f; }, [&] { return runner->IsAirborne(); });
  EXPECT_NEAR(sinceItWoundUp(), 0.5f, 0.1f) << "always as long before it leaps";
}

/// Each waits for its turn first, and then for him to turn.
TEST_F(Machines, SeveralDartsOutOfSightGiveHimTimeToo) {
  std::vector<Ref<FlyingAgent>> darts;
  for (const float x : {-6, 0, 6})
    darts.push_back(Meet<FlyingAgent>("enemies/dart/dart", {x, 3, 14}));
  // Until calls this at each step, so besides telling whether one of them charges it keeps his
  // view pitched by 89 degrees, away from all three, and keeps both him and them alive.
  const auto charge = [&] {
    player->cameraRig->SnapRotation({-89, 0});
    Heal();
    for (const auto& dart : darts) dart->GetComponent<DamageableBody>()->ResetHealth();
    return std::ranges::any_of(darts, [](const auto& dart) { return dart->IsCharging(); });
  };
  for (int i = 0; i < 5; ++i) {
    // A charge that is still going on has to end first, so that the wait is that between the end
    // of one and the start of another. More than 1 s leaves him time to turn, and less than 10 s
    // shows that waiting for turns doesn't hold them up for good.
    Until([&] { return !charge(); });
    const float wait = Until(charge);
    EXPECT_GT(wait, 1);
    EXPECT_LT(wait, 10);
  }
}

// The hit has to end the charge at once, before another step. After 0.6 s the Dart has to be slow
// again, to wait for its next charge and to have its rotation driver switched on, so that being
// thrown off leaves nothing disabled.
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

// The opposite of the test before: the same single point of damage, given at the same moment, must
// not save whoever stays where he is.
TEST_F(Machines, NoHitKeepsACrestedDartFromWhoStandsStill) {
  const auto dart = Meet<FlyingAgent>("levels/veterans/dart", {0, 3, 14});
  Until([&] { return dart->IsCharging(); });
  dart->GetComponent<DamageableBody>()->TakeDamage(1);
  Until([&] { return IsHurt() || !dart->IsCharging(); });
  EXPECT_TRUE(IsHurt());
}

// It is given a spin and then left alone for a second. If anything still righted it during the
// stun, the spin would be taken out and it would hardly have turned at the end.
TEST_F(Machines, AStunnedDartIsHeldStraightByNothing) {
  const auto dart = Meet("enemies/dart/dart", {0, 3, 14});
  Until([&] { return dart->GetComponent<FlyingAgent>()->IsWaiting(); });
  dart->KnockDown(4);
  dart->body->SetAngularVelocity({0, 5, 0});
  const Quaternion before = dart->transform->Rotation();
  world.Run(1);
  EXPECT_GT(Quaternion::Angle(before, dart->transform->Rotation()), 30);
}

// The player changes to the other side of the origin just after the charge has begun, and a gunner
// takes his old place. As the Dart keeps to its way, it meets the gunner, who is hurt, while the
// Dart breaks and he isn't touched.
TEST_F(Machines, ADartBreaksWithWhatItRunsInto) {
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {0, 3, 14});
  Until([&] { return dart->IsCharging(); });
  const Vector3 way = dart->transform->Position();
  player->motor->SetPosition({-way.x, 0, -way.z});       // or the gunner would fire at the Dart
  const auto other = Meet("enemies/gunner/gunner", {});  // where he was
  Until([&] { return !dart; }, 2);
  EXPECT_FALSE(dart);
  EXPECT_LT(other->damageBody->health, other->damageBody->maxHealth);
  EXPECT_FALSE(IsHurt());
}

/// He moves in steps and sees himself glide: at 150 frames a second its light jerked along after
/// him.
TEST_F(Machines, FollowEvenlyWhoeverPassesASweeper) {
  const auto eye =
      Meet("enemies/sweeper/sweeper", {0, 0, 12})->GetComponentInChildren<TrackingTurret>();
  ASSERT_LT(Until([&] { return bool(eye->Target()); }), 10);
  InputEvents::SetAction("MoveX");
  float last = 0, least = 9, most = 0;  // degrees a frame
  for (int frame = 0; frame < 120; ++frame) {
    world.Step(1 / 150.f);
    // Keeps the heading of the last frame and stores the new one in a single step. DeltaAngle then
    // measures the short way round, so that going from 359 to 1 degree counts as 2 and not as 358.
    const float before = std::exchange(last, eye->transform->EulerAngles().y);
    const float turned = std::abs(Mathf::DeltaAngle(before, last));
    if (frame < 90) continue;  // he gathers speed, and it turns to him
    least = std::min(least, turned);
    most = std::max(most, turned);
  }
  // If it followed him only in some of the frames, the least turn would be 0 in the others while
  // the most stayed large. Even motion keeps the two within a factor of two.
  EXPECT_GT(least, most / 2);
}

TEST_F(Machines, ASweeperLightsUpAndIsHeardBeforeItFires) {
  const auto sweeper = Meet("enemies/sweeper/sweeper", {0, 0, 12});
  const auto eye = sweeper->GetComponentInChildren<TrackingTurret>();
  for (const float aside : {0.f, 100.f}) {  // degrees
    SCOPED_TRACE(aside);
    // In the second round it is turned 100 degrees away, so that the warning is also checked when
    // it has to swing round to him first.
    sweeper->transform->Rotate({0, aside, 0});  // it has yet to find him
    EXPECT_LT(Until([&] { return eye->warning->isPlaying(); }), 10);
    // Stops at the hit or at the end of the warning, whichever is first. Either has to take longer
    // than the least warning, and the next line then allows at most 0.3 s between a warning that
    // has ended and the hit.
    EXPECT_GT(Until([&] { return IsHurt() || !eye->warning->isPlaying(); }), kWarning);
    EXPECT_LT(Until([&] { return IsHurt(); }), 0.3f) << "it is heard until it fires";
    Until([&] { return !eye->Target(); });
    world.Run(0.5f);  // what it has fired yet
    Heal();
  }
}

/// The air behind the edge he looks past shone as brightly as that before it.
TEST_F(Machines, ASweepersLightComesThroughNoWall) {
  const auto light =
      Meet("enemies/sweeper/sweeper", {0, 0, 20})->GetComponentInChildren<VolumetricLightSource>();
  Until([&] { return light->range > 15; });
  EXPECT_LT(light->spotAngle, 3) << "it flashes as it comes";
  world.Run(0.5f);
  const float wide = light->spotAngle;
  EXPECT_GT(wide, 10);
  const auto post = Box({0.5f, 3, 10}, {0.2f, 6, 0.2f});  // 0.4 m beside its way, 9 m from it
  world.Run(0.1f);
  // The near side of the post is 0.4 m off the axis at a distance of 9 m. The arctangent of 0.4 /
  // 9 is about 2.5 degrees, and the cone has twice that from edge to edge, so it has to narrow to
  // about 5.
  EXPECT_NEAR(light->spotAngle, 2 * 2.5f, 0.7f);
  Object::Destroy(post->gameObject);
  world.Run(0.1f);
  // It has to open slowly: 0.1 s after the post is gone the cone is still at least 3 degrees short
  // of its full width, and 0.4 s later it has all of it.
  EXPECT_LT(light->spotAngle, wide - 3) << "it flashes behind a row of them";
  world.Run(0.4f);
  EXPECT_EQ(light->spotAngle, wide);
}

/// Of shots that follow so closely every second one counts. It fired more rarely there, and each
/// did.
TEST_F(Machines, ASweeperHurtsNobodyMoreOnASlowScreen) {
  Meet("enemies/sweeper/sweeper", {0, 0, 10});
  Until([&] { return IsHurt(); });
  // Runs 12 seconds of game time whatever the rate: 240 steps at 20 a second, 720 at 60. He is
  // healed before each step, so IsHurt tells of that step alone, and one step counts once at most.
  const auto hits = [&](float rate) {
    int count = 0;
    for (float now = 0; now < 12; now += 1 / rate) {
      Heal();
      world.Step(1 / rate);
      count += IsHurt();
    }
    return count;
  };
  EXPECT_NEAR(hits(20), hits(60), 1);
}

// The 0.3 s and the healing after them take care of shots that were in the air when he hid. From
// then on 3 seconds have to pass without a hit.
TEST_F(Machines, ASweeperLosesWhoeverHidesFromIt) {
  Meet("enemies/sweeper/sweeper", {0, 0, 10});
  Until([&] { return IsHurt(); });
  player->noiseSuppressed = true;
  world.Run(0.3f);  // what it has fired yet
  Heal();
  world.Run(3);
  EXPECT_FALSE(IsHurt());
}

/// They came to the alarm with a cry, and lost him with another one.
TEST_F(Machines, HearNoAlarmFromWhoeverHides) {
  const auto eyes = Meet("enemies/runner/runner", {0, 0, 10})->GetComponent<TargetTracker>();
  player->noiseSuppressed = true;
  world.Run(0.1f);
  // The same call is made twice, once while he is hidden and once while he isn't, so that only his
  // hiding can account for the different outcome.
  player->SpawnLinkedObject(100);
  EXPECT_FALSE(eyes->HasTarget());
  player->noiseSuppressed = false;
  player->SpawnLinkedObject(100);
  EXPECT_TRUE(eyes->HasTarget());
}

TEST_F(Machines, ASweeperHitsTheWallThatItsMuzzleIsIn) {
  const auto shooter =
      Meet("enemies/sweeper/sweeper", {0, 0, 10})->GetComponentInChildren<WeaponShooter>();
  // The wall stands 0.8 m before the machine, so the muzzle reaches into it or beyond. It also
  // hides the player, which is why the shots are fired by hand here instead of waiting for the
  // machine to see him.
  Box({0, 2, 9.2f}, {6, 4, 0.1f});
  for (int shot = 0; shot < 10; ++shot) {
    world.Step();
    shooter->Fire();
  }
  world.Run(0.2f);
  EXPECT_FALSE(IsHurt());
}

// The wall spans 20 m to either side, and the nodes lead round it at x = -26. Until it is told of
// him the Dart stays idle, which shows that it can't see him from where it begins.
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
  // It began at z = 28. Being nearer than 26 shows that it has travelled, and hasn't engaged from
  // where it was.
  EXPECT_LT(dart->transform->Position().z, 26);
}

/// It hung where it was until it had forgotten him.
TEST_F(Machines, ADartLooksForWhomNoNodeSees) {
  world.Create<SpatialGridRegistry>();
  const auto from = world.Create<NavNode>(Vector3(12, 3, -12));
  const auto to = world.Create<NavNode>(Vector3(12, 3, 11));
  from->links = {to};
  // The two walls leave a gap from z = -2 to 2, with him at the origin. From either node the
  // straight line to him crosses x = 6 about 6 m to one side, inside a wall, so he can be seen
  // only on the way from one node to the other.
  for (const float side : {-8.f, 8.f}) Box({6, 5, side}, {1, 10, 12});  // he stands behind the gap
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {13, 3, -13});
  dart->GetComponent<TargetTracker>()->SetTarget(player->body);
  EXPECT_LT(Until([&] { return dart->Mode() == FlyingMode::Engage; }), 6);
}

/// It hung behind a pendulum until it had forgotten him: no wall hid him from its node.
TEST_F(Machines, ADartLooksPastWhatMoves) {
  world.Create<SpatialGridRegistry>();
  world.Create<NavNode>(Vector3(0, 3, 14));
  // The layer is what tells this box from a wall. It stands between the only node and him, so
  // reaching the node isn't enough: the Dart has to go on past the box to see him.
  Box({0, 5, 10}, {12, 10, 1})->gameObject->layer = Layer::Platform;
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {0, 3, 16});
  dart->GetComponent<TargetTracker>()->SetTarget(player->body);
  EXPECT_LT(Until([&] { return dart->Mode() == FlyingMode::Engage; }), 6);
}

/// It sank behind the bridge, rose to its node again, and so on, and hardly ever charged.
TEST_F(Machines, ADartChargesFromWhereAloneItSeesHim) {
  world.Create<SpatialGridRegistry>();
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  world.Spawn("modules/bridge/bridge", {0, 31, 0});
  player->motor->SetPosition({-19.6f, 0.1f, 3.4f});
  float waited = 0;
  for (int i = 0; i < 4; ++i) {
    const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {-20, 18, 20});
    // A Dart that never charges adds the full 30 s. Two of those make 60 / 4 = 15 on average,
    // which already fails, while a single slow one may be made up for by the others.
    waited += Until([&] { return dart->IsCharging(); }, 30);
    Object::Destroy(dart->gameObject);
    world.Step();
  }
  EXPECT_LT(waited / 4, 10);
}

/// It held off from the wall, and hung there.
TEST_F(Machines, ADartGetsToANodeBeforeAWall) {
  world.Create<SpatialGridRegistry>();
  // The wall behind this node begins at z = 18, only 0.6 m away. The other wall ends at z = 7.4,
  // and the line from the node to him passes it at about 8 to 9, so the Dart has to come right up
  // to the node to see him.
  world.Create<NavNode>(Vector3(12, 3, 17.4f));  // from where one sees past the end of the other
  Box({6, 5, -6}, {1, 10, 26.8f});
  Box({12, 5, 18.5f}, {12, 10, 1});
  const auto dart = Meet<FlyingAgent>("enemies/dart/dart", {12, 3, 0});
  dart->GetComponent<TargetTracker>()->SetTarget(player->body);
  EXPECT_LT(Until([&] { return dart->Mode() == FlyingMode::Engage; }), 6);
}

/// Shots went through the upper third of a Runner and through its sides, past a Lantern as it
/// drifted, through the halves of a Lid while it is open, and through feet, legs and arms.
TEST_F(Machines, AreHitWhereTheyAreSeen) {
  struct Seen {
    const char *prefab, *part = nullptr;  // or all of it
  };
  // Hidden, so that they stay at rest while they are measured and don't fight him.
  player->noiseSuppressed = true;
  for (const auto& [prefab, part] :
       {Seen{"enemies/runner/runner", "Body"}, Seen{"enemies/lantern/lantern", "Hub"},
        Seen{"enemies/lid/lid", "Shell"}, Seen{"enemies/marksman/marksman"},
        Seen{"enemies/gunner/gunner"}, Seen{"enemies/rotor/rotor"}, Seen{"enemies/lash/lash"},
        Seen{"enemies/thorn/thorn"}}) {
    const auto machine = Meet(prefab, {0, 0, 20});
    world.Run(0.5f);
    const Vector3 place = machine->transform->Position(), eye = place + Vector3(0, 1.6f, -8);
    const SeenShape shape(*machine->gameObject, Bounds(place, Vector3::One * 4));
    int seen = 0, hit = 0;
    // Sends rays from one eye 8 m in front through a grid with 0.1 m between its points, about a
    // thousand in all. A ray counts only where it meets what is drawn, so gaps in the shape are no
    // loss.
    for (float x = -1.4f; x <= 1.4f; x += 0.1f)
      for (float y = -1.4f; y <= 2.2f; y += 0.1f) {
        const Vector3 way = place + Vector3(x, y, 0) - eye;
        const SeenSurface surface = shape.Find(eye, way * 2);
        if (!surface || (part && surface.on->Name() != part)) continue;
        ++seen;
        // The same ray is now tried against the colliders. The mask takes one bit for each of the
        // two layers that count as the machine.
        hit += bool(Physics::Raycast(eye, way, 16, 1 << Layer::Actor | 1 << Layer::Fringe));
      }
    // Guards the share after it: with few or no rays on the machine, 85 percent of them would
    // prove nothing.
    EXPECT_GT(seen, 100) << prefab;
    EXPECT_GT(hit, 0.85f * seen) << prefab;
    Object::Destroy(machine->gameObject);
  }
}

/// One can dodge each, and Darts don't meet where he was.
TEST_F(Machines, RunnersAndDartsComeOneAfterTheOther) {
  // Watches a pack for 1200 frames, 20 seconds, and notes the shortest time between two of them
  // setting off. Both a Runner's leap and a Dart's charge can be passed in as what counts as
  // coming.
  const auto expectTurns = [&](const auto& pack, auto comes) {
    std::map<const Object*, bool> came;
    // Begins at 10, so that the first to come isn't taken for one that follows too closely.
    float since = 10, shortest = 10;  // seconds
    int times = 0;
    for (int frame = 0; frame < 1200; ++frame, since += 1 / 60.f) {
      Heal();
      world.Step();
      for (const auto& each : pack)
        if (each && std::exchange(came[each.Get()], comes(*each)) < comes(*each)) {
          shortest = std::min(shortest, std::exchange(since, 0.f));
          ++times;
        }
    }
    EXPECT_GE(times, 4);  // Darts are led by chance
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

TEST_F(Machines, ANestBreedsNoMoreThanItCanHoldAndCanBeHurtOnceItIsOpen) {
  const auto nest = Meet<NestSpawner>("enemies/nest/nest", {0, 0, 30});
  const auto body = nest->GetComponent<DamageableBody>();
  world.Step();
  // Still closed, so this has to do nothing. The same blow at the end of the test, to a nest that
  // has opened, takes off 5.
  body->TakeDamage(5);
  EXPECT_TRUE(body->IsFull());
  int most = 0;
  // The condition is never true: this is a loop of 40 seconds that keeps him alive and notes how
  // many lived at the same time.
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
  // Removes whatever has hatched every 3 seconds, 20 times over, so that the limit on those alive
  // never stops the nest. Only the limit on how many it ever breeds can then end it, and the count
  // must not pass that.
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

// The stun has to stop the sparks at once, with no step between, as they tell him that it is
// breeding. They have to come back afterwards, or the stun would have ended its breeding for good.
TEST_F(Machines, ANestThrowsSparksOnlyWhileItBreeds) {
  const auto nest = Meet<NestSpawner>("enemies/nest/nest", {0, 0, 30});
  const auto throwsSparks = [&] { return nest->particles->isPlaying(); };
  ASSERT_LT(Until(throwsSparks), 20);
  nest->GetComponent<StunnableBody>()->StunFor(1, true);
  EXPECT_FALSE(throwsSparks());
  EXPECT_LT(Until(throwsSparks), 20) << "it goes on";
}

TEST_F(Machines, WhatANestBreedsHopsOutOverItsPetals) {
  Meet<NestSpawner>("enemies/nest/nest", {0, 0, 30});
  const auto brood = [] { return Object::FindObjectsOfType<WanderingCreature>(); };
  Until([&] { return !brood().empty(); });
  const auto child = brood().front();
  const auto farOut = [&] {
    return SpatialMath::Flatten(child->transform->Position() - Vector3(0, 0, 30)).Magnitude();
  };
  // Two checks of the same moment: it has to be more than 3.1 m out within 0.6 s of hatching, and
  // still half a metre up when it passes that line, which means it crosses in the air.
  EXPECT_LT(Until([&] { return farOut() > 3.1f; }), 0.6f) << "it stands between them";
  EXPECT_GT(child->transform->Position().y, 0.5f) << "it goes through them";
}

TEST_F(Machines, ANestBreedsNobodyIntoAWallBesideIt) {
  Box({0, 2, 34}, {12, 4, 6.6f});
  Meet<NestSpawner>("enemies/nest/nest", {0, 0, 30});
  std::size_t hatched = 0;
  const auto isInWall = [&] {
    const auto brood = Object::FindObjectsOfType<WanderingCreature>();
    // Counted on the side, or a nest that breeds nobody would pass. The wall begins at z = 30.7,
    // so whoever is beyond 30.9 stands in it.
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
    // The first round waits until it is closed and expects full health after the blow, the second
    // waits until it is open and expects a loss.
    Until([&] { return lid->IsOpen() == (turn == 1); });
    body->TakeDamage(2);
    EXPECT_EQ(body->IsFull(), turn == 0);
  }
}

TEST_F(Machines, ALidShowsAtEachOfItsMouthsThatItFires) {
  const auto lid = Meet<AnimatorProp>("enemies/lid/lid", {0, 0, 20});
  // A flash hangs below the mouth as a child, so having a child is the sign of it. The mouths are
  // looked at in the very step in which the first one flashes, so the others may not lag behind.
  const auto flashes = [&](const Transform& mouth) { return mouth.ChildCount() > 0; };
  Until([&] { return flashes(*lid->firePoints.front()); });
  for (const Transform& mouth : Alive(lid->firePoints)) EXPECT_TRUE(flashes(mouth));
}

TEST_F(Machines, AMarksmanAimsWithALineThatAWallKeepsOff) {
  const auto marksman = Meet<BeamFiringCycle>("enemies/marksman/marksman", {0, 0, 40});
  Until([&] { return marksman->IsAiming(); });
  EXPECT_GT(Until([&] { return IsHurt(); }), 1.5f);
  Heal();
  Box({0, 2, 3}, {8, 6, 1});
  // What was fired before the wall went up may still arrive in this second, and is healed. The 8
  // seconds after it are long enough for it to aim and fire anew if it could.
  world.Run(1);
  Heal();
  world.Run(8);
  EXPECT_FALSE(IsHurt());
}

TEST_F(Machines, AMarksmanCountsInAnewWhoeverComesOutOfHiding) {
  const auto marksman = Meet<BeamFiringCycle>("enemies/marksman/marksman", {0, 0, 20});
  // The lengths differ so that the wall goes away at different points of what it does. At each of
  // them he has to get more than 1.5 s from when he shows himself.
  for (const float hides : {2.f, 2.7f, 3.4f, 4.1f}) {
    Until([&] { return marksman->IsAiming(); });
    const auto wall = Box({0, 5, 8}, {40, 10, 1});
    world.Run(hides);
    Object::Destroy(wall->gameObject);
    EXPECT_GT(Until([&] { return IsHurt(); }), 1.5f) << hides;
    world.Run(1);
    Heal();
  }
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
  // The edge of the mound lies 6 m in front of the marksman. Here he is 6 m beyond that edge and
  // low enough to be covered by it. At z = -1 he is 9 m beyond it, where a line over the edge has
  // come down farther and reaches him.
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
  // The head is read before this first step, while it is still folded, to have something to
  // compare with at the end.
  world.Step();
  Until([&] { return !gunner->holdFire; });
  EXPECT_GT(Quaternion::Angle(folded, head.LocalRotation()), 30);
  // Stopped just as it is free to fire, which is when its head is raised. It has to fold up from
  // there as well, to within 2 degrees of where it began.
  level->timeRunning = false;
  world.Run(1);
  EXPECT_LT(Quaternion::Angle(folded, head.LocalRotation()), 2);
}

// The collider has to follow the body: off below ground, on while it shows, and off again within
// 0.7 s after it has begun to go down.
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

/// He was safe there for as long as he liked, and thrown off at a step aside.
TEST_F(Machines, AMoleComesUpUnderWhoeverStandsOnIt) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  for (const float aside : {0.f, 0.9f}) {
    Vector3 last = Position();
    const auto mole = Meet<PopUpHousing>("enemies/mole/mole", last + Vector3::Right * aside);
    // At 60 frames a second 0.15 m in a frame is 9 m/s. Being lifted gently stays below that,
    // being thrown off doesn't.
    float farthest = 0;  // metres in a frame
    bool comesUp = false;
    for (int frame = 0; frame < 60; ++frame) {
      world.Step();
      comesUp |= mole->IsShown();
      const Vector3 before = std::exchange(last, Position());
      farthest = std::max(farthest, Vector3::Distance(before, last));
    }
    EXPECT_TRUE(comesUp) << aside;
    EXPECT_LT(farthest, 0.15f) << aside;
    Object::Destroy(mole->gameObject);
    world.Run(1);
  }

  InputEvents::SetAction("MoveY");
  world.Run(0.5f);
  const Vector3 before = Position();
  // Put 2 m ahead of him while he is already running. Having come more than 2.5 m after half a
  // second, he has got past it and wasn't held.
  Meet("enemies/mole/mole", before + player->transform->Forward() * 2);
  world.Run(0.5f);
  EXPECT_GT(Vector3::Distance(before, Position()), 2.5f) << "it holds nobody who runs across";
}

TEST_F(Machines, AMoleBeginsOnTheSameSideEachTimeItComesUp) {
  const auto mole = Meet<PopUpHousing>("enemies/mole/mole", {0, 0, 14});
  mole->activeDuration = 2.4f;  // for a fourth shot, as hasty ones have
  const auto weapon = mole->GetComponent<WeaponController>();
  for (int time = 0; time < 2; ++time) {
    std::string order;
    // Watches for a change of the last firing time and adds the first letter of the fire point
    // used, until there are four. It starts from the present time, so that a shot from an earlier
    // rise isn't counted.
    const auto fired = [&, last = weapon->lastFireTime]() mutable {
      if (std::exchange(last, weapon->lastFireTime) != weapon->lastFireTime)
        order += weapon->firePoint->Name()[0];
      return order.size() == 4;
    };
    Until(fired);
    // The fourth shot is at R again, so the turn stands at M when it goes down. If it just went on
    // from there, the second rise would read "MLRM" instead.
    EXPECT_EQ(order, "RMLR") << "its right is his left";
    Until([&] { return !mole->IsShown(); });
  }
}

// Stunned half a second after it has risen, when a shot is near, and again after it has fired
// once. Both times it has to rise audibly first and leave the full warning before it shoots.
TEST_F(Machines, AMoleThatWakesFromAStunLeavesHimTime) {
  const auto mole = Meet<PopUpHousing>("enemies/mole/mole", {0, 0, 14});
  const auto body = mole->GetComponent<StunnableBody>();
  const auto weapon = mole->GetComponent<WeaponController>();
  world.Create<SoundEventManager>();
  Until([&] { return mole->IsShown(); });
  for (const char* next : {"first", "next"}) {
    world.Run(0.5f);  // soon it would fire
    // Made only now, so that the first event in it is the first since the stun and not the sound
    // of its earlier rise.
    const SoundCapture sounds;
    body->StunFor(0.4f);
    Until([&] { return !body->isStunned; });
    const float last = weapon->lastFireTime;
    EXPECT_GT(Until([&] { return weapon->lastFireTime != last; }), kWarning) << next << " shot";
    EXPECT_EQ(sounds.Events().front(), "Mole_Rises");
  }
}

// By the time it wakes he is hidden, so it has nobody to fight. The first thing heard has to be
// that it goes down, not the sound with which it rises at someone.
TEST_F(Machines, AMoleThatFellAsleepWhileItWasUpCallsNobodyAsItWakes) {
  const auto mole = Meet<PopUpHousing>("enemies/mole/mole", {0, 0, 14});
  const auto body = mole->GetComponent<StunnableBody>();
  world.Create<SoundEventManager>();
  Until([&] { return mole->IsShown(); });
  body->Sleep();
  player->noiseSuppressed = true;
  world.Run(1);
  const SoundCapture sounds;
  body->Wake();
  world.Run(1);
  EXPECT_EQ(sounds.Events().front(), "Mole_Sinks");
}

TEST_F(Machines, ARotorsBeamsPassBelowWhoJumps) {
  const auto rotor = Meet<SpinningBeamRotor>("enemies/rotor/rotor", {0, 0, 8});
  EXPECT_GT(Until([&] { return rotor->HasBeamsOn(); }), kWarning);
  // Stands in for a jump that lasts: the box reaches from 0.6 to 1.6 m and holds him up there for
  // 6 seconds of turning beams.
  player->motor->SetPosition({0, 1.6f, 0});
  Box({0, 1.1f, 0}, {2, 1, 2});
  world.Run(6);
  EXPECT_FALSE(IsHurt());
}

// It warns twice: it has to stand open for more than 1.5 s before it fires, and he may not be hurt
// in the very step in which it does. If he stays, it takes less than a second more.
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
  // He is given to it as a target by hand, as a noise would do. It has to keep that target and yet
  // stay closed at 70 m.
  blade->tracker->SetTarget(player->body);
  EXPECT_TRUE(blade->tracker->HasTarget());
  EXPECT_GE(Until([&] { return blade->IsOpen(); }, 4), 4);
}

TEST_F(Machines, ABladeStunnedAsItSearchesBeginsAnewWithoutALeap) {
  const auto blade = Meet<LightBeamHazardProp>("enemies/blade/blade", {0, 0, 25});
  Until([&] { return blade->searchBeam->line->enabled(); });
  world.Run(0.6f);
  // Stunned in the middle of its search, while the head is turned away from where a search begins.
  // The 240 frames after it are 4 seconds, enough for the stun to end and for a new search to
  // start.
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
  // First he steps into the disc, to show that it hurts there and only after more than 0.9 s. At
  // the next disc he leaves at once and has to come away unhurt.
  player->motor->SetPosition(place);
  EXPECT_GT(Until([&] { return IsHurt(); }), 0.9f);
  world.Run(0.2f);
  Heal();
  Until([&] { return bool(strike()); });
  player->motor->SetPosition({0, 0, -10});
  world.Run(2);
  EXPECT_FALSE(IsHurt());
}

TEST_F(Machines, LightningHurtsWhoeverStandsInItsDiscAndNobodyBesideIt) {
  const auto strikes = [&](float away) {  // its disc is 4.2 m wide
    const Vector3 place = player->transform->Position() + Vector3::Right * away;
    Object::Instantiate(Resources::Load<GameObject>("enemies/thorn/strike"), place,
                        Quaternion::Identity);
    world.Run(1.3f);
    return IsHurt();
  };
  // The disc reaches 2.1 m from its middle, so 2.3 m is just outside and 1.9 m just inside. The
  // miss has to be tried first, as nothing heals him between the two.
  EXPECT_FALSE(strikes(2.3f));
  EXPECT_TRUE(strikes(1.9f));
}

// The sower stands 1.5 m beside him and so within the same disc. Lightning meant for him has to
// stun it too.
TEST_F(Machines, AThornStrikesWhereHeStandsAndFellsWhoeverStandsThere) {
  level->musicStarted = true;
  Meet("enemies/thorn/thorn", {0, 0, 25});
  const auto other = Meet("enemies/sower/sower", {1.5f, 0, 0});
  EXPECT_LT(Until([&] { return IsHurt(); }), 4);
  EXPECT_TRUE(other->isStunned);
}

TEST_F(Machines, AThornIsNamedForLightningThatComesAfterItsFall) {
  level->musicStarted = true;
  const auto thorn = Meet("enemies/thorn/thorn", {0, 0, 10});
  Until([] { return bool(Object::FindObjectOfType<ScalePulseSequence>()); });
  // Removed after the disc has appeared and before the lightning comes. The name therefore can't
  // be asked of the Thorn when it strikes, and has to have been kept until then.
  Object::DestroyImmediate(thorn->gameObject);
  const auto lightning = [] { return Object::FindObjectOfType<Explosion>(); };
  Until([&] { return bool(lightning()); }, 2);
  ASSERT_TRUE(lightning());
  EXPECT_EQ(lightning()->OwnerName(), "Thorn");
}

// The shock spreads: after half a second it has reached the gunner 5 m away but not the one at 13
// m, who falls by 1.2 s. The one at 22 m is out of its reach, and the one at 7 m is spared by the
// wall between.
TEST_F(Machines, AThornThatFallsTakesTheOthersOffTheirFeet) {
  const auto thorn = Meet("enemies/thorn/thorn", {0, 0, 20});
  const auto near = Meet("enemies/gunner/gunner", {5, 0, 20});
  const auto far = Meet("enemies/gunner/gunner", {13, 0, 20});
  const auto farther = Meet("enemies/gunner/gunner", {22, 0, 20});
  Box({-4, 5, 20}, {0.5f, 10, 20});
  const auto behindWall = Meet("enemies/gunner/gunner", {-7, 0, 20});
  world.Run(0.2f);
  thorn->damageBody->Kill();
  world.Run(0.5f);
  EXPECT_TRUE(near->isStunned);
  EXPECT_FALSE(far->isStunned);
  world.Run(0.7f);
  EXPECT_TRUE(far->isStunned);
  EXPECT_FALSE(farther->isStunned);
  EXPECT_FALSE(behindWall->isStunned);
  EXPECT_FALSE(IsHurt());
}

TEST_F(Machines, ASowersPodCracksBeforeItsSeedsComeDown) {
  Random::InitState(2);  // which throws it upwards
  Meet("enemies/sower/sower", {0, 0, 20});
  const auto shots = [] { return Object::FindObjectsOfType<Projectile>(); };
  Until([&] { return shots().size() == 1; });
  // A single shot is the pod, and more than five are its seeds. Over half a second has to lie
  // between, and when they appear they are all still above 2 m, so that he can see them fall.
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

// The level is marked as cleared while the hoop is still closing. It has to vanish without
// bringing anybody, or a cleared level would have a machine in it again.
TEST_F(Machines, AHoopStaysEmptyOnceTheLastOneHasFallen) {
  const auto spot = world.Create<ActorSpawnPoint>({0, 0, 30});
  const auto arrival = world.Spawn("enemies/arrival");
  arrival->GetComponent<PrefabSpawner>()->Setup(
      Resources::Load<GameObject>("enemies/runner/runner")->GetComponent<ModuleIdentity>(), spot);
  level->levelCleared = true;
  Until([&] { return !arrival; }, 5);
  EXPECT_FALSE(arrival || Object::FindObjectOfType<WanderingCreature>());
}

/// Who is called to the player appears there as another one.
TEST_F(Machines, BringTheirWoundsWhereTheyAreCalledTo) {
  // Lets a hoop bring a machine to another spot and gives back the one that appears there. It
  // waits until the old one is gone, so that the search by name can't find that one, and it relies
  // on there being a new one by then.
  const auto call = [&](const char* prefab, const Ref<StunnableBody>& machine) {
    const auto spot = world.Create<ActorSpawnPoint>({20, 0, 30});
    const auto original = Resources::Load<GameObject>(prefab)->GetComponent<ModuleIdentity>();
    world.Spawn("enemies/arrival")->GetComponent<PrefabSpawner>()->Setup(original, spot, machine);
    Until([&] { return !machine; });
    const auto bodies = Object::FindObjectsOfType<StunnableBody>();
    return *std::ranges::find(bodies, original->BodyEntry(), &StunnableBody::GetNameKey);
  };
  const auto partsOf = [](const Ref<StunnableBody>& machine) {
    return machine->GetComponentsInChildren<MeshRenderer>().size();
  };

  const auto gunner = Meet("enemies/gunner/gunner", {0, 0, 30});
  world.Step();
  const std::size_t whole = partsOf(gunner);
  gunner->damageBody->ApplyDamage({.amount = 3});
  world.Step();
  const float left = gunner->damageBody->health;
  const auto calledGunner = call("enemies/gunner/gunner", gunner);
  EXPECT_EQ(calledGunner->damageBody->health, left);
  // The 3 points of damage broke off one plate, which is one renderer fewer. The new gunner has to
  // lack it as well, and not just start with less health.
  EXPECT_EQ(partsOf(calledGunner), whole - 1) << "a plate is gone";

  const auto bearer = Meet("enemies/bearer/bearer", {0, 0, 30});
  world.Step();
  // Takes the second shield and not the first, so that the check also shows that the right one is
  // missing, and not merely that one of them is.
  Object::Destroy(bearer->GetComponent<ShieldedActor>()->Shields()[1]->gameObject);
  const auto calledBearer = call("enemies/bearer/bearer", bearer)->GetComponent<ShieldedActor>();
  EXPECT_TRUE(calledBearer->Shields()[0]);
  EXPECT_FALSE(calledBearer->Shields()[1]);

  const auto brood = [] { return Object::FindObjectsOfType<WanderingCreature>().size(); };
  const auto nest = Meet("enemies/nest/nest", {0, 0, 30});
  const std::size_t most = nest->GetComponent<NestSpawner>()->mostAlive;
  Until([&] { return Heal(), brood() == most; }, 40);
  const auto calledNest = call("enemies/nest/nest", nest);
  // The nest has as many alive as it may have when it is called away. The new one has to count
  // those as its own: if it began at nothing, there would soon be more than the limit.
  Until([&] { return Heal(), brood() > most; }, 15);
  EXPECT_EQ(brood(), most);
  calledNest->damageBody->TakeDamage(5);
  EXPECT_FALSE(calledNest->damageBody->IsFull()) << "it had been open";
}

TEST_F(Machines, StandOnAStageThoughTheirSpotLiesJustInIt) {
  constexpr float kStage = 0.5f;
  Box({0, kStage / 2, 20}, {8, kStage, 8});
  const auto gunner = Resources::Load<GameObject>("enemies/gunner/gunner");
  // One spot lies 4 cm inside the stage, one right on it and one 1.5 m above it. From all three
  // the gunner has to end up with its feet at 0.5 m.
  for (const float height : {kStage - 0.04f, kStage, kStage + 1.5f}) {
    const auto spot = world.Create("Spot", {0, height, 20})->transform;
    const auto there = gunner->GetComponent<ModuleIdentity>()->AppearAt(*spot);
    EXPECT_NEAR(there->transform->Position().y, kStage, 0.01f) << height;
    // Gone at once, so that the next one doesn't find it standing in its place.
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
  // A tenth of a second is enough only if the hoop had been ready and waited for nothing but him.
  world.Run(0.1f);
  EXPECT_TRUE(blade());
}

TEST_F(Machines, ATripwireRaisesTheAlarm) {
  const auto alerts = world.Create<LevelAlertManager>();
  const auto wire = Meet("enemies/wire/wire", {-8, 0, 6});
  // Turned by 90 degrees so that the wire, which begins 8 m to his left, runs across the way he
  // walks.
  wire->transform->SetRotation(Quaternion::Euler({0, 90, 0}));
  world.Run(0.5f);
  EXPECT_FALSE(alerts->HasAlertTime());
  Walk(2);
  EXPECT_TRUE(alerts->HasAlertTime());
}

}  // namespace
}  // namespace halvorn
