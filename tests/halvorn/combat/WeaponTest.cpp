/*
 * Fires weapons in a small world and checks what comes of it through three things: how often the
 * fired listener was called, which projectiles or beams still exist, and how much health the
 * targets have left. A test shapes the shared item, equips it in the player's slot 0, works the
 * trigger through Fire or InputEvents, and lets world.Run pass the time in which shots fly,
 * ammunition refills and rests end. The count of shots runs on through a whole test, so tests
 * compare differences or set it back to zero.
 */
#include "halvorn/combat/weapons/WeaponController.h"

#include "engine/base/Log.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/BeamWeaponEffect.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Weapon : public Arena {
 protected:
  Weapon() {
    item->projectilePrefab = GameObject::CreatePrefab("Shot");
    item->projectilePrefab->AddComponent<Projectile>();
    // A speed of 100 for a lifetime of 1 s carries a shot about 100 units, past the farthest
    // target at z 60, and without gravity it keeps to the line of the aim.
    item->projectileSpeed = 100;
    item->projectileNoGravity = true;
    item->projectileLifetime = 1;
    // This allows five shots a second, the figure that the expected counts below are built on.
    item->fireInterval = 0.2f;
    item->damage = 1;
    hand = player->GetEquipSlot(0);
    // The listener hangs on the controller and not on the item, so it keeps counting when a test
    // equips again.
    hand->AddFiredListener(Bind<&Witness::Count>(&fired));
  }

  /// Sees how often something happens.
  struct Witness : Tracked {
    int count = 0;
    void Count() { ++count; }
  };

  int FiredWithin(float seconds) {
    const int before = fired.count;
    world.Run(seconds);
    return fired.count - before;
  }
  int ShotsInTheAir() { return Object::FindObjectsOfType<Projectile>().size(); }

  Ref<WeaponItem> item = new WeaponItem;
  Ref<WeaponController> hand;
  Witness fired;
};

TEST_F(Weapon, HitsWhatThePlayerLooksAt) {
  for (const Vector3 at : {Vector3(0, 1, 5), Vector3(-8, 4, 30), Vector3(12, 0.4f, 60)}) {
    hand->Equip(item);
    const auto target = Box(at, Vector3::One * 0.4f)->gameObject;
    target->layer = Layer::Breakable;
    const auto body = target->AddComponent<DamageableBody>();
    body->health = body->maxHealth = 10;
    Aim(at);
    Fire(0.02f);
    EXPECT_EQ(fired.count, 1) << "in the frame of the click";
    // The farthest target needs about 0.6 s at 100 units a second. A full second also outlasts the
    // shot, so none is left over for the next target.
    world.Run(1);
    EXPECT_EQ(body->health, 9) << at.z;
    fired.count = 0;
  }
}

TEST_F(Weapon, FiresAsItsTriggerIsWorked) {
  const struct {
    bool automatic, onRelease;
    // With 0.2 s between shots, an automatic weapon held for 0.95 s fires at about 0, 0.2, 0.4,
    // 0.6 and 0.8, which makes 5. The others fire once, either at the pull or at the release.
    int whileHeld, afterwards;
  } cases[] = {{false, false, 1, 0}, {true, false, 5, 0}, {false, true, 0, 1}};
  for (const auto& [automatic, onRelease, whileHeld, afterwards] : cases) {
    item->automatic = automatic;
    item->fireOnRelease = onRelease;
    hand->Equip(item);
    InputEvents::SetAction("Fire1");
    EXPECT_EQ(FiredWithin(0.95f), whileHeld);
    // A value of 0 lets go of the trigger. The half second that follows also uses up the fire
    // interval before the next case begins.
    InputEvents::SetAction("Fire1", 0);
    EXPECT_EQ(FiredWithin(0.5f), afterwards);
  }
}

