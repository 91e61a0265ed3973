/*
 * Lets the player run and jump at boxes and meshes in a simulated world and checks when he hangs
 * from an edge, climbs it or leaves it alone. Most tests build a ledge, call JumpAgainstIt until
 * the jump ability reports that he hangs, wait until he has settled, and then disturb him: by
 * input, damage, locks, moving floors or a teleport. What they read afterwards is his position,
 * his eye, his hands and IsFree. Input actions stay set until they are set to 0, so a test that
 * leaves one held steers the frames that follow.
 */
#include <functional>

#include "engine/base/Log.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponShooter.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/body/ClimbingBodyAnimator.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Ledges : public Arena {
 protected:
  /// Two metres ahead, so high and deep enough to stand on.
  Ref<GameObject> Ledge(float height) {
    // Half the height as its centre puts its foot on the floor, and a depth of 8 around z 6 puts
    // its face at z 2. He starts at the origin and looks along z.
    return Box({0, height / 2, 6}, {8, height, 8})->gameObject;
  }
  /// Runs at it and jumps; whether he has hung from it.
  bool JumpAgainstIt(float seconds = 1.2f) {
    InputEvents::SetAction("MoveY");
    InputEvents::SetAction("Jump");
    bool hung = false;
    // Counted in frames of a sixtieth, so 1.2 seconds are at most 72. The loop ends in the very
    // frame in which he takes hold.
    for (int frame = 0; frame < seconds * 60 && !hung; ++frame) {
      world.Step();
      hung = player->jumpAbility->Hanging();
    }
    // Both are let go also when he hangs, since pushing on forward would make him climb and a new
    // jump would make him drop.
    InputEvents::SetAction("MoveY", 0);
    InputEvents::SetAction("Jump", 0);
    return hung;
  }
  // Hanging takes three things from him: his input, the movement of his body and the sight of his
  // weapon. A test that ends with this shows that all three have come back. Slot 0 must hold a
  // weapon.
  bool IsFree() {
    return player->hub->InputAllowed.Get() && !player->motor->held &&
           player->GetEquipSlot(0)->weaponRig->WeaponModel()->IsViewModelVisible();
  }
};

/// Who looks aside sees his back straighten as he grabs one.
TEST_F(Ledges, DontJerkHisBack) {
  const auto chest = FrameworkUtility::FindChildByName(
      player->GetComponentInChildren<ClimbingBodyAnimator>()->transform, "Chest");
  Ledge(3.5f);
  InputEvents::SetAction("MoveY");
  InputEvents::SetAction("Jump");
  world.Run(1 / 6.f);
  // He looks aside while still in the air, so that the grab itself has to bring his body round.
  // The largest turn of the chest between two frames is what counts.
  player->cameraRig->SnapRotation({40, 60});
  world.Run(1 / 30.f);
  float worst = 0;
  bool hung = false;
  for (int frame = 0; frame < 60; ++frame) {
    const Quaternion before = chest->Rotation();
    world.Step();
    worst = std::max(worst, Quaternion::Angle(before, chest->Rotation()));
    // Forward is still held, so he may have climbed up before the loop ends; one frame of hanging
    // is enough.
    hung |= player->jumpAbility->Hanging();
  }
  EXPECT_TRUE(hung);
  EXPECT_LT(worst, 15);
}

/// Who lets go turns round to see where he lands.
TEST_F(Ledges, DontThrowHisEyeAsideAsHeLandsBelow) {
  Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(1);
  Hold("Descend", 0.05f);
  player->cameraRig->SnapRotation({60, 180});
  world.Run(0.2f);
  // He must still be falling here, or the landing would lie outside the frames that are measured.
  ASSERT_FALSE(player->motor->Grounded());
  // How far the eye is from the middle of his body, seen from above. The fall itself doesn't
  // count, as height is flattened away.
  const auto aside = [&] {
    return SpatialMath::Flatten(player->cameraRig->transform->Position() -
                                player->motor->SmoothPosition());
  };
  float worst = 0;
  for (int frame = 0; frame < 60; ++frame) {
    const Vector3 before = aside();
    world.Step();
    worst = std::max(worst, Vector3::Distance(before, aside()));
  }
  EXPECT_TRUE(player->motor->Grounded());
  EXPECT_LT(worst, 0.05f);
}

