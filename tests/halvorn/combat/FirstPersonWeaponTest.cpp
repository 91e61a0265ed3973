/*
 * Measures how a held weapon moves in the player's view: its sway with his steps, its recoil, its
 * strikes and the way it is put down and raised. Place gives the weapon's position in the space of
 * the camera rig, home is that position at rest, and SwingWithin steps the world and returns the
 * greatest distance from home. A test that changes the weapon or the view takes home anew before
 * it measures from it, or the change itself would count as a swing. Some tests also check what a
 * strike or a shot hits.
 */
#include "halvorn/combat/weapons/view/FirstPersonWeaponModel.h"

#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponShooter.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// What the player holds, as it moves before his eye.
class HeldWeapon : public Arena {
 protected:
  // The members below are set before this body runs, in their order: slot, then hand, which is
  // read from it. hand is fetched once and used on through later calls of Equip. Two seconds let
  // the weapon settle before its place is taken as home.
  HeldWeapon() {
    slot->Equip(Resources::Load<WeaponItem>("weapons/finch"));
    world.Run(2);
    home = Place();
  }
  Vector3 Place() {
    // In the rig's space walking and turning the head cancel out, and what is left is the weapon's
    // own movement.
    return player->cameraRig->transform->InverseTransformPoint(hand->transform->Position());
  }
  /// The farthest that it gets from where it is held, in metres.
  float SwingWithin(float seconds) {
    float most = 0;
    // Steps are counted at 60 a second, rounded up: 0.14 s make 8.4 and so 9 steps.
    for (int frame = 0; frame < seconds * 60; ++frame) {
      world.Step();
      most = std::max(most, Vector3::Distance(Place(), home));
    }
    return most;
  }

  Ref<WeaponController> slot = player->GetEquipSlot(0);
  Ref<FirstPersonWeaponBase> hand = slot->weaponRig->WeaponModel();
  Vector3 home;
};

TEST_F(HeldWeapon, SwingsWithEachStepAndComesHome) {
  EXPECT_LT(SwingWithin(1), 0.004f);
  InputEvents::SetAction("MoveY");
  const float walking = SwingWithin(2);
  InputEvents::SetAction("MoveY", 0);
  EXPECT_GT(walking, 0.006f);
  EXPECT_LT(walking, 0.08f);
  world.Run(2);
  EXPECT_LT(SwingWithin(1), 0.004f);
}

// A global, because Bind takes its function as a template argument, which leaves no room for a
// captured variable.
int treads;
void Tread() { ++treads; }

TEST_F(HeldWeapon, DipsWithEachStepThatIsHeard) {
  player->cameraRig->bobStepCallback = Bind<&Tread>();
  InputEvents::SetAction("MoveY");
  for (int step = 0; step < 6; ++step) {
    // Cleared to wait for the next callback, so that the 0.08 s below begin at the step itself,
    // whatever his pace.
    treads = 0;
    while (treads == 0) world.Step();
    const float before = Place().y;
    world.Run(0.08f);
    EXPECT_LT(Place().y, before - 0.008f) << step;
  }
}

TEST_F(HeldWeapon, TakesNoStepsOnABelt) {
  world.Spawn("devices/belt", {5.5f, 0, 0});
  world.Run(1);
  // These starting values suit a weapon held between 0 and 1 m below the eye, where the first
  // frame replaces both.
  float lowest = 0, highest = -1;
  for (int frame = 0; frame < 60; ++frame) {
    world.Step();
    lowest = std::min(lowest, Place().y);
    highest = std::max(highest, Place().y);
  }
  // Shows that the belt did carry him; a still weapon proves nothing about a player who just
  // stands there.
  EXPECT_GT(Position().x, 5);
  EXPECT_LT(highest - lowest, 0.004f);
}