/// It would swing round with him all its life.
TEST_F(Weapon, KeepsNoShotThatNeedsNoTimeToRipen) {
  item->detachOnRamp = true;
  item->projectileSpeed = 20;
  for (const bool accelerate : {false, true}) {
    item->accelerate = accelerate;
    hand->Equip(item);
    Aim({0, 1.6f, 50});
    Fire(0.02f);
    const auto shot = Object::FindObjectsOfType<Projectile>().at(0)->transform;
    // The aim turns a quarter round while the shot is under way. A shot still tied to the hand
    // would end up far out along x instead of z.
    Aim({50, 1.6f, 0});
    world.Run(0.5f);
    EXPECT_NEAR(shot->Position().x, 0, 0.5f);
    // About 0.52 s at 20 units a second make 10.4 units, and the tolerance leaves room for where
    // the shot starts.
    EXPECT_NEAR(shot->Position().z, 11, 2);
    // The shot's lifetime of 1 s runs out here, so that the second round finds its own shot at
    // index 0.
    world.Run(1);
  }
}

TEST_F(Weapon, FiresAsOftenAsItCanForQuickHands) {
  hand->Equip(item);
  for (const int clicks : {4, 6, 7, 10}) {  // a second
    item->automatic = clicks == 7;
    const int before = fired.count;
    for (int i = 0; i < 2 * clicks; ++i) {
      Fire(0.03f);
      world.Run(1.f / clicks - 0.03f);
    }
    // Four clicks a second all count and give 8 shots in two seconds. Six, seven or ten run into
    // the fire interval and give 10.
    EXPECT_NEAR(fired.count - before, 2 * std::min(clicks, 5), 1) << clicks;
    // A pull that came too early may still fire once the interval is over, but no more than one
    // may be waiting.
    EXPECT_LE(FiredWithin(1), 1) << "not all of them are kept";
  }
}

TEST_F(Weapon, IsSilentWhileThePlayerMayNotFire) {
  hand->Equip(item);
  item->automatic = true;
  // The trigger stays down to the end of the test, so the last check shows that firing resumes
  // without a new pull.
  InputEvents::SetAction("Fire1");
  for (bool PlayerCharacter::*flag :
       {&PlayerCharacter::weaponsDisabled, &PlayerCharacter::outOfPlay}) {
    (*player).*flag = true;
    EXPECT_EQ(FiredWithin(0.5f), 0);
    (*player).*flag = false;
  }
  level->gameplayActive = false;
  EXPECT_EQ(FiredWithin(0.5f), 0);
  level->gameplayActive = true;
  EXPECT_GT(FiredWithin(0.5f), 0);
}

TEST_F(Weapon, FiresSalvosAndRestsAfterVolleys) {
  item->salvoCount = 3;
  item->salvoInterval = 0.1f;
  item->volleySize = 6;
  item->volleyCooldown = 2;
  hand->Equip(item);
  Witness rested;
  hand->AddVolleyReadyListener(Bind<&Witness::Count>(&rested));
  // Two salvos of 3 fill the volley of 6, the last shot falling at about 0.8 + 0.2 = 1.0 s. The
  // rest of 2 s then lasts until about 3.0 s, so the third pull at 1.6 s gives nothing, the
  // listener is still silent at 2.4 s and has been called by 3.4 s.
  for (const int expected : {3, 3, 0}) {
    const int before = fired.count;
    Fire(0.8f);
    EXPECT_EQ(fired.count - before, expected);
  }
  EXPECT_EQ(rested.count, 0);
  world.Run(1);
  EXPECT_EQ(rested.count, 1);
  Fire(0.5f);
  EXPECT_EQ(fired.count, 9);
}

