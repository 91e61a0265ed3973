/*
 * Fires weapons at targets, walls and spawned things and checks that damage lands where the player
 * aimed and nowhere else. Many tests go through one helper that resets a target's health, aims,
 * fires, waits and returns the loss. Others compare the computed shot line with the muzzle or the
 * view, or read what the display says after a hit. Where a loop reuses a place, it usually removes
 * the old object first, so that it cannot take the next shot.
 */
#include "engine/graphics/Renderer.h"
#include "engine/physics/Physics.h"
#include "engine/ui/Label.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/panels/HudPopup.h"
#include "tests/halvorn/combat/ShootingRange.h"

namespace halvorn {
namespace {

/// What he aimed at is hit, and nothing else.
class Hits : public ShootingRange {
 protected:
  /// What one pull of the trigger takes from it.
  float Lost(Ref<DamageableBody> target, Vector3 aim) {
    // Maximum and current health are both set, so the result is in plain points even for a spawned
    // enemy with other values. Calling this twice on one target does not add up.
    target->health = target->maxHealth = 100;
    Aim(aim);
    Fire(0.02f);
    // Leaves time for flight, homing and blasts, since damage that lands later would not be
    // counted.
    world.Run(1.6f);
    return 100 - target->health;
  }
};

TEST_F(Hits, ReachWhoRunsIntoTheShot) {
  const float callDamage = Take("weapons/jay")->HeldWeapon()->damage;
  for (int i = 0; i < 20; ++i) {
    // The target covers 8/60 m, about 13 cm, in a frame. Starting each run 11 cm further back
    // shifts where shot and body meet within a frame, so a gap between two steps would show up in
    // some of the twenty runs.
    const auto target = Target({0, 1.6f, 10 + i * 0.11f}, 100, Layer::Actor);
    Aim({0, 1.6f, 10});
    InputEvents::SetAction("Fire1");
    // The trigger is down for the first frame only, as the loop's last expression releases it.
    // That one pull must still land four shots.
    for (int frame = 0; frame < 60; ++frame, InputEvents::SetAction("Fire1", 0)) {
      target->transform->Translate(Vector3::Back * (8 / 60.f));
      world.Step();
    }
    EXPECT_NEAR(target->health, 100 - 4 * callDamage, 0.01f) << "four shots, " << i;
    Object::Destroy(target->gameObject);
    world.Run(1);
  }
}

TEST_F(Hits, LeaveNothingWhiteThatFallsAsleep) {
  const auto bell = world.Spawn("props/bell", {0, 0, 6});
  world.Step();
  const auto body = bell->GetComponentInChildren<DamageableBody>();
  const auto look = body->GetComponentInChildren<Renderer>();
  const auto own = look->sharedMaterials();
  body->TakeDamage(1);
  world.Step();
  EXPECT_NE(look->sharedMaterials(), own);
  bell->GetComponentInChildren<StunnableBody>()->Sleep();
  // No step runs after Sleep, so the call itself must put the materials back and cannot leave it
  // to a later frame.
  EXPECT_EQ(look->sharedMaterials(), own);
}

// Moves the target out from 1.22 m in 2 cm steps, across the place where a shot might start inside
// or beyond it. The aim point at 10 m lies behind the target, so each shot has to pass through it.
TEST_F(Hits, ReachWhoStandsAtTheMuzzle) {
  Take("weapons/finch");
  for (float far = 1.22f; far < 1.4f; far += 0.02f) {
    const auto target = Target({0, 1.4f, far}, 100, Layer::Actor);
    EXPECT_EQ(Lost(target, {0, 1.4f, 10}), 3) << far;
    Object::Destroy(target->gameObject);
  }
}

TEST_F(Hits, ReachSmallThingsRightBeforeHisEye) {
  Take("weapons/finch");
  const Vector3 eye = player->cameraRig->transform->Position();
  for (const float far : {0.7f, 1.f, 1.9f}) {
    const auto target = Target(eye + Vector3::Forward * far, 100, Layer::Actor);
    // At a fifth of its size the target leaves little room for the offset between eye and muzzle,
    // which matters most this close.
    target->transform->SetLocalScale(Vector3::One * 0.2f);
    EXPECT_EQ(Lost(target, eye + Vector3::Forward * far), 3) << far;
    Object::Destroy(target->gameObject);
  }
}

TEST_F(Hits, ReachWhatHeSeesOfAWallBesideHisHand) {
  const auto hand = player->GetEquipSlot(3);  // the outer right one
  hand->Equip(Resources::Load<WeaponItem>("weapons/finch"));
  // The wall is 1 m wide around x = 1, so its near face is at x = 0.5, the plane of the point he
  // looks at.
  Box({1, 2, 0}, {1, 4, 60});
  world.Run(0.4f);
  const Vector3 eye = player->cameraRig->transform->Position(), seen(0.5f, eye.y, 2.8f);
  Aim(seen);
  const auto [start, aim] = hand->Aim();
  const auto hit = Physics::SphereCast(start, 0.05f, aim * Vector3::Forward, 10);
  // Measured as an angle from the eye, because what counts is where he sees the hit, not how far
  // it slid along the wall.
  EXPECT_LT(Vector3::Angle(hit.point - eye, seen - eye), 3);
}

// However the line of fire is bent towards the aim point, its start must stay within 1 cm of the
// muzzle, for a floor point 3 m away as for one at 60 m.
TEST_F(Hits, LeaveTheMuzzleAlsoTowardsAFarFloor) {
  const auto hand = Take("weapons/finch");
  for (const float far : {3.f, 10.f, 30.f, 60.f}) {
    Aim({0, 0, far});
    EXPECT_LT(Vector3::Distance(hand->Aim().start, hand->muzzlePoint->Position()), 0.01f) << far;
  }
}

TEST_F(Hits, PassTheEdgesPastWhichHeLooks) {
  Take("weapons/finch");
  const Vector3 eye = player->cameraRig->transform->Position(), far(0, eye.y, 20);
  const auto target = Target(far);
  // The first wall reaches up to eye.y - 2.1 + 2, just below his sight line; the second starts at
  // x = 2.1 - 2, just to its right. Neither may stop a shot at what he sees past it.
  for (const Vector3 middle : {Vector3(0, eye.y - 2.1f, 2.5f), Vector3(2.1f, 1.5f, 2.5f)}) {
    const auto wall = Box(middle, {4, 4, 0.4f});  // its edge is 10 cm beside his line of sight
    EXPECT_EQ(Lost(target, far), 3);
    Object::Destroy(wall->gameObject);
  }
}

TEST_F(Hits, PassWhatTouchesTheMuzzle) {
  const Vector3 far(0, 1.7f, 20);
  const auto target = Target(far);
  const struct {
    const char* weapon;
    float gap;  // metres; its shot is thicker
  } cases[] = {{"weapons/finch", 0.03f}, {"weapons/heron", 0.12f}, {"weapons/kingfisher", 0.1f}};
  for (const auto& c : cases) {
    const auto hand = Take(c.weapon);
    Aim(far);
    world.Run(0.5f);
    // Half a metre reaches from the target's middle to its side, and the gap is added to that. For
    // the finch the middle is 0.53 m to the side, which leaves 3 cm free.
    const auto beside = Target(hand->muzzlePoint->Position() + Vector3(0.5f + c.gap, 0, 0.4f), 100);
    EXPECT_GE(Lost(target, far), 3) << c.weapon;
    EXPECT_EQ(beside->health, 100) << c.weapon;
    Object::Destroy(beside->gameObject);
  }
}

TEST_F(Hits, ReachTheMiddleOfAMachineWhenTheyHome) {
  const auto machine = world.Spawn("enemies/gunner/gunner", {0, 0, 20});
  // Stunned for 20 s, far longer than the shot needs, so the machine stays put. The aim is 2 m to
  // its side, and only homing can bring a direct hit.
  machine->GetComponent<StunnableBody>()->StunFor(20, true);
  Take("weapons/heron");
  EXPECT_GT(Lost(machine->GetComponent<DamageableBody>(), {2, 1.3f, 20}), 10)
      << "not its blast alone";
}

TEST_F(Hits, StunNoGreatMachine) {
  const auto heron = Resources::Load<WeaponItem>("weapons/heron");
  for (const BodyKind kind : {BodyKind::Machine, BodyKind::GreatMachine}) {
    const auto machine =
        world.Spawn("enemies/gunner/gunner", {0, 0, 20})->GetComponent<StunnableBody>();
    machine->kind = kind;
    // The hit is dealt directly, without a shot, so the two passes differ in nothing but the kind
    // of body.
    machine->GetComponent<DamageableBody>()->TakeHit(1, {}, Vector3::Up, heron);
    EXPECT_EQ(machine->isStunned, kind == BodyKind::Machine);
  }
}

TEST_F(Hits, LeaveABundleOnAMachineThatOpensThere) {
  const auto machine = world.Spawn("enemies/gunner/gunner", {0, 0, 12});
  machine->GetComponent<StunnableBody>()->StunFor(20, true);
  Take("weapons/stork");
  EXPECT_GT(Lost(machine->GetComponent<DamageableBody>(), {0, 1.3f, 12}), 8);
}

TEST_F(Hits, NameWhatProtectsWhomTheyStrike) {
  const auto hud = world.Spawn("hud/hud")->GetComponent<HudManager>();
  world.Spawn("props/drum", {0, 0, 12});
  // The warden stands 20 m to the side, well off the line of fire. Its name in the notice must
  // come from its protecting the drum, not from being struck.
  world.Spawn("props/warden", {20, 0, 12});
  world.Step();
  Take("weapons/finch");
  Aim({0, 2.3f, 12});
  Fire(0.02f);
  world.Run(0.5f);
  const auto notice = hud->noticeParent->GetComponentInChildren<Label>();
  // Stops the test here if no notice appeared, since the next line reads through the label.
  ASSERT_TRUE(notice);
  EXPECT_EQ(notice->text, "Warden protects it");
}

/// How it is opened he learns then, and not when he has opened it.
TEST_F(Hits, NameAThingThatIsStillShut) {
  const auto hud = world.Spawn("hud/hud")->GetComponent<HudManager>();
  Take("weapons/finch");
  for (const auto& [thing, name] : {std::pair("props/coffer", "COFFER"), {"props/lock", "LOCK"}}) {
    const auto shut = world.Spawn(thing, {0, 0, 12});
    Aim({0, 1.5f, 12});
    Fire(0.02f);
    world.Run(0.5f);
    EXPECT_EQ(hud->popup->nameText->text, name);
    // Both things stand on the same spot, so the first has to go before the second can be shot.
    Object::Destroy(shut);
  }
}

TEST_F(Hits, EndAtAShieldThatHolds) {
  for (const char* weapon : {"weapons/finch", "weapons/falcon", "weapons/hoopoe"}) {
    Take(weapon);
    const auto bearer =
        world.Spawn("enemies/bearer/bearer", {0, 0, 9}, Quaternion::Euler(0, 180, 0));
    world.Run(0.8f);  // two of its four hold
    const auto head = bearer->GetComponent<StunnableBody>()->GetAimTransform();
    // The offset is given in the head's own frame, so the aim point goes along with the bearer's
    // turned pose.
    EXPECT_EQ(
        Lost(bearer->GetComponent<DamageableBody>(), head->TransformPoint({0.45f, 0.45f, 0.3f})), 0)
        << weapon;
    bearer->SetActive(false);
  }
}

}  // namespace
/// A frame later, who crosses his sights may be past them.
TEST_F(Hits, ReachWhoIsInHisSightsAsHeFires) {
  Take("weapons/finch");
  const auto target = Target({0, 1.7f, 3});
  Aim(target->transform->Position());
  InputEvents::SetAction("Fire1");
  // Stops at the first frame in which a projectile exists, so the target is moved right after the
  // shot. The limit of 20 steps, one second, ends the loop if nothing is fired.
  for (int frame = 0; frame < 20 && !Object::FindObjectOfType<Projectile>(); ++frame)
    world.Step(0.05f);
  // Five metres aside, the target is out of the line of fire. Lost health can then only be owed to
  // where it stood when he fired.
  target->transform->SetPosition({5, 1.7f, 3});
  world.Run(0.5f);
  EXPECT_LT(target->health, target->maxHealth);
}

}  // namespace halvorn
