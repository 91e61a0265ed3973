#include "engine/audio/SoundEngine.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/projectiles/AttachedPushForce.h"
#include "halvorn/combat/projectiles/BeamWeaponEffect.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/combat/projectiles/FadingObjectRegistry.h"
#include "halvorn/combat/projectiles/GrappleHook.h"
#include "halvorn/combat/weapons/ReturningThrownWeapon.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/core/LayerUtility.h"
#include "halvorn/effects/PooledParticleDespawner.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "tests/halvorn/combat/ShootingRange.h"

namespace halvorn {
namespace {

/// The weapons themselves, on a floor with things that they are for.
class WayToFire : public ShootingRange {
 protected:
  Ref<Rigidbody> Crate(Vector3 at) {
    const auto crate = world.Spawn("props/crate", at)->GetComponent<Rigidbody>();
    world.Run(0.2f);
    return crate;
  }
  Ref<HeldPhysicsObject> Seize(Rigidbody& crate) {
    Aim(crate.Position());
    Fire(0.1f);
    return crate.GetComponent<HeldPhysicsObject>();
  }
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
    Random::InitState(1);
    Fire(0.1f);
    chances.push_back(Random::value());
    world.Run(1);
  }
  EXPECT_EQ(chances[0], chances[1]);
}

TEST_F(WayToFire, LightsThePlaceInFullOnlyAfterARest) {
  const auto hand = Take("weapons/finch");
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

TEST_F(WayToFire, GrabsCarriesAndThrowsThroughNoWall) {
  const auto hand = Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  const auto held = Seize(*crate);
  ASSERT_TRUE(held->IsHeld());
  EXPECT_EQ(hand->heldObject, held);
  world.Run(1);
  EXPECT_LT(Vector3::Distance(crate->Position(), Position()), 6);

  const auto victim = Target({0, 1.5f, 30}, 100), sheltered = Target({0, 1.5f, 32}, 100);
  Box({0, 2, 31}, {8, 6, 0.05f});
  Aim({0, 1.5f, 30});
  player->body->damageFactor = 2;
  Fire(0.1f);
  EXPECT_TRUE(held->IsFlying());
  EXPECT_FALSE(hand->heldObject);
  world.Run(1.5f);
  EXPECT_EQ(victim->health, 82) << "one and a half times what the crate can take, twice as hard";
  EXPECT_EQ(sheltered->health, 100);
  EXPECT_FALSE(crate) << "it broke of that";
}

TEST_F(WayToFire, ShowsHimTheSameSideOfWhatItHolds) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  ASSERT_TRUE(Seize(*crate)->IsHeld());
  world.Run(1);
  const Transform& eye = *player->cameraRig->transform;
  const auto side = [&] { return eye.InverseTransformDirection(crate->transform->Forward()); };
  const Vector3 before = side();
  for (int turn = 0; turn < 90; ++turn) {
    player->cameraRig->SnapRotation({eye.EulerAngles().x, eye.EulerAngles().y + 1});
    world.Step();
  }
  EXPECT_LT(Vector3::Angle(before, side()), 5);
}

TEST_F(WayToFire, ThrowsSmallMachinesAtOthers) {
  world.Create<SoundEventManager>();
  Take("weapons/pelican");
  for (const std::string_view name : {"burr/burr", "runner/runner"}) {
    SCOPED_TRACE(name);
    const auto machine = world.Spawn("enemies/" + std::string(name), {0, 0.8f, 12});
    const auto victim = Target({0, 0.5f, 25}, 100);  // down there, and none breaks on the floor
    const auto held = Seize(*machine->GetComponent<Rigidbody>());
    ASSERT_TRUE(held->IsHeld());
    world.Run(1);
    EXPECT_TRUE(machine->GetComponent<StunnableBody>()->isStunned);
    EXPECT_EQ(player->HealthFraction(), 1);
    Aim(victim->transform->Position());
    SoundCapture sounds;
    Fire(0.1f);
    world.Run(2);
    EXPECT_LT(victim->health, 98);
    EXPECT_FALSE(machine);
    EXPECT_EQ(std::ranges::count(sounds.Events(), "Foe_Beaten"), 1);
    Object::Destroy(victim->gameObject);
  }
}

/// Its limp legs would turn it over, and on a fast screen spin it on and on.
TEST_F(WayToFire, HoldsARunnerUprightAtAnyFrameRate) {
  Take("weapons/pelican");
  const auto runner =
      world.Spawn("enemies/runner/runner", {0, 0.8f, 12})->GetComponent<Rigidbody>();
  ASSERT_TRUE(Seize(*runner)->IsHeld());
  const auto shin = runner->transform->Find("Legs/Left shin");
  const float frame = 1 / 240.f;
  for (float now = 0; now < 4; now += frame) world.Step(frame);
  EXPECT_GT(runner->transform->Up().y, 0.95f);
  EXPECT_LT(shin->GetComponent<Rigidbody>()->Velocity().Magnitude(), 0.5f);
}

/// He turns as quickly as ever.
TEST_F(WayToFire, TurnsWhatItHoldsAlongInSlowMotionToo) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  Seize(*crate);
  Aim({0, 1.7f, 30});
  world.Run(1);
  const Transform& eye = *player->cameraRig->transform;
  const Vector3 held = eye.InverseTransformPoint(crate->Position());
  TimeScaleUtility::SetTimeScale(0.2f);
  for (int frame = 1; frame <= 30; ++frame) {
    player->cameraRig->SnapRotation({0, frame * 3.f});
    world.Step();
  }
  EXPECT_LT(Vector3::Distance(eye.InverseTransformPoint(crate->Position()), held), 0.8f);
}