TEST_F(Weapon, UsesUpAndRefillsItsAmmunition) {
  item->statBase = 10;
  item->ammoPerShot = 1;
  item->magazineSize = 2;
  item->reloadRate = 1;
  item->reloadDelay = 0.5f;
  // Of the 3 rounds given here 2 go into the magazine, while the maximum of 10 comes from
  // statBase.
  hand->Equip(item, 3);
  EXPECT_EQ(hand->maxAmmo, 10);
  EXPECT_EQ(hand->loadedAmmo, 2);
  for (int i = 0; i < 3; ++i) Fire(0.25f);
  EXPECT_EQ(fired.count, 2) << "the third pull is a click";
  EXPECT_EQ(hand->ammo, 1);
  world.Run(2);
  EXPECT_EQ(hand->loadedAmmo, 1) << "no more than there is";

  // Without a magazine the shots draw on the whole stock, and the stock itself refills: 10, then
  // 9, then 10 again.
  item->magazineSize = 0;
  hand->Equip(item);
  Fire(0.25f);
  EXPECT_EQ(hand->ammo, 9);
  world.Run(2);
  EXPECT_EQ(hand->ammo, 10);

  item->magazineSize = 2;
  item->reloadRate = 0;  // nothing would fill it
  // At a reload rate of 0 the magazine must not hold the weapon back: four pulls take 10 down to
  // 6, though the magazine size is 2.
  hand->Equip(item);
  for (int i = 0; i < 4; ++i) Fire(0.25f);
  EXPECT_EQ(hand->ammo, 6);
}

TEST_F(Weapon, FiresInBurstsWhenItIsHeldThoughItRanDry) {
  item->automatic = true;
  item->fireInterval = 0.05f;
  item->statBase = 30;
  item->ammoPerShot = 1;
  item->reloadRate = 10;
  item->reloadDelay = 0.3f;
  hand->Equip(item);
  InputEvents::SetAction("Fire1");
  // Thirty rounds at 0.05 s apart are gone after about 1.45 s. The reload delay of 0.3 s ends at
  // about 1.75 s, just after this span, so no refilled round is counted.
  EXPECT_EQ(FiredWithin(1.7f), 30);
  int shots = 0, bursts = 0, quiet = 0;  // frames
  for (int frame = 0; frame < 300; ++frame) {
    const int now = FiredWithin(1 / 60.f);
    // More than 10 silent frames separate two bursts. Shots within a burst are only about 3 frames
    // apart.
    if (now > 0 && quiet > 10) ++bursts;
    quiet = now > 0 ? 0 : quiet + 1;
    shots += now;
  }
  EXPECT_GE(bursts, 3);
  // Ten rounds a second come back, one every 6 frames. Firing each as it arrives would be a
  // trickle of single shots, which this average rules out.
  EXPECT_GE(shots, 4 * bursts);
}

TEST_F(Weapon, MayHaveOnlySomeShotsInTheAir) {
  item->useLimit = 2;
  item->projectilesPerShot = 3;
  hand->Equip(item);
  for (int i = 0; i < 3; ++i) Fire(0.25f);
  // The limit counts shots and not projectiles, or the first shot with its three would already be
  // over it.
  EXPECT_EQ(fired.count, 2);
  world.Run(0.5f);  // the first ones are gone
  Fire(0.25f);
  EXPECT_EQ(fired.count, 3);
}

TEST_F(Weapon, HasOnlySoManyUsesOfWhatDoesNotFly) {
  item->useLimit = 2;
  item->projectilePrefab = nullptr;
  hand->Equip(item);
  for (int i = 0; i < 4; ++i) {
    // Nothing flies whose end could give a use back, so even long waits leave the count at 2.
    Fire(0.25f);
    world.Run(2);
  }
  EXPECT_EQ(fired.count, 2);
}

TEST_F(Weapon, BlowsUpItsLastShotWithTheNextPull) {
  item->detonateOnNextTrigger = true;
  hand->Equip(item);
  Fire(0.25f);
  EXPECT_EQ(ShotsInTheAir(), 1);
  // This pull is spent on the explosion: the shot vanishes and the fired count stays at 1. The
  // next pull fires again.
  Fire(0.02f);
  EXPECT_EQ(ShotsInTheAir(), 0);
  EXPECT_EQ(fired.count, 1);
  Fire(0.02f);
  EXPECT_EQ(fired.count, 2);
}

