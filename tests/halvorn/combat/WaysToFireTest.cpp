/*
 * Puts the player's weapons through a simulated world and checks what they do to targets, walls,
 * sounds, effects and the player himself. A test usually takes a weapon, sets up targets or boxes,
 * aims, fires, lets time pass and then compares health, position or the objects left behind. Time
 * passes in calls such as Run, Step and Fire, so the order and length of these calls is part of
 * what is tested. A press made with SetAction lasts until it is set to 0, while Fire takes the
 * length of the press. Bounds are mostly ranges, wide enough for frame timing but too narrow for
 * one hit too many.
 */
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/BeamWeaponEffect.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/combat/projectiles/FadingObjectRegistry.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/effects/PooledParticleDespawner.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "tests/halvorn/combat/ShootingRange.h"

namespace halvorn {
namespace {

/// The weapons themselves, on a floor with things that they are for.
class WayToFire : public ShootingRange {
 protected:
  // Looks at what was posted during the life of the given capture, so where the capture is made
  // decides which shots count.
  static bool IsArmourHeard(const SoundCapture& sounds) {
    return std::ranges::count(sounds.Events(), "Armour_Holds") > 0;
  }
};

/// Else a run would go another way for who has switched the shaking off.
TEST_F(WayToFire, LeavesTheSameChanceHoweverTheViewShakes) {
  world.Create<SaveFiles>();
  world.Create<SaveManager>();
  Take("weapons/finch");
  std::vector<float> chances;
  for (const bool shakes : {true, false}) {
    SaveManager::Instance()->options.cameraShake = shakes;
    // Both rounds start from the same seed, so the value drawn after the shot shows whether the
    // shot used up a different number of draws. One extra draw for the shaking would shift the
    // sequence and the two values would part.
    Random::InitState(1);
    Fire(0.1f);
    chances.push_back(Random::value());
    world.Run(1);
  }
  EXPECT_EQ(chances[0], chances[1]);
}

// The first shot after a second's rest sets the measure. Three more, 0.3 s apart, must stay below
// a tenth of it, and another second of rest must bring back exactly the first brightness.
TEST_F(WayToFire, LightsThePlaceInFullOnlyAfterARest) {
  const auto hand = Take("weapons/finch");
  // Fires for a single frame and reads the lights at once, before a flash has time to fade. The
  // brightest light under the muzzle counts, however many there are.
  const auto shoot = [&] {
    Fire(1 / 60.f);
    float brightest = 0;
    for (const auto& light : hand->muzzlePoint->GetComponentsInChildren<Light>())
      brightest = std::max(brightest, light->intensity);
    return brightest;
  };
  world.Run(1);
  const float first = shoot();
  EXPECT_GT(first, 1);
  for (int shot = 0; shot < 3; ++shot) {
    world.Run(0.3f);
    EXPECT_LT(shoot(), first / 10);
  }
  world.Run(1);
  EXPECT_FLOAT_EQ(shoot(), first);
}

// A bonus of 0.25 is expected to shorten the wait between shots to 0.75 of itself, which gives 1 /
// 0.75 = 1.33 times as many shots. The tolerance of 0.06 allows for waits that end between two
// frames.
TEST_F(WayToFire, FiresAThirdFasterWithAWoodpecker) {
  // Otherwise the count over 20 seconds would measure how fast ammunition comes back and not the
  // rate of fire.
  CheatCommands::infiniteAmmo = true;
  for (const std::string_view weapon : {"weapons/finch", "weapons/jay"}) {
    const auto hand = Take(weapon);
    std::vector<float> shots;
    for (const float bonus : {0.f, 0.25f}) {
      player->body->fireRateBonus = bonus;
      world.Run(1);
      // Each bonus gets its own counter at the back of the list: shots[0] without the bonus,
      // shots[1] with it.
      shots.push_back(0);
      for (int frame = 0; frame < 20 * 60; ++frame) {
        const float last = hand->lastFireTime;
        // Presses on every second frame, so a weapon that wants a new press for each shot is never
        // held up by the finger.
        InputEvents::SetAction("Fire1", frame % 2);
        world.Step();
        // A shot is recognised by the changed time of firing, since ammunition does not tell while
        // it is infinite.
        if (hand->lastFireTime != last) ++shots.back();
      }
      InputEvents::SetAction("Fire1", 0);
    }
    EXPECT_NEAR(shots[1] / shots[0], 1.33f, 0.06f) << weapon;
  }
}

// The wall is only 0.05 thick, at z = 9.9, between a target at 9 and one at 10.6. Whatever moves
// far in one step could skip it, hence the different speeds of time.
TEST_F(WayToFire, ReachesNobodyBehindAThinWallAtAnySpeedOfTime) {
  LogCapture log;
  Box({0, 2, 9.9f}, {8, 6, 0.05f});
  for (const float scale : {1.f, 0.2f})
    for (const std::string_view weapon : {"weapons/hoopoe", "weapons/heron", "weapons/starling"}) {
      SCOPED_TRACE(std::string(weapon) + (scale < 1 ? " in slow motion" : ""));
      TimeScaleUtility::SetTimeScale(scale);
      Take(weapon);
      // Durations are divided by the scale: 0.5 becomes 0.5 / 0.2 = 2.5 at a fifth of the speed.
      world.Run(0.5f / scale);
      const auto near = Target({0, 1.5f, 9}, 100), hidden = Target({0, 1.5f, 10.6f}, 100);
      Aim({0, 1.5f, 9});
      Fire(0.45f / scale);
      world.Run(1.5f / scale);
      EXPECT_LT(near->health, 98);
      // The upper bound of 98 proves that the weapon hits at all, without which the untouched
      // target behind the wall would mean nothing. The lower bound of 70 catches damage that piles
      // up.
      EXPECT_GT(near->health, 70);
      EXPECT_EQ(hidden->health, 100);
      InputEvents::SetAction("Fire1");
      world.Run(0.1f / scale);
      // The near target vanishes in the middle of the burst, so shots already on their way to it
      // fly on towards the wall and the hidden target.
      Object::Destroy(near->gameObject);
      world.Run(0.3f / scale);
      InputEvents::SetAction("Fire1", 0);
      world.Run(2 / scale);
      EXPECT_EQ(hidden->health, 100);
      Object::Destroy(hidden->gameObject);
    }
  EXPECT_EQ(log.Count(LogLevel::Error), 0);
}

TEST_F(WayToFire, PushesAsHardInSlowMotion) {
  const auto prefab = GameObject::CreatePrefab("Blast");
  // Without damage the crate stays whole and only the push is measured.
  prefab->AddComponent<Explosion>()->damage = 0;
  std::vector<float> speeds;
  for (const float scale : {1.f, 0.2f}) {
    TimeScaleUtility::SetTimeScale(scale);
    const auto crate = Crate({0, 0.6f, 12});
    world.Run(1);
    Object::Instantiate(prefab, Vector3(0, 0.6f, 10), Quaternion::Identity);
    // Waits at most ten steps for the push to show and stops at the first step with a speed of 1
    // or more, so that the speed is read before the crate has slid or fallen for long.
    for (int i = 0; i < 10 && crate->Velocity().Magnitude() < 1; ++i) world.Step();
    speeds.push_back(crate->Velocity().Magnitude());
    Object::Destroy(crate->gameObject);
    // Lets the destruction take effect before the next round puts a crate in the same place.
    world.Step();
  }
  EXPECT_GT(speeds[0], 3);
  EXPECT_NEAR(speeds[0], speeds[1], 0.2f * speeds[0]);
}

TEST_F(WayToFire, SpringsBackAsFarInSlowMotion) {
  Take("weapons/shrike");
  for (const float scale : {1.f, 0.2f}) {
    TimeScaleUtility::SetTimeScale(scale);
    player->motor->SetPosition({0, 0.1f, 0});
    const auto horn = world.Spawn("props/horn", {0, 0.1f, 3.2f});
    world.Run(1);
    Fire(0.1f);
    world.Run(2 / scale);
    EXPECT_NEAR(Position().z, -5.3f, 0.6f) << scale;
    // Removed at once, because the next round spawns its horn in the same place with no step in
    // between.
    Object::DestroyImmediate(horn);
  }
}

// One touch costs 6: 20 becomes 14, where a second touch in the same lunge would leave 8.
TEST_F(WayToFire, HurtsByTouchOnceAndNotThroughAWall) {
  const auto hand = Take("weapons/shrike");
  const auto near = Target({0, 1.4f, 2.2f}, 20);
  Aim({0, 1.4f, 5});
  Fire(0.05f);
  world.Run(0.3f);
  EXPECT_EQ(near->health, 14);
  Object::Destroy(near->gameObject);
  world.Run(0.5f);

  // Measured from where he stands now, since the first lunge has carried him forward.
  const float wall = Position().z + 0.9f;
  Box({0, 2, wall}, {6, 4, 0.05f});
  const auto hidden = Target({0, 1.4f, wall + 0.6f});
  Fire(0.05f);
  world.Run(0.3f);
  EXPECT_EQ(hidden->health, 10);
  // The hidden target would also be unhurt if the weapon had not been ready. This makes sure that
  // it did fire, about 0.35 s ago.
  EXPECT_GT(hand->lastFireTime, Time::time - 0.5f);
}

// The rail reaches up to 1.2 and the target's middle lies at 1.4, so the blade has to pass over
// it. One touch of 6 leaves 4 of 10.
TEST_F(WayToFire, HurtsByTouchOverARail) {
  Box({0, 0.6f, 0.8f}, {9, 1.2f, 0.2f});
  Take("weapons/shrike");
  const auto behind = Target({0, 1.4f, 2.2f});
  Aim({0, 1.4f, 5});
  Fire(0.05f);
  world.Run(0.3f);
  EXPECT_EQ(behind->health, 4);
}

// A positive pitch looks down. Steeply down, level or slightly up, the way forward has to be 4.2,
// give or take 0.3, so the leap must not shrink with the slope of his look.
TEST_F(WayToFire, LeapsAsFarAlongTheGroundWhereverHeLooks) {
  Take("weapons/shrike");
  for (const float pitch : {45.f, 0.f, -5.f}) {
    player->cameraRig->SnapRotation({pitch, 0});
    const float before = Position().z;
    Fire(0.05f);
    world.Run(1);
    EXPECT_NEAR(Position().z - before, 4.2f, 0.3f) << pitch;
  }
}

// He has already fallen for half a second when he leaps, and may then lose less than 0.6 of
// height.
TEST_F(WayToFire, LeapsOutOfAFallOnAnyScreen) {
  Take("weapons/shrike");
  for (const int rate : {30, 60, 144, 240}) {
    player->motor->SetPosition({0, 8, 0});
    world.Run(0.5f);
    const float height = Position().y;
    InputEvents::SetAction("Fire1");
    // Covers about a quarter of a second at each frame rate: 7 steps at 30 frames a second, since
    // the division drops the rest, and 60 steps at 240.
    for (int frame = 0; frame < rate / 4; ++frame) world.Step(1.f / rate);
    InputEvents::SetAction("Fire1", 0);
    EXPECT_LT(height - Position().y, 0.6f) << rate << " frames a second";
    world.Run(1.5f);
  }
}

TEST_F(WayToFire, GoesIntoTheFloorOnceHoweverLongItIsHeldThere) {
  Take("weapons/shrike");
  // Takes the effect under the player as the sign of a strike. It has to go away by itself for the
  // second check to hold.
  const auto isHeard = [&] {
    return bool(player->GetComponentInChildren<PooledParticleDespawner>());
  };
  // The second round lays a moving kind of ground under him, a kinematic body on the platform
  // layer, which must behave like the plain floor.
  for (const bool isLift : {false, true}) {
    if (isLift) {
      const auto lift = Box(Position() + Vector3::Down * 0.1f, {20, 0.3f, 20})->gameObject;
      lift->layer = Layer::Platform;
      lift->AddComponent<Rigidbody>()->SetKinematic(true);
    }
    player->cameraRig->SnapRotation({40, 0});
    InputEvents::SetAction("Fire1");
    world.Run(0.1f);
    EXPECT_TRUE(isHeard());
    world.Run(1.5f);
    EXPECT_FALSE(isHeard()) << "it lies there";
    // Looking up takes the blade out of the floor while the button stays down, so the next round
    // strikes anew without a new press.
    player->cameraRig->SnapRotation({-20, 0});
    world.Run(0.5f);
  }
  InputEvents::SetAction("Fire1", 0);
}

TEST_F(WayToFire, CutsAllThatStandsThere) {
  Take("weapons/shrike");
  const auto room = world.Create("Room");
  const Ref<DamageableBody> crates[] = {Target({-0.55f, 1.4f, 2.2f}), Target({0.55f, 1.4f, 2.2f})};
  // Both crates hang under one parent. If hits were told apart by the topmost object, the second
  // crate would pass for one already struck.
  for (const auto& crate : crates) crate->transform->SetParent(room->transform);
  Aim({0, 1.4f, 5});
  Fire(0.05f);
  world.Run(0.3f);
  for (const auto& crate : crates) EXPECT_EQ(crate->health, 4);
}

// Holds one hand's blade out, lets the other hand strike and let go, and then sets a target in
// front of him. Both orders of hands are tried.
TEST_F(WayToFire, HoldsABladeOutWhenTheOtherHandLetsGo) {
  for (const int hand : {0, 1})
    player->GetEquipSlot(hand)->Equip(Resources::Load<WeaponItem>("weapons/shrike"));
  world.Step();
  for (const auto& [kept, other] : {std::pair("Fire1", "Fire2"), {"Fire2", "Fire1"}}) {
    InputEvents::SetAction(kept);
    world.Run(0.1f);
    Fire(0.1f, other);
    world.Run(0.5f);
    // Set up only after the other blade's strike is over, so only a blade that is still held out
    // can hurt it.
    const auto late = Target(Position() + Vector3(0, 1.4f, 1.8f));
    world.Run(0.1f);
    EXPECT_LT(late->health, late->maxHealth) << kept;
    InputEvents::SetAction(kept, 0);
    Object::Destroy(late->gameObject);
    world.Run(0.7f);
  }
}

// The crates stand 1.3 to either side at a distance of 6, about 12 degrees off the line of aim, so
// a straight shot would pass between them. Better accuracy must not narrow the fan so far that it
// misses them.
TEST_F(WayToFire, SweepsARoomWithAFan) {
  Take("weapons/lyrebird");
  const Ref<DamageableBody> crates[] = {Target({-1.3f, 1.4f, 6}), Target({1.3f, 1.4f, 6})};
  Aim({0, 1.4f, 10});
  for (const float aimsBetter : {0.f, 0.5f}) {  // with a Kestrel
    player->body->accuracyBonus = aimsBetter;
    for (const auto& crate : crates) crate->health = crate->maxHealth;
    Fire(1.5f);
    for (const auto& crate : crates) EXPECT_LT(crate->health, crate->maxHealth) << aimsBetter;
    world.Run(3);
  }
}

TEST_F(WayToFire, SlowsHisLookNoLongerThanHeHoldsIt) {
  // This is a reference and follows the live setting, while the next line keeps a copy of the
  // value from before the weapon was taken.
  const Vector2& look = player->inputHandler->lookSensitivity;
  const Vector2 free = look;
  Take("weapons/lyrebird");
  InputEvents::SetAction("Fire1");
  world.Run(0.2f);
  EXPECT_LT(look.x, free.x);
  // Changes the weapon with the button still down: the slowing has to end with the weapon and not
  // wait for the release.
  Take("weapons/finch");
  EXPECT_EQ(look.x, free.x);
}

TEST_F(WayToFire, SparklesAsLongAsItFires) {
  const std::pair<const char*, const char*> sparkling[] = {
      {"weapons/lyrebird", "Sparks"}, {"weapons/hoopoe", "Embers"}, {"weapons/shrike", "Edge"}};
  for (const auto& [weapon, name] : sparkling) {
    const auto hand = Take(weapon);
    const auto sparks = GameObject::Find(Text(name, "(Clone)"))->GetComponent<ParticleSystem>();
    // The effect exists as soon as the weapon is in hand, but has to be silent until it fires.
    EXPECT_EQ(sparks->particleCount(), 0) << weapon;
    Fire(0.5f);
    EXPECT_GT(sparks->particleCount(), 2) << weapon;
    world.Run(0.4f);
    EXPECT_EQ(sparks->particleCount(), 0) << weapon;
    // The dry case makes sense only for a weapon that shows ammunition.
    if (!hand->HeldWeapon()->ShowsAmmo()) continue;
    hand->SetAmmo(1);
    // One unit of ammunition is gone well before the 0.7 s are over, which leaves time for the
    // last particles to die although the button is still down.
    Fire(0.7f);
    EXPECT_EQ(sparks->particleCount(), 0) << weapon << " is dry";
  }
}

// Runs each pair of keys in both orders, one step apart. The distance with the movement key first
// is the measure, and firing first may change it by 0.7 at most.
TEST_F(WayToFire, TakesNothingFromAJumpOrADashWhicheverFingerIsFirst) {
  struct Case {
    const char *weapon, *key;
    float pitch;
    Vector3 way;  ///< what counts
  };
  for (const Case& it : {Case{"weapons/flock", "Jump", 60, Vector3::Up},
                         Case{"weapons/flock", "Dash", 60, Vector3::Forward},
                         Case{"weapons/lark", "Dash", 0, Vector3::Up},
                         Case{"weapons/shrike", "Dash", 0, Vector3::Forward}}) {
    const auto goes = [&](const char* first, const char* second) {
      Take(it.weapon);
      // Starting from the origin makes the position itself the distance covered, so the product
      // with the way that counts needs no starting point.
      player->motor->SetPosition({});
      player->cameraRig->SnapRotation({it.pitch, 0});
      world.Run(1);
      InputEvents::SetAction(first);
      world.Step();
      InputEvents::SetAction(second);
      world.Run(0.5f);
      InputEvents::SetAction(first, 0);
      InputEvents::SetAction(second, 0);
      const float gone = Vector3::Dot(Position(), it.way);
      world.Run(1);
      return gone;
    };
    const float usual = goes(it.key, "Fire1");
    EXPECT_GT(usual, 2.5f) << it.weapon;
    EXPECT_NEAR(goes("Fire1", it.key), usual, 0.7f) << it.weapon;
  }
}

TEST_F(WayToFire, ThrowsHimUpWithItsLastShotToo) {
  for (const char* weapon : {"weapons/lark", "weapons/flock"}) {
    const auto hand = Take(weapon);
    Aim(Position() + Vector3(0, 0, 0.1f));  // at his feet
    // Spends all but the last shot, waiting out the weapon's interval each time, since a press
    // that comes too early would fire nothing.
    while (hand->ammo > 1) {
      Fire(0.02f);
      world.Run(hand->HeldWeapon()->fireInterval);
    }
    const float height = Position().y;
    Fire(0.02f);
    // Proves that the throw measured next comes from the shot that empties the weapon.
    EXPECT_EQ(hand->ammo, 0);
    EXPECT_GT(Highest(1), height + 0.5f) << weapon;
  }
}

// After falling for 1.2 s he must still rise more than 3 above the point where he fired. A throw
// merely added to his fall would be eaten up by it.
TEST_F(WayToFire, ThrowsHimUpHoweverFastHeFalls) {
  Take("weapons/lark");
  player->motor->SetPosition({0, 30, 0});
  world.Run(1.2f);
  const float height = Position().y;
  Fire(0.05f);
  EXPECT_GT(Highest(0.5f), height + 3);
}

/// Or whoever hardly ever comes down would have three shots in all.
TEST_F(WayToFire, BreathesInTheAirUnderAKiteOnly) {
  for (const char* tool : {"characters/Jets", "characters/Kite"}) {
    player->SetTool(Resources::Load<PlayerModifierAsset>(tool));
    const auto hand = Take("weapons/lark");
    player->motor->SetPosition({0, 20, 0});
    hand->SetAmmo(0);
    world.Run(1);
    // If he had landed, the ground could have refilled the weapon and the test would say nothing
    // about the tool.
    ASSERT_FALSE(player->motor->Grounded());
    // Compared as a string_view, because comparing two char pointers would compare addresses and
    // not text.
    EXPECT_EQ(hand->ammo > 0, tool == std::string_view("characters/Kite")) << tool;
  }
}

TEST_F(WayToFire, LeavesSeedsThatHurtWhoTreadsOnThem) {
  Take("weapons/lark");
  player->motor->SetPosition({0, 0.1f, 0});
  Aim({0, 0, 7});
  Fire(0.02f);
  world.Run(1.5f);
  const auto seeds = Object::FindObjectsOfType<Projectile>();
  ASSERT_EQ(seeds.size(), 7u);
  Vector3 middle;
  for (const auto& seed : seeds) {
    EXPECT_LT(seed->transform->Position().y, 0.3f);
    // Adds up sevenths of the seven positions, which gives their average, the place where the
    // target is set down afterwards.
    middle += seed->transform->Position() / 7;
  }
  const auto feet = Target({middle.x, 0.5f, middle.z}, 100, Layer::Actor);
  world.Run(0.5f);
  const float left = feet->health;
  EXPECT_LT(left, 100);
  // Seven seeds at no more than 1.7 each take at most 11.9, so more than 88.1 must be left. Seeds
  // that hurt again and again would go below that.
  EXPECT_GT(left, 100 - 7 * 1.7f) << "each once";
  world.Run(0.5f);
  // Standing on for another half second must cost nothing more.
  EXPECT_EQ(feet->health, left);
}

TEST_F(WayToFire, LeavesSeedsThatGoWithTheGround) {
  Take("weapons/lark");
  const auto lift = Box({0, 1, 9}, {12, 0.5f, 12});
  lift->gameObject->layer = Layer::Platform;
  Aim({0, 1.3f, 8});
  Fire(0.02f);
  for (int frame = 0; frame < 120; ++frame) {
    // Over 120 frames the lift goes 2.4 sideways and 1.2 up, far enough for seeds that stay behind
    // to be noticed.
    lift->transform->SetPosition(lift->transform->Position() + Vector3(0.02f, 0.01f, 0));
    world.Step();
  }
  float above = 0;
  for (const auto& seed : Object::FindObjectsOfType<Projectile>())
    above += std::fabs(seed->transform->Position().y - lift->transform->Position().y - 0.3f) < 0.2f;
  EXPECT_EQ(above, 7);
}

TEST_F(WayToFire, LeavesHisHandAheadOfWhoRuns) {
  Take("weapons/heron");
  InputEvents::SetAction("MoveY");
  world.Run(1);
  Fire(0.02f);
  const auto shot = Object::FindObjectsOfType<Projectile>().at(0);
  const Transform& eye = *player->cameraRig->transform;
  // Starts at 1 and can only go down, so the check at the end fails if the shot comes within 0.6
  // of the eye in a single one of the 30 frames.
  float nearest = 1;
  for (int frame = 0; frame < 30; ++frame) {
    world.Step();
    nearest = std::min(nearest, shot->transform->Position().z - eye.Position().z);
  }
  EXPECT_GT(nearest, 0.6f);
}

/// It swelled in his eye, and he saw nothing of it.
TEST_F(WayToFire, RipensOnTheWeaponAlsoBeforeAWall) {
  Take("weapons/heron");
  // The wall's face is at z = 1.5, close enough to tempt a shot back towards the eye.
  Box({0, 2, 2}, {10, 4, 1});
  Fire(0.1f);
  const auto shot = Object::FindObjectsOfType<Projectile>().at(0)->transform;
  EXPECT_GT(shot->Position().z - player->cameraRig->transform->Position().z, 0.6f);
}

// He runs and dashes at the wall right after firing, so that his own movement could carry the
// young shot through it to the victim at z = 8.
TEST_F(WayToFire, CarriesNoShotThroughAWall) {
  Box({0, 2, 4}, {10, 4, 0.3f});
  Take("weapons/heron");
  const auto victim = Target({0, 1.5f, 8}, 100);
  Aim({0, 1.6f, 30});
  Walk(0.2f);
  InputEvents::SetAction("MoveY");
  Fire(0.05f);
  Hold("Dash", 0.05f);
  world.Run(2);
  InputEvents::SetAction("MoveY", 0);
  EXPECT_GT(Position().z, 3) << "he stands against it";
  EXPECT_EQ(victim->health, 100);
}

// First he jumps with the fan held out below him and must fall past it. Then a shot is on its way
// for about 0.35 s before Fire2 goes down, and must still reach the victim at 40.
TEST_F(WayToFire, HoldsOutAFanThatIsNeitherGroundNorTarget) {
  player->GetEquipSlot(1)->Equip(Resources::Load<WeaponItem>("weapons/peacock"));
  Aim({0, 0, 1.8f});
  InputEvents::SetAction("Fire2");
  Hold("Jump", 0.1f);
  int frames = 0;
  for (; !player->motor->Grounded() && frames < 90; ++frames) world.Step();
  // Landing on his own fan would end the jump early. The limit of 90 frames keeps the loop from
  // running for ever.
  EXPECT_GT(frames, 25) << "he lands on the floor only";
  InputEvents::SetAction("Fire2", 0);
  world.Run(5);

  Take("weapons/kingfisher");
  const auto victim = Target({0, 1.5f, 40}, 100);
  Aim(victim->transform->Position());
  Fire(0.05f);
  world.Run(0.3f);
  Hold("Fire2", 2);
  EXPECT_LT(victim->health, 100);
}

TEST_F(WayToFire, ThrowsShotsBackAtWhoFiredThem) {
  Take("weapons/peacock");
  CheatCommands::infiniteAmmo = true;
  const auto gunner =
      world.Spawn("enemies/gunner/gunner", {0, 0, 14}, Quaternion::Euler({0, 180, 0}))
          ->GetComponentInChildren<DamageableBody>();
  Aim({0, 3, 14});  // a mirror would send them over it
  InputEvents::SetAction("Fire1");
  world.Run(5);
  // More than 3 * 0.75 = 2.25 must be lost.
  EXPECT_LT(gunner->health, gunner->maxHealth - 3 * 0.75f) << "harder than they came";
  EXPECT_EQ(player->HealthFraction(), 1);
  InputEvents::SetAction("Fire1", 0);
  world.Run(5);
  // The counterproof: with the fan gone the gunner does hurt him, so it was the fan that kept him
  // whole before.
  EXPECT_LT(player->HealthFraction(), 1);
}

TEST_F(WayToFire, BurstsInNobodysHandsHoweverOftenHeClicks) {
  for (const std::string_view weapon : {"weapons/kingfisher", "weapons/stork"})
    for (const float scale : {1.f, 0.2f}) {
      SCOPED_TRACE(std::string(weapon) + (scale < 1 ? " in slow motion" : ""));
      Take(weapon);
      Aim({0, 1.5f, 40});
      TimeScaleUtility::SetTimeScale(scale);
      for (int click = 0; click < 12; ++click) {
        Fire(0.05f * scale);
        world.Run(0.06f * scale);
      }
      // Back to normal speed, so that whatever is still in the air has a full second to go off
      // near him.
      TimeScaleUtility::SetTimeScale(1);
      world.Run(1);
      EXPECT_EQ(player->HealthFraction(), 1);
    }
}

TEST_F(WayToFire, PoursNoLongerForWhoOnlyTaps) {
  const auto hand = Take("weapons/peacock");
  // Counts the frames in which the model is visible during four seconds, about 240 frames. Full
  // ammunition at the start and five seconds of rest at the end keep the runs alike.
  const auto shownFor = [&](float held, float between) {
    hand->SetAmmo(hand->maxAmmo);
    int frames = 0;
    for (float time = 0; time < 4; time += 1 / 60.f) {
      // With 10 and 0 the condition always holds, which is a steady press. With 0.05 and 0.07 the
      // button is down for the first 0.05 of every 0.12 s.
      InputEvents::SetAction("Fire1", std::fmod(time, held + between) < held);
      world.Step();
      frames += hand->IsModelVisible();
    }
    InputEvents::SetAction("Fire1", 0);
    world.Run(5);
    return frames;
  };
  const int held = shownFor(10, 0);
  EXPECT_GT(held, 130);
  EXPECT_LT(shownFor(0.05f, 0.07f), held * 1.1f);
}

TEST_F(WayToFire, FoldsUpAFanThatStopsNothingAnyMore) {
  const auto hand = Take("weapons/peacock");
  Fire(0.5f);
  while (hand->IsModelVisible()) world.Step();
  const auto fan = GameObject::Find("Feathers fold up");
  ASSERT_TRUE(fan);
  // When the model disappears, the folding fan must take over at nearly full size. It is below
  // half after 0.08 s and gone after 0.16 s.
  EXPECT_GT(fan->transform->LossyScale().x, 0.9f);
  world.Run(0.08f);
  EXPECT_LT(fan->transform->LossyScale().x, 0.5f);
  world.Run(0.08f);
  EXPECT_FALSE(fan);
}

/// Whatever he strikes it with.
TEST_F(WayToFire, LetsHimHearWhenArmourHolds) {
  world.Create<SoundEventManager>();
  // With 1000 health the machine outlives all the weapons, so no round is spoilt by its death.
  const auto machine = Target({0, 1.6f, 2}, 1000, Layer::Actor);
  machine->gameObject->AddComponent<StunnableBody>()->kind = BodyKind::Machine;
  for (const char* weapon : {"finch", "falcon", "hoopoe", "shrike", "ibis", "swallow", "stork"}) {
    Take(Text("weapons/", weapon));
    world.Run(0.5f);
    // The vulnerable round comes first and must not post the sound. Otherwise a weapon that posts
    // it at every hit would pass.
    for (const bool holds : {false, true}) {
      machine->invulnerable = holds;
      Aim(machine->transform->Position());
      // Made after aiming, so that it hears this round's shots only. The two seconds at the end
      // let late hits die away before the next capture.
      SoundCapture sounds;
      Fire(0.5f);
      Fire(0.1f);  // the stork's bundle opens
      EXPECT_EQ(IsArmourHeard(sounds), holds) << weapon;
      world.Run(2);
    }
  }
}

/// Also of things that something keeps whole.
TEST_F(WayToFire, LetsHimHearWhatCantBeBrokenYet) {
  world.Create<SoundEventManager>();
  for (const auto& [thing, holds] :
       {std::pair{"bell", false}, {"lock", true}, {"coffer", true}, {"crate", false}})
    for (const char* weapon : {"finch", "oxpecker", "swallow"}) {
      const auto item = world.Spawn(Text("props/", thing), {0, 0, 8});
      Take(Text("weapons/", weapon));
      world.Run(0.5f);
      Aim(item->GetComponentInChildren<DamageableBody>()->transform->Position());
      SoundCapture sounds;
      Fire(0.1f);
      world.Run(0.4f);
      EXPECT_EQ(IsArmourHeard(sounds), holds) << thing << ", " << weapon;
      Object::Destroy(item);
    }
  Take("weapons/pelican");
  const auto lock = world.Spawn("props/lock", {0, 0, 14});
  // He needs something in his hand, since this weapon throws what it has seized.
  ASSERT_TRUE(Seize(*Crate({0, 0.6f, 6}))->IsHeld());
  world.Run(1);
  Aim(lock->GetComponentInChildren<DamageableBody>()->transform->Position());
  SoundCapture sounds;
  Fire(0.1f);
  world.Run(1);
  EXPECT_TRUE(IsArmourHeard(sounds)) << "what he throws";
  EXPECT_EQ(std::ranges::count(sounds.Events(), "Foe_Beaten"), 0) << "only his crate broke";
}

/// There it has nobody to find.
TEST_F(WayToFire, SendsAllItsBirdsAtTheThingHeAimsAt) {
  for (const float distance : {8.f, 25.f}) {
    const auto bell = world.Spawn("props/bell", {0, 0, distance});
    const auto body = bell->GetComponentInChildren<DamageableBody>();
    // Gives the bell room for all the hits, so that the damage can be counted.
    body->health = body->maxHealth = 100;
    Take("weapons/starling");
    world.Run(0.5f);
    Aim(body->transform->Position());
    Fire(0.1f);
    world.Run(2.5f);
    // Nine birds at 1.4 each take 12.6 and leave 87.4. A margin of 3 forgives two that miss, which
    // is 2.8, but not three, which is 4.2.
    EXPECT_NEAR(body->health, 100 - 9 * 1.4f, 3) << distance;
    Object::Destroy(bell);
  }
}

// Follows the sound by its events and compares it in each frame with whether a beam exists. Of 420
// frames fewer than 12 may disagree, which leaves a few for each start and stop.
TEST_F(WayToFire, IsHeardWheneverItPours) {
  world.Create<SoundEventManager>();
  Take("weapons/hoopoe");
  SoundCapture sounds;
  InputEvents::SetAction("Fire1");
  bool isHeard = false;
  int wrong = 0;
  for (int frame = 0; frame < 60 * 7; ++frame) {  // it runs dry three times
    world.Step();
    for (const auto& post : sounds.Posts())
      if (post.event.starts_with("Hoopoe")) isHeard = post.event == "Hoopoe_Fire";
    // Each frame looks at its own events only. Without this the old ones would be read again each
    // time.
    sounds.Clear();
    wrong += isHeard != bool(Object::FindObjectOfType<BeamWeaponEffect>());
  }
  EXPECT_LT(wrong, 12);
}

/// What is left of a shot is none.
TEST_F(WayToFire, HangsItsBeaksOpenWhileItIsDry) {
  for (const float ammo : {1.f, 1.5f, 2.f}) {
    const auto hand = Take("weapons/flock");
    hand->SetAmmo(0);
    world.Run(2);  // taken up dry, they are shut when it gets ready
    hand->SetAmmo(ammo);
    Fire(0.02f);
    world.Run(0.6f);
    const auto jaw = player->GetComponentInChildren<ItemViewModel>()->transform->Find("Left jaw");
    // The shot takes one: 1 leaves nothing and 1.5 leaves half a shot, so the beaks hang open. 2
    // leaves a whole shot and they stay shut.
    EXPECT_EQ(jaw->LocalEulerAngles().x > 20, ammo < 2) << ammo;
    world.Run(2);
    EXPECT_LT(jaw->LocalEulerAngles().x, 1) << "it is ready again";
  }
}

TEST_F(WayToFire, MayLeaveSeveralBarrelsThroughOneMuzzle) {
  const auto hand = Take("weapons/flock");
  const auto model = player->GetComponentInChildren<ItemViewModel>();
  // Cuts both lists to one entry while the weapon still fires its barrels in turn, so the second
  // shot has to find its way back to the one muzzle that is left.
  model->muzzles.resize(1);
  model->muzzleEffects.resize(1);
  const float before = hand->ammo;
  Fire(0.02f);
  world.Run(0.8f);
  Fire(0.02f);
  EXPECT_EQ(hand->ammo, before - 2);
}

TEST_F(WayToFire, FlashesNoMoreOftenThanItMayThroughAnyMuzzle) {
  // Works on a copy, so the longer interval does not stick to the loaded weapon.
  const auto weapon = Object::Instantiate(Resources::Load<WeaponItem>("weapons/flock"));
  weapon->muzzleEffectInterval = 3;
  player->GetEquipSlot(0)->Equip(weapon);
  world.Run(1);
  const auto model = player->GetComponentInChildren<ItemViewModel>();
  const auto before = model->GetComponentsInChildren<PooledParticleDespawner>().size();
  // The three shots fall within about 1.7 s, well inside the interval of 3, so only the first may
  // flash. The second count also needs that first effect to be gone after 0.8 s.
  for (const int flashes : {1, 0, 0}) {
    Fire(0.02f);
    EXPECT_EQ(model->GetComponentsInChildren<PooledParticleDespawner>().size(), before + flashes);
    world.Run(0.8f);
  }
}

TEST_F(WayToFire, HitsAtOnce) {
  const auto hand = Take("weapons/falcon");
  const auto far = Target({0, 1.5f, 90}, 20);
  Aim({0, 1.5f, 90});
  Fire(0.02f);
  // A single step for 90 metres: a bullet that has to fly there would not have arrived.
  world.Step();
  EXPECT_EQ(far->health, 20 - hand->HeldWeapon()->damage);
}

/// By that bell he knows that he has hurt somebody.
TEST_F(WayToFire, RingsOnWhatItHurtsAndOnNothingElse) {
  // Looks through all sound sources for a whole second of frames, because the hit may come late
  // and the sound may be short. This also moves the world on.
  const auto rings = [&] {
    int count = 0;
    for (int frame = 0; frame < 60; ++frame) {
      world.Step();
      for (const auto& source : Object::FindObjectsOfType<AudioSource>())
        count += source->isPlaying() && source->clip && source->clip->Name() == "struck";
    }
    return count;
  };
  // Stops the shots that have no target, and must not ring when it is struck.
  Box({0, 2, 12}, {8, 4, 1});
  for (const char* weapon : {"weapons/finch", "weapons/falcon", "weapons/pelican"})
    for (int shot = 0; shot < 4; ++shot) {
      const bool throws = weapon == std::string_view("weapons/pelican");
      Take(weapon);
      // Odd shots have a target and even ones go into the wall, so each weapon is tried twice both
      // ways.
      const auto body = shot % 2 ? Target({0, 1.5f, 10}, 1000) : nullptr;
      if (throws) Seize(*Crate({3, 0.6f, 6}));
      world.Run(1);
      Aim({0, 1.5f, 10});
      Fire(0.02f);
      EXPECT_EQ(rings() > 0, bool(body)) << weapon;
      Object::Destroy(body ? body->gameObject : nullptr);
    }
  const auto crate = Target({40, 1.5f, 10}, 1000);  // where nothing of the others lies about
  // A foe's bullet hurts the crate without a ring. The health is checked afterwards, else a miss
  // would pass as silence.
  Object::Instantiate(Resources::Load<GameObject>("enemies/sweeper/bullet"), Vector3(40, 1.5f, 2),
                      Quaternion::Identity);
  EXPECT_EQ(rings(), 0);
  EXPECT_LT(crate->health, 1000);
}

TEST_F(WayToFire, HitsWhatStandsNearerThanTheMuzzle) {
  Take("weapons/finch");
  const auto target = Target({0, 1.6f, 0.95f});
  Aim({0, 1.6f, 0.95f});
  Fire(0.1f);
  world.Run(0.5f);
  EXPECT_LT(target->health, 10);
}

/// A door is gone while its room sleeps.
TEST_F(WayToFire, SleepsAndWakesWithWhatItHasHit) {
  const auto door = Box({0, 2, 10}, {6, 4, 1})->gameObject;
  // Stands behind him, on the line from the door through the place he fires from. A shot that
  // starts again from the door would fly this way.
  const auto behind = Target({0, 1.6f, -10}, 20);
  for (const char* weapon : {"weapons/falcon", "weapons/cicada"}) {
    Take(weapon);
    Aim({0, 1.6f, 9.5f});
    Fire(0.02f);
    world.Run(0.3f);
    // Moves him out of that line, so that he does not shield the target behind.
    player->motor->SetPosition({4, 0.08f, 0});
    door->SetActive(false);
    world.Run(1);
    door->SetActive(true);
    world.Run(0.2f);
    EXPECT_EQ(behind->health, 20) << weapon << " fires again";
    world.Run(3);
    // Shots that stick become children of the door, so they sleep with it. After waking they still
    // have to run out.
    EXPECT_FALSE(door->GetComponentInChildren<Projectile>()) << weapon << " stays for ever";
    player->motor->SetPosition({0, 0.08f, 0});
  }
}

TEST_F(WayToFire, LeavesNoMarkThatHangsOverAnEdge) {
  const auto wall = Box({0, 2, 10}, {2, 4, 1});
  const auto prefab = Resources::Load<GameObject>("weapons/mark");
  // The wall's edge is at x = 1. In the middle the mark has its full size, with 0.13 left to the
  // edge it has half, and with 0.03 left there is none.
  for (const auto& [aside, size] : {std::pair{0.f, 1.f}, {0.87f, 0.5f}, {0.97f, 0.f}}) {
    FadingObjectRegistry::LeaveByShot(prefab, {{aside, 2, 9.5f}, Vector3::Back, wall->transform},
                                      *wall);
    const auto marks = wall->transform->Children();
    ASSERT_EQ(marks.size(), size > 0 ? 1 : 0) << aside;
    if (size == 0) continue;
    EXPECT_NEAR(marks[0]->LocalScale().x / prefab->transform->LocalScale().x, size, 1e-4f);
    // Gone at once, so that the next round counts only its own mark.
    Object::DestroyImmediate(Ref(marks[0]->gameObject));
  }
  Take("weapons/falcon");  // its bullets are their own marks
  Aim({0.97f, 2, 9.5f});
  Fire(0.02f);
  world.Step();
  for (const auto& mark : wall->GetComponentsInChildren<Renderer>()) EXPECT_FALSE(mark->enabled());
}

/// What is felt as a ball may look like a box, whose face lies half a metre behind that.
TEST_F(WayToFire, LeavesItsTracesOnWhatOneSees) {
  const auto ball = world.Create<SphereCollider>({0, 2, 10});
  ball->gameObject->layer = Layer::Solid;
  // The ball's face is at z = 9 and the cube's, with sides of 1, at 9.5. A trace at 9.5, give or
  // take 0.2, can therefore only lie on what is seen.
  ball->SetRadius(1);
  const auto box = world.Create<MeshRenderer>({0, 2, 10});
  box->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
  box->transform->SetParent(ball->transform);
  for (const char* weapon : {"weapons/finch", "weapons/stork", "weapons/falcon"}) {
    Take(weapon);
    Aim({0, 2, 10});
    Fire(0.02f);
    world.Run(0.5f);
    const auto shot = Object::FindObjectOfType<Projectile>();
    const bool isBundle = weapon == std::string_view("weapons/stork");
    ASSERT_EQ(box->transform->Children().size(), isBundle ? 0 : 1) << weapon;
    // The stork's bundle is itself what stays there, while the other weapons leave a child on the
    // box.
    const auto trace = isBundle ? shot->transform : Ref(box->transform->Children()[0]);
    EXPECT_NEAR(trace->Position().z, 9.5f, 0.2f) << weapon;
    Object::DestroyImmediate(trace->gameObject);
  }
  Take("weapons/finch");
  // At x = 0.7 the shot still meets the ball, whose radius is 1, but passes the cube, which ends
  // at 0.5. With nothing visible there, no trace may be left.
  Aim({0.7f, 2, 10});
  Fire(0.02f);
  world.Run(0.5f);
  EXPECT_TRUE(box->transform->Children().empty()) << "he has fired past it";
}

TEST_F(WayToFire, LeavesOnlySoManyMarks) {
  const auto prefab = GameObject::CreatePrefab("Mark");
  prefab->AddComponent<LineRenderer>()->SetMaterial(Resources::Load<Material>("weapons/mark"));
  std::vector<Ref<GameObject>> marks;
  const auto alpha = [&](int i) {
    return marks[i]->GetComponent<Renderer>()->material()->GetColor("color").a;
  };
  for (int i = 0; i < 101; ++i) {
    marks.push_back(Object::Instantiate(prefab));
    FadingObjectRegistry::Register(marks.back());
    // 80 marks are all still opaque. The 81st makes the oldest fade by a first step of 0.05.
    if (i == 79) {
      EXPECT_EQ(alpha(0), 1);
    }
    if (i == 80) {
      EXPECT_NEAR(alpha(0), 0.95f, 1e-4f);
    }
  }
  // Destruction takes effect with the step, after which the handle of the oldest mark reads as
  // false.
  world.Step();
  EXPECT_FALSE(marks[0]);
  EXPECT_LT(alpha(3), 0.5f);
  // Registering a mark again makes it the newest, so it gets its full colour back.
  FadingObjectRegistry::Register(marks[3]);
  EXPECT_EQ(alpha(3), 1);

  LogCapture log;
  FadingObjectRegistry::SetFadeCount(150);
  EXPECT_EQ(log.Lines().size(), 1u);
  FadingObjectRegistry::SetMaxObjects(10);
  // Asking for 10 gives 20, so the number of marks does not go below that.
  EXPECT_EQ(FadingObjectRegistry::MaxObjects(), 20);
}

}  // namespace
}  // namespace halvorn