TEST_F(WayToFire, LetsGoOfWhatItHoldsBeforeAWallAndWhenItIsPutAway) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  Seize(*crate);
  world.Run(1);
  Box({0, 2, 2}, {20, 4, 0.05f});
  Aim({0, 1.5f, 30});
  world.Run(0.3f);
  const Transform& eye = *player->cameraRig->transform;
  EXPECT_GT(eye.InverseTransformPoint(crate->Position()).x, 1) << "beside him, not in his view";
  Take("weapons/finch");
  world.Run(3);
  ASSERT_TRUE(crate);
  EXPECT_LT(crate->Position().z, 2) << "on his side of the wall";
  EXPECT_LT(crate->Position().y, 1);
  EXPECT_FALSE(crate->GetComponent<HeldPhysicsObject>()->IsHeld());
}

TEST_F(WayToFire, HoldsNothingBeforeHisEyeInACorner) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  Seize(*crate);
  world.Run(1);
  const Transform& eye = *player->cameraRig->transform;
  Box({0, 3, 1.2f}, {20, 6, 0.2f});
  for (const float side : {0.f, 1.f, -1.f}) {  // the last wall closes the niche
    if (side != 0) Box({side * 1.2f, 3, 0}, {0.2f, 6, 20});
    for (const float turn : {0.f, 45.f, -45.f}) {
      Aim(eye.Position() + Quaternion::Euler(0, turn, 0) * Vector3::Forward * 9);
      world.Run(0.5f);
      EXPECT_GT(Vector3::Distance(eye.Position(), crate->Position()), 0.8f) << side << ", " << turn;
    }
  }
}

TEST_F(WayToFire, LeavesHisViewFreeOfWhatItHoldsAsHeLooksDown) {
  Take("weapons/pelican");
  const auto crate = Crate({0, 0.6f, 12});
  ASSERT_TRUE(Seize(*crate)->IsHeld());
  const Transform& eye = *player->cameraRig->transform;
  constexpr float kHalf = 0.6f;  // metres, of the crate
  for (const float down : {26.f, 33.f, 40.f}) {
    player->cameraRig->SnapRotation({down, 0});
    world.Run(1);
    const Vector3 place = eye.InverseTransformPoint(crate->Position());
    const float edge = std::atan2(place.x, place.z) - std::asin(kHalf / place.Magnitude());
    EXPECT_GT(edge * Mathf::kRad2Deg, 18) << "as he looks down by " << down;
  }
}

TEST_F(WayToFire, HitsWhoeverStandsRightBeforeHimWithWhatItHolds) {
  Take("weapons/pelican");
  for (const float far : {1.6f, 3.f, 6.f}) {
    const auto crate = Crate({0, 0.6f, 12});
    Seize(*crate);
    world.Run(1);
    const auto victim = Target({0, 0.5f, far}, 100);
    Aim(victim->transform->Position());
    world.Run(0.5f);
    Fire(0.1f);
    world.Run(0.5f);
    EXPECT_EQ(victim->health, 91) << far << " m away";
    Object::Destroy(victim->gameObject);
  }
}

TEST_F(WayToFire, FiresAThirdFasterWithAWoodpecker) {
  CheatCommands::infiniteAmmo = true;
  for (const std::string_view weapon : {"weapons/finch", "weapons/jay"}) {
    const auto hand = Take(weapon);
    std::vector<float> shots;
    for (const float bonus : {0.f, 0.25f}) {
      player->body->fireRateBonus = bonus;
      world.Run(1);
      shots.push_back(0);
      for (int frame = 0; frame < 20 * 60; ++frame) {
        const float last = hand->lastFireTime;
        InputEvents::SetAction("Fire1", frame % 2);
        world.Step();
        if (hand->lastFireTime != last) ++shots.back();
      }
      InputEvents::SetAction("Fire1", 0);
    }
    EXPECT_NEAR(shots[1] / shots[0], 1.33f, 0.06f) << weapon;
  }
}

/// Or it would hang before his broken eye.
TEST_F(WayToFire, LetsGoOfWhatItHoldsWhenHeDies) {
  Take("weapons/pelican");
  const auto held = Seize(*Crate({0, 0.6f, 12}));
  world.Run(1);
  ASSERT_TRUE(held->IsHeld());
  player->damageHandler->Kill({});
  world.Run(0.1f);
  EXPECT_FALSE(held->IsHeld());
}