/// A great machine that wakes behind him turns his view.
TEST_F(Ledges, LetNothingTurnHimFurtherRoundThanHeCan) {
  Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(1);
  player->cameraRig->SnapRotation({0, 40});
  world.Step();
  // The machine is behind him to the left, but from a yaw of 40 the shorter way round to it leads
  // over the right, by nearly 160 degrees. His turn has to end somewhere on that way.
  player->cameraRig->LookAt(world.Create("Machine", {-7, 5, -20}), 0.8f, 0);
  world.Run(1);
  const float yaw = player->cameraRig->Yaw();
  EXPECT_GT(yaw, 45);
  // So small a movement may turn him by a fraction of a degree. If the view had been led past the
  // limit, the first touch of the mouse would throw it back by far more than 5.
  InputEvents::MoveMouse({3, 0});
  world.Run(0.1f);
  EXPECT_NEAR(player->cameraRig->Yaw(), yaw, 5);
}

TEST_F(Ledges, LeaveHimHisGadget) {
  WeaponController& slot = *player->slotContainer;
  slot.EquipSecondary(Resources::Load<StatModifierDefinition>("gadgets/flea"));
  // The first use is aimed at the floor behind him. He then turns back to the ledge, and the
  // second use, while he hangs near z 2, must bring him behind z -5 and end the hold.
  Aim({0, 1, -10});
  Hold("UseGadget", 0.05f);
  world.Run(2);
  Aim({0, 1.7f, 10});
  Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(1);
  Hold("UseGadget", 0.05f);
  world.Run(1);
  EXPECT_LT(Position().z, -5) << "it has taken him away from there";
  EXPECT_TRUE(IsFree());
}

TEST_F(Ledges, ShowHisHandsAsHiddenAsHeIs) {
  const auto cloak = GameSettings::Instance()->cloakMaterial;
  auto moth = world.Spawn("gadgets/devices/moth");
  Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(0.2f);
  const auto hands = GameObject::Find("Grip(Clone)")->GetComponentInChildren<MeshRenderer>();
  EXPECT_EQ(hands->sharedMaterial(), cloak);
  // The device hides him for as long as it exists. One frame after it has gone the hands must have
  // their own material back, and one frame after a new one has come they must be hidden again.
  Object::Destroy(moth);
  world.Step();
  EXPECT_EQ(hands->sharedMaterial()->Name(), "paint");
  moth = world.Spawn("gadgets/devices/moth");  // he may use it as he hangs there
  world.Step();
  EXPECT_EQ(hands->sharedMaterial(), cloak);
}

TEST_F(Ledges, AreReachedForFromBelowThePicture) {
  Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  // Asked anew each time, because there is no effect to show before he has first taken hold.
  const auto grip = [&] { return player->jumpAbility->ShownLedgeEffect(); };
  while (!grip() || !grip()->activeInHierarchy()) world.Step();
  const auto hands = grip()->GetComponentInChildren<MeshRenderer>()->transform;
  // In the first frame in which they are seen the hands are still 30 cm below their place, and 0.2
  // seconds later they have arrived.
  EXPECT_LT(hands->LocalPosition().y, -0.3f);
  world.Run(0.2f);
  EXPECT_NEAR(hands->LocalPosition().y, 0, 0.01f);
}