/// No further and no longer in slow motion.
TEST_F(HeldWeapon, JumpsBackWithAShotAndIsHomeSoon) {
  for (const float scale : {1.f, 0.2f}) {
    SCOPED_TRACE(scale);
    // Both turns use the same windows of 0.14 s and 0.25 s, so a recoil that slowed down with the
    // game would fail at 0.2.
    TimeScaleUtility::SetTimeScale(scale);
    Fire(0.02f);
    EXPECT_NEAR(SwingWithin(0.14f), 0.087f, 0.015f);
    world.Run(0.25f);
    EXPECT_LT(SwingWithin(0.5f), 0.01f);
  }
}

/// As softly as the weapon says, though the arm swings with a profile of its own.
TEST_F(HeldWeapon, FollowsWhatItThrows) {
  slot->Equip(Resources::Load<WeaponItem>("weapons/stork"));
  world.Run(2);
  home = Place();
  Fire(0.4f);
  float farthest = 0;
  for (int frame = 0; frame < 10; ++frame) {
    world.Step();
    // Counts the forward way alone, along which the arm follows the throw.
    farthest = std::max(farthest, Place().z - home.z);
  }
  EXPECT_GT(farthest, 0.11f);
}

/// A blade that leaves it looks as if it were thrown away.
TEST_F(HeldWeapon, StaysInTheHandAsItStrikes) {
  for (const char* weapon : {"weapons/ibis", "weapons/shrike"})
    for (const float pace : {1.f, 0.3f}) {
      slot->Equip(Resources::Load<WeaponItem>(weapon));
      world.Run(2);
      home = Place();
      Time::timeScale = pace;
      InputEvents::SetAction("Fire1");
      // Unlike recoil, a strike does slow down with the game, so the window grows with it: 0.6 s
      // at full pace, 2 s at 0.3.
      const float reach = SwingWithin(0.6f / pace);
      InputEvents::SetAction("Fire1", 0);
      Time::timeScale = 1;
      EXPECT_GT(reach, 0.12f) << weapon << " at " << pace;
      EXPECT_LT(reach, 0.55f) << weapon << " at " << pace;
      world.Run(1);
    }
}

TEST_F(HeldWeapon, SwingsWithEachCutThoughItIsHurried) {
  slot->Equip(Resources::Load<WeaponItem>("weapons/shrike"));
  player->body->fireRateBonus = 0.25f;
  world.Run(2);
  home = Place();
  for (int cut = 0; cut < 4; ++cut) {
    InputEvents::SetAction("Fire1");
    world.Step();
    InputEvents::SetAction("Fire1", 0);
    // The next press comes right after this window, so a swing that is left out or still busy with
    // the last cut would stay under 0.15 m.
    EXPECT_GT(SwingWithin(0.365f), 0.15f) << cut;  // as long as it rests
  }
}

/// He has raised it, and reaches for a lever.
TEST_F(HeldWeapon, StrikesNothingWhileHisHandsAreNeeded) {
  const auto box = Box({0, 1.5f, 1.9f}, {3, 3, 1})->gameObject;
  box->layer = Layer::Breakable;
  const auto body = box->AddComponent<DamageableBody>();
  body->health = body->maxHealth = 100;
  slot->Equip(Resources::Load<WeaponItem>("weapons/ibis"));
  // The locked turn has to come first: the body isn't healed between the turns, and it must still
  // be at 100 when the lock is tested.
  for (const bool areNeeded : {true, false}) {
    world.Run(1);
    Fire(0.1f);
    if (areNeeded) player->LockControl();
    world.Run(1);
    EXPECT_EQ(body->health == 100, areNeeded);
    player->UnlockControl();
  }
}

/// Great machines keep out of its reach.
TEST_F(HeldWeapon, LeapsWithAnIbisToWhomItStrikes) {
  const auto box = Box({0, 1.5f, 8}, {3, 3, 1})->gameObject;
  box->layer = Layer::Breakable;
  const auto body = box->AddComponent<DamageableBody>();
  body->health = body->maxHealth = 100;
  slot->Equip(Resources::Load<WeaponItem>("weapons/ibis"));
  world.Run(1);
  Fire(0.1f);
  world.Run(1);
  EXPECT_LT(body->health, 100);
}