TEST_F(Weapon, PoursABeamWhileItsTriggerIsHeld) {
  item->projectilePrefab = GameObject::CreatePrefab("Beam");
  item->projectilePrefab->AddComponent<LineRenderer>();
  item->projectilePrefab->AddComponent<BeamWeaponEffect>();
  item->automatic = item->beam = item->continuousBeam = item->beamFollowsViewModel = true;
  item->beamRange = 50;
  item->beamHitInterval = 0.2f;
  hand->Equip(item);
  std::vector<Ref<DamageableBody>> bodies;
  for (const float z : {10.f, 12.f, 20.f, 13.f}) {  // the third one behind a cabin's wall
    const auto target = Box({0, 1, z}, Vector3::One)->gameObject;
    target->layer = Layer::Breakable;
    bodies.push_back(target->AddComponent<DamageableBody>());
    bodies.back()->health = bodies.back()->maxHealth = 10;
  }
  bodies[3]->parentBody = bodies[1];  // its limb
  // The wall at z 15 stands between the targets the beam passes through and the one at z 20.
  Box({0, 1, 15}, {5, 5, 0.1f})->gameObject->layer = Layer::Platform;
  Aim({0, 1, 10});
  Fire(0.9f);
  EXPECT_EQ(bodies[0]->health, 5);
  // In 0.9 s the beam hits at about 0, 0.2, 0.4, 0.6 and 0.8, for 1 damage each. It also crosses
  // the limb at z 13, but body and limb together count once per hit, or this health would be 0.
  EXPECT_EQ(bodies[1]->health, 5);
  EXPECT_EQ(bodies[2]->health, 10);
  world.Run(0.5f);
  EXPECT_EQ(bodies[0]->health, 5);
  EXPECT_FALSE(Object::FindObjectOfType<BeamWeaponEffect>());
}

TEST_F(Weapon, LeavesABeamWhereItWasFiredWhateverTheHandHolds) {
  item->projectilePrefab = GameObject::CreatePrefab("Beam");
  item->projectilePrefab->AddComponent<BeamWeaponEffect>()->lifetime = 2;
  item->beam = true;
  hand->Equip(item);
  Fire(0.02f);
  // Emptying the hand must not take the beam along. It lasts its own 2 s, so it is there at about
  // 1.5 s and gone at 2.5 s.
  hand->Equip(nullptr);
  world.Run(1.5f);
  EXPECT_TRUE(Object::FindObjectOfType<BeamWeaponEffect>());
  world.Run(1);
  EXPECT_FALSE(Object::FindObjectOfType<BeamWeaponEffect>());
}

TEST_F(Weapon, GoesOnWithoutProjectileOrOwner) {
  LogCapture log;
  item->projectilePrefab = nullptr;
  hand->Equip(item);
  Fire(0.1f);
  EXPECT_EQ(fired.count, 1);
  // The message after << is evaluated only when the check fails, so indexing the first line does
  // no harm while the log is empty.
  EXPECT_TRUE(log.Lines().empty()) << log.Lines()[0].text;

  // This controller belongs to no player and is never equipped, so the test fills in by hand what
  // it needs to fire.
  const auto stray = world.Create<WeaponController>();
  stray->kind = WeaponSlotKind::Weapon1;
  stray->firePoint = stray->transform;
  stray->heldItem = item;
  world.Step();
  EXPECT_TRUE(stray->TryFire());
  EXPECT_EQ(log.Lines().size(), 1u);
}

TEST_F(Weapon, IsMissedOnceWhereAMachineHasNone) {
  LogCapture log;
  for (const char* name : {"enemies/gunner/gunner", "enemies/sower/sower"}) {
    const auto machine = world.Spawn(name, {0, 0, 9}, Quaternion::Euler(0, 180, 0));
    machine->GetComponentInChildren<WeaponController>()->heldItem = nullptr;
  }
  world.Run(5);
  // One error for each of the two machines in five seconds, not one for each attempt to fire.
  EXPECT_EQ(log.Count(LogLevel::Error), 2) << log.Lines().back().text;
}

}  // namespace
}  // namespace halvorn