TEST_F(Ledges, GiveHoldToBothHandsAtACorner) {
  const auto ledge = Ledge(3.5f);
  for (const float side : {-1.f, 1.f}) {
    // The box is 8 wide, so with its centre at 3.95 it begins at x -0.05, and almost all of it
    // lies to one side of him.
    ledge->transform->SetPosition({side * 3.95f, 1.75f, 6});  // it ends 5 cm beside his middle
    player->MoveToPosition({});
    world.Run(0.5f);
    ASSERT_TRUE(JumpAgainstIt());
    world.Run(0.2f);
    const float hands = player->jumpAbility->ShownLedgeEffect()->transform->Position().x;
    // The grip moves 20 cm towards the ledge, which leaves 25 cm between its middle and the
    // corner, room for the outer hand.
    EXPECT_NEAR(hands, side * 0.2f, 0.05f);
  }
}

/// Once he has let go he grabs nothing before he lands, and it threw him past them.
TEST_F(Ledges, AreWithinReachFromASpringBelow) {
  Ledge(6);
  // High in the air and 70 cm before the face, since a jump from the floor doesn't reach 6 metres.
  player->motor->SetPosition({0, 4.5f, 1.3f});
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(1);
  world.Spawn("devices/spring", {0, 0, 1});
  Hold("Jump", 0.1f);
  world.Run(0.3f);
  // He has let go and is on his way down to the spring. If he still hung, the last check would
  // pass without any spring.
  ASSERT_FALSE(player->jumpAbility->Hanging());
  EXPECT_TRUE(JumpAgainstIt());
}

/// Or one would hear him draw as he falls.
TEST_F(Ledges, LeaveHisHandsEmptyWhenHeDiesThere) {
  Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(1.5f);
  player->damageHandler->Die();
  EXPECT_FALSE(player->jumpAbility->Hanging());
  // Read before another frame is run, while the choice of slot that his death has sent is still
  // active.
  EXPECT_TRUE(player->hub->SelectSlot.IsActive());
  EXPECT_EQ(player->hub->SelectSlot.GetPayload(), 0);
  player->damageHandler->ResetHealth();
  world.Run(0.5f);
  EXPECT_TRUE(IsFree());
}

/// Letting go pushes him out of the wall, which is no speed of his.
TEST_F(Ledges, DropWhoeverDiesThere) {
  Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(1);
  const auto& eye = player->cameraRig->transform;
  const float before = eye->Position().z;
  player->damageHandler->Die();
  world.Run(1.5f);
  // He is expected to fall, so only the way out from the wall is compared, not the height.
  EXPECT_NEAR(eye->Position().z, before, 1);
}

/// As when he reaches for a stand up there.
TEST_F(Ledges, LeaveHisHandsEmptyWhenHeUsesSomethingThere) {
  Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(0.6f);
  player->LockControl();
  world.Run(0.3f);
  player->UnlockControl();
  world.Run(0.3f);
  // Control has been locked and given back, but he still hangs, so his weapon must not appear. It
  // returns after he has climbed up.
  EXPECT_FALSE(player->GetEquipSlot(0)->weaponRig->WeaponModel()->IsViewModelVisible());
  Walk(0.1f);
  world.Run(1.5f);
  EXPECT_TRUE(IsFree());
}

/// Some make all others duck for a moment, which come up again by themselves.
TEST_F(Ledges, LeaveHisHandsEmptyWhenAnotherWeaponHasDucked) {
  for (const char* weapon : {"weapons/falcon", "weapons/peacock"}) {
    SCOPED_TRACE(weapon);
    const auto ledge = Ledge(3.5f);
    // Each round ends on the floor where a ledge has been, so he is put back before the next run.
    player->motor->SetPosition({0, 0.1f, 0});
    player->GetEquipSlot(0)->Equip(Resources::Load<WeaponItem>("weapons/finch"));
    player->GetEquipSlot(1)->Equip(Resources::Load<WeaponItem>(weapon));
    world.Run(0.5f);
    // Held through the jump and for a second of hanging, so that a weapon which comes up again by
    // itself would do so within the frames that are checked.
    InputEvents::SetAction("Fire2");
    EXPECT_TRUE(JumpAgainstIt());
    for (int frame = 0; frame < 60; ++frame) {
      world.Step();
      ASSERT_FALSE(player->GetEquipSlot(0)->weaponRig->WeaponModel()->IsViewModelVisible());
    }
    InputEvents::SetAction("Fire2", 0);
    Object::Destroy(ledge);
    world.Run(1.5f);
    EXPECT_TRUE(IsFree());
  }
}

