/*
 * Plays the fight against a jointed flying enemy in a simulated world, from its awakening to the
 * end of the level. The fixture puts hall, serpent and player in place. Most tests then call
 * WakeUp, since blows before it don't count, and those about the ground deal far more damage than
 * one phase can hold and wait for phase 2. BeginPart starts one piece of behaviour, and RunUntil
 * steps the world until a condition holds or time runs out. Several conditions return false on
 * purpose: they measure something at each check and let the limit end the run. The last test needs
 * no fight and asks a bare target component for points.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "engine/audio/AudioSource.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/physics/Rigidbody.h"
#include "engine/ui/Label.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/enemies/flying/FlyingAgent.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/serpent/TetherArena.h"
#include "halvorn/enemies/great/serpent/TetherCollapse.h"
#include "halvorn/enemies/great/serpent/TetherEnemy.h"
#include "halvorn/enemies/great/serpent/TetherSegment.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/enemies/GreatFight.h"

namespace halvorn {
namespace {

/// In its own hall, whose floor lies where the arena's is.
struct Serpent : GreatFight {
  Ref<GameObject> hall = world.Spawn("great/serpent/hall", {0, 28, 0});
  Ref<WorldItem> item;
  Ref<TetherEnemy> serpent;

  Serpent() {
    frame = 1 / 30.f;
    level->musicStarted = true;
    player->motor->SetPosition({0, 0.2f, -18});
    item = world.Spawn("great/serpent/serpent")->GetComponent<WorldItem>();
    serpent = item->GetComponentInChildren<TetherEnemy>();
    // Replaces whatever targets the prefab brought, so that the serpent takes its points and its
    // area from the hall spawned above.
    serpent->targets = {hall->GetComponentInChildren<TetherTarget>()};
    world.Run(0.1f);
  }
  // Returns false if no part of the fight has begun within 30 seconds, so callers assert on it
  // before they touch anything that needs a running fight.
  bool WakeUp() {
    serpent->Announce();
    return RunUntil([&] { return bool(serpent->CurrentPart()); }, 30);
  }
  /// Looking there, with its joints behind it.
  void Put(Vector3 place, Vector3 towards) {
    // Height is dropped from the direction, so the joints are laid out level behind the first one
    // even if the place looked at lies higher or lower.
    const Vector3 way = SpatialMath::Flatten(towards - place).Normalized();
    // The joints lie 4 metres apart, but none further back than 20: numbers 0 to 5 are at 0, 4, 8,
    // 12, 16 and 20 metres, and later ones share the last spot until the chain sorts itself out.
    for (std::size_t i = 0; i < serpent->allSegments.size(); ++i)
      serpent->allSegments[i]->transform->SetPosition(place - way * std::min(4.f * i, 20.f));
  }
  int EnemiesLeft() { return static_cast<int>(Object::FindObjectsOfType<FlyingAgent>().size()); }
  // Splits the damage into blows of the size of the cap, and the last one isn't cut down: with a
  // cap of 30, 100 points would be four blows, 120 in all. The cap must be above zero, or the loop
  // never ends.
  void Hurt(float points) {
    for (; points > 0; points -= serpent->damageCap)
      serpent->coreBody->TakeDamage(serpent->damageCap);
  }
};

TEST_F(Serpent, FightsInTheAirThenOnTheGroundAndPaysBeforeItEndsTheLevel) {
  // It hasn't been announced yet, so even this much must leave its health full.
  Hurt(100);
  EXPECT_EQ(serpent->HealthFraction(), 1);
  ASSERT_TRUE(WakeUp());
  for (const auto& segment : serpent->allSegments) EXPECT_FALSE(segment->IsHidden());

  // Created only now, so the capture holds what is heard from the first beating on and nothing
  // from the awakening.
  world.Create<SoundEventManager>();
  SoundCapture sounds;
  Hurt(1000);  // all at once ends one phase, never both
  EXPECT_FALSE(serpent->IsDead());
  ASSERT_TRUE(RunUntil([&] { return serpent->phase == 2; }, 25));
  // The second phase begins with its full health: what was left over of the thousand points isn't
  // carried into it.
  EXPECT_EQ(serpent->CurrentHealth(), serpent->phaseTwoHealth);
  EXPECT_THAT(sounds.Events(), testing::IsSupersetOf({"Great_Lands", "Serpent_Awakes"}))
      << "the floor drops, and it calls";

  Hurt(1000);
  EXPECT_TRUE(serpent->IsDead());
  EXPECT_THAT(sounds.Events(), testing::Contains("Foe_Beaten")) << "he should know that it was he";
  // Fetched while the serpent still exists. The loop below outlives it, and therefore tests this
  // reference before each use.
  const auto head = serpent->GetComponentInChildren<TintGroup>()->Renderers().front();
  // For paid and over, zero means that it hasn't happened yet. If either never happens, the
  // comparisons after the loop fail.
  float paid = 0, over = 0, lowest = 0, palest = 0;
  bool isWhole = true;
  for (float now = 0; now < 15 && over == 0; now += 1 / 60.f) {
    world.Step();
    // Looks only at the first step in which the head is no longer drawn: the wreck must be there
    // in that same step.
    if (isWhole && !head->enabled()) {
      isWhole = false;
      EXPECT_TRUE(GameObject::Find("Wreck(Clone)")) << "for a moment there is nothing to see";
    }
    if (!item && paid == 0) paid = now;
    // Starts from zero and can only sink, so any step spent below the floor stays recorded, and
    // the check for exactly zero below fails.
    if (serpent) lowest = std::min(lowest, serpent->transform->Position().y);
    if (head) {
      const Color cover = head->sharedMaterials().front()->GetColor("highlightColor");
      // The weakest channel times the opacity, so only a cover that is both nearly white and
      // nearly opaque passes 0.95. A full yellow (1, 1, 0) would give 0.
      palest = std::max(palest, std::min({cover.r, cover.g, cover.b}) * cover.a);
    }
    if (level->levelCleared) over = now;
  }
  // The item goes more than 2 seconds after the last blow, and the level is cleared more than 2
  // seconds after that, so there is time to see both.
  EXPECT_GT(paid, 2);
  EXPECT_GT(over, paid + 2);
  EXPECT_EQ(lowest, 0) << "it fell through the floor";
  EXPECT_GT(palest, 0.95f);
}

/// Each of them bursts where he sees it.
TEST_F(Serpent, LosesNoJointThroughTheFloorAsItEnds) {
  ASSERT_TRUE(WakeUp());
  Hurt(1000);
  ASSERT_TRUE(RunUntil([&] { return serpent->phase == 2; }, 25));
  for (const auto& joint : serpent->allSegments)
    joint->transform->SetPosition(joint->transform->Position() + Vector3::Up * 8);
  Hurt(1000);
  // The joints must still exist after this run, since their positions are read from them next.
  world.Run(0.75f);
  for (const auto& joint : serpent->allSegments) EXPECT_GT(joint->transform->Position().y, -1);
}

TEST_F(Serpent, KeepsItsJointsOnTheThreadHoweverFastItFlies) {
  ASSERT_TRUE(WakeUp());
  for (const auto& part : serpent->GetComponentsInChildren<EnemyPart>()) {
    if (part->Name() == "Dive") continue;
    // Puts the part next in line and has the serpent take it up right away, so each one gets its
    // turn whatever the serpent would have chosen.
    serpent->queuedPart = part;
    serpent->UpdatePartActivation();
    float longest = 0;
    for (int frame = 0; frame < 90; ++frame) {
      // Each part runs for 90 steps of a thirtieth, 3 seconds, and all of them in one world.
      // Healing him at each step keeps him from being beaten on the way.
      player->damageHandler->ResetHealth();
      world.Step(1 / 30.f);
      // The last joint has no next one and is passed over. For the others, 1 means that the thread
      // has its rest length, and 1.6 that it is stretched by 60 percent.
      for (const auto& segment : serpent->allSegments)
        if (segment->next)
          longest = std::max(longest, segment->DistanceToNext() / segment->RestLength());
    }
    EXPECT_LT(longest, 1.6f) << part->Name();
  }
}

/// Its joints are seen between two steps, and their thread with them.
TEST_F(Serpent, FliesSmoothlyWithItsThread) {
  ASSERT_TRUE(WakeUp());
  const auto thread = serpent->GetComponentInChildren<TetherLine>()->line;
  int still = 0;
  for (int frame = 0; frame < 100; ++frame) {
    const Vector3 place = thread->GetPosition(3);
    // Much shorter than a physics step. With steps of 0.02 seconds four frames share one, so a
    // thread that moved only with the physics would stand still in about 75 of these 100 frames.
    world.Step(0.005f);
    still += Vector3::Distance(thread->GetPosition(3), place) < 1e-4f;
  }
  EXPECT_LT(still, 5);
}

/// Which way is up for a joint may change from step to step there.
TEST_F(Serpent, TurnsItsJointsSteadilyWhereTheThreadIsSteep) {
  const auto upper = serpent->allSegments[3], lower = upper->next;
  float fastest = 0;  // degrees a step
  for (int step = 0; step < 60; ++step) {
    // The lower joint hangs 4 metres down and hops 5 centimetres to either side. The thread itself
    // leans by less than a degree, but its level direction turns round by 180 degrees at each
    // step, which a rotation taken from it would follow.
    const float aside = step % 2 ? 0.05f : -0.05f;
    lower->transform->SetPosition(upper->transform->Position() + Vector3(aside, -4, 0));
    const Quaternion before = lower->transform->Rotation();
    // The upper joint's step is what turns the lower one. It is called by itself, without stepping
    // the world, so nothing else can add to the angle.
    upper->StepChain();
    // The first 31 steps let the joint swing from its old rotation into the new one. Only the 29
    // after them count.
    if (step > 30)
      fastest = std::max(fastest, Quaternion::Angle(before, lower->transform->Rotation()));
  }
  EXPECT_LT(fastest, 3);
}

/// Its joints hang on nothing but itself.
TEST_F(Serpent, SleepsAndLeavesWithAllItsJoints) {
  ASSERT_TRUE(WakeUp());
  const auto joint = serpent->allSegments.back();
  const auto body = serpent->GetComponent<StunnableBody>();
  // Sleep has to reach the joints too, or they would stay behind in the world while the serpent is
  // gone.
  body->Sleep();
  EXPECT_FALSE(joint->gameObject->activeInHierarchy());
  world.Run(0.5f);
  body->Wake();
  EXPECT_TRUE(joint->gameObject->activeInHierarchy());
  Object::Destroy(Ref<Object>(serpent->gameObject));
  // Gives the destruction time to take effect. The reference to the joint then turns false, which
  // shows that it went along with its owner.
  world.Run(0.1f);
  EXPECT_FALSE(joint);
}

TEST_F(Serpent, LosesPlatesInTheAirAndJointsOnTheGround) {
  ASSERT_TRUE(WakeUp());
  const auto before = serpent->allSegments[3], joint = serpent->allSegments[4];
  const float inTheAir = serpent->CurrentHealth();
  // In the air a lost plate costs 2.5 points of health but leaves the chain as it was, so the
  // joint before still leads to this one.
  serpent->phaseOneBodies[3]->Kill();
  world.Run(0.05f);
  EXPECT_NEAR(serpent->CurrentHealth(), inTheAir - 2.5f, 0.01f);
  EXPECT_EQ(before->next, joint);

  Hurt(1000);
  ASSERT_TRUE(RunUntil([&] { return serpent->phase == 2; }, 25));
  // Its touch must be hurting before the joint is killed. Otherwise finding it switched off
  // afterwards would prove nothing.
  ASSERT_TRUE(RunUntil([&] { return joint->visualDamage->enabled(); }, 30)) << "never fast";
  const float onTheGround = serpent->CurrentHealth();
  const auto weapon = joint->breakLink->weapon;
  const int shooters = weapon->EntryCount();
  // On the ground the joint itself is lost. It costs 1.333 points, stops hurting, takes its entry
  // out of the weapon, and is cut out of the chain: number 3 now leads to number 5.
  serpent->phaseTwoBodies[4]->Kill();
  world.Run(0.05f);
  EXPECT_NEAR(serpent->CurrentHealth(), onTheGround - 1.333f, 0.01f);
  EXPECT_FALSE(joint->visualDamage->enabled()) << "hurts whoever treads on it";
  EXPECT_EQ(weapon->EntryCount(), shooters - 1);
  EXPECT_EQ(before->next, serpent->allSegments[5]);
  // The gap is twice as long as it should be at first. The joints behind get 6 seconds to close up
  // to the same limit that holds in flight.
  EXPECT_TRUE(RunUntil([&] { return before->DistanceToNext() < before->RestLength() * 1.6f; }, 6));
}

TEST_F(Serpent, DivesIntoADiscAndComesBackWithOthers) {
  // The display has to exist before the dive, because the notice about the protectors is looked
  // for among its labels later.
  const auto hud = world.Spawn("hud/hud")->GetComponent<HudManager>();
  ASSERT_TRUE(WakeUp());
  const auto isHidden = [](const auto& segment) { return segment->IsHidden(); };
  // A reference to the serpent's own list, so the checks below always see its present joints.
  const auto& all = serpent->allSegments;
  serpent->DiveIntoPortal();
  ASSERT_TRUE(RunUntil([&] { return std::all_of(all.begin(), all.end(), isHidden); }, 12));
  // While all joints are hidden, blows don't count, just as before it wakes.
  Hurt(100);
  EXPECT_EQ(serpent->HealthFraction(), 1);
  EXPECT_TRUE(RunUntil([&] { return EnemiesLeft() > 0; }, 4));
  EXPECT_TRUE(RunUntil([&] { return std::none_of(all.begin(), all.end(), isHidden); }, 12));
  // Waits until it has finished its approach, so that the blow below is refused because of the
  // others and not because it is still on its way in.
  EXPECT_TRUE(RunUntil([&] { return serpent->State() != TetherState::Approach; }, 8));

  // As long as one of them lives.
  const auto notices = hud->noticeParent->GetComponentsInChildren<Label>();
  const auto tells = [](const auto& notice) { return notice->text == "Dart protects the Serpent"; };
  EXPECT_TRUE(std::ranges::any_of(notices, tells));
  const float health = serpent->CurrentHealth();
  // The same blow on the same plate is dealt twice, before and after the others are killed, so
  // that only their presence can make the difference.
  serpent->phaseOneBodies[2]->TakeDamage(5);
  EXPECT_EQ(serpent->CurrentHealth(), health);
  for (const auto& other : Object::FindObjectsOfType<FlyingAgent>())
    other->GetComponent<DamageableBody>()->Kill();
  world.Run(0.2f);
  serpent->phaseOneBodies[2]->TakeDamage(5);
  EXPECT_LT(serpent->CurrentHealth(), health);

  // It stayed away if they had been beaten.
  serpent->DiveIntoPortal();
  ASSERT_TRUE(RunUntil([&] { return std::all_of(all.begin(), all.end(), isHidden); }, 12));
  EXPECT_TRUE(RunUntil([&] { return std::none_of(all.begin(), all.end(), isHidden); }, 16));
}

/// But never to death: else whoever only stands there wins.
TEST_F(Serpent, HurtsItselfWhenItRunsIntoAWall) {
  ASSERT_TRUE(WakeUp());
  Box({0, 10, -12}, {40, 40, 2});  // the player stands behind it
  serpent->target->areaMax = serpent->target->areaMin;
  // 17 metres in front of the wall, whose near face is at z = -11. The player at z = -18 draws it
  // straight into it.
  serpent->transform->SetPosition({0, 6, 6});
  const float health = serpent->CurrentHealth();
  BeginPart(*serpent, "Dash");
  EXPECT_TRUE(RunUntil([&] { return serpent->CurrentPart() == serpent->wallHitPart; }, 4));
  EXPECT_NEAR(serpent->CurrentHealth(), health - serpent->wallSelfDamage, 0.01f);

  // This is the health before the first crash, so it is more than what is left now. From 100
  // points a crash of 10 would leave 90, and the next would cost 100, yet some health must remain
  // and the phase must not change.
  serpent->wallSelfDamage = health;
  serpent->transform->SetPosition({0, 6, 6});
  BeginPart(*serpent, "Dash");
  EXPECT_TRUE(RunUntil([&] { return serpent->CurrentPart() == serpent->wallHitPart; }, 4));
  EXPECT_GT(serpent->CurrentHealth(), 0);
  EXPECT_EQ(serpent->phase, 1);
}

/// The lift tells everybody to do so.
TEST_F(Serpent, RunsIntoTheRibBehindWhoStepsAside) {
  ASSERT_TRUE(WakeUp());
  int crashes = 0;
  for (int rib = 0; rib < 8; ++rib) {
    // The ribs stand 45 degrees apart, from 22.5 to 337.5. The whole scene is turned with them, so
    // each round is the same seen from its rib.
    const Quaternion turn = Quaternion::Euler({0, 22.5f + 45 * rib, 0});
    const Vector3 place = turn * Vector3(0, 0.3f, 25);
    player->motor->SetPosition(place);
    Put(turn * Vector3(0, 5, 4), place);
    BeginPart(*serpent, "Dash");
    // A condition that never holds just lets the time pass. After 0.9 seconds the dash is under
    // way, and only then does he step aside.
    RunUntil([&] { return false; }, 0.9f);
    // About 7.6 metres from where he stood, but still 23 from the middle, so the rib behind his
    // old place is now free to be hit.
    player->motor->SetPosition(turn * Vector3(7, 0.3f, 22));
    // A crash adds one, a miss nothing. Six out of eight are enough, as a dash may still follow
    // him a little.
    crashes += RunUntil([&] { return serpent->CurrentPart() == serpent->wallHitPart; }, 1.5f);
  }
  EXPECT_GE(crashes, 6);
}

/// Its loop ends low, where the sand rises around the hall.
TEST_F(Serpent, DashesAsFastInSlowMotion) {
  ASSERT_TRUE(WakeUp());
  const auto dash = [&](float scale) {
    Put({14, 9, 10}, player->transform->Position());
    // Both dashes must begin from rest at the same place, or speed left over from the first would
    // show up in the second.
    for (const auto& segment : serpent->allSegments) segment->body->SetVelocity({});
    BeginPart(*serpent, "Dash");
    TimeScaleUtility::SetTimeScale(scale);
    // The wait goes by the game's clock and not by a number of steps, so both speeds are read at
    // the same moment of the dash.
    const float begin = Time::time;
    while (Time::time < begin + 1.4f) world.Step();
    return serpent->GetComponent<Rigidbody>()->Velocity().Magnitude();
  };
  const float speed = dash(1);
  EXPECT_GT(speed, 20);
  EXPECT_NEAR(dash(0.3f), speed, 0.1f * speed);
}

TEST_F(Serpent, FliesItsLoopPastRibsAndOverSlopes) {
  ASSERT_TRUE(WakeUp());
  const struct {
    Vector3 from, player;
  } cases[] = {
      {{-32, 11, 0}, {-6, 9, 45}}, {{-35, 11, 10}, {9, 9, 50}}, {{26, 11, 6}, {51, 9, 12}}};
  for (const auto& c : cases) {
    player->motor->SetPosition(c.player);
    Put(c.from, c.player);
    BeginPart(*serpent, "Cruise");
    Vector3 place = serpent->transform->Position(), step;
    int turnedBack = 0;  // it trembled for seconds before a point that it couldn't reach
    const auto hasEnded = [&] {
      // The way since the last check. Adding it to the old place gives the present one, ready for
      // the next check.
      const Vector3 now = serpent->transform->Position() - place;
      place += now;
      // Compares this way with the one before, which the exchange hands back as it stores the new
      // one. One metre ahead and then half a metre back gives -0.5 and counts. The first check
      // compares with zero and doesn't.
      turnedBack += Vector3::Dot(now, std::exchange(step, now)) < -0.01f;
      return serpent->State() != TetherState::Cruise;
    };
    // It must still be cruising after 6 seconds, so the run has to end by its limit. The same
    // condition does the counting.
    EXPECT_FALSE(RunUntil(hasEnded, 6)) << c.from.x;
    EXPECT_LT(turnedBack, 5) << c.from.x;
  }
}

/// At each of its points it turned by 40 degrees at once.
TEST_F(Serpent, RoundsTheCornersOfItsLoop) {
  ASSERT_TRUE(WakeUp());
  frame = 0.02f;  // a step
  player->motor->SetPosition({0, 0.2f, 15});
  Put({0, 11, -15}, {0, 11, 15});
  BeginPart(*serpent, "Cruise");
  Vector3 way;
  float sharpest = 0, highest = 0;  // degrees; metres
  RunUntil(
      [&] {
        // Stores the new velocity and hands back that of the check before, so two neighbouring
        // steps are compared.
        const Vector3 before = std::exchange(way, serpent->GetComponent<Rigidbody>()->Velocity());
        highest = std::max(highest, serpent->transform->Position().y);
        // Below 15 metres a second a small push can swing the direction widely, and the first
        // velocity is zero and has none. Such steps are left out.
        if (before.Magnitude() > 15) sharpest = std::max(sharpest, Vector3::Angle(before, way));
        return false;
      },
      6);
  // It began at 11 metres. Without this check a serpent that never rose into its loop would pass
  // the one for sharp corners.
  EXPECT_GT(highest, 22) << "it flew none";
  EXPECT_LT(sharpest, 15);
}

/// Its tail often hangs before whom it circles.
TEST_F(Serpent, FiresThroughItsOwnJoints) {
  ASSERT_TRUE(WakeUp());
  const auto tail = serpent->allSegments[4];
  // Otherwise the physics and the pull of the chain would move the joint away from where it is put
  // at each check.
  tail->body->SetKinematic(true);
  BeginPart(*serpent, "Orbit");
  int hits = 0;
  RunUntil(
      [&] {
        hits += player->damageHandler->HealthFraction() < 1;
        // Six tenths of the way from the serpent to his chest, so the joint is in the line of fire
        // wherever the two of them go.
        tail->transform->SetPosition(Vector3::Lerp(
            serpent->transform->Position(), player->transform->Position() + Vector3::Up, 0.6f));
        return false;
      },
      6);
  EXPECT_GE(hits, 3);
}

/// It comes from behind, and its tail after it.
TEST_F(Serpent, IsHeardWhereItsTouchHurts) {
  const auto joint = serpent->allSegments[3];
  const auto sound = joint->GetComponent<AudioSource>();
  EXPECT_FALSE(sound->isPlaying()) << "below the floor";
  ASSERT_TRUE(WakeUp());
  ASSERT_TRUE(RunUntil([&] { return joint->visualDamage->enabled(); }, 30));
  // Playing alone isn't enough, since a source may play too softly to hear. It must reach this
  // volume within half a second of its touch beginning to hurt.
  EXPECT_TRUE(RunUntil([&] { return sound->isPlaying() && sound->volume > 0.3f; }, 0.5f));
}

/// They lie all round him.
TEST_F(Serpent, ShinesWhereItsNextShotWillLeave) {
  ASSERT_TRUE(WakeUp());
  Hurt(1000);
  // The phase may change before a part runs. Both are awaited, so that Shake doesn't start in the
  // middle of the change.
  ASSERT_TRUE(RunUntil([&] { return serpent->phase == 2 && serpent->CurrentPart(); }, 30));
  BeginPart(*serpent, "Shake");
  const auto gunner = serpent->GetComponent<EnemyGunner>();
  Vector3 lit;
  float fired = Time::time, farthest = 0;
  int shots = 0;
  RunUntil(
      [&] {
        const auto& hearts = *gunner->weapon;
        // True once for each new shot. With fired at 10 and a last shot at 10.4 the old 10 comes
        // back and 10.4 is stored, so the next check finds nothing new. Shots from before the loop
        // don't count, as fired starts at the present time.
        if (std::exchange(fired, std::max(fired, hearts.lastFireTime)) < hearts.lastFireTime) {
          const Vector3 muzzle = hearts.Model()->MuzzlePoint()->Position();
          farthest = std::max(farthest, Vector3::Distance(lit, muzzle));
          ++shots;
        }
        // Noted after the comparison, so that a shot is measured against where the light was at
        // the check before it.
        lit = gunner->chargeLight->transform->Position();
        return false;
      },
      4);
  // Without any shots the distance would stay zero, and the next check would pass for nothing.
  EXPECT_GE(shots, 4);
  EXPECT_LT(farthest, 2);
}

/// The rim of the sand is a hand high.
TEST_F(Serpent, RunsOverWhatLiesFlatOnTheGround) {
  ASSERT_TRUE(WakeUp());
  Hurt(1000);
  ASSERT_TRUE(RunUntil([&] { return serpent->phase == 2; }, 25));
  const Vector3 start(0, 10.7f, -55);
  player->motor->SetPosition({0, 0.2f, 10});
  Put(start, start + Vector3::Right);
  BeginPart(*serpent, "Dash");
  RunUntil([&] { return serpent->State() != TetherState::Dash; }, 4);
  // Measured straight from the start, so wriggling on the spot doesn't add up. He is 65 metres
  // away, and it must get nearly halfway.
  EXPECT_GT(Vector3::Distance(serpent->transform->Position(), start), 30);
}

/// Its head stuck to the ground for a step, leapt on, and stuck again. As it turned, its first
/// joint stayed in front of it, and it looked as if it had been torn off.
TEST_F(Serpent, DashesOverTheGroundWithoutStumbling) {
  Object::Destroy(GameObject::Find("Box"));  // only its hall is below it
  ASSERT_TRUE(WakeUp());
  Hurt(1000);
  ASSERT_TRUE(RunUntil([&] { return serpent->phase == 2; }, 25));
  frame = 0.02f;  // a step
  int steps = 0, stumbles = 0, folds = 0;
  for (int time = 0; time < 90; ++time) {  // few of them come down where its joints lie
    // Turns of 70 degrees repeat only after 36 dashes, so he stands in many different directions,
    // 14 metres from the middle.
    player->motor->SetPosition(Quaternion::Euler({0, 70.f * time, 0}) * Vector3(0, 1, 14));
    BeginPart(*serpent, "Dash");
    Vector3 place = serpent->transform->Position();
    const auto hasEnded = [&] {
      const Vector3 now = serpent->transform->Position();
      const float way = Vector3::Distance(std::exchange(place, now), now);
      const float speed = serpent->GetComponent<Rigidbody>()->Velocity().Magnitude();
      if (serpent->State() != TetherState::Dash) return true;
      // Only steps at more than 20 metres a second count. At 25 a step should cover half a metre,
      // and less than a quarter is a stumble.
      if (speed > 20) ++steps, stumbles += way < speed * frame / 2;
      const Vector3 third = serpent->allSegments[2]->transform->Position();
      // In a straight chain the third joint is about two links from the head. If it is nearer than
      // one link, the chain has folded over.
      folds += Vector3::Distance(now, third) < serpent->allSegments[0]->DistanceToNext();
      return false;
    };
    RunUntil(hasEnded, 3);
  }
  // The two limits below are shares of this number, so it must be large enough for them to mean
  // something: 1200 steps allow fewer than 40 stumbles and 80 folds.
  EXPECT_GT(steps, 1200);
  EXPECT_LT(stumbles, steps / 30) << "a player or a wall may stop it";
  EXPECT_LT(folds, steps / 15) << "it was a seventh";
}

/// It ran out after whoever stood in a door, fell out of the level, and was beaten.
TEST_F(Serpent, DoesNotFitThroughTheDoorsOfItsHall) {
  ASSERT_TRUE(WakeUp());
  serpent->EnterIdle();
  Put({0, 11.5f, -50}, {0, 11.5f, -70});
  for (int step = 0; step < 50; ++step) {
    // Set again at each step, since running into something would use it up. Unhindered it would
    // travel 30 metres in this second, from z = -50 to -80, but the doorway must hold it near -58.
    serpent->GetComponent<Rigidbody>()->SetVelocity({0, 0, -30});
    world.Step(0.02f);
  }
  EXPECT_NEAR(serpent->transform->Position().z, -58, 2);
}

TEST_F(Serpent, TakesItsGuardsDownWithTheFloor) {
  // A floor of the arena at the old height would otherwise carry the guard, and it couldn't sink
  // with the hall.
  hall->transform->Translate(Vector3::Up * 5);  // off the arena's
  const auto guard = world.Spawn("enemies/lid/lid", {7, 5, 7})->transform;
  const auto spot = hall->GetComponentInChildren<ActorSpawnPoint>()->transform;
  hall->GetComponentInChildren<TetherTarget>()->StartSinking();
  world.Run(1);
  EXPECT_NEAR(guard->Position().y, 2.57f, 0.01f) << "where one sees the ground";
  // The spawn point must have come down as well, or whoever appears there next would begin in the
  // air.
  EXPECT_LT(spot->Position().y, guard->Position().y + 1) << "others come later";
}

TEST_F(Serpent, DropsOnWhoeverStandsHighInItsHallOnly) {
  for (const bool isHere : {true, false}) {
    // Waits out the pause after the last drop, so that the second round may drop something too.
    world.Run(serpent->dropCooldown + 0.1f);
    player->motor->SetPosition({isHere ? 57.f : 74.f, 12, 0});
    serpent->gameObject->SendMessage("DropIfPlayerAbove");
    const auto drop = hall->GetComponentInChildren<GroundStrike>();
    ASSERT_TRUE(drop);
    const Vector3 way = drop->transform->Position() - player->transform->Position();
    // A drop appears in both rounds. Inside the hall he must be within half its width, so that it
    // hits him, and outside it must come down elsewhere.
    EXPECT_EQ(SpatialMath::Flatten(way).Magnitude() < drop->width / 2, isHere);
    // Removed at once, so that the next round can't find this one instead of its own.
    Object::DestroyImmediate(drop->gameObject);
  }
}

/// The ground holds back what is pressed to it.
TEST_F(Serpent, CrawlsFasterThanOneWalks) {
  ASSERT_TRUE(WakeUp());
  Hurt(1000);
  ASSERT_TRUE(RunUntil([&] { return serpent->phase == 2; }, 25));
  float path = 0, seconds = 0;
  for (int time = 0; time < 4; ++time) {
    BeginPart(*serpent, "Crawl");
    for (float now = 0; now < 5.5f; now += frame) {
      const Vector3 before = serpent->transform->Position();
      RunUntil([] { return false; }, frame);
      // Added up frame by frame and without height, so curves count in full but bouncing up and
      // down doesn't count at all.
      path += SpatialMath::Flatten(serpent->transform->Position() - before).Magnitude();
      seconds += frame;
    }
  }
  EXPECT_GT(path / seconds, 7);
}

/// A crest threw it up, and it sank slowly.
TEST_F(Serpent, IsSoonBackOnTheGroundAsItCrawls) {
  ASSERT_TRUE(WakeUp());
  Hurt(1000);
  ASSERT_TRUE(RunUntil([&] { return serpent->phase == 2; }, 25));
  const Vector3 start(15, 2.7f, 0);  // it lies there
  Put(start, {});
  BeginPart(*serpent, "Crawl");
  // Thrown upwards at 15 metres a second. Under a gravity of 9.8 alone that would carry it more
  // than 11 metres up, so something has to hold it down to stay below 1.5.
  serpent->GetComponent<Rigidbody>()->SetVelocity({-10, 15, 0});
  float highest = 0, inTheAir = 0;  // metres, seconds
  for (float now = 0; now < 3; now += frame) {
    RunUntil([] { return false; }, frame / 2);
    const float height = serpent->transform->Position().y - start.y;
    highest = std::max(highest, height);
    if (height > 0.7f) inTheAir += frame;
  }
  EXPECT_LT(highest, 1.5f);
  EXPECT_LT(inTheAir, 0.5f);
}

TEST_F(Serpent, IsProtectedByWhatHangsOnEachOfItsJoints) {
  ASSERT_TRUE(WakeUp());
  // One call has to hang a copy on each joint, and as long as they hang there no blow counts.
  // Clearing them must make the same 20 points hurt again.
  serpent->AttachEffect(world.Create("Ward"));
  for (const auto& segment : serpent->allSegments)
    EXPECT_EQ(segment->effectParent->ChildCount(), 1);
  const float health = serpent->CurrentHealth();
  Hurt(20);
  EXPECT_EQ(serpent->CurrentHealth(), health);
  serpent->ClearEffects();
  Hurt(20);
  EXPECT_LT(serpent->CurrentHealth(), health);
}

/// Neither too near nor too far, and rather ahead than aside.
TEST(TetherTarget, ChoosesWhereToFlyNext) {
  World world;
  const auto target = world.Create<TetherTarget>();
  const auto machine = world.Create("Machine");
  struct Case {
    std::vector<Vector3> points;
    int chosen, phase = 1;
  };
  // The machine is at the origin and looks along z. In phase 1 a point some 17 metres away is
  // preferred to 15 or 20. If two are equally far, the smaller turn wins: (3, 0, 17) is 10 degrees
  // off, (17, 0, -4) is 103, and (0, 0, -17) is 180. The last case asks for phase 2, where 25
  // metres beats 17.
  const Case cases[] = {{{{0, 0, 15}, {0, 40, 17}, {0, 0, 20}}, 1},  // heights don't count
                        {{{17, 0, -4}, {3, 0, 17}}, 1},
                        {{{17, 0, -4}, {0, 0, -17}}, 0},
                        {{{0, 0, -30}, {0, 0, 9}}, 1},   // none fits: it flies on
                        {{{0, 0, -9}, {12, 0, 20}}, 1},  // and doesn't turn back on itself
                        {{{0, 0, 17}, {0, 0, -25}}, 1, 2}};
  for (const Case& c : cases) {
    target->phaseOnePoints.clear();
    for (const Vector3 place : c.points)
      target->phaseOnePoints.push_back(world.Create("Point", place)->transform);
    // Both phases get the same points, so that only the phase handed over can change the choice.
    target->phaseTwoPoints = target->phaseOnePoints;
    // Asked five times, because the answer must not depend on chance or on what was chosen before.
    for (int time = 0; time < 5; ++time)
      EXPECT_EQ(target->SelectPoint(*machine->transform, c.phase),
                target->phaseOnePoints[c.chosen]);
  }
}

}  // namespace
}  // namespace halvorn
