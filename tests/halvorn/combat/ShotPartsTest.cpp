/*
 * Checks what comes with a shot besides plain damage: casings, fuses, homing, blasts, smoke, light
 * and tint. A test typically takes a weapon, aims, fires for a moment, lets the world run, and
 * then looks up the shot, casing or flash by its type. Since such a lookup returns whatever it
 * finds, tests that fire again let time pass in between. Counts of frames go with a default step
 * of a sixtieth of a second. The test of ShotLine at the end uses no arena and builds a world of
 * its own.
 */
#include <algorithm>

#include "engine/base/Random.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/projectiles/ProjectileParts.h"
#include "halvorn/combat/projectiles/ShellCasing.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/effects/ParticleEmissionControl.h"
#include "halvorn/lighting/lamps/LightIntensityFade.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "tests/halvorn/combat/ShootingRange.h"

namespace halvorn {
namespace {

/// What rides on weapons and on their shots.
class ShotParts : public ShootingRange {
 protected:
  // Hides the base's version, so that each test of this fixture gets a hand which has waited long
  // enough after the change of weapon. Without the wait, a short tap on the trigger could pass
  // unheeded.
  Ref<WeaponController> Take(std::string_view weapon) {
    const auto hand = ShootingRange::Take(weapon);
    world.Run(0.3f);  // until it can fire
    return hand;
  }
  template <class Part>
  int Count() {
    // Cast because the tests compare with plain int literals, and a size is unsigned.
    return static_cast<int>(Object::FindObjectsOfType<Part>().size());
  }
  /// A Stork's; it may have opened after so many seconds.
  Ref<ProximityFuse> ThrowBundle(Vector3 at, float seconds) {
    Take("weapons/stork");
    Aim(at);
    Fire(0.1f);
    world.Run(seconds);
    // This may be null or an inactive object if the bundle has opened already, so callers check
    // both where it matters.
    return Object::FindObjectOfType<ProximityFuse>();
  }
};

TEST_F(ShotParts, CasingsFlyOutFallAndVanish) {
  Take("weapons/finch");
  for (const char* shot : {"the first", "one whose casing has served before"}) {
    Fire(0.05f);
    const auto casing = Object::FindObjectOfType<ShellCasing>();
    ASSERT_TRUE(casing) << shot;
    EXPECT_GT(casing->transform->Position().y, 1.2f) << shot;
    // The casing must still be there 1.25 s after the shot, lying on the floor, and be gone by
    // 2.25 s. That also clears the way for the next round, whose lookup must not find an old one.
    world.Run(1.2f);
    EXPECT_LT(casing->transform->Position().y, 0.1f) << shot;
    world.Run(1);
    EXPECT_EQ(Count<ShellCasing>(), 0) << shot;
  }
  Take("weapons/hoopoe");
  Fire(0.2f);
  EXPECT_EQ(Count<ShellCasing>(), 0) << "light has none";
}

/// Those of the second ball come out of the pool: they dropped where it burst, and no shot set them
/// off.
TEST_F(ShotParts, ThingsWithAFuseFlyOutOfEachBall) {
  const auto ball = Take("weapons/starling")->HeldWeapon();
  ball->splitWeapon = Resources::Load<WeaponItem>("range/squib");
  // Looks anew at each call, because the things come and go while the test runs.
  const auto fuse = [] { return Object::FindObjectOfType<ShellCasing>(); };
  std::vector<float> speeds;
  for (int i = 0; i < 2; ++i) {
    Aim({0, 6, 10});
    Fire(0.05f);
    // Waits for the ball to burst, for 60 frames at most. Stopping at the first frame that has a
    // thing in it lets the speed below be taken at the same age in both rounds.
    for (int frame = 0; frame < 60 && !fuse(); ++frame) world.Step();
    ASSERT_TRUE(fuse());
    world.Run(0.1f);
    speeds.push_back(fuse()->GetComponent<Rigidbody>()->Velocity().Magnitude());
    const auto things = Object::FindObjectsOfType<ShellCasing>();
    for (ShellCasing& thing : Alive(things)) {
      const auto health = thing.GetComponent<HealthComponent>();
      // In the second round a true result shows that a thing from the pool can be set off again.
      EXPECT_TRUE(health->ApplyDamage({.amount = 1})) << i;
    }
    world.Run(1.5f);
    EXPECT_FALSE(fuse()) << i;
  }
  // Allows a tenth either way: if the first flew at 8, the second may have 7.2 to 8.8. Speed left
  // over from the fall before would show here.
  EXPECT_NEAR(speeds[1], speeds[0], 0.1f * speeds[0]);
}

TEST_F(ShotParts, CasingsKeepClearOfWhatHeAimsAt) {
  // The first entry spells out std::pair so that the type of the list can be deduced; the other
  // braces then convert to it.
  for (const auto& [action, slot] : {std::pair{"Fire1", 0}, {"Fire2", 1}, {"Fire3", 2}}) {
    player->GetEquipSlot(slot)->Equip(Resources::Load<WeaponItem>("weapons/cicada"));
    world.Run(1);
    Hold(action, 0.05f);
    const auto casing = Object::FindObjectOfType<ShellCasing>();
    ASSERT_TRUE(casing);
    for (int frame = 0; frame < 40; ++frame, world.Step()) {
      const Vector3 seen =
          player->overlayCamera->WorldToViewportPoint(casing->transform->Position());
      // Across the picture x runs from 0 to 1, so the casing has to stay out of the band from 0.4
      // to 0.6 in each of the 40 frames.
      ASSERT_GT(std::fabs(seen.x - 0.5f), 0.1f) << action << " " << frame;
    }
    world.Run(2);
  }
}

TEST_F(ShotParts, ACicadaRattlesFasterAndItsRingWithIt) {
  const auto hand = Take("weapons/cicada");
  const auto ring = FrameworkUtility::FindChildByName(hand->Model()->transform, "Rattle");
  world.Run(0.2f);
  const Quaternion still = ring->LocalRotation();
  world.Step();
  EXPECT_LT(Quaternion::Angle(still, ring->LocalRotation()), 0.01f);

  const auto spent = [&] {
    const float before = hand->ammo;
    world.Run(0.6f);
    return before - hand->ammo;
  };
  InputEvents::SetAction("Fire1");
  const float first = spent();
  world.Run(0.4f);
  // The trigger has been down since the first measurement, so this one begins a second into the
  // burst. If the first 0.6 s took 6 rounds, these must take more than 9.
  EXPECT_GT(spent(), 1.5f * first);
  const Quaternion turned = ring->LocalRotation();
  world.Step();
  // Ten degrees in one step of a sixtieth of a second are at least 600 degrees a second.
  EXPECT_GT(Quaternion::Angle(turned, ring->LocalRotation()), 10);
}

TEST_F(ShotParts, AStarlingsBirdsFindWhoStandsAside) {
  Random::InitState(1);  // now and then all fly to one side
  Take("weapons/starling");
  // Their near sides are 2.5 m off the line of aim, so a shot that flies straight on between them
  // touches neither.
  const auto left = Target({-3, 1.5f, 20}, 100, Layer::Actor),
             right = Target({3, 1.5f, 20}, 100, Layer::Actor);
  Aim({0, 1.6f, 20});
  Fire(0.05f);
  world.Run(0.2f);
  EXPECT_EQ(Count<ParticleTrailDetacher>(), 1) << "feathers";
  world.Run(2);
  EXPECT_LT(left->health, 99);
  EXPECT_LT(right->health, 99);
  EXPECT_EQ(Count<ParticleTrailDetacher>(), 0) << "they have settled";
}

TEST_F(ShotParts, AHeronTurnsToWhomItCanHurt) {
  Take("weapons/heron");
  const auto shut = Target({1.5f, 1.5f, 16}, 100, Layer::Actor),
             open = Target({-4, 1.5f, 22}, 100, Layer::Actor);
  // The one that can't be hurt is both nearer to the line of aim (1.5 m against 4) and nearer to
  // him (16 m against 22). A shot that took the closest body would go for the wrong one.
  shut->invulnerable = true;
  Aim({0, 1.5f, 20});
  Fire(0.1f);
  world.Run(2);
  EXPECT_LT(open->health, 95);
}

TEST_F(ShotParts, AHeronHitsWhatItIsAimedAtFromALiftThatRises) {
  const auto lift = world.Spawn("devices/lift")->transform->Find("Disc");
  player->motor->SetPosition({0, 0.6f, 0.8f});
  Take("weapons/heron");
  for (int frame = 0; frame < 600 && lift->Position().y < 10; ++frame) world.Step();
  ASSERT_GT(lift->Position().y, 9);
  const auto crate = Target({0, 10, 8}, 100);
  InputEvents::SetAction("Fire1");
  // The lift goes on rising, so the aim is renewed in each frame. There is no Step in this loop:
  // it relies on Aim to move the world on.
  for (int frame = 0; frame < 40; ++frame) Aim(crate->transform->Position());
  InputEvents::SetAction("Fire1", 0);
  EXPECT_LT(crate->health, 95);
  EXPECT_EQ(player->HealthFraction(), 1) << "the disc rose into it";
}

TEST_F(ShotParts, AHeronFliesOnFromALiftWhenWhomItIsAimedAtHasFallen) {
  const auto lift = world.Spawn("devices/lift")->transform->Find("Disc");
  player->motor->SetPosition({0, 0.6f, 1.2f});
  Take("weapons/heron");
  for (int frame = 0; frame < 600 && lift->Position().y < 8; ++frame) world.Step();
  const auto crate = Target({0, lift->Position().y + 4, 5}, 100);
  InputEvents::SetAction("Fire1");
  for (int frame = 0; frame < 16; ++frame) Aim(crate->transform->Position());
  InputEvents::SetAction("Fire1", 0);
  Object::Destroy(crate->gameObject);
  world.Run(0.6f);
  const auto shot = Object::FindObjectOfType<Projectile>();
  ASSERT_TRUE(shot) << "it turned round and struck the lift";
  // The crate was at z 5, so a shot beyond 10 has flown past that place instead of turning back.
  EXPECT_GT(shot->transform->Position().z, 10);
}

TEST_F(ShotParts, ABundleOpensWhenAMachineComesNear) {
  const auto machine = Target({0, 0.6f, 30}, 100, Layer::Actor);
  // Three things hold the fuse back in turn: he is too near, the machine is invulnerable, a wall
  // is between them. Each is in place before the last one is lifted, so the opening at the end can
  // be put down to the wall's removal.
  const auto bundle = ThrowBundle({0, 0, 5}, 2);
  ASSERT_TRUE(bundle && bundle->gameObject->activeInHierarchy());
  machine->transform->SetPosition(bundle->transform->Position() + Vector3(0, 0.5f, 1.5f));
  const Vector3 clear = Position();
  player->motor->SetPosition(bundle->transform->Position() - Vector3(0, 0, 2));
  world.Run(0.5f);
  EXPECT_EQ(machine->health, 100) << "it would hurt him, too";
  // This comes before he steps away, or the bundle would be free to open at once.
  machine->invulnerable = true;
  player->motor->SetPosition(clear);
  world.Run(0.2f);
  ASSERT_TRUE(bundle->gameObject->activeInHierarchy()) << "it would be wasted";
  machine->invulnerable = false;
  const Vector3 between = bundle->transform->Position() + Vector3(0, 0.5f, 0.6f);
  const auto wall = Box(between, {4, 4, 0.2f});
  world.Run(0.2f);
  ASSERT_TRUE(bundle->gameObject->activeInHierarchy()) << "nor does it reach through walls";
  Object::DestroyImmediate(wall->gameObject);
  world.Run(0.2f);
  EXPECT_LT(machine->health, 95);
  EXPECT_GT(player->HealthFraction(), 0.95f);
}

TEST_F(ShotParts, ABundleOpensBesideWhomItCantHurt) {
  for (const bool hides : {true, false}) {  // behind a wall, or with a Beetle: blasts pass him by
    const auto bundle = ThrowBundle({0, 0, 5}, 2);
    ASSERT_TRUE(bundle);
    const Vector3 place = bundle->transform->Position();
    const auto machine = Target(place + Vector3(0, 0.5f, 1.5f), 100, Layer::Actor);
    player->motor->SetPosition(place - Vector3(0, 0, 2));
    world.Run(0.2f);
    ASSERT_EQ(machine->health, 100);
    // The wall is on his side, 0.8 m from the bundle and so between the two, while the machine on
    // the far side stays exposed.
    const auto wall = hides ? Box(place - Vector3(0, 0, 0.8f), {6, 8, 0.2f}) : nullptr;
    if (!hides) Resources::Load<StatModifierDefinition>("gadgets/beetle")->Apply();
    // Full health just before the bundle may open makes any loss afterwards the work of its blast.
    player->damageHandler->ResetHealth();
    world.Run(0.2f);
    EXPECT_LT(machine->health, 95) << hides;
    EXPECT_EQ(player->HealthFraction(), 1) << hides;
    // Otherwise this machine would set off the bundle of the next round.
    Object::DestroyImmediate(machine->gameObject);
    if (wall) Object::DestroyImmediate(wall->gameObject);
  }
}

TEST_F(ShotParts, ABundleNeverOpensByItselfBesideHim) {
  const auto bundle = ThrowBundle({0, 0, 2.5f}, 14);
  EXPECT_TRUE(bundle && bundle->gameObject->activeInHierarchy());
  // After 14 s beside him it is still whole. Once he is far off it must go within 1.5 s, with no
  // machine near to set it off.
  player->motor->SetPosition({0, 0, -9});
  world.Run(1.5f);
  EXPECT_FALSE(bundle && bundle->gameObject->activeInHierarchy());
  EXPECT_EQ(player->HealthFraction(), 1);
}

TEST_F(ShotParts, HeIsWarnedOfWhatWouldHurtHim) {
  // The near side is at z 2 (2.5 less half a metre), just where the first and the last shot are
  // aimed.
  Box({0, 2, 2.5f}, {6, 4, 1});
  const struct {
    const char* weapon;
    Vector3 at;
  } shots[] = {{"weapons/heron", {0, 1.6f, 2}},
               {"weapons/heron", {1.5f, 0, 0.5f}},
               {"weapons/heron", {8, 0, 0}},
               {"weapons/stork", {0, 1.6f, 2}}};
  for (const float shielded : {0, 60})  // by a Snail
    for (const auto& [weapon, at] : shots) {
      player->body->shieldedUntil = shielded;
      const auto hand = Take(weapon);
      Aim(at);
      // Asked before the shot, since it is a forecast that is compared with the harm done.
      const bool isWarned = hand->IsInOwnBlast();
      player->damageHandler->ResetHealth();
      Fire(0.1f);
      world.Run(1);
      // Fails both for a warning without harm and for harm without a warning. A loss of more than
      // a twentieth counts as harm.
      EXPECT_EQ(isWarned, player->HealthFraction() < 0.95f) << weapon << " at " << at.z;
    }
}

TEST_F(ShotParts, AWeavingShotStraysToBothSidesOfItsWay) {
  const auto prefab = GameObject::CreatePrefab("Snake");
  prefab->AddComponent<Projectile>();
  const auto wobble = prefab->AddComponent<ProjectileWobble>();
  wobble->frequency = 12;
  wobble->amplitude = 10;
  const auto hand = Take("weapons/finch");
  const Ref<WeaponItem> weapon = new WeaponItem;
  weapon->projectileSpeed = 10;
  weapon->projectileNoGravity = true;
  weapon->projectilePrefab = prefab;
  weapon->projectileLifetime = 5;
  hand->Equip(weapon);
  Aim({0, 1.6f, 100});
  Fire(0.02f);
  const auto shot = Object::FindObjectOfType<Projectile>();
  ASSERT_TRUE(shot);
  float least = 0, most = 0;
  for (int frame = 0; frame < 90; ++frame) {
    world.Step();
    least = std::min(least, shot->transform->Position().x);
    most = std::max(most, shot->transform->Position().x);
  }
  EXPECT_GT(most - least, 1);
  // Ninety steps of a sixtieth of a second at speed 10 make 15 m, so the weaving must not cost it
  // way forward.
  EXPECT_NEAR(shot->transform->Position().z, 15, 1);
}

TEST_F(ShotParts, TheSmokeOfAWeaponIsOnlyThereWhileItFires) {
  const auto hand = Take("weapons/hoopoe");
  const auto smoke = hand->muzzlePoint->GetComponentInChildren<ParticleSystem>();
  ASSERT_TRUE(smoke);
  // The particle system stays on the muzzle all the time; it is the rate that goes up and down
  // with the trigger.
  EXPECT_EQ(smoke->emission.rateOverTime, 0);
  InputEvents::SetAction("Fire1");
  world.Run(0.2f);
  EXPECT_GT(smoke->emission.rateOverTime, 0);
  InputEvents::SetAction("Fire1", 0);
  world.Run(0.1f);
  EXPECT_EQ(smoke->emission.rateOverTime, 0);
}

TEST_F(ShotParts, AWeaponMayDyeItsEffectsWhichAllOthersKeep) {
  const auto light = [] {
    const auto flash = Object::FindObjectOfType<LightIntensityFade>();
    return flash ? flash->fadeDuration : 0;
  };
  Take("weapons/falcon");
  Fire(0.02f);
  EXPECT_NEAR(light(), 0.22f, 0.001f);
  // Lets the first flash die, or the lookup could return it again in place of the finch's.
  world.Run(1);
  Take("weapons/finch");
  Fire(0.02f);
  EXPECT_NEAR(light(), 0.07f, 0.001f);
}

TEST_F(ShotParts, AWeaponMayDyeItsShots) {
  const auto color = [&](std::string_view weapon) {
    Take(weapon);
    Fire(0.02f);
    const auto shot = Object::FindObjectOfType<Projectile>();
    // Without a shot this gives Clear, which differs from White, so a missing shot fails the test
    // instead of crashing it.
    return shot ? shot->GetComponent<Renderer>()->material()->GetColor("color") : Color::Clear;
  };
  const auto golden = Resources::Load<WeaponItem>("weapons/goldfinch");
  EXPECT_EQ(color("weapons/goldfinch"), golden->projectileTint.rendererRules.at(0).colour);
  world.Run(3);
  EXPECT_EQ(color("weapons/finch"), Color::White);
}

TEST_F(ShotParts, TheLightOfAShotGoesOutBeforeItsFlashIsGone) {
  for (const char* weapon : {"weapons/falcon", "weapons/finch", "weapons/cicada"}) {
    Take(weapon);
    Fire(0.02f);
    const auto fade = Object::FindObjectOfType<LightIntensityFade>();
    ASSERT_TRUE(fade) << weapon;
    const auto light = fade->GetComponent<Light>();
    EXPECT_GT(light->intensity, 0.5f) << weapon;
    float last = 0;
    // The flash may be destroyed on the way, so the light is checked before each use. What remains
    // in last is its brightness in the final frame it was on, and 0 there means that it had faded
    // out before it was switched off.
    for (int frame = 0; frame < 60 && light && light->isActiveAndEnabled(); ++frame) {
      last = light->intensity;
      world.Step();
    }
    EXPECT_EQ(last, 0) << weapon;
    world.Run(1);
  }
}

TEST_F(ShotParts, AFlockLiftsWhoFiresItAtHisFeet) {
  Take("weapons/flock");
  float highest = 0;
  // Aimed a hand's breadth before his feet, so that the blasts are right below him.
  Aim(Position() + Vector3(0, 0, 0.1f));
  InputEvents::SetAction("Fire1");
  for (int frame = 0; frame < 60; ++frame) {
    world.Step();
    highest = std::max(highest, Position().y);
  }
  EXPECT_GT(highest, 1);
  EXPECT_LT(highest, 3);
}

/// Somebody who is hit looks right along it.
TEST(ShotLine, StaysALineCloseToTheEye) {
  World world;
  // No arena sets up a player here, so the test has to supply the main camera itself.
  world.Create<Camera>()->gameObject->tag = "MainCamera";
  const auto shot = world.Create("Shot");
  const auto widthAfter = [&](Vector3 from, Vector3 to) {
    shot->transform->SetPosition(from);
    const auto line = world.Spawn("enemies/line", from);
    // True keeps the line where it is in the world. Moving the shot afterwards then carries its
    // end from one place to the other.
    line->transform->SetParent(shot->transform, true);
    shot->transform->SetPosition(to);
    world.Step();
    return line->GetComponent<LineRenderer>()->endWidth;
  };
  // The near point is about 0.54 m from the origin, the far one 20 m. The end has to be thin in
  // the first case and at least ten times as wide in the second, so that it can still be seen from
  // afar.
  const Vector3 near(0.3f, -0.2f, 0.4f), far(0, 0, 20);
  EXPECT_LT(widthAfter(far, near), 0.02f);
  EXPECT_GT(widthAfter(near, far), 0.2f);
}

}  // namespace
}  // namespace halvorn