TEST_F(Ledges, AreClimbedAtOnceOrHungFromByTheirHeight) {
  // Low edges are climbed in one go, 3.5 metres is hung from first, and 12 is out of reach.
  // JumpAgainstIt gives false for the first two and for the last alike, so the height at the end
  // tells them apart.
  const struct {
    float height;
    bool hangs, reaches;
  } cases[] = {{0.95f, false, true}, {1.7f, false, true}, {3.5f, true, true}, {12, false, false}};
  for (const auto& [height, hangs, reaches] : cases) {
    SCOPED_TRACE(height);
    player->motor->SetPosition({0, 0.1f, 0});
    world.Run(0.5f);
    const auto ledge = Ledge(height);
    EXPECT_EQ(JumpAgainstIt(), hangs);
    if (hangs) {
      world.Run(1);
      EXPECT_TRUE(player->jumpAbility->Hanging());
      EXPECT_FALSE(IsFree());
      const Vector3 place = Position();
      world.Run(1);
      EXPECT_LT(Vector3::Distance(Position(), place), 0.01f) << "he can hang for long";
      const auto& eye = player->cameraRig->transform;
      // From the eye to the edge he holds; his view must point within 25 degrees of it.
      const Vector3 hands = player->jumpAbility->LedgeTop() - eye->Position();
      EXPECT_LT(Vector3::Angle(eye->Forward(), hands), 25) << "and sees his hands";
      Walk(0.1f);
    }
    world.Run(1.5f);
    EXPECT_TRUE(player->motor->Grounded());
    // He comes to rest 8 cm above what he stands on: 3.58 on the ledge of 3.5 metres, 0.08 on the
    // floor before the one of 12.
    EXPECT_NEAR(Position().y, reaches ? height + 0.08f : 0.08f, 0.05f);
    EXPECT_TRUE(IsFree());
    EXPECT_NEAR(player->cameraRig->Pitch(), 0, 2);
    Object::Destroy(ledge);
    world.Step();
  }
}

TEST_F(Ledges, AreNoSpringboardsForWhoHoldsTheButton) {
  Ledge(1.7f);
  InputEvents::SetAction("MoveY");
  InputEvents::SetAction("Jump");
  // On top he stands at about 1.78. With the button still down he may rise less than half a metre
  // above that; a new press after a pause must take him well past 3.2.
  EXPECT_LT(Highest(1.6f), 2.2f);
  EXPECT_GT(Position().y, 1.7f);
  InputEvents::SetAction("MoveY", 0);
  InputEvents::SetAction("Jump", 0);
  world.Run(0.3f);
  InputEvents::SetAction("Jump");
  EXPECT_GT(Highest(1), 3.2f) << "he can jump up there";
  InputEvents::SetAction("Jump", 0);
}

/// Also right before the wall, which stops him, and where he meets it at the height of his jump.
/// The wall is no ceiling, though it leans towards him by a hair, as many do by rounding.
TEST_F(Ledges, AreReachedFromAnyDistance) {
  auto* block = new Mesh;  // two courses, and its top
  // Two points for each edge, left and right: 0 and 1 at the foot, 2 and 3 at the joint, 4 and 5
  // at the rim, 6 and 7 at the back. The upper course comes forward by 1 mm over its 10 cm.
  for (const Vector3 edge : {Vector3(0, 0, 2), {0, 2.4f, 2}, {0, 2.5f, 1.999f}, {0, 2.5f, 10}})
    for (const float side : {-4.f, 4.f}) block->vertices.push_back(edge + Vector3::Right * side);
  block->SetTriangles({0, 2, 3, 0, 3, 1, 2, 4, 5, 2, 5, 3, 4, 6, 7, 4, 7, 5});
  const auto ledge = world.Create("Ledge");
  ledge->layer = Layer::Solid;
  ledge->AddComponent<MeshCollider>()->SetSharedMesh(block);
  // Fifteen starts, from 30 cm to 3.8 metres before the place at z 1.7, where he all but touches
  // the wall.
  for (float way = 0.3f; way < 4; way += 0.25f) {
    player->motor->SetPosition({0, 0.1f, 1.7f - way});
    world.Run(0.3f);
    // Whether he hung doesn't matter here, as from some distances he may get up at once. What
    // follows pushes him forward in either case.
    JumpAgainstIt(0.5f);
    InputEvents::SetAction("MoveY");
    float highest = 0;
    for (int frame = 0; frame < 70; ++frame) {
      world.Step();
      // Only heights at which he stands count, or the top of a jump would pass for having climbed
      // up.
      if (player->motor->Grounded()) highest = std::max(highest, Position().y);
    }
    InputEvents::SetAction("MoveY", 0);
    EXPECT_GT(highest, 2.4f) << way;
  }
}