/// The leap takes him round whatever he stands against.
TEST_F(HeldWeapon, HitsWithAnIbisWhomItLeapsPast) {
  const auto gunner = world.Spawn("enemies/gunner/gunner", {0, 0, 2});
  // Stunned for 20 s, he stays at x = 0 while the aim goes 0.6 m beside him.
  gunner->GetComponent<StunnableBody>()->StunFor(20, true);
  const auto body = gunner->GetComponent<StunnableBody>()->damageBody;
  slot->Equip(Resources::Load<WeaponItem>("weapons/ibis"));
  world.Run(1);
  body->health = body->maxHealth = 100;
  Aim({0.6f, 1.3f, 2});
  Fire(0.1f);
  world.Run(1);
  EXPECT_GT(Position().z, 1) << "past it";
  EXPECT_LT(body->health, 100);
}

/// They flew out of the air before the ball that a machine is felt as.
TEST_F(HeldWeapon, StrikesChipsFromWhatOneSeesOfAMachine) {
  world.Spawn("enemies/rotor/rotor", {0, 0, 2.5f});
  slot->Equip(Resources::Load<WeaponItem>("weapons/ibis"));
  world.Run(1);
  Aim({0, 1.2f, 2.5f});
  Fire(0.1f);
  world.Run(0.5f);
  const auto chips = GameObject::Find("Chips(Clone)");
  ASSERT_TRUE(chips);
  constexpr float kBall = 0.9f;  // metres; its middle is as high
  // The ball reaches 0.9 m from its middle, so chips within 0.8 m came off something at least 0.1
  // m inside it.
  EXPECT_LT(Vector3::Distance(chips->transform->Position(), {0, kBall, 2.5f}), kBall - 0.1f);
}

/// Or he would think that he still hurts somebody.
TEST_F(HeldWeapon, KicksNoMoreOnceItIsDry) {
  for (const char* weapon : {"weapons/hoopoe", "weapons/lyrebird"}) {
    slot->Equip(Resources::Load<WeaponItem>(weapon));
    world.Run(2);
    home = Place();
    // Stays down past the last round, so that what is measured is a trigger held on an empty
    // weapon.
    InputEvents::SetAction("Fire1");
    while (slot->ammo >= 1) world.Step();
    world.Run(0.5f);
    EXPECT_LT(SwingWithin(0.45f), 0.006f) << weapon;
    InputEvents::SetAction("Fire1", 0);
  }
}

TEST_F(HeldWeapon, SwingsOnWhileItFires) {
  InputEvents::SetAction("MoveX");
  world.Run(1);
  Vector3 last = Place();
  float leap = 0;  // aside, where no recoil throws it
  for (int frame = 0; frame < 40; ++frame) {
    // Down for 5 frames of 20, so two bursts begin and end while the sway goes on.
    InputEvents::SetAction("Fire1", frame % 20 < 5);
    world.Step();
    const Vector3 place = Place();
    leap = std::max(leap, std::abs(place.x - last.x));
    last = place;
  }
  EXPECT_LT(leap, 0.01f);
}

TEST_F(HeldWeapon, StaysInTheHandOfWhoLooksAtHisFeet) {
  const auto turn = [&] {
    // The hand's rotation as seen from the rig, so a turn of the head alone changes nothing.
    return Quaternion::Inverse(player->cameraRig->transform->Rotation()) *
           hand->transform->Rotation();
  };
  player->cameraRig->SnapRotation({60, 0});
  world.Run(3);
  const Quaternion first = turn();
  world.Run(12);
  EXPECT_LT(Quaternion::Angle(first, turn()), 12) << "the first time as ever after";
}