TEST_F(WayToFire, ForgetsWhatVanishesWhileItIsHeld) {
  Take("weapons/pelican");
  LogCapture log;
  const auto crate = Crate({0, 0.6f, 12});
  Seize(*crate);
  world.Run(0.1f);
  Object::Destroy(crate->gameObject);
  world.Run(0.5f);
  const auto next = Crate({0, 0.6f, 12});
  EXPECT_TRUE(Seize(*next)->IsHeld());
  EXPECT_TRUE(log.Lines().empty()) << log.Lines()[0].text;
}

TEST_F(WayToFire, ReachesNobodyBehindAThinWallAtAnySpeedOfTime) {
  LogCapture log;
  Box({0, 2, 9.9f}, {8, 6, 0.05f});
  for (const float scale : {1.f, 0.2f})
    for (const std::string_view weapon : {"weapons/hoopoe", "weapons/heron", "weapons/starling"}) {
      SCOPED_TRACE(std::string(weapon) + (scale < 1 ? " in slow motion" : ""));
      TimeScaleUtility::SetTimeScale(scale);
      Take(weapon);
      world.Run(0.5f / scale);
      const auto near = Target({0, 1.5f, 9}, 100), hidden = Target({0, 1.5f, 10.6f}, 100);
      Aim({0, 1.5f, 9});
      Fire(0.45f / scale);
      world.Run(1.5f / scale);
      EXPECT_LT(near->health, 98);
      EXPECT_GT(near->health, 70);
      EXPECT_EQ(hidden->health, 100);
      InputEvents::SetAction("Fire1");
      world.Run(0.1f / scale);
      Object::Destroy(near->gameObject);
      world.Run(0.3f / scale);
      InputEvents::SetAction("Fire1", 0);
      world.Run(2 / scale);
      EXPECT_EQ(hidden->health, 100);
      Object::Destroy(hidden->gameObject);
    }
  EXPECT_EQ(log.Count(LogLevel::Error), 0);
}

TEST_F(WayToFire, SeizesInSlowMotion) {
  Take("weapons/pelican");
  TimeScaleUtility::SetTimeScale(0.2f);
  const auto crate = Crate({0, 0.6f, 12});
  Aim(crate->Position());
  Fire(0.5f);
  world.Run(5);
  ASSERT_TRUE(crate->GetComponent<HeldPhysicsObject>()->IsHeld());
  EXPECT_LT(Vector3::Distance(crate->Position(), Position()), 6);
  Aim({0, 6, 30});
  Fire(0.5f);
  world.Run(2);
  EXPECT_GT(crate->Position().z, 14);
}

TEST_F(WayToFire, PushesAsHardInSlowMotion) {
  const auto prefab = GameObject::CreatePrefab("Blast");
  prefab->AddComponent<Explosion>()->damage = 0;
  std::vector<float> speeds;
  for (const float scale : {1.f, 0.2f}) {
    TimeScaleUtility::SetTimeScale(scale);
    const auto crate = Crate({0, 0.6f, 12});
    world.Run(1);
    Object::Instantiate(prefab, Vector3(0, 0.6f, 10), Quaternion::Identity);
    for (int i = 0; i < 10 && crate->Velocity().Magnitude() < 1; ++i) world.Step();
    speeds.push_back(crate->Velocity().Magnitude());
    Object::Destroy(crate->gameObject);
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
    Object::DestroyImmediate(horn);
  }
}

TEST_F(WayToFire, HurtsByTouchOnceAndNotThroughAWall) {
  const auto hand = Take("weapons/shrike");
  const auto near = Target({0, 1.4f, 2.2f}, 20);
  Aim({0, 1.4f, 5});
  Fire(0.05f);
  world.Run(0.3f);
  EXPECT_EQ(near->health, 14);
  Object::Destroy(near->gameObject);
  world.Run(0.5f);

  const float wall = Position().z + 0.9f;
  Box({0, 2, wall}, {6, 4, 0.05f});
  const auto hidden = Target({0, 1.4f, wall + 0.6f});
  Fire(0.05f);
  world.Run(0.3f);
  EXPECT_EQ(hidden->health, 10);
  EXPECT_GT(hand->lastFireTime, Time::time - 0.5f);
}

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

TEST_F(WayToFire, GoesIntoTheFloorOnceHoweverLongItIsHeldThere) {
  Take("weapons/shrike");
  const auto isHeard = [&] {
    return bool(player->GetComponentInChildren<PooledParticleDespawner>());
  };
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
    player->cameraRig->SnapRotation({-20, 0});
    world.Run(0.5f);
  }
  InputEvents::SetAction("Fire1", 0);
}

TEST_F(WayToFire, ComesBackWithoutWhatItWasStuckIn) {
  const auto hand = Take("weapons/swallow");
  const auto blade = hand->Model()->GetComponentInChildren<ReturningThrownWeapon>();
  const auto victim = Target({0, 1.5f, 8});
  const auto wall = Box({0, 2, 20}, {8, 6, 0.05f});
  Aim({0, 1.5f, 20});
  const float start = Position().z;
  Fire(0.05f);
  world.Run(0.8f);
  EXPECT_TRUE(blade->IsOut());
  EXPECT_NEAR(blade->transform->Position().z, 20, 0.2f);
  EXPECT_EQ(victim->health, 10 - hand->HeldWeapon()->damage) << "cut on its way";
  EXPECT_GT(Position().z, start + 1) << "pulled there";

  Object::Destroy(wall->gameObject);
  world.Run(1.5f);
  EXPECT_FALSE(blade->IsOut());
  EXPECT_EQ(blade->transform->Parent(), hand->Model()->transform);
  EXPECT_EQ(player->hub->FallSpeedFloor.Get(), 0);
}