TEST_F(Ledges, ThatJutOutAreNotInHisFace) {
  const auto table = world.Create("Table", {0, 0, 5.6f});  // its underside rises to the rim
  table->layer = Layer::Solid;
  table->AddComponent<MeshCollider>()->SetSharedMesh(Resources::Load<Mesh>("modules/sets/table"));
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(1);
  EXPECT_TRUE(player->jumpAbility->Hanging());
  const Vector3 eye = player->cameraRig->transform->Position();
  // The mask asks for the layer the table was given above, so a hit means that his eye is within
  // 20 cm of it or inside it.
  EXPECT_FALSE(Physics::CheckSphere(eye, 0.2f, 1 << Layer::Solid));
}

TEST_F(Ledges, OfThinWallsAreClimbedStraightOn) {
  // Its top is 20 cm deep, too little to stop on, so forward has to take him over it and down on
  // the far side.
  Box({0, 1.75f, 2.1f}, {8, 3.5f, 0.2f});
  EXPECT_TRUE(JumpAgainstIt());
  Walk(2);
  EXPECT_GT(Position().z, 3);
}

TEST_F(Ledges, AreNotMeantByWhoStepsDownBeforeThem) {
  Ledge(2.5f);
  // This step ends at z 0 and the ledge begins at z 2. From up here the ledge is just 1.5 metres
  // higher, within reach of a jump, but he walks off without jumping and has to arrive on the
  // floor.
  Box({0, 0.5f, -3}, {8, 1, 6});
  player->motor->SetPosition({0, 1.1f, -1.5f});
  world.Run(0.3f);
  Walk(1.5f);
  EXPECT_LT(Position().y, 0.2f);
}

TEST_F(Ledges, LetGoOfWhoPullsBackOrDies) {
  Ledge(3.5f);
  for (const std::string_view action : {"MoveY", "Descend", "Jump"}) {
    SCOPED_TRACE(action);
    player->motor->SetPosition({0, 0.1f, 0});
    world.Run(0.5f);
    ASSERT_TRUE(JumpAgainstIt());
    world.Run(0.6f);
    // A slight tilt either way must neither pull him up nor drop him. The last value is 0, so the
    // stick is at rest when the real action follows.
    for (const float rest : {0.3f, -0.3f, 0.f}) {  // of a stick that is held aside
      InputEvents::SetAction("MoveY", rest);
      world.Run(0.1f);
      EXPECT_TRUE(player->jumpAbility->Hanging()) << rest;
    }
    InputEvents::SetAction(action, action == "MoveY" ? -1 : 1);
    world.Run(0.1f);
    InputEvents::SetAction(action, 0);
    EXPECT_FALSE(player->jumpAbility->Hanging());
    world.Run(1.5f);
    EXPECT_TRUE(player->motor->Grounded());
    // On the floor and not on top, so he has let go instead of climbing.
    EXPECT_LT(Position().y, 0.2f);
    EXPECT_TRUE(IsFree());
  }
}

