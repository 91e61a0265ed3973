/*
 * Tests weapons whose shot stays in the world for a while and then pulls, cuts, pecks or comes
 * back. Most tests build walls and galleries out of boxes, place the player, aim, tap or hold the
 * trigger, and read where he, the hook or the victim ends up. FallSpeedFloor on his hub serves as
 * the sign of a pull: below 0 while something draws him, 0 once he is let go. A trigger set by
 * hand stays down until it is set to 0, so loops that do this release it before their next round.
 */
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/AttachedPushForce.h"
#include "halvorn/combat/projectiles/GrappleHook.h"
#include "halvorn/combat/projectiles/ProjectileParts.h"
#include "halvorn/combat/weapons/ReturningThrownWeapon.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/motor/MovingPlatform.h"
#include "tests/halvorn/combat/ShootingRange.h"

namespace halvorn {
namespace {

/// Weapons that leave the hand: hooks on a thread, blades that come back, Oxpeckers that stay.
class ThrownWeapon : public ShootingRange {};

TEST_F(ThrownWeapon, ComesBackWithoutWhatItWasStuckIn) {
  const auto hand = Take("weapons/swallow");
  const auto blade = hand->Model()->GetComponentInChildren<ReturningThrownWeapon>();
  const auto victim = Target({0, 1.5f, 8});
  // The blade goes through both boxes, at 8 and at 12 m, yet the victim may lose the damage of one
  // cut, not of two.
  Target({0, 1.5f, 12})->parentBody = victim;  // a limb of his
  const auto wall = Box({0, 2, 20}, {8, 6, 0.05f});
  Aim({0, 1.5f, 20});
  const float start = Position().z;
  Fire(0.05f);
  world.Run(0.8f);
  EXPECT_TRUE(blade->IsOut());
  EXPECT_NEAR(blade->transform->Position().z, 20, 0.2f);
  EXPECT_EQ(victim->health, 10 - hand->HeldWeapon()->damage) << "cut once on its way";
  EXPECT_GT(Position().z, start + 1) << "pulled there";

  // The trigger was released long ago; losing its hold is what sends the blade home here.
  Object::Destroy(wall->gameObject);
  world.Run(1.5f);
  EXPECT_FALSE(blade->IsOut());
  EXPECT_EQ(blade->transform->Parent(), hand->Model()->transform);
  EXPECT_EQ(player->hub->FallSpeedFloor.Get(), 0);
}

/// It lay solid on a hand that could hardly be seen.
TEST_F(ThrownWeapon, IsAsHiddenAsTheHandThatItComesBackTo) {
  const auto hand = Take("weapons/swallow");
  const auto blade = hand->Model()->GetComponentInChildren<ReturningThrownWeapon>();
  const auto look = blade->GetComponentInChildren<MeshRenderer>();
  const auto own = look->sharedMaterial();
  // Thrown before the hand is hidden, so the blade is out at the change and must take on the look
  // when it returns.
  Fire(0.05f);
  const auto moth = world.Spawn("gadgets/devices/moth");
  world.Run(3);
  ASSERT_FALSE(blade->IsOut());
  EXPECT_EQ(look->sharedMaterial(), GameSettings::Instance()->cloakMaterial);
  Object::Destroy(moth);
  world.Step();
  EXPECT_EQ(look->sharedMaterial(), own);
}

/// It is so fast there that the last frame of its way is metres long.
TEST_F(ThrownWeapon, CutsOnItsWayHomeUpToTheHand) {
  const float damage = Take("weapons/swallow")->HeldWeapon()->damage;
  // Has enough health to outlast two cuts in each of the four rounds, and stands so close that the
  // last step of the way home may leap over it.
  const auto victim = Target({0, 1.7f, 2}, 1000);
  Aim(victim->transform->Position());
  for (const float rate : {30, 31, 60, 144}) {
    const float before = victim->health;
    InputEvents::SetAction("Fire1");
    for (int frame = 0; frame < 2 * rate; ++frame) {
      world.Step(1 / rate);
      // Released after the first step, which makes it a tap at any frame rate. The later calls
      // change nothing.
      InputEvents::SetAction("Fire1", 0);
    }
    // One cut on the way out and one on the way back. Each round lasts 2 s, as 2 * rate steps of 1
    // / rate, so the blade is home before the next.
    EXPECT_EQ(before - victim->health, 2 * damage) << rate << " frames a second";
  }
}

/// Whoever waited right behind a closed door was cut as it stuck there, and once more as it left.
TEST_F(ThrownWeapon, CutsNobodyBehindAClosedDoor) {
  Take("weapons/swallow");
  Box({0, 5, 8}, {20, 10, 0.3f});
  // The door ends at z 8.15 and the victim begins at 8.2. A blade that sticks in the door and
  // reaches 5 cm beyond it would already cut him.
  const auto victim = Target({0, 1.5f, 8.7f}, 1000);
  Aim(victim->transform->Position());
  Fire(0.05f);
  world.Run(3);
  EXPECT_EQ(victim->health, victim->maxHealth);
}

/// Its wings filled the picture when somebody stood right before him, or an edge in its way.
TEST_F(ThrownWeapon, LeavesTheHandAndNotTheEye) {
  Take("weapons/swallow");
  const Vector3 eye = player->cameraRig->transform->Position();
  // Its near side is 1.5 m from the eye. Even so the throw has to start more than 0.6 m ahead, or
  // the blade would be seen from right up close.
  const auto victim = Target(eye + Vector3::Forward * 2);
  world.Run(0.5f);
  EXPECT_GT(player->GetEquipSlot(0)->Aim().start.z, eye.z + 0.6f);

  Object::Destroy(victim->gameObject);
  // The top of this box is 0.1 m below the eye (0.35 less half of 0.5), so his view passes over it
  // while something lower down would strike it.
  Box({0, eye.y - 0.35f, eye.z + 1.6f}, {4, 0.5f, 0.2f});  // he looks over it
  Aim(eye + Vector3::Forward * 20);
  world.Run(0.1f);
  EXPECT_GT(player->GetEquipSlot(0)->Aim().start.z, eye.z + 0.6f);
}

/// Also while he falls, at any frame rate.
TEST_F(ThrownWeapon, GlidesHomeAndIsAsLargeThereAsInTheHand) {
  const auto hand = Take("weapons/swallow");
  const auto blade = hand->Model()->GetComponentInChildren<ReturningThrownWeapon>();
  Box({0, 8, 22}, {8, 16, 1});
  Aim({0, 12, 22});
  Fire(0.05f);
  world.Run(1);
  // A second tap calls back the blade, which is still stuck in the wall.
  Fire(0.02f);
  ASSERT_TRUE(blade->IsReturning());
  Vector3 place = blade->transform->Position(), step, size;
  float jerk = 0;  // metres from where it would be, had it flown straight on
  for (int frame = 0; blade->IsReturning(); ++frame) {
    const Vector3 next = blade->transform->Position() - place;
    // Compares the way made in this frame with that of the frame before; the difference is how far
    // it strayed from steady flight. Frame 0 has not moved yet and frame 1 has nothing to compare
    // with, so this begins at frame 2.
    if (frame > 1) jerk = std::max(jerk, Vector3::Distance(next, step));
    step = next;
    place += next;
    // After the loop this still holds the size from just before the blade arrived, to be compared
    // with its size in the hand.
    size = blade->transform->LossyScale();
    world.Step(1 / 240.f);
  }
  EXPECT_LT(jerk, 0.01f);
  EXPECT_NEAR(size.x / blade->transform->LossyScale().x, 1, 0.2f);
}

TEST_F(ThrownWeapon, HoldsFastInWhateverItDoesNotCut) {
  const auto hand = Take("weapons/swallow");
  const auto blade = hand->Model()->GetComponentInChildren<ReturningThrownWeapon>();
  for (const int layer : {Layer::Default, Layer::Obstacle, Layer::Breakable, Layer::Deflector,
                          Layer::Platform, Layer::SolidDetail}) {
    // The last throw has pulled him towards its wall, so each round puts him back.
    player->motor->SetPosition({0, 0.1f, 0});
    const auto wall = Box({0, 2, 14}, {8, 6, 0.2f})->gameObject;
    wall->layer = layer;
    Aim({0, 1.5f, 14});
    Fire(0.05f);
    world.Run(0.4f);
    EXPECT_NEAR(blade->transform->Position().z, 14, 0.3f) << Layers::NameOf(layer);
    Object::Destroy(wall);
    // Gives the blade time to come home, as the next throw needs it in the hand.
    world.Run(2);
  }
}

TEST_F(ThrownWeapon, FliesOnWhereSomethingStoodAMomentAgo) {
  Take("weapons/spider");
  const auto near = Box({0, 4, 14}, {4, 8, 0.1f});
  Box({0, 6, 25}, {8, 12, 0.1f});
  Aim({0, 4, 25});
  InputEvents::SetAction("Fire1");
  world.Step();
  // The wall stood across the line of aim when the trigger went down and is gone a step later. The
  // hook must not stop at 14 where it was, but go on to the one at 25.
  Object::Destroy(near->gameObject);
  world.Run(0.6f);
  const auto hook = Object::FindObjectOfType<GrappleHook>();
  ASSERT_TRUE(hook && hook->IsAttached());
  EXPECT_NEAR(hook->transform->Position().z, 25, 0.3f);
}

TEST_F(ThrownWeapon, PullsHimOverAFloorAsFastAsThroughTheAir) {
  Box({0, 2, 30}, {10, 10, 1});
  for (const char* weapon : {"weapons/spider", "weapons/swallow"}) {
    player->motor->SetPosition({0, 0.1f, 0});
    Take(weapon);
    Aim({0, 2, 30});
    Fire(2);
    // More than 25 m in the 2 s of the pull is a mean of about 12.5 m/s, which he would not reach
    // if the floor held him back.
    EXPECT_GT(Position().z, 25) << weapon;
    world.Run(1);
  }
}

TEST_F(ThrownWeapon, PullsNobodyBackWhoIsTakenElsewhere) {
  Box({0, 10, 31}, {20, 20, 2});
  for (const char* weapon : {"weapons/spider", "weapons/swallow"}) {
    player->motor->SetPosition({0, 0.1f, 0});
    Take(weapon);
    Aim({0, 10, 30});
    InputEvents::SetAction("Fire1");
    world.Run(1);
    EXPECT_LT(player->hub->FallSpeedFloor.Get(), 0) << weapon;
    // The trigger stays down during this, so it is the move itself that has to end the pull.
    // Otherwise he would be drawn back to the wall at z 30.
    player->MoveToPosition({20, 0.1f, -20});
    world.Run(1);
    EXPECT_LT(Vector3::Distance(Position(), {20, 0, -20}), 8) << weapon << ": his own speed";
    EXPECT_EQ(player->hub->FallSpeedFloor.Get(), 0);
    InputEvents::SetAction("Fire1", 0);
    world.Run(1);
  }
}

/// As all things of a level do beside a Carousel.
TEST_F(ThrownWeapon, PullsNobodyAfterWhatChangesPlaces) {
  for (const char* weapon : {"weapons/spider", "weapons/swallow"}) {
    const auto foot = Box({0, 1, 20}, {2, 2, 2});
    player->motor->SetPosition({0, 0.1f, 0});
    Take(weapon);
    Aim({0, 1, 20});
    InputEvents::SetAction("Fire1");
    world.Run(0.5f);
    EXPECT_LT(player->hub->FallSpeedFloor.Get(), 0) << weapon;
    // The hook sits in this box as it jumps some 113 m away. With the trigger still down, the
    // thread has to let go rather than drag him along.
    foot->transform->SetPosition({-80, 1, -60});
    const Vector3 place = Position();
    world.Run(1.5f);
    EXPECT_LT(Vector3::Distance(Position(), place), 8) << weapon << ": his own speed";
    EXPECT_EQ(player->hub->FallSpeedFloor.Get(), 0);
    InputEvents::SetAction("Fire1", 0);
    Object::Destroy(foot->gameObject);
    world.Run(1);
  }
}

TEST_F(ThrownWeapon, HoldsWhoSwingsFromOneHandToTheOther) {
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
    // Both hands hold him for a moment, then the first lets go. Its ending must not take away the
    // pull that the second still exerts on the shared hub.
    InputEvents::SetAction("Fire1", 0);
    world.Run(0.1f);
    EXPECT_LT(player->hub->FallSpeedFloor.Get(), 0) << second << " lets him fall";
    InputEvents::SetAction("Fire2", 0);
    world.Run(2);
  }
}

TEST_F(ThrownWeapon, DrawsNobodyOnWhoHasWon) {
  Box({0, 10, 31}, {20, 20, 2});
  Take("weapons/swallow");
  Aim({0, 10, 30});
  Fire(1);
  EXPECT_GT(player->motor->Velocity().z, 5);
  player->SetControlSuspended(true);
  // He was moving at more than 5 m/s, which would take him over 7 m in the 1.5 s that follow; he
  // may drift 1 m.
  const float begin = Position().z;
  world.Run(1.5f);
  EXPECT_NEAR(Position().z, begin, 1);
}

TEST_F(ThrownWeapon, VanishesWithTheHandThatHasThrownIt) {
  Box({0, 10, 31}, {20, 20, 2});
  Take("weapons/swallow");
  Aim({0, 10, 30});
  Fire(0.05f);
  world.Run(0.8f);
  const float speed = player->motor->Velocity().z;
  EXPECT_GT(speed, 5);
  // Replaces the weapon while its blade is still in the wall. Both the pull and the blade have to
  // go with it.
  Take("weapons/finch");
  world.Run(0.1f);
  EXPECT_LT(player->motor->Velocity().z, speed) << "nothing pulls him any more";
  EXPECT_FALSE(Object::FindObjectOfType<ReturningThrownWeapon>());
}

TEST_F(ThrownWeapon, PullsAlongAThreadAsLongAsItIsHeld) {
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
  // The reference is empty once the hook has been destroyed, so this asks whether it is gone and
  // not just loose.
  EXPECT_FALSE(hook);
  EXPECT_EQ(player->hub->FallSpeedFloor.Get(), 0);
}

/// Straight to its edge he flew below it, and from near by his legs took him there. Some hit it
/// from below, right behind the edge.
TEST_F(ThrownWeapon, PullsHimUpToAGallery) {
  const struct {
    float height, away, behind;
  } kCases[] = {{5, 15, 0}, {8, 15, 0}, {12, 15, 0}, {8, 5, 0}, {12, 7, 0}, {8, 15, 0.5f}};
  for (const char* weapon : {"weapons/spider", "weapons/swallow"}) {
    Take(weapon);
    for (const auto& [height, away, behind] : kCases) {
      // Its top is at height and its front edge at z 15, so away is his distance from the edge.
      const auto gallery = Box({0, height - 0.25f, 25}, {30, 0.5f, 20});
      player->motor->SetPosition({0, 0, 15 - away});
      // Hits the middle of the front edge, or the underside if behind is set. The last case, with
      // height 8 and behind 0.5, aims at y 7.5 and z 15.5.
      Aim({0, height - (behind > 0 ? 0.5f : 0.25f), 15 + behind});
      InputEvents::SetAction("Fire1");
      InputEvents::SetAction("MoveY");
      world.Run(3.5f);
      EXPECT_GT(Position().y, height - 0.1f) << weapon << " " << height << " " << away;
      for (const char* key : {"Fire1", "MoveY"}) InputEvents::SetAction(key, 0);
      Object::DestroyImmediate(gallery->gameObject);
      world.Run(3);
    }
  }
}

TEST_F(ThrownWeapon, LetsHimJumpOnAsHeLetsGo) {
  Box({0, 30, 14}, {30, 1, 30});
  Take("weapons/spider");
  float rise[2];
  // The number serves as the value of the jump key and as the index of the result, so the first
  // round is the one without a jump.
  for (const int jumps : {0, 1}) {
    player->motor->SetPosition({});
    world.Run(1);
    Aim({0, 29.5f, 8});
    Fire(1.2f);
    const float height = Position().y;
    InputEvents::SetAction("Jump", jumps);
    rise[jumps] = Highest(0.5f) - height;
    InputEvents::SetAction("Jump", 0);
    world.Run(3);
  }
  EXPECT_GT(rise[1], rise[0] + 0.5f);
}

/// Just below where it draws him, it threw him back through the whole hall.
TEST_F(ThrownWeapon, PullsHimToAGalleryFromAboveWithoutAJolt) {
  Box({0, 7.75f, 25}, {30, 0.5f, 20});
  for (const char* weapon : {"weapons/spider", "weapons/swallow"}) {
    Take(weapon);
    for (float height = 9; height < 16; ++height) {
      player->motor->SetPosition({0, height, -5});
      Aim({0, 7.75f, 15});
      InputEvents::SetAction("Fire1");
      for (int frame = 0; frame < 120; ++frame) {
        const Vector3 before = player->motor->Velocity();
        world.Step();
        // The change of velocity within a single step. Looking at speed alone would miss a throw
        // back that is as fast as the pull.
        EXPECT_LT(Vector3::Distance(player->motor->Velocity(), before), 30) << weapon;
      }
      InputEvents::SetAction("Fire1", 0);
      world.Run(1);
    }
  }
}

/// He fell back if his legs didn't help, most of all where he came from the side, and before a
/// rail; and wherever he hooked a lift. If they did, they took him past what is narrow.
TEST_F(ThrownWeapon, SetsHimDownBehindAnEdge) {
  const struct {
    float aside, deep, rail, legs;
    // Cases that leave this out are solid; the last one asks for a platform.
    int layer = Layer::Solid;
  } kCases[] = {{0, 20, 0, 0},   {18, 20, 0, 0},  {0, 20, 1.2f, 0},
                {0, 1.5f, 0, 1}, {0, 1.5f, 0, 0}, {0, 6, 0, 0, Layer::Platform}};
  for (const char* weapon : {"weapons/spider", "weapons/swallow"}) {
    Take(weapon);
    for (const auto& [aside, deep, rail, legs, layer] : kCases) {
      const auto gallery = Box({0, 7.75f, 15 + deep / 2}, {60, 0.5f, deep});
      gallery->gameObject->layer = layer;
      // With no rail this is a sliver of 1 cm about the gallery's top, so that there is a box to
      // destroy in each case. With a rail of 1.2 it reaches up to about 9.2.
      const auto fence = Box({0, 8 + rail / 2, 15.15f}, {60, rail + 0.01f, 0.3f});
      player->motor->SetPosition({-aside, 0, 5});
      Aim({0, 7.75f, 15});
      InputEvents::SetAction("Fire1");
      InputEvents::SetAction("MoveY", legs);
      // He stands on the ground at first, so being grounded counts only after 30 frames, when the
      // pull should have lifted him. After 180 frames the wait ends in any case.
      for (int frame = 0; frame < 180 && (frame < 30 || !player->motor->Grounded()); ++frame)
        world.Step();
      EXPECT_GT(Position().y, 7.9f) << weapon << " " << aside << " " << deep << " " << rail;
      for (const char* key : {"Fire1", "MoveY"}) InputEvents::SetAction(key, 0);
      for (const auto& box : {gallery, fence}) Object::DestroyImmediate(box->gameObject);
      world.Run(3);
    }
  }
}

/// It held on to the air where that had been.
TEST_F(ThrownWeapon, HooksALiftThatMovesOn) {
  const auto lift = Box({0, 10, 15}, {5, 0.5f, 5})->gameObject;
  lift->layer = Layer::Platform;
  const auto body = lift->AddComponent<Rigidbody>();
  // Kinematic, so that it follows MovePosition alone and neither falls nor gives way to his pull.
  body->SetKinematic(true);
  Take("weapons/spider");
  Aim({0, 9.75f, 15});
  InputEvents::SetAction("Fire1");
  for (int frame = 0; frame < 50; ++frame) {
    // Ten centimetres a step lift it by 5 m in all, from 10 to 15, so a hook left at its first
    // height would be far below it.
    body->MovePosition(lift->transform->Position() + Vector3::Up * 0.1f);
    world.Step();
  }
  const auto hook = Object::FindObjectOfType<GrappleHook>();
  ASSERT_TRUE(hook && hook->IsAttached());
  EXPECT_NEAR(hook->transform->Position().y, lift->transform->Position().y, 0.5f);
  for (int frame = 0; frame < 180 && !player->motor->Grounded(); ++frame) world.Step();
  EXPECT_GT(Position().y, lift->transform->Position().y) << "it is no ceiling to hang below";
}

TEST_F(ThrownWeapon, PullsHimIntoABalloonThatRises) {
  const auto balloon = world.Spawn("modules/balloon/basket", {0, 0, 14});
  const Transform& basket = *balloon->GetComponentInChildren<MovingPlatform>()->transform;
  for (const char* weapon : {"weapons/spider", "weapons/swallow"}) {
    Take(weapon);
    // The two waits that follow let the basket come down to 4 and then pass 6, so it is on its way
    // up whenever he shoots.
    player->motor->SetPosition({});
    while (basket.Position().y > 4) world.Step();
    while (basket.Position().y < 6) world.Step();
    Aim(basket.Position() + Vector3(0.3f, 0.5f, -2));
    Fire(2);
    EXPECT_EQ(player->hub->Platform.Get().Get(), &basket) << weapon;
  }
}

/// Its roof was taken for a wall that goes on above the edge.
TEST_F(ThrownWeapon, PullsHimIntoACabinFromBelow) {
  const auto wheel = world.Spawn("modules/fair/cabin", {0, 30, 8});
  const Transform& cabin = *wheel->GetComponentInChildren<MovingPlatform>()->transform;
  Take("weapons/spider");
  Aim(cabin.Position() + Vector3(0.7f, -0.2f, -0.5f));
  Fire(2.5f);
  // Compares addresses: he has to be carried by this very cabin, not merely to be near it.
  EXPECT_EQ(player->hub->Platform.Get().Get(), &cabin);
}

/// He hung below the gallery, and fell from there.
TEST_F(ThrownWeapon, PullsHimOverAnEdgeToWhatIsBehindIt) {
  Box({0, 7.75f, 20}, {60, 0.5f, 10});
  Box({0, 20, 24}, {60, 40, 1});
  for (const char* weapon : {"weapons/spider", "weapons/swallow"}) {
    Take(weapon);
    // These heights are 0.05 to 1 m above the edge, so the hook misses the gallery and strikes the
    // wall behind. With the eye 1.7 m up, the line over 8.05 meets that wall at about 13.4.
    for (const float height : {8.05f, 8.4f, 9.f}) {
      player->motor->SetPosition({0, 0, 5});
      Aim({0, height, 15});
      Fire(2.5f);
      EXPECT_GT(Position().y, 7.9f) << weapon << " " << height;
      world.Run(3);
    }
  }
}

/// As if it had an edge, he flew up past the hook.
TEST_F(ThrownWeapon, PullsHimStraightToAPlainWall) {
  Box({0, 10, 15}, {30, 20, 1});
  for (const char* weapon : {"weapons/spider", "weapons/swallow"}) {
    Take(weapon);
    player->motor->SetPosition({});
    Aim({0, 1.7f, 14.5f});
    InputEvents::SetAction("Fire1");
    float highest = 0;
    for (int frame = 0; frame < 120; ++frame) {
      world.Step();
      highest = std::max(highest, Position().y);
    }
    // The hook is at the height of his eyes, so a straight pull barely lifts him, though the wall
    // goes up to 20.
    EXPECT_LT(highest, 2) << weapon;
    EXPECT_GT(Position().z, 13) << weapon;
    InputEvents::SetAction("Fire1", 0);
    world.Run(1);
  }
}

/// Drawn up before the wall, he hung below the ceiling.
TEST_F(ThrownWeapon, LetsGoOfHimUnderACeiling) {
  Box({0, 7, 10}, {30, 1, 40});
  Box({0, 3.5f, 20}, {30, 7, 1});
  Take("weapons/spider");
  // The ceiling begins at 6.5, just 0.3 m above this point, so he can't be drawn up to any edge.
  // The trigger stays down to the end, and the hook has to let go by itself.
  Aim({0, 6.2f, 19.5f});
  InputEvents::SetAction("Fire1");
  world.Run(0.5f);
  const auto hook = Object::FindObjectOfType<GrappleHook>();
  ASSERT_TRUE(hook && hook->IsAttached());
  world.Run(3);
  EXPECT_FALSE(hook);
}

/// Two that met on their way drew him up for ever.
TEST_F(ThrownWeapon, HooksTheWallWithBothHands) {
  Box({0, 10, 30}, {60, 20, 1});
  Take("weapons/spider");
  player->GetEquipSlot(1)->Equip(Resources::Load<WeaponItem>("weapons/spider"));
  // With 0 both hooks leave in the same step; with 0.1 the second one follows close behind the
  // first.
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
TEST_F(ThrownWeapon, HooksMachinesHoweverFarTheyAre) {
  for (const float distance : {16.f, 16.25f, 17.f, 17.5f}) {
    Take("weapons/spider");
    const auto machine = world.Spawn("enemies/lantern/lantern", {0, 1, distance});
    // Keeps the machine still for longer than the round lasts, so the hook meets it where it was
    // aimed.
    machine->GetComponent<StunnableBody>()->StunFor(9);
    world.Run(1.4f);
    Aim(machine->transform->Position());
    InputEvents::SetAction("Fire1");
    world.Run(0.25f);
    const auto hook = Object::FindObjectOfType<GrappleHook>();
    ASSERT_TRUE(hook && hook->IsAttached());
    // The hook has to be on the near side. One that had gone through would be attached too, but
    // further away than the machine.
    EXPECT_LT(hook->transform->Position().z, machine->transform->Position().z);
    InputEvents::SetAction("Fire1", 0);
    Object::DestroyImmediate(machine);
    player->motor->SetPosition({});
    world.Run(1);
  }
}

/// Before the ball that a machine is felt as, it hung in the air.
TEST_F(ThrownWeapon, HooksWhatOneSeesOfAMachine) {
  constexpr float kHub = 0.5f, kHook = 0.12f;  // metres from their middles
  Take("weapons/spider");
  world.Spawn("enemies/rotor/rotor", {0, 0, 12});
  Aim({0, 1.15f, 12 - kHub});
  InputEvents::SetAction("Fire1");
  world.Run(0.25f);
  const auto hook = Object::FindObjectOfType<GrappleHook>();
  ASSERT_TRUE(hook && hook->IsAttached());
  // The surface is at 11.5 and the middle of the hook its own radius before that, at 11.38.
  EXPECT_NEAR(hook->transform->Position().z, 12 - kHub - kHook, 0.1f);
}

/// A heavier hook would knock it far away, and pull him after it.
TEST_F(ThrownWeapon, PullsHimToSomethingLight) {
  Take("weapons/spider");
  const auto crate = Crate({0, 0.6f, 12});
  Aim(crate->Position());
  Fire(0.8f);
  EXPECT_NEAR(crate->Position().z, 12, 1);
  EXPECT_GT(Position().z, 8);
}

TEST_F(ThrownWeapon, PecksOnUntilItIsFetched) {
  const auto hand = Take("weapons/oxpecker");
  const auto victim = Target({0, 1.5f, 8}, 30);
  Aim({0, 1.5f, 8});
  Fire(0.02f);
  world.Run(0.3f);
  const float before = victim->health;
  EXPECT_LT(before, 30);
  world.Run(2);
  EXPECT_LT(victim->health, before - 3);
  EXPECT_LT(hand->ammo, 6);
  // The victim's near side is at 7.5, so this puts him within reach of the bird without his
  // touching the victim.
  player->motor->SetPosition({0, 0.1f, 6.8f});
  world.Run(0.1f);
  EXPECT_EQ(hand->ammo, 6);
  const float fetched = victim->health;
  world.Run(1);
  // Fetching the bird also ends its pecking.
  EXPECT_EQ(victim->health, fetched);
}

TEST_F(ThrownWeapon, MayBeFetchedFromWhereItsVictimFell) {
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
  EXPECT_LT(hand->ammo, 6);
  // More than the 6 he began with. Picking up the last bird must neither set the count back to 6
  // nor raise it further.
  hand->SetAmmo(9);  // he has found other ones
  player->motor->SetPosition({0, 0.1f, 7});
  world.Run(0.1f);
  EXPECT_EQ(hand->ammo, 9);
}

TEST_F(ThrownWeapon, PecksOnThoughThePlateUnderItBreaksOff) {
  Take("weapons/oxpecker");
  const auto gunner = world.Spawn("enemies/gunner/gunner", {0, 0, 8}, Quaternion::Euler(0, 180, 0));
  gunner->GetComponent<StunnableBody>()->StunFor(4);
  const auto plate = gunner->transform->Find("Head/Plate 1");
  const auto body = gunner->GetComponent<DamageableBody>();
  Aim({-0.6f, 1.4f, 7.3f});
  Fire(0.02f);
  world.Run(0.3f);
  const float before = body->health;
  // The plate that was hit is gone by now, so the loss of health further down has to come from a
  // bird that has found another hold.
  EXPECT_FALSE(plate);
  EXPECT_LT(before, 8);
  world.Run(1);
  EXPECT_LT(body->health, before - 1);
}

TEST_F(ThrownWeapon, PushesALightThingNoFasterWithSixOxpeckersThanWithOne) {
  Take("weapons/oxpecker");
  const auto victim = Target({0, 1.5f, 12}, 1000);
  const auto body = victim->gameObject->AddComponent<Rigidbody>();
  body->SetMass(6);
  body->useGravity = false;
  // Held fast while the six are thrown, or the blows would set it moving and the later shots would
  // miss or add speed.
  body->SetConstraints(Rigidbody::kFreezeAll);
  for (int shot = 0; shot < 6; ++shot) {
    Aim({0, 1.5f, 12});
    Fire(0.02f);
    world.Run(0.35f);
  }
  const auto peckers = victim->GetComponentsInChildren<AttachedPushForce>();
  ASSERT_EQ(peckers.size(), 6u);
  // Puts off the next blow beyond the end of the test, so that the steady push alone is measured.
  for (const auto& it : peckers) it->hitInterval = 100;  // a blow pushes, too
  body->SetConstraints(Rigidbody::kFreezeRotation);
  world.Run(1);
  // From rest, 3 m/s after 1 s at a mass of 6 is a force of 18 in all. If each of the six pushed
  // with as much, it would be 18 m/s.
  EXPECT_NEAR(body->Velocity().z, 3, 0.2f);
}

TEST_F(ThrownWeapon, PecksWithoutTremblingOnWhateverTurns) {
  Take("weapons/oxpecker");
  const auto victim = Target({0, 1.5f, 8}, 1000);
  const auto body = victim->gameObject->AddComponent<Rigidbody>();
  body->SetConstraints(Rigidbody::kFreezePosition);
  victim->gameObject->AddComponent<SmoothMotion>();
  Aim({0, 1.5f, 8});
  Fire(0.02f);
  world.Run(0.5f);
  const auto bird = victim->GetComponentInChildren<AttachedPushForce>();
  ASSERT_TRUE(bird);
  const auto facing = [&] {
    // Takes the matrix it is drawn with, as trembling would be seen there even if the transform
    // itself were steady.
    return bird->GetComponent<MeshRenderer>()->DrawnMatrix().MultiplyVector(Vector3::Forward);
  };
  const Vector3 before = facing();
  float most = 0;  // degrees
  for (int frame = 0; frame < 60; ++frame) {
    // Two radians a second over 60 steps of 1/240 s turn the victim by half a radian, about 29
    // degrees. The bird may turn by less than half a degree meanwhile.
    body->SetAngularVelocity({0, 2, 0});
    world.Step(1 / 240.f);
    most = std::max(most, Vector3::Angle(before, facing()));
  }
  EXPECT_LT(most, 0.5f);
}

TEST_F(ThrownWeapon, PecksAlsoWhoeverStandsRightBeforeHim) {
  const auto hand = Take("weapons/oxpecker");
  const auto victim = Target({0, 1.5f, 1.5f}, 30);
  Aim({0, 1.5f, 8});
  Fire(0.02f);
  world.Run(1.8f);
  // Comes to 25.61 at most, of which 0.01 is slack for rounding.
  EXPECT_LE(victim->health, 30 - 2 - 2 * 1.2f + 0.01f);
  EXPECT_LT(hand->ammo, 6);
  world.Run(0.5f);
  // He has not moved, and 0.5 s before it was still out.
  EXPECT_EQ(hand->ammo, 6) << "and comes home by itself";
}

}  // namespace
}  // namespace halvorn