/// It is so fast there that the last frame of its way is metres long.
TEST_F(WayToFire, CutsOnItsWayHomeUpToTheHand) {
  const float damage = Take("weapons/swallow")->HeldWeapon()->damage;
  const auto victim = Target({0, 1.7f, 2}, 1000);
  Aim(victim->transform->Position());
  for (const float rate : {30, 31, 60, 144}) {
    const float before = victim->health;
    InputEvents::SetAction("Fire1");
    for (int frame = 0; frame < 2 * rate; ++frame) {
      world.Step(1 / rate);
      InputEvents::SetAction("Fire1", 0);
    }
    EXPECT_EQ(before - victim->health, 2 * damage) << rate << " frames a second";
  }
}

/// Also while he falls, at any frame rate.
TEST_F(WayToFire, GlidesHomeAndIsAsLargeThereAsInTheHand) {
  const auto hand = Take("weapons/swallow");
  const auto blade = hand->Model()->GetComponentInChildren<ReturningThrownWeapon>();
  Box({0, 8, 22}, {8, 16, 1});
  Aim({0, 12, 22});
  Fire(0.05f);
  world.Run(1);
  Fire(0.02f);
  ASSERT_TRUE(blade->IsReturning());
  Vector3 place = blade->transform->Position(), step, size;
  float jerk = 0;  // metres from where it would be, had it flown straight on
  for (int frame = 0; blade->IsReturning(); ++frame) {
    const Vector3 next = blade->transform->Position() - place;
    if (frame > 1) jerk = std::max(jerk, Vector3::Distance(next, step));
    step = next;
    place += next;
    size = blade->transform->LossyScale();
    world.Step(1 / 240.f);
  }
  EXPECT_LT(jerk, 0.01f);
  EXPECT_NEAR(size.x / blade->transform->LossyScale().x, 1, 0.2f);
}

TEST_F(WayToFire, HoldsFastInWhateverItDoesNotCut) {
  const auto hand = Take("weapons/swallow");
  const auto blade = hand->Model()->GetComponentInChildren<ReturningThrownWeapon>();
  for (const int layer : {Layer::Default, Layer::Obstacle, Layer::Breakable, Layer::Deflector,
                          Layer::Platform, Layer::SolidDetail}) {
    player->motor->SetPosition({0, 0.1f, 0});
    const auto wall = Box({0, 2, 14}, {8, 6, 0.2f})->gameObject;
    wall->layer = layer;
    Aim({0, 1.5f, 14});
    Fire(0.05f);
    world.Run(0.4f);
    EXPECT_NEAR(blade->transform->Position().z, 14, 0.3f) << Layers::NameOf(layer);
    Object::Destroy(wall);
    world.Run(2);
  }
}

TEST_F(WayToFire, CutsAllThatStandsThere) {
  Take("weapons/shrike");
  const auto room = world.Create("Room");
  const Ref<DamageableBody> crates[] = {Target({-0.55f, 1.4f, 2.2f}), Target({0.55f, 1.4f, 2.2f})};
  for (const auto& crate : crates) crate->transform->SetParent(room->transform);
  Aim({0, 1.4f, 5});
  Fire(0.05f);
  world.Run(0.3f);
  for (const auto& crate : crates) EXPECT_EQ(crate->health, 4);
}

TEST_F(WayToFire, HoldsABladeOutWhenTheOtherHandLetsGo) {
  for (const int hand : {0, 1})
    player->GetEquipSlot(hand)->Equip(Resources::Load<WeaponItem>("weapons/shrike"));
  world.Step();
  for (const auto& [kept, other] : {std::pair("Fire1", "Fire2"), {"Fire2", "Fire1"}}) {
    InputEvents::SetAction(kept);
    world.Run(0.1f);
    Fire(0.1f, other);
    world.Run(0.5f);
    const auto late = Target(Position() + Vector3(0, 1.4f, 1.8f));
    world.Run(0.1f);
    EXPECT_LT(late->health, late->maxHealth) << kept;
    InputEvents::SetAction(kept, 0);
    Object::Destroy(late->gameObject);
    world.Run(0.7f);
  }
}

TEST_F(WayToFire, SweepsARoomWithAFan) {
  Take("weapons/lyrebird");
  const Ref<DamageableBody> crates[] = {Target({-1.3f, 1.4f, 6}), Target({1.3f, 1.4f, 6})};
  Aim({0, 1.4f, 10});
  Fire(1.5f);
  for (const auto& crate : crates) EXPECT_LT(crate->health, crate->maxHealth);
}