TEST_F(Ledges, LetWhoeverFallsFromThemJumpOffWhatHeStrikes) {
  player->GetEquipSlot(0)->Equip(Resources::Load<WeaponItem>("weapons/shrike"));
  Ledge(8);
  player->motor->SetPosition({0, 6, 1.3f});
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(1);
  // Its near side is 1.7 metres behind him, and it reaches 4.5 metres above where he hangs, so he
  // can strike it but not grab it.
  const auto behind =
      Box(Position() + Vector3(0, 0, -2.2f), {1, 9, 1})->gameObject;  // too high to hold
  behind->layer = Layer::Breakable;
  behind->AddComponent<DamageableBody>()->health = 100;
  Hold("Descend", 0.05f);
  player->cameraRig->SnapRotation({10, 180});
  world.Run(0.15f);  // until he holds his weapon again
  Fire(0.15f);
  // Unless the blow has landed, the jump below would show nothing.
  ASSERT_LT(behind->GetComponent<DamageableBody>()->health, 100);
  Hold("Jump", 0.1f);
  EXPECT_EQ(player->jumpAbility->RemainingJumps(), 0);
}

/// He has run against a stack of crates, of which the lower one stands out. It slid on, his body
/// pushed it away, and it took him along until he fell.
TEST_F(Ledges, OfLooseThingsStayWhereTheyAre) {
  // Each crate stands 12 cm further back than the one beneath it, and half a second lets the stack
  // settle.
  for (const float height : {0.6f, 1.8f, 3.f})
    world.Spawn("props/crate", {0, height, 5 + 0.1f * height});
  world.Run(0.5f);
  Walk(0.4f);
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(0.5f);
  const float before = Position().z;
  world.Run(2);
  EXPECT_TRUE(player->jumpAbility->Hanging());
  EXPECT_NEAR(Position().z, before, 0.05f);
  Walk(0.1f);
  world.Run(1.5f);
  EXPECT_GT(Position().y, 3.5f);
}

TEST_F(Ledges, StopNobodyInTheAir) {
  struct Way {
    const char* name;
    bool dashes, falls;
    float least;  ///< metres in the frame before he grabs it
    float kept;   ///< share of them in the next one
  };
  const auto& eye = player->cameraRig->transform;
  for (const Way& way :
       {Way{"in a dash", true, false, 0.15f, 0.3f}, Way{"on his way up", false, false, 0.07f, 0.6f},
        Way{"as he falls", false, true, 0.1f, 0.6f}}) {
    // The dash gets a run-up of 8 metres to the face instead of 2, as it starts after 21 frames.
    const auto ledge = Box({0, 1.75f, way.dashes ? 12.f : 6.f}, {8, 3.5f, 8});
    // For the fall its underside is at 5.9, which cuts the rise short; otherwise it is far out of
    // the way.
    const auto roof = Box({0, way.falls ? 6.4f : 30, 4}, {8, 1, 12});  // he grabs it late
    InputEvents::SetAction("MoveY");
    InputEvents::SetAction("Jump");
    float step = 0, before = 0;
    for (int frame = 0; frame < 60 && !player->jumpAbility->Hanging(); ++frame) {
      InputEvents::SetAction("Dash", way.dashes && frame > 20 && frame < 25);
      const Vector3 place = eye->Position();
      world.Step();
      // step is the way his eye went in this frame, before that in the last one. When the loop
      // ends, step belongs to the frame of the grab: after 0.15 metres in a dash it must still
      // exceed 0.045.
      before = std::exchange(step, Vector3::Distance(eye->Position(), place));
    }
    EXPECT_TRUE(player->jumpAbility->Hanging()) << way.name;
    EXPECT_GT(before, way.least) << way.name;
    EXPECT_GT(step, way.kept * before) << way.name;

    InputEvents::SetAction("MoveY", 0);
    InputEvents::SetAction("Jump", 0);
    Object::Destroy(ledge->gameObject);
    Object::Destroy(roof->gameObject);
    world.Run(1);
    player->motor->SetPosition({0, 0.1f, 0});
    world.Run(0.5f);
  }
}

