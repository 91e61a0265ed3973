/*
 * Plays the fight against the crown machine in a stepped world and checks what a player would see,
 * hit, hear and suffer. The fixture spawns hall and machine and runs a moment; most tests then
 * call WakeUp, many queue a named part through Begin, and RunUntil steps the world until a
 * condition holds or its seconds are up. Killing the armour bodies makes the machine fall and rise
 * again for a second life, whose first awaited part is Shot. The last test needs no machine and
 * checks how a steering arena hands out its points.
 */
#include <set>

#include "engine/audio/SoundEngine.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Label.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/projectiles/SeenSurface.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/crown/CrownParts.h"
#include "halvorn/enemies/great/crown/SlerpSteeringEnemy.h"
#include "halvorn/enemies/great/crown/SteeringArena.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/panels/HudPopup.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "tests/halvorn/enemies/GreatFight.h"

namespace halvorn {
namespace {

/// In its own hall, whose floor lies where the arena's is.
struct Chandelier : GreatFight {
  static inline const Quaternion kTurn = Quaternion::Euler(0, 90, 0);  // as rooms are
  Ref<GameObject> hall = world.Spawn("great/crown/hall", {0, 28, 0}, kTurn);
  Ref<SlerpSteeringEnemy> crown;

  Chandelier() {
    level->musicStarted = true;
    player->motor->SetPosition({0, 0.2f, -18});
    crown = world.Spawn("great/crown/chandelier", {}, kTurn)
                ->GetComponentInChildren<SlerpSteeringEnemy>();
    // Handed over before the world runs, so that the machine has its target from the first step
    // on.
    crown->targets = {hall->GetComponentInChildren<EnemyTarget>()};
    world.Run(0.1f);
  }
  // Announcing alone starts no part, so this waits until one runs. A failed ASSERT leaves this
  // helper, not the test that called it, and needs the return type void.
  void WakeUp() {
    crown->Announce();
    ASSERT_TRUE(RunUntil([&] { return bool(crown->CurrentPart()); }, 10));
  }
  void Begin(std::string_view name) { BeginPart(*crown, name); }
  // Needs a running part: between the announcement and the first part there is none, so call
  // WakeUp before or ask CurrentPart first.
  std::string Part() const { return crown->CurrentPart()->Name(); }
  float Height() const { return crown->core->Position().y; }
  /// Whether a shot from below meets the disc.
  static bool IsOpen(const DamageableBody& disc) {
    // By the disc's own axes the ray starts 6 below it and 9 to its right and ends at its
    // position, about 10.8 on (the root of 36 + 81). What it meets first decides: anything in
    // between makes the disc count as covered.
    const Transform& place = *disc.transform;
    const Vector3 way = place.Up() * 6 - place.Right() * 9;
    const auto hit = Physics::Raycast(place.Position() - way, way, way.Magnitude());
    return hit && hit.collider->transform == disc.transform;
  }
  // Casts its rays anew at each call, so the number holds for the present frame only. The tests
  // take 3 as fully open.
  std::size_t Open() const {
    return std::ranges::count_if(crown->armourBodies,
                                 [&](const auto& disc) { return IsOpen(*disc); });
  }
};

TEST_F(Chandelier, TurnsOverShowsItsDiscsAndCoversThem) {
  const float hangs = Height();
  // Head down to within about 8 degrees; the 0.95 further on means upright to within about 18.
  EXPECT_LT(crown->core->Up().y, -0.99f);
  crown->Announce();
  EXPECT_TRUE(RunUntil([&] { return Open() == 3; }, 4));
  // The discs have to show before the first part begins, and to be covered again once it runs.
  EXPECT_FALSE(crown->CurrentPart());
  EXPECT_TRUE(RunUntil([&] { return crown->CurrentPart() && Open() == 0; }, 4));
  EXPECT_EQ(Part(), "Run");
  EXPECT_GT(crown->core->Up().y, 0.95f);
  EXPECT_LT(Height(), hangs - 5);
}

/// The guard round its turret held back every fourth shot at the discs beyond.
TEST_F(Chandelier, IsHitAtItsDiscsWhereverTheyAreSeen) {
  WakeUp();
  Begin("Hover");
  int seen = 0, hit = 0;
  for (int look = 0; look < 12; ++look) {
    // A condition that never holds turns RunUntil into a plain wait, which still refills the
    // player's health when it falls below half.
    RunUntil([] { return false; }, 0.5f);
    const Vector3 eye = player->cameraRig->transform->Position();
    const SeenShape shape(*crown->gameObject, Bounds(eye, Vector3::One * 100));
    const Quaternion ahead = Quaternion::LookRotation(crown->core->Position() - eye);
    // A grid of 33 by 33 rays, one degree apart, around the line from the eye to the core: 1089
    // for each look.
    for (float right = -16; right <= 16; right += 1)
      for (float down = -16; down <= 16; down += 1) {
        const Vector3 way = ahead * Quaternion::Euler(down, right, 0) * Vector3::Forward * 50;
        const SeenSurface surface = shape.Find(eye, way);
        if (!surface || surface.on->Name() != "Disc") continue;
        ++seen;
        // The shape has told what the eye sees along this ray; now the physics must meet the same
        // disc first, or a shot aimed there would be stopped by something unseen.
        const auto first = Physics::Raycast(eye, way, 50, kAimedLayers);
        hit += first && first.collider->transform == surface.on;
      }
  }
  // With only a handful of rays on the discs the share of 95 percent would say little.
  EXPECT_GT(seen, 100);
  EXPECT_GT(hit, 0.95f * seen);
}

TEST_F(Chandelier, RestsItsLampsAlsoWhenAStunEnds) {
  const auto lamp = crown->gunnerGroup->gunners[0];
  WakeUp();
  Begin("Sway");
  ASSERT_TRUE(RunUntil([&] { return lamp->enabled(); }, 5));
  // The lamp burns when the stun begins, and the part changes during it. The wait of 0.6 s
  // outlasts the stun of 0.5 s, so a lamp that the ending stun switched on again would be caught.
  crown->GetComponent<StunnableBody>()->StunFor(0.5f);
  Begin("Run");
  RunUntil([] { return false; }, 0.6f);
  EXPECT_FALSE(lamp->enabled());
}

/// Sooner or later, by where he stands: in a third of the time on the average.
TEST_F(Chandelier, ThrowsOffWhoeverStandsOnIt) {
  WakeUp();
  constexpr int kPlaces = 8;
  constexpr float kTime = 5;  // seconds for each; healing him would stop him, too
  float stood = 0;
  for (int place = 0; place < kPlaces; ++place) {
    Begin("Hover");
    RunUntil([] { return false; }, 2);
    // Local to the core, so the place moves and tilts with it; the eight places run from -5 to 5.5
    // in steps of 1.5.
    player->motor->SetPosition(crown->core->TransformPoint({place * 1.5f - 5, 1.5f, 7.1f}));
    // Steps by hand because RunUntil would refill his health on the way.
    for (float now = 0; now < kTime; now += frame) {
      world.Step(frame);
      // Counts a frame only if he has ground under him and that ground belongs to an enemy; the
      // hall's floor doesn't count.
      const auto ground = player->motor->GroundTransform();
      if (player->motor->Grounded() && ground && ground->GetComponentInParent<EnemyBase>())
        stood += frame;
    }
  }
  // A third of 5 s is about 1.67 s, so averages between roughly 0.77 and 2.57 s pass.
  EXPECT_NEAR(stood / kPlaces, kTime / 3, 0.9f);
}

/// Over each of its points; its petals lift for as long as it does.
TEST_F(Chandelier, DropsSeedsApartFromOneAnother) {
  WakeUp();
  std::vector<Vector3> seeds;
  std::set<Ref<GroundStrike>> seen;
  std::size_t open = 0;
  // The condition is asked once before each step, so it also serves to collect: each strike is
  // noted where it is first found, and the set keeps it from being noted again in later frames.
  ASSERT_TRUE(RunUntil(
      [&] {
        for (const auto& seed : Object::FindObjectsOfType<GroundStrike>())
          if (seen.insert(seed).second) seeds.push_back(seed->transform->Position());
        open = std::max(open, Open());
        return Part() != "Run";
      },
      60));
  EXPECT_EQ(open, 3u);
  EXPECT_GE(seeds.size(), 3u * 2);
  EXPECT_LE(seeds.size(), 4u * 3);
  // Compares neighbours in the order in which they were found, not each pair: a later seed may
  // fall near a much earlier one.
  for (std::size_t i = 1; i < seeds.size(); ++i)
    EXPECT_GT(Vector3::Distance(seeds[i], seeds[i - 1]), 1.9f);
}

TEST_F(Chandelier, DriftsWithOpenPetalsUntilADiscBreaks) {
  WakeUp();
  Begin("Hover");
  ASSERT_TRUE(RunUntil([&] { return Open() == 3; }, 3));
  // Killed while it lies open. One of three lost leaves two thirds of the health, and the part has
  // to end because of it or soon after.
  crown->armourBodies[0]->Kill();
  EXPECT_TRUE(RunUntil([&] { return Part() != "Hover"; }, 8));
  EXPECT_NEAR(crown->HealthFraction(), 2 / 3.f, 0.01f);
}

/// On slow screens they trembled.
TEST_F(Chandelier, LiftsItsPetalsEvenly) {
  WakeUp();
  // Reads the matrix it is drawn with, since the trembling concerns what is seen on the screen.
  const auto petal = crown->GetComponentInChildren<HingedFlap>()->flapB->GetComponent<Renderer>();
  // RunUntil steps by this member, so the whole test runs at 20 frames a second.
  frame = 1 / 20.f;
  Begin("Run");
  float jerk = 0;
  Vector3 look = petal->DrawnMatrix().MultiplyVector(Vector3::Down), turn;
  RunUntil(
      [&] {
        const Vector3 now = petal->DrawnMatrix().MultiplyVector(Vector3::Down);
        // The turn since the last frame; the next line takes how much it differs from the turn
        // before. A steady turn gives nearly 0, while 0.1 forth and then 0.1 back gives 0.2 and
        // would fail.
        const Vector3 turned = now - std::exchange(look, now);
        jerk = std::max(jerk, (turned - std::exchange(turn, turned)).Magnitude());
        return false;
      },
      9);
  EXPECT_LT(jerk, 0.18f);
}

/// The ways in lie higher than its turret hangs, and their edge took what it fired.
TEST_F(Chandelier, FiresOverTheEdgeAtWhoeverStandsInACorner) {
  WakeUp();
  for (const float side : {-1.f, 1.f}) {
    Begin("Chase");
    player->motor->SetPosition({58 * side, 8.2f, -58});
    // Without this the hits taken in the first corner would pass for hits in the second.
    player->damageHandler->ResetHealth();
    EXPECT_TRUE(RunUntil([&] { return player->HealthFraction() < 1; }, 6)) << side;
  }
}

/// While it circled over the middle it left whoever stood there alone, for up to a minute.
TEST_F(Chandelier, ReachesEachCornerWithItsLamps) {
  WakeUp();
  player->motor->SetPosition({58, 8.2f, -58});
  Begin("Sway");
  EXPECT_TRUE(RunUntil([&] { return player->HealthFraction() < 1; }, 9));
}

/// Where it rises as a turret it stays, also at the far end; its shots went out on their way.
TEST_F(Chandelier, FiresFromOneCornerToTheOther) {
  for (const char* gun : {"great/crown/fan", "great/crown/shot", "great/crown/spark"}) {
    const auto item = Resources::Load<WeaponItem>(gun);
    // Speed times lifetime is how far a shot gets. The corners used above lie 116 apart along x,
    // so 125 reaches across with a little to spare.
    EXPECT_GT(item->projectileSpeed * item->projectileLifetime, 125) << gun;
  }
}

/// Whatever it is torn from, it flies on.
TEST_F(Chandelier, FliesOnAfterAnythingThatWasCutShort) {
  WakeUp();
  for (const char* part : {"Hover", "Chase", "Sway", "Run"})
    for (const float after : {0.3f, 3.f}) {
      Begin(part);
      RunUntil([] { return false; }, after);
      Begin("Run");
      std::size_t open = 0;
      // Opening all its discs proves that Run works again from its start; the number is kept to be
      // shown on failure.
      EXPECT_TRUE(RunUntil([&] { return (open = Open()) == 3; }, 9)) << part << open;
    }
}

TEST_F(Chandelier, FallsWithoutItsDiscsAndRisesAsATurret) {
  WakeUp();
  const float flies = Height();
  for (const auto& disc : crown->armourBodies) disc->Kill();
  EXPECT_TRUE(RunUntil([&] { return Height() < flies - 5; }, 3));
  // The first life is used up, yet it isn't dead: that takes the core body's end in the second
  // life, as the last lines show.
  EXPECT_EQ(crown->CurrentHealth(), 0);
  crown->coreBody->TakeDamage(1000);  // not while it lies
  EXPECT_FALSE(crown->IsDead());

  ASSERT_TRUE(RunUntil([&] { return Part() == "Shot"; }, 9));
  EXPECT_EQ(crown->HealthFraction(), 1);
  EXPECT_GT(crown->core->Up().y, 0.95f);
  const DamageableBody& turret = *crown->coreBody;
  EXPECT_LT(Vector3::Distance(turret.GetTargetPoint()->Position(), turret.transform->Position()), 1)
      << "shots that seek it would end on its hull";

  // One shot each time, after it has trembled.
  const auto shots = [] { return Object::FindObjectsOfType<Projectile>().size(); };
  // Clears the air first, so that the shots counted below come from this one BeginFiring.
  crown->gunnerGroup->SwitchOff();
  RunUntil([&] { return shots() == 0; }, 4);
  crown->BeginFiring();
  // Runs the full 1.2 s if nothing is fired. The shot must thus come between 1.2 and 2.2 s after
  // the beginning.
  EXPECT_FALSE(RunUntil([&] { return shots() > 0; }, 1.2f));
  EXPECT_TRUE(RunUntil([&] { return shots() == 1; }, 1));
  crown->coreBody->Kill();
  EXPECT_TRUE(crown->IsDead());
}

TEST_F(Chandelier, FallsAlsoWhenItLosesItsLastDiscInItsSleep) {
  WakeUp();
  // Nothing in this test wakes it again, so the fall and the rise must come about in spite of the
  // sleep.
  crown->GetComponent<StunnableBody>()->Sleep();
  for (const auto& disc : crown->armourBodies) disc->Kill();
  EXPECT_TRUE(RunUntil([&] { return Part() == "Shot"; }, 9));
}

/// It lay there for ever, and nothing could hurt it.
TEST_F(Chandelier, RisesAlsoWhereAPetalHasHookedIn) {
  WakeUp();
  for (const auto& disc : crown->armourBodies) disc->Kill();
  // Time enough to come down, so that the boxes are put over petals that already lie.
  RunUntil([] { return false; }, 2.8f);
  for (const auto& petal : crown->phaseTwoDestroyed) {
    // Puts an obstacle right above the top of the petal's last collider, in the way of its
    // lifting.
    const Bounds tip = petal->GetComponentsInChildren<Collider>().back()->WorldBounds();
    Box({tip.center.x, tip.Max().y + 0.1f, tip.center.z}, {3, 0.2f, 3});
  }
  EXPECT_TRUE(RunUntil([&] { return Part() == "Shot"; }, 9));
}

TEST_F(Chandelier, ShowsWhereItAimsAlsoWhereNoAirShowsLight) {
  const auto& line = *crown->sweepDevice->line;
  WakeUp();
  for (const auto& disc : crown->armourBodies) disc->Kill();
  ASSERT_TRUE(RunUntil([&] { return Part() == "Shot"; }, 9));
  EXPECT_TRUE(line.IsOn());
  Begin("Fan");
  EXPECT_FALSE(line.IsOn());
}

/// In its gun he would see nothing but its back, and its shots would pass him.
TEST_F(Chandelier, LetsNobodyRunIntoItsGun) {
  WakeUp();
  for (const auto& disc : crown->armourBodies) disc->Kill();
  ASSERT_TRUE(RunUntil([&] { return Part() == "Shot"; }, 9));
  const auto way = [&] {
    const Vector3 gun = crown->coreBody->transform->Position();
    return SpatialMath::Flatten(gun - player->transform->Position());
  };
  // Sets him 6 from the gun on the side where he already stands: from 20 away he is moved 14
  // towards it.
  player->motor->SetPosition(player->transform->Position() + way() - way().Normalized() * 6);
  RunUntil([] { return false; }, 0.8f);  // it turns to him
  Begin("Shot");
  RunUntil(
      [&] {
        // Worked out anew in each frame, so he keeps heading for the gun even if one of them
        // moves.
        player->hub->Move.Send(way().Normalized() * 0.1f);
        return false;
      },
      1.2f);
  // From 6 he has to have come closer than 4.5, or he never ran; below 3 he would be inside.
  EXPECT_GT(way().Magnitude(), 3);
  EXPECT_LT(way().Magnitude(), 4.5f);
}

/// It stood still from one step to the next.
TEST_F(Chandelier, BrakesBeforeItOpensItsPetals) {
  WakeUp();
  Begin("Run");
  const auto speed = [&] { return SpatialMath::Flatten(crown->rigidbody->Velocity()).Magnitude(); };
  ASSERT_TRUE(RunUntil([&] { return speed() > 9; }, 5));
  Begin("Hover");
  Vector3 place = crown->core->Position();
  float before = speed(), hardest = 0;
  RunUntil(
      [&] {
        // Measured by how far the core really moved, not by the velocity that the body reports.
        const Vector3 way = crown->core->Position() - std::exchange(place, crown->core->Position());
        const float now = SpatialMath::Flatten(way).Magnitude() / frame;
        // Frames without movement are left out, such as the first call, which comes before any
        // step. Braking from 9 by less than 2 a frame takes at least five frames.
        if (way != Vector3::Zero) hardest = std::max(hardest, std::exchange(before, now) - now);
        return false;
      },
      1.1f);
  EXPECT_LT(speed(), 0.5f);
  EXPECT_LT(hardest, 2);
}

/// Its turret fired and burnt on.
TEST_F(Chandelier, HarmsNobodyWhileItIsStunned) {
  const auto body = crown->GetComponent<StunnableBody>();
  WakeUp();
  for (const auto& disc : crown->armourBodies) disc->Kill();
  ASSERT_TRUE(RunUntil([&] { return Part() == "Shot"; }, 9));
  // The time is taken once, here, so both uses below ask for a shot since this moment.
  const auto fires = [&, begin = Time::time] { return crown->weapon->lastFireTime > begin; };
  RunUntil([] { return false; }, 1);
  // Comes before the first shot is due, and the watch of 1.1 s covers the stun to its end.
  body->StunFor(1);
  EXPECT_FALSE(RunUntil(fires, 1.1f));
  Begin("Shot");
  EXPECT_TRUE(RunUntil(fires, 2.2f));

  const auto& ray = *crown->GetComponentInChildren<SweepDevice>()->beam;
  Begin("Scythe");
  ASSERT_TRUE(RunUntil([&] { return ray.IsOn(); }, 3));
  body->StunFor(1);
  // Asked without a step in between: the beam has to go out with the call itself.
  EXPECT_FALSE(ray.IsOn());
}

TEST_F(Chandelier, IsHeardToStrikeTheFloorHoweverHighItFlewAndToRise) {
  WakeUp();
  world.Create<SoundEventManager>();
  // Begins to listen after the waking, so its sounds can't be taken for those of the fall.
  SoundCapture sounds;
  const auto isHeard = [&](const char* event) {
    return RunUntil([&] { return std::ranges::count(sounds.Events(), event); }, 4);
  };
  crown->rigidbody->SetPosition(crown->rigidbody->Position() + Vector3::Up * 8);
  for (const auto& disc : crown->armourBodies) disc->Kill();
  ASSERT_TRUE(isHeard("Great_Lands"));
  const float lies = Height();
  // If the sound came while it was still falling, the height would change by more than 0.5 in this
  // time.
  RunUntil([] { return false; }, 0.2f);
  EXPECT_NEAR(Height(), lies, 0.5f);
  EXPECT_TRUE(isHeard("Chandelier_Awakes"));
}

TEST_F(Chandelier, HasNoNumberBetweenItsLives) {
  const auto hud = world.Spawn("hud/hud")->GetComponent<HudManager>();
  const std::string& number = hud->popup->healthText->text;
  WakeUp();
  EXPECT_TRUE(RunUntil([&] { return number == "270 / 270"; }, 2)) << number;
  for (const auto& disc : crown->armourBodies) disc->Kill();
  world.Step();
  EXPECT_EQ(number, "");
  // Stops at the first text that isn't empty, which must already be the full number of the second
  // life and not one on its way up.
  EXPECT_TRUE(RunUntil([&] { return !number.empty(); }, 9));
  EXPECT_EQ(number, "320 / 320");
}

/// Below its burning paint one sees the dark pieces that it then bursts into, where they are.
TEST_F(Chandelier, BurnsDownToItsWreck) {
  const auto dark = Resources::Load<Material>("enemies/husk");
  const auto pieces = [&] {
    std::vector<Vector3> middles;
    for (const auto& renderer : Object::FindObjectsOfType<MeshRenderer>())
      if (renderer->enabled() && renderer->sharedMaterial() == dark)
        middles.push_back(renderer->bounds().center);
    return middles;
  };
  WakeUp();
  crown->Die();
  std::vector<Vector3> before, after;
  const auto bursts = [&] {
    // Called in each frame, it keeps two pictures: when the hull's renderer goes out, one holds
    // the pieces of that frame and the other those of the frame before.
    before = std::exchange(after, pieces());
    return !crown->core->GetComponentInChildren<MeshRenderer>()->enabled();
  };
  ASSERT_TRUE(RunUntil(bursts, 6));
  ASSERT_EQ(after.size(), 8u);
  for (const Vector3& piece : after) {
    // Stays at 100 if there were no pieces before, and the check then fails.
    float nearest = 100;
    for (const Vector3& place : before)
      nearest = std::min(nearest, Vector3::Distance(piece, place));
    EXPECT_LT(nearest, 0.5f);
  }
}

TEST(SteeringArena, OffersEachPointOnceARound) {
  World world;
  const auto arena = world.Create<SteeringArena>();
  for (const float x : {0.f, 4.f, 20.f, 30.f})
    arena->points.push_back(world.Create("Point", {x, 0, 0})->transform);
  world.Step();
  // Only the points at 20 and 30 are at least 10 away.
  EXPECT_GE(arena->PickPoint({}, 10)->Position().x, 20);
  std::set<Ref<Transform>> round;
  // The first pick has used one of the four; these three finish the round, so they must differ
  // although none keeps the distance asked for.
  for (int i = 0; i < 3; ++i) round.insert(arena->PickPoint({}, 100));  // none is so far away
  EXPECT_EQ(round.size(), 3u);
  // A new round offers the full four again.
  for (int i = 0; i < 4; ++i) round.insert(arena->PickPoint({}, 0));
  EXPECT_EQ(round.size(), 4u);
}

}  // namespace
}  // namespace halvorn