TEST_F(WayToFire, FliesOnWhereSomethingStoodAMomentAgo) {
  Take("weapons/spider");
  const auto near = Box({0, 4, 14}, {4, 8, 0.1f});
  Box({0, 6, 25}, {8, 12, 0.1f});
  Aim({0, 4, 25});
  InputEvents::SetAction("Fire1");
  world.Step();
  Object::Destroy(near->gameObject);
  world.Run(0.6f);
  const auto hook = Object::FindObjectOfType<GrappleHook>();
  ASSERT_TRUE(hook && hook->IsAttached());
  EXPECT_NEAR(hook->transform->Position().z, 25, 0.3f);
}

TEST_F(WayToFire, PullsHimOverAFloorAsFastAsThroughTheAir) {
  Box({0, 2, 30}, {10, 10, 1});
  for (const char* weapon : {"weapons/spider", "weapons/swallow"}) {
    player->motor->SetPosition({0, 0.1f, 0});
    Take(weapon);
    Aim({0, 2, 30});
    Fire(2);
    EXPECT_GT(Position().z, 25) << weapon;
    world.Run(1);
  }
}

TEST_F(WayToFire, SlowsHisLookNoLongerThanHeHoldsIt) {
  const Vector2& look = player->inputHandler->lookSensitivity;
  const Vector2 free = look;
  Take("weapons/lyrebird");
  InputEvents::SetAction("Fire1");
  world.Run(0.2f);
  EXPECT_LT(look.x, free.x);
  Take("weapons/finch");
  EXPECT_EQ(look.x, free.x);
}

TEST_F(WayToFire, SparklesAsLongAsItFires) {
  const std::pair<const char*, const char*> sparkling[] = {
      {"weapons/lyrebird", "Sparks"}, {"weapons/hoopoe", "Embers"}, {"weapons/shrike", "Edge"}};
  for (const auto& [weapon, name] : sparkling) {
    const auto hand = Take(weapon);
    const auto sparks = GameObject::Find(Text(name, "(Clone)"))->GetComponent<ParticleSystem>();
    EXPECT_EQ(sparks->particleCount(), 0) << weapon;
    Fire(0.5f);
    EXPECT_GT(sparks->particleCount(), 2) << weapon;
    world.Run(0.4f);
    EXPECT_EQ(sparks->particleCount(), 0) << weapon;
    if (!hand->HeldWeapon()->ShowsAmmo()) continue;
    hand->SetAmmo(1);
    Fire(0.7f);
    EXPECT_EQ(sparks->particleCount(), 0) << weapon << " is dry";
  }
}

TEST_F(WayToFire, PullsNobodyBackWhoIsTakenElsewhere) {
  Box({0, 10, 31}, {20, 20, 2});
  for (const char* weapon : {"weapons/spider", "weapons/swallow"}) {
    player->motor->SetPosition({0, 0.1f, 0});
    Take(weapon);
    Aim({0, 10, 30});
    InputEvents::SetAction("Fire1");
    world.Run(1);
    EXPECT_LT(player->hub->FallSpeedFloor.Get(), 0) << weapon;
    player->MoveToPosition({20, 0.1f, -20});
    world.Run(1);
    EXPECT_LT(Vector3::Distance(Position(), {20, 0, -20}), 8) << weapon << ": his own speed";
    EXPECT_EQ(player->hub->FallSpeedFloor.Get(), 0);
    InputEvents::SetAction("Fire1", 0);
    world.Run(1);
  }
}

TEST_F(WayToFire, HoldsWhoSwingsFromOneHandToTheOther) {
  Box({0, 45, 0}, {60, 1, 90});
  Box({0, 20, 22}, {60, 40, 1});
  Take("weapons/spider");
  for (const char* second : {"weapons/spider", "weapons/swallow"}) {
    player->GetEquipSlot(1)->Equip(Resources::Load<WeaponItem>(second));
    player->motor->SetPosition({0, 12, -8});
    Aim({0, 45, -6});
    InputEvents::SetAction("Fire1");
    world.Run(0.3f);
    Aim({0, 28, 22});
    InputEvents::SetAction("Fire2");
    world.Run(0.6f);
    InputEvents::SetAction("Fire1", 0);
    world.Run(0.1f);
    EXPECT_LT(player->hub->FallSpeedFloor.Get(), 0) << second << " lets him fall";
    InputEvents::SetAction("Fire2", 0);
    world.Run(2);
  }
}

TEST_F(WayToFire, PullsNobodyAfterWhatHeHoldsHimself) {
  Take("weapons/pelican");
  player->GetEquipSlot(1)->Equip(Resources::Load<WeaponItem>("weapons/spider"));
  const auto crate = Crate({0, 0.6f, 14});
  Aim(crate->Position());
  InputEvents::SetAction("Fire2");
  world.Run(0.25f);
  const auto hook = Object::FindObjectOfType<GrappleHook>();
  ASSERT_TRUE(hook && hook->IsAttached());
  EXPECT_TRUE(Seize(*crate)->IsHeld());
  Aim({0, 40, 40});
  world.Run(3);
  EXPECT_FALSE(hook);
  EXPECT_LT(Position().y, 1) << "he flies";
  InputEvents::SetAction("Fire2", 0);
}