TEST_F(HeldWeapon, DriftsWhileHeStands) {
  const auto up = [&] {
    return player->cameraRig->transform->InverseTransformDirection(hand->transform->Up());
  };
  const Vector3 first = up();
  Vector3 last = first;
  float farthest = 0, leap = 0;  // degrees
  // 20 s of standing at 60 frames a second. It must stray by more than 0.4 degrees, yet by less
  // than 0.1 from one frame to the next, so the drift is there but has no jerks.
  for (int frame = 0; frame < 1200; ++frame) {
    world.Step();
    leap = std::max(leap, Vector3::Angle(last, up()));
    last = up();
    farthest = std::max(farthest, Vector3::Angle(first, last));
  }
  EXPECT_GT(farthest, 0.4f);
  EXPECT_LT(farthest, 6);
  EXPECT_LT(leap, 0.1f);
}

TEST_F(HeldWeapon, ShootsByItselfAtWhatHeLooksAt) {
  const auto gun = slot->weaponRig;
  gun->projectilePrefab = Resources::Load<GameObject>("weapons/talon");
  const auto crate = Box({3, 1, 12}, Vector3::One)->gameObject;
  crate->layer = Layer::Breakable;
  const auto body = crate->AddComponent<DamageableBody>();
  body->maxHealth = body->health = 10;
  Aim({3, 1, 12});
  gun->Fire();
  world.Run(0.1f);
  EXPECT_EQ(body->health, 9);
  // After DryFire a wait doesn't help; ResetFireTime is what lets TryFire shoot again.
  gun->DryFire();
  world.Run(1);
  EXPECT_FALSE(gun->TryFire()) << "until it is loaded";
  gun->ResetFireTime();
  EXPECT_TRUE(gun->TryFire());
}

TEST_F(HeldWeapon, GoesDownAndComesUpAgain) {
  hand->Wield(false);
  world.Run(0.4f);
  EXPECT_FALSE(hand->IsViewModelVisible());
  EXPECT_LT(Place().y, home.y - 0.3f);
  hand->Wield(true);
  world.Step();
  EXPECT_LT(Place().y, home.y - 0.3f) << "it comes from below";
  // 24 frames are 0.4 s, as long as it had for going down. On the way it may neither point far
  // aside nor shoot up past its place.
  for (int frame = 0; frame < 24; ++frame) {
    world.Step();
    EXPECT_LT(Vector3::Angle(hand->transform->Forward(), Vector3::Forward), 45);
    EXPECT_LT(Place().y, home.y + 0.15f);
  }
  EXPECT_LT(Vector3::Distance(Place(), home), 0.04f);

  hand->Wield(false);
  // Turned round in the middle of its way: one step later it must still be near that place and not
  // start again from the bottom.
  world.Run(0.12f);
  const Vector3 halfway = Place();
  hand->Wield(true);
  world.Step();
  EXPECT_LT(Vector3::Distance(Place(), halfway), 0.08f) << "it turns round wherever it is";
}

TEST_F(HeldWeapon, GoesDownAlsoWhileHeLooksAtHisFeet) {
  player->cameraRig->SnapRotation({85, 0});
  world.Run(3);
  // Taken anew, because a look 85 degrees down may move the weapon within the view.
  home = Place();
  hand->Wield(false);
  for (int frame = 0; frame < 24; ++frame) {
    world.Step();
    EXPECT_LT(Place().y, home.y + 0.01f);
  }
  EXPECT_LT(Place().y, home.y - 0.3f);
  world.Run(5);
  EXPECT_LT(Place().y, home.y - 0.3f) << "and stays there";
}

TEST_F(HeldWeapon, StandsStillWithTheTime) {
  InputEvents::SetAction("MoveY");
  world.Run(0.7f);
  TimeScaleUtility::SetPaused(true);
  // One step after the pause lets what was under way settle; from then on the swing must be
  // exactly 0.
  world.Step();
  home = Place();
  EXPECT_EQ(SwingWithin(0.5f), 0);
  TimeScaleUtility::SetPaused(false);
}

}  // namespace
}  // namespace halvorn