/// He gets over them by himself, and needs his hands.
TEST_F(Ledges, HoldNobodyWhoFliesUpBeforeThem) {
  player->SetTool(Resources::Load<PlayerModifierAsset>("characters/Kite"));
  Ledge(6);
  // Four seconds with the button held, in which he must rise past the edge without ever hanging
  // from it.
  EXPECT_FALSE(JumpAgainstIt(4));
  EXPECT_GT(Position().y, 6);
}

/// Such as to a counter.
TEST_F(Ledges, HoldNobodyWhoIsLedAway) {
  Ledge(2.5f);
  player->motor->SetPosition({0, 0.1f, 1.4f});
  world.Run(0.2f);
  InputEvents::SetAction("Jump");
  world.Run(0.2f);
  InputEvents::SetAction("Jump", 0);
  world.Step();
  // Control is taken from him in the air, close enough to the edge to grab it, and then the button
  // is pressed anew.
  player->LockControl();
  InputEvents::SetAction("Jump");
  world.Run(0.1f);
  EXPECT_FALSE(player->motor->held);
}

/// As when a level ends meanwhile.
TEST_F(Ledges, FreeNobodyWhomSomethingElseHolds) {
  Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  player->SetControlSuspended(true);
  InputEvents::SetAction("Descend");
  world.Run(1.5f);
  InputEvents::SetAction("Descend", 0);
  EXPECT_FALSE(player->motor->held);
  // The ledge gives back its own hold on him, but input stays forbidden until the suspension ends
  // too.
  EXPECT_FALSE(player->hub->InputAllowed.Get());
  player->SetControlSuspended(false);
  EXPECT_TRUE(player->hub->InputAllowed.Get());
}

TEST_F(Ledges, LeaveTheEyeOfWhomSomethingElseHoldsWhereItIs) {
  Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(0.6f);
  const Vector3 eye = player->cameraRig->transform->Position();
  player->SetControlSuspended(true);
  world.Run(0.6f);
  EXPECT_LT(Vector3::Distance(player->cameraRig->transform->Position(), eye), 0.15f);
}

TEST_F(Ledges, TakeWhoHangsFromThemAlongUntilTheyAreGone) {
  const auto ledge = Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(0.6f);
  const Vector3 place = Position();
  for (int frame = 0; frame < 60; ++frame) {
    ledge->transform->SetPosition(ledge->transform->Position() + Vector3::Up * 0.05f);
    world.Step();
  }
  EXPECT_TRUE(player->jumpAbility->Hanging());
  // Sixty frames of 5 cm lift the ledge by 3 metres, and he has to rise with it.
  EXPECT_NEAR(Position().y, place.y + 3, 0.1f);
  Object::Destroy(ledge);
  world.Run(1.5f);
  EXPECT_TRUE(player->motor->Grounded());
  EXPECT_TRUE(IsFree());
}

/// As a lift comes up beside a gallery.
TEST_F(Ledges, CarryNobodysHeadIntoAnEdgeBesideHim) {
  const auto ledge = Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(0.6f);
  // The gallery's edge is 15 cm behind his middle and its underside at 6.75. The ledge rises 4
  // metres, to 7.5, so on the way his head would meet the edge unless he lets go.
  Box({0, 7, Position().z - 4.15f}, {8, 0.5f, 8});
  for (int frame = 0; frame < 80; ++frame) {
    ledge->transform->SetPosition(ledge->transform->Position() + Vector3::Up * 0.05f);
    world.Step();
    const Vector3 eye = player->cameraRig->transform->Position();
    ASSERT_FALSE(Physics::CheckSphere(eye, 0.1f, 1 << Layer::Solid)) << frame;
  }
  EXPECT_FALSE(player->jumpAbility->Hanging());
}