TEST_F(WayToFire, DrawsNobodyOnWhoHasWon) {
  Box({0, 10, 31}, {20, 20, 2});
  Take("weapons/swallow");
  Aim({0, 10, 30});
  Fire(1);
  EXPECT_GT(player->motor->Velocity().z, 5);
  player->SetControlSuspended(true);
  const float begin = Position().z;
  world.Run(1.5f);
  EXPECT_NEAR(Position().z, begin, 1);
}

TEST_F(WayToFire, ThrowsHimUpWithItsLastShotToo) {
  for (const char* weapon : {"weapons/lark", "weapons/flock"}) {
    const auto hand = Take(weapon);
    Aim(Position() + Vector3(0, 0, 0.1f));  // at his feet
    while (hand->ammo > 1) {
      Fire(0.02f);
      world.Run(hand->HeldWeapon()->fireInterval);
    }
    const float height = Position().y;
    Fire(0.02f);
    EXPECT_EQ(hand->ammo, 0);
    EXPECT_GT(Highest(1), height + 0.5f) << weapon;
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
    middle += seed->transform->Position() / 7;
  }
  const auto feet = Target({middle.x, 0.5f, middle.z}, 100, Layer::Actor);
  world.Run(0.5f);
  const float left = feet->health;
  EXPECT_LT(left, 100);
  EXPECT_GT(left, 100 - 7 * 1.7f) << "each once";
  world.Run(0.5f);
  EXPECT_EQ(feet->health, left);
}