/// His head was in it as long as it stayed above.
TEST_F(Ledges, AreClimbedByWhomALiftReachesFromBelow) {
  Ledge(3.5f);
  ASSERT_TRUE(JumpAgainstIt());
  world.Run(0.6f);
  ASSERT_TRUE(player->jumpAbility->Hanging());
  // A plate right beneath him, which rises 3 metres to just below the top of the ledge. He must
  // end up there with his eye outside the plate in each frame.
  const auto lift = Box({0, 0.2f, Position().z}, {3, 0.2f, 1});
  lift->gameObject->layer = Layer::Platform;
  for (int frame = 0; frame < 60; ++frame) {
    lift->transform->SetPosition(lift->transform->Position() + Vector3::Up * 0.05f);
    world.Step();
    const Vector3 eye = player->cameraRig->transform->Position();
    ASSERT_FALSE(Physics::CheckSphere(eye, 0.1f, 1 << Layer::Platform)) << frame;
  }
  EXPECT_GT(Position().y, 3.4f);
  EXPECT_TRUE(IsFree());
}

TEST_F(Ledges, LetGoOfWhoeverIsTakenElsewhere) {
  Ledge(3.5f);
  const Vector3 place{30, 0.1f, -30};
  const auto there = world.Create("There", place)->transform;
  const std::function<void()> ways[] = {
      [&] { player->MoveToPosition(place); },
      [&] { player->TeleportToTransform(there, nullptr); },
  };
  // Both ways must end the hold. Were he still tied to the ledge, the short walk afterwards would
  // climb it instead of leaving him near the new place.
  for (const auto& take : ways) {
    player->motor->SetPosition({0, 0.1f, 0});
    player->cameraRig->SnapRotation({0, 0});
    world.Run(0.3f);
    ASSERT_TRUE(JumpAgainstIt());
    take();
    Walk(0.2f);
    EXPECT_LT(Vector3::Distance(Position(), place), 5);
    EXPECT_FALSE(player->jumpAbility->Hanging());
  }
}

TEST_F(Ledges, AreLeftAloneWhereNobodyMayGrab) {
  const auto ledge = Ledge(3.5f);
  ledge->AddComponent<NoLedgeGrab>();
  EXPECT_FALSE(JumpAgainstIt());
  world.Run(1);
  // One hindrance goes before the next comes, so that each is the sole reason why he gets no hold:
  // first the mark, then a body that can be stunned, then a ceiling 1.4 metres above the top.
  Object::Destroy(ledge->GetComponent<NoLedgeGrab>());
  const auto machine = ledge->AddComponent<StunnableBody>();
  world.Run(0.5f);
  EXPECT_FALSE(JumpAgainstIt());
  world.Run(1);
  Object::Destroy(machine);
  Box({0, 5, 0}, {20, 0.2f, 20});  // no room above him
  world.Run(0.5f);
  EXPECT_FALSE(JumpAgainstIt(0.5f));
}

/// Such as the one over places under the open sky: he climbed through it, over the walls, and out.
TEST_F(Ledges, AreOutOfReachAboveACeilingThatNobodySees) {
  Ledge(3.5f);
  // Its underside is at 3 metres, below the edge at 3.5, and it lies on a layer that ordinary rays
  // pass through.
  Box({0, 3.2f, 0}, {20, 0.4f, 20})->gameObject->layer = Layer::IgnoreRaycast;
  EXPECT_FALSE(JumpAgainstIt());
}

TEST_F(Ledges, OfThingsThatMayBreakHoldHim) {
  // The same component kept him off in an earlier test; the kind makes the difference.
  Ledge(3.5f)->AddComponent<StunnableBody>()->kind = BodyKind::Prop;
  world.Run(0.5f);
  EXPECT_TRUE(JumpAgainstIt());
}

TEST_F(Ledges, AreLeftAloneWhereOneWouldStandInAWall) {
  Ledge(3.5f);
  // The wall stands on the ledge 30 cm behind its edge, just where he would come to stand.
  Box({0, 5, 2.7f}, {8, 3, 0.8f});
  EXPECT_FALSE(JumpAgainstIt());
}

}  // namespace
}  // namespace halvorn