TEST_F(WayToFire, LeavesSeedsThatGoWithTheGround) {
  Take("weapons/lark");
  const auto lift = Box({0, 1, 9}, {12, 0.5f, 12});
  lift->gameObject->layer = Layer::Platform;
  Aim({0, 1.3f, 8});
  Fire(0.02f);
  for (int frame = 0; frame < 120; ++frame) {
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
  float nearest = 1;
  for (int frame = 0; frame < 30; ++frame) {
    world.Step();
    nearest = std::min(nearest, shot->transform->Position().z - eye.Position().z);
  }
  EXPECT_GT(nearest, 0.6f);
}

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

TEST_F(WayToFire, HoldsOutAFanThatIsNeitherGroundNorTarget) {
  player->GetEquipSlot(1)->Equip(Resources::Load<WeaponItem>("weapons/peacock"));
  Aim({0, 0, 1.8f});
  InputEvents::SetAction("Fire2");
  Hold("Jump", 0.1f);
  int frames = 0;
  for (; !player->motor->Grounded() && frames < 90; ++frames) world.Step();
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

TEST_F(WayToFire, VanishesWithTheHandThatHasThrownIt) {
  Take("weapons/swallow");
  Fire(0.05f);
  world.Run(0.1f);
  Take("weapons/finch");
  world.Run(0.2f);
  EXPECT_FALSE(Object::FindObjectOfType<ReturningThrownWeapon>());
}

TEST_F(WayToFire, PullsAlongAThreadAsLongAsItIsHeld) {
  Take("weapons/spider");
  Box({0, 6, 25}, {8, 12, 0.1f});
  Aim({0, 8, 25});
  InputEvents::SetAction("Fire1");
  world.Run(1.2f);
  const auto hook = Object::FindObjectOfType<GrappleHook>();
  ASSERT_TRUE(hook && hook->IsAttached());
  EXPECT_LT(Vector3::Distance(hook->transform->Position(), {0, 8, 25}), 0.3f) << "no slipping";
  EXPECT_GT(Position().y, 0.5f);
  EXPECT_LT(player->hub->FallSpeedFloor.Get(), 0);
  InputEvents::SetAction("Fire1", 0);
  world.Run(0.1f);
  EXPECT_FALSE(hook);
  EXPECT_EQ(player->hub->FallSpeedFloor.Get(), 0);
}

/// Two that met on their way drew him up for ever.
TEST_F(WayToFire, HooksTheWallWithBothHands) {
  LayerUtility::IgnoreLayerPairs();  // as the game does when it starts
  Box({0, 10, 30}, {60, 20, 1});
  Take("weapons/spider");
  player->GetEquipSlot(1)->Equip(Resources::Load<WeaponItem>("weapons/spider"));
  for (const float between : {0.f, 0.1f}) {
    Aim({0, 8, 29.5f});
    InputEvents::SetAction("Fire1");
    world.Run(between);
    InputEvents::SetAction("Fire2");
    world.Run(0.5f);
    const auto hooks = Object::FindObjectsOfType<GrappleHook>();
    EXPECT_EQ(hooks.size(), 2u);
    for (const auto& hook : hooks)
      EXPECT_LT(Vector3::Distance(hook->transform->Position(), {0, 8, 29.5f}), 1) << between;
    for (const char* hand : {"Fire1", "Fire2"}) InputEvents::SetAction(hand, 0);
    player->motor->SetPosition({});
    world.Run(1);
  }
}

/// A hook that flies through one would draw him to the air behind it.
TEST_F(WayToFire, HooksMachinesHoweverFarTheyAre) {
  for (const float distance : {16.f, 16.25f, 17.f, 17.5f}) {
    Take("weapons/spider");
    const auto machine = world.Spawn("enemies/lantern/lantern", {0, 1, distance});
    machine->GetComponent<StunnableBody>()->StunFor(9);
    world.Run(1.4f);
    Aim(machine->transform->Position());
    InputEvents::SetAction("Fire1");
    world.Run(0.25f);
    const auto hook = Object::FindObjectOfType<GrappleHook>();
    ASSERT_TRUE(hook && hook->IsAttached());
    EXPECT_LT(hook->transform->Position().z, machine->transform->Position().z);
    InputEvents::SetAction("Fire1", 0);
    Object::DestroyImmediate(machine);
    player->motor->SetPosition({});
    world.Run(1);
  }
}

/// A heavier hook would knock it far away, and pull him after it.
TEST_F(WayToFire, PullsHimToSomethingLight) {
  Take("weapons/spider");
  const auto crate = Crate({0, 0.6f, 12});
  Aim(crate->Position());
  Fire(0.8f);
  EXPECT_NEAR(crate->Position().z, 12, 1);
  EXPECT_GT(Position().z, 8);
}

TEST_F(WayToFire, PecksOnUntilItIsFetched) {
  const auto hand = Take("weapons/oxpecker");
  const auto victim = Target({0, 1.5f, 8}, 30);
  Aim({0, 1.5f, 8});
  Fire(0.02f);
  world.Run(0.3f);
  const float before = victim->health;
  EXPECT_LT(before, 30);
  world.Run(2);
  EXPECT_LT(victim->health, before - 3);
  EXPECT_LT(hand->ammo, 5.5f);
  player->motor->SetPosition({0, 0.1f, 6.8f});
  world.Run(0.1f);
  EXPECT_EQ(hand->ammo, 6);
  const float fetched = victim->health;
  world.Run(1);
  EXPECT_EQ(victim->health, fetched);
}

TEST_F(WayToFire, MayBeFetchedFromWhereItsVictimFell) {
  const auto hand = Take("weapons/oxpecker");
  const auto victim = Target({0, 2.5f, 8}, 5);
  Aim({0, 2.5f, 8});
  Fire(0.02f);
  world.Run(2);
  ASSERT_FALSE(victim);
  world.Run(0.4f);
  const auto left = Object::FindObjectsOfType<ReturnPickup>();
  ASSERT_EQ(left.size(), 1u);
  EXPECT_LT(left[0]->transform->Position().y, 0.3f);
  EXPECT_LT(hand->ammo, 5.5f);
  player->motor->SetPosition({0, 0.1f, 7});
  world.Run(0.1f);
  EXPECT_EQ(hand->ammo, 6);
}

TEST_F(WayToFire, PecksOnThoughThePlateUnderItBreaksOff) {
  Take("weapons/oxpecker");
  const auto gunner = world.Spawn("enemies/gunner/gunner", {0, 0, 8}, Quaternion::Euler(0, 180, 0));
  gunner->GetComponent<StunnableBody>()->StunFor(4);
  const auto plate = gunner->transform->Find("Head/Plate 1");
  const auto body = gunner->GetComponent<DamageableBody>();
  Aim({-0.6f, 1.4f, 7.3f});
  Fire(0.02f);
  world.Run(0.3f);
  const float before = body->health;
  EXPECT_FALSE(plate);
  EXPECT_LT(before, 8);
  world.Run(1);
  EXPECT_LT(body->health, before - 1);
}

TEST_F(WayToFire, PushesALightThingNoFasterWithSixOxpeckersThanWithOne) {
  Take("weapons/oxpecker");
  const auto victim = Target({0, 1.5f, 12}, 1000);
  const auto body = victim->gameObject->AddComponent<Rigidbody>();
  body->SetMass(6);
  body->useGravity = false;
  body->SetConstraints(Rigidbody::kFreezeAll);
  for (int shot = 0; shot < 6; ++shot) {
    Aim({0, 1.5f, 12});
    Fire(0.02f);
    world.Run(0.35f);
  }
  const auto peckers = victim->GetComponentsInChildren<AttachedPushForce>();
  ASSERT_EQ(peckers.size(), 6u);
  for (const auto& it : peckers) it->hitInterval = 100;  // a blow pushes, too
  body->SetConstraints(Rigidbody::kFreezeRotation);
  world.Run(1);
  EXPECT_NEAR(body->Velocity().z, 3, 0.2f);
}

TEST_F(WayToFire, PecksAlsoWhoeverStandsRightBeforeHim) {
  const auto hand = Take("weapons/oxpecker");
  const auto victim = Target({0, 1.5f, 1.5f}, 30);
  Aim({0, 1.5f, 8});
  Fire(0.02f);
  world.Run(1.8f);
  EXPECT_LE(victim->health, 30 - 2 - 2 * 1.2f + 0.01f);
  EXPECT_LT(hand->ammo, 5.5f);
  world.Run(0.5f);
  EXPECT_EQ(hand->ammo, 6) << "and comes home by itself";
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
  EXPECT_LT(gunner->health, gunner->maxHealth - 3 * 0.75f) << "harder than they came";
  EXPECT_EQ(player->HealthFraction(), 1);
  InputEvents::SetAction("Fire1", 0);
  world.Run(5);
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
      TimeScaleUtility::SetTimeScale(1);
      world.Run(1);
      EXPECT_EQ(player->HealthFraction(), 1);
    }
}

TEST_F(WayToFire, PoursNoLongerForWhoOnlyTaps) {
  const auto hand = Take("weapons/peacock");
  const auto shownFor = [&](float held, float between) {
    hand->SetAmmo(hand->maxAmmo);
    int frames = 0;
    for (float time = 0; time < 4; time += 1 / 60.f) {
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

/// Whatever he strikes it with.
TEST_F(WayToFire, LetsHimHearWhenArmourHolds) {
  world.Create<SoundEventManager>();
  const auto machine = Target({0, 1.6f, 2}, 1000, Layer::Actor);
  machine->gameObject->AddComponent<StunnableBody>()->kind = BodyKind::Machine;
  for (const char* weapon : {"finch", "falcon", "hoopoe", "shrike", "ibis", "swallow", "stork"}) {
    Take(Text("weapons/", weapon));
    world.Run(0.5f);
    for (const bool holds : {false, true}) {
      machine->invulnerable = holds;
      Aim(machine->transform->Position());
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
    for (const char* weapon : {"finch", "oxpecker"}) {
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
    body->health = body->maxHealth = 100;
    Take("weapons/starling");
    world.Run(0.5f);
    Aim(body->transform->Position());
    Fire(0.1f);
    world.Run(2.5f);
    EXPECT_NEAR(body->health, 100 - 9 * 1.4f, 3) << distance;
    Object::Destroy(bell);
  }
}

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
    EXPECT_EQ(jaw->LocalEulerAngles().x > 20, ammo < 2) << ammo;
    world.Run(2);
    EXPECT_LT(jaw->LocalEulerAngles().x, 1) << "it is ready again";
  }
}

TEST_F(WayToFire, HitsAtOnce) {
  const auto hand = Take("weapons/falcon");
  const auto far = Target({0, 1.5f, 90}, 20);
  Aim({0, 1.5f, 90});
  Fire(0.02f);
  world.Step();
  EXPECT_EQ(far->health, 20 - hand->HeldWeapon()->damage);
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
  const auto behind = Target({0, 1.6f, -10}, 20);
  for (const char* weapon : {"weapons/falcon", "weapons/cicada"}) {
    Take(weapon);
    Aim({0, 1.6f, 9.5f});
    Fire(0.02f);
    world.Run(0.3f);
    player->motor->SetPosition({4, 0.08f, 0});
    door->SetActive(false);
    world.Run(1);
    door->SetActive(true);
    world.Run(0.2f);
    EXPECT_EQ(behind->health, 20) << weapon << " fires again";
    world.Run(3);
    EXPECT_FALSE(door->GetComponentInChildren<Projectile>()) << weapon << " stays for ever";
    player->motor->SetPosition({0, 0.08f, 0});
  }
}

TEST_F(WayToFire, LeavesNoMarkThatHangsOverAnEdge) {
  const auto wall = Box({0, 2, 10}, {2, 4, 1});
  const auto prefab = Resources::Load<GameObject>("weapons/mark");
  for (const auto& [aside, size] : {std::pair{0.f, 1.f}, {0.87f, 0.5f}, {0.97f, 0.f}}) {
    FadingObjectRegistry::LeaveByShot(prefab, {{aside, 2, 9.5f}, Vector3::Back, wall->transform},
                                      *wall);
    const auto marks = wall->transform->Children();
    ASSERT_EQ(marks.size(), size > 0 ? 1 : 0) << aside;
    if (size == 0) continue;
    EXPECT_NEAR(marks[0]->LocalScale().x / prefab->transform->LocalScale().x, size, 1e-4f);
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
    const auto trace = isBundle ? shot->transform : Ref(box->transform->Children()[0]);
    EXPECT_NEAR(trace->Position().z, 9.5f, 0.2f) << weapon;
    Object::DestroyImmediate(trace->gameObject);
  }
  Take("weapons/finch");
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
    if (i == 79) {
      EXPECT_EQ(alpha(0), 1);
    }
    if (i == 80) {
      EXPECT_NEAR(alpha(0), 0.95f, 1e-4f);
    }
  }
  world.Step();
  EXPECT_FALSE(marks[0]);
  EXPECT_LT(alpha(3), 0.5f);
  FadingObjectRegistry::Register(marks[3]);
  EXPECT_EQ(alpha(3), 1);

  LogCapture log;
  FadingObjectRegistry::SetFadeCount(150);
  EXPECT_EQ(log.Lines().size(), 1u);
  FadingObjectRegistry::SetMaxObjects(10);
  EXPECT_EQ(FadingObjectRegistry::MaxObjects(), 20);
}

}  // namespace
}  // namespace halvorn
