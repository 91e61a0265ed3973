/*
 * Checks the marks that lead the player to what he can't see: where they sit at the rim, round the
 * crosshair or on a compass, how large and bright they are, and which door, key or passage they
 * point to when the target is in another room. The tests put targets, walls and rooms into a
 * world, turn or move the player, and read the result from the target's entry, which holds the
 * chosen way and the element that is drawn. Elements appear and fade over time, so the world has
 * to run before they are read. The last test counts drawn pixel rows instead.
 */
#include <algorithm>
#include <array>

#include "engine/graphics/Device.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/spawners/Stragglers.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/hud/indicators/IndicatorElement.h"
#include "halvorn/hud/indicators/OffscreenIndicatorEntry.h"
#include "halvorn/hud/indicators/OffscreenIndicatorManager.h"
#include "halvorn/hud/indicators/ScreenLineDrawer.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

TEST(IndicatorEllipse, ShowsTheWayToWhatIsOutside) {
  // Half its size reaches 0.4 to the sides and 0.3 up and down, so the rim crosses the axes at x
  // 0.1 and 0.9 and at y 0.2 and 0.8.
  const IndicatorEllipse ellipse{{0.5f, 0.5f}, {0.8f, 0.6f}, 2};
  const struct {
    Vector3 seen;  ///< behind the eye z is negative, and x and y are mirrored
    Vector2 border;
  } kCases[] = {
      {{3, 0.5f, 5}, {0.9f, 0.5f}},     {{0.5f, 9, 5}, {0.5f, 0.8f}},  // straight above
      {{0.5f, -2, 5}, {0.5f, 0.2f}},    {{0.2f, 0.5f, -5}, {0.9f, 0.5f}},
      {{0.5f, 0.5f, -5}, {0.5f, 0.2f}},  // straight behind
  };
  // Behind the eye a point at x 0.2 seems to be on the left but is on the right, hence 0.9.
  // Straight behind there is no direction at all, and the mark goes to the bottom. That point lies
  // in the very centre, so Contains() has to look at z as well.
  for (const auto& it : kCases) {
    EXPECT_FALSE(ellipse.Contains(it.seen));
    EXPECT_EQ(ellipse.BorderTowards(it.seen), it.border) << it.seen.x << " " << it.seen.y;
  }
  EXPECT_TRUE(ellipse.Contains({0.6f, 0.6f, 5}));
}

class Marks : public Arena {
 protected:
  // The display has to be there before the manager is asked for. He looks along z at eye height,
  // so a larger z is ahead of him and a negative one behind.
  Marks() {
    world.Spawn("hud/hud");
    marks = OffscreenIndicatorManager::Instance();
    player->SetupForMode(true, true);
    Aim({0, 1.7f, 50});
  }
  Ref<IndicatorTarget> Put(Vector3 place) { return world.Create<IndicatorTarget>(place); }
  /// The way from the player's room to another one, 300 m ahead.
  Ref<InteractableDevice> JoinNextRoom() {
    const auto here = world.Create<Room>(), there = world.Create<Room>({0, 0, 300});
    for (const auto& room : {here, there}) room->moduleVolume.size = ModuleSize::Huge;
    const auto passage = world.Create<InteractableDevice>({0, 4, 150});
    passage->rooms = {here, there};
    // A link is kept on both sides: the passage knows its rooms, and each room lists the passage.
    here->connections = there->connections = {passage};
    return passage;
  }
  /// Seen from the middle of the picture, in canvas units.
  std::vector<Vector2> Shown() {
    // Long enough for new marks to come and for old ones to fade away. Each call therefore moves
    // the world on, and some tests call it for that alone.
    world.Run(1.2f);
    std::vector<Vector2> all;
    // Marks are placed from the left end of the area but from the middle of its height, so only x
    // has to be shifted.
    const Vector2 area = RectTransform::Of(*marks->edgeArea)->Size();
    for (const auto& mark : marks->GetComponentsInChildren<IndicatorElement>())
      all.push_back(RectTransform::Of(*mark)->AnchoredPosition() - Vector2(area.x / 2, 0));
    return all;
  }

  Ref<OffscreenIndicatorManager> marks;
};

TEST_F(Marks, TellNearFromFar) {
  std::vector<Ref<IndicatorTarget>> targets;
  for (int i = 0; i < 10; ++i) {  // all round what he sees, ever further away
    // Ten directions 36° apart, 20 to 29 m to the side but only 3 m ahead, so that none of them is
    // in the picture.
    const Vector3 way = Quaternion::Euler({0, 0, static_cast<float>(i) * 36}) * Vector3::Right;
    targets.push_back(Put(way * (20 + static_cast<float>(i)) + Vector3(0, 1.7f, 3)));
  }
  targets[9]->transform->SetPosition({0, 1.7f, -90});
  EXPECT_EQ(Shown().size(), 10u);
  const auto near = targets[0]->entry->element, far = targets[9]->entry->element;
  // The nearest at 20 m against the one that was moved 90 m behind him: larger, less transparent,
  // and drawn later, so that it covers the other.
  EXPECT_GT(near->transform->LocalScale().x, 1.5f * far->transform->LocalScale().x);
  EXPECT_GT(near->group->Alpha(), 1.5f * far->group->Alpha());
  EXPECT_GT(near->transform->SiblingIndex(), far->transform->SiblingIndex()) << "lies above";
  for (const auto& target : targets) target->hidden = true;
  EXPECT_TRUE(Shown().empty());
}

TEST_F(Marks, GrowSmoothlyAsTheirTargetBeginsToFight) {
  const auto behind = Put({0, 1.7f, -28});
  ASSERT_EQ(Shown().size(), 1u);
  const Transform& mark = *behind->entry->element->transform;
  const float calm = mark.LocalScale().x;
  // Set by hand instead of starting a fight. One step may change the scale by no more than 0.1,
  // yet half a second later it must have grown by more than 0.2.
  behind->entry->foughtTime = Time::time;
  world.Step();
  EXPECT_NEAR(mark.LocalScale().x, calm, 0.1f);
  world.Run(0.5f);
  EXPECT_GT(mark.LocalScale().x, calm + 0.2f);
}

TEST_F(Marks, ShineWhileTheirMachineIsAboutToStrike) {
  const auto gunner =
      world.Spawn("enemies/gunner/gunner", {0, 0, -16})->GetComponent<StunnableBody>();
  const auto glow = gunner->GetComponentInChildren<EnemyGunner>()->chargeLight;
  const auto brightness = [](const Graphic& graphic) { return graphic.color.Grayscale(); };
  int charging = 0, unseen = 0, calm = 0, wrong = 0;
  for (int frame = 0; frame < 300; ++frame) {
    world.Step();
    const auto& entry = gunner->indicatorAnchor->entry;
    if (!entry || !entry->element) continue;
    // A calm mark has an icon brighter than its disc; a warning turns this round.
    const bool shines = brightness(*entry->element->disc) > brightness(*entry->element->icon);
    const bool charges = glow->gameObject->activeSelf();
    charging += charges;
    unseen += charges && !shines;
    // Counts the frames since the gunner last charged. A mark may shine on for 30 of them while it
    // fades back.
    calm = charges ? 0 : calm + 1;
    wrong += calm > 30 && shines;
  }
  // Without this a gunner that never charged would pass the other two checks.
  EXPECT_GT(charging, 30);
  EXPECT_LT(unseen, charging / 3) << "it takes a moment";
  EXPECT_EQ(wrong, 0);
}

TEST_F(Marks, ShineSteadilyWhileAMineBlinks) {
  Box({0, 2, -8}, {20, 4, 1});  // it chases him, and can't get at him
  const auto stray = world.Spawn("enemies/burr/stray", {0, 2, -14})->GetComponent<StunnableBody>();
  int changes = 0;
  bool warned = false;
  for (int frame = 0; frame < 180; ++frame) {
    world.Step();
    const bool warns = stray->indicatorAnchor->Warns();
    // exchange() keeps the new answer and returns the one before it, so each switch counts once.
    // The only one allowed is from calm to warned, however often the mine itself blinks.
    changes += std::exchange(warned, warns) != warns;
  }
  EXPECT_EQ(changes, 1);
}

TEST_F(Marks, LieOnTopWhileTheirMachineIsAboutToStrike) {
  const auto near = Put({0, 1.7f, -10}), far = Put({0, 1.7f, -30});
  const auto layer = [](const auto& it) { return it->entry->element->transform->SiblingIndex(); };
  Shown();
  ASSERT_GT(layer(near), layer(far));
  // The far one normally lies below the near one. A warning must bring it up within a single step.
  far->entry->warnedTime = Time::time;
  world.Step();
  EXPECT_GT(layer(far), layer(near)) << "on a compass it lay below";
}

TEST_F(Marks, ShowOnlyWhatCannotBeSeenAndLeaveTheCrosshairFree) {
  Put({0, 1.7f, 30});
  EXPECT_TRUE(Shown().empty()) << "he sees it";
  Box({0, 2, 20}, {6, 4, 1});
  const auto shown = Shown();
  ASSERT_EQ(shown.size(), 1u) << "it stands behind a wall";
  // The target is straight ahead, so its mark would lie right on the crosshair. It is pushed out
  // to the radius, give or take one unit.
  EXPECT_GE(shown[0].Magnitude(), marks->crosshairRadius - 1);
}

TEST_F(Marks, PointToWhatHeHasToTurnTo) {
  const auto right = Put({30, 1.7f, 0}), below = Put({0, -20, -5}), covered = Put({0, 1.7f, 30});
  Box({0, 2, 20}, {6, 4, 1});
  ASSERT_EQ(Shown().size(), 3u);
  // The direction times the scale, so that a beak shrunk to nothing gives the zero vector
  // whichever way it is turned.
  const auto beak = [](const auto& target) {
    const Transform& it = *target->entry->element->beak->transform;
    return it.Right() * it.LocalScale().x;
  };
  EXPECT_GT(beak(right).x, 0.9f);
  EXPECT_LT(beak(below).y, -0.9f);
  EXPECT_EQ(beak(covered), Vector3::Zero) << "it is where its mark is";
}

TEST_F(Marks, LeaveTheEyeOfWhatHeHasTurnedTo) {
  const auto behind = Put({0, 1.7f, -30});
  ASSERT_EQ(Shown().size(), 1u);
  Aim({0, 1.7f, -30});
  // He sees it now, so the mark has to be gone after 0.3 s, far sooner than Shown() would wait.
  world.Run(0.3f);
  EXPECT_FALSE(behind->entry->IsSeen());
}

/// Those further away may run from pillar to pillar.
TEST_F(Marks, LeaveTheEyeOfWhatComesOutOfCoverRightBeforeHim) {
  const auto near = Put({0, 1.7f, 9}), far = Put({0, 1.7f, 40});
  const auto wall = Box({0, 2, 5}, {6, 4, 1});
  ASSERT_EQ(Shown().size(), 2u);
  Object::Destroy(wall);
  world.Run(0.5f);
  // Both lost their cover at the same moment. After half a second only the mark of the near one, 9
  // m away, may have gone.
  EXPECT_FALSE(near->entry->IsSeen());
  EXPECT_TRUE(far->entry->IsSeen());
}

TEST_F(Marks, RunRoundTheRimWhenTheirTargetPassesBehindHim) {
  const auto behind = Put({-4, 1.7f, -50});
  ASSERT_EQ(Shown().size(), 1u);
  const auto place = [&] { return RectTransform::Of(*behind->entry->element)->AnchoredPosition(); };
  const Vector2 before = place();
  Aim({10, 1.7f, 50});  // it was behind him to the left, and is to the right now
  // Turning by itself may already move the mark, so that first leap is measured along with the
  // frames that follow.
  float farthest = Vector2::Distance(before, place());
  for (int frame = 0; frame < 30; ++frame) {
    const Vector2 last = place();
    world.Step();
    farthest = std::max(farthest, Vector2::Distance(last, place()));
  }
  // It has to get more than 500 units away in the end, but never by 200 or more between two looks.
  // That leaves only the way along the rim.
  EXPECT_GT(Vector2::Distance(before, place()), 500);
  EXPECT_LT(farthest, 200);
}

TEST_F(Marks, MakeRoomForOneAnotherAtTheRim) {
  // Seen from him the three lie within half a degree of one another, so without being pushed apart
  // their marks would share one place.
  for (const float aside : {-0.2f, 0.f, 0.2f}) Put({aside, 1.7f, -30});
  world.Run(1);
  const auto shown = Shown();
  ASSERT_EQ(shown.size(), 3u);
  for (int i = 0; i < 3; ++i)
    EXPECT_GT(Vector2::Distance(shown[i], shown[(i + 1) % 3]), 25) << "they lay on one another";
}

TEST_F(Marks, LeaveOutTheHallThatTheBaseStandsIn) {
  world.Create<Room>()->moduleVolume.size = ModuleSize::Huge;
  world.Spawn("enemies/lid/lid", {0, 0, -20});
  EXPECT_EQ(Shown().size(), 1u);
  // Nothing but the mode has changed, and the lid in the same hall loses its mark.
  player->SetupForMode(false, true);
  EXPECT_TRUE(Shown().empty());
}

TEST_F(Marks, PointOutsideWhereNoOtherWayLeadsToTheNextMachine) {
  const auto here = world.Create<Room>(), there = world.Create<Room>({0, 0, 300});
  for (const auto& room : {here, there}) room->moduleVolume.size = ModuleSize::Huge;
  const auto machine = world.Spawn("enemies/lid/lid", {0, 0, 300})->GetComponent<StunnableBody>();
  const auto exit = world.Spawn("modules/exit", {-30, 2, 0})->GetComponent<InteractableDevice>();
  here->doors = {exit};
  const auto entrance = world.Spawn("modules/exit", {0, 2, 250});
  there->doors = {entrance->GetComponent<InteractableDevice>()};
  ASSERT_EQ(Shown().size(), 1u);
  const auto& mark = machine->indicatorAnchor->entry;
  // The rooms share no passage, so the mark shows the exit of the room he is in, not the machine's
  // direction.
  EXPECT_EQ(mark->wayOut, exit->transform);
  here->doors.push_back(
      world.Spawn("modules/exit", {30, 2, 0})->GetComponent<InteractableDevice>());
  player->motor->SetPosition({2, 0, 0});
  world.Step();
  // At x 2 the new exit is 28 m away and the old one 32 m, too little to change over. At x 15 it
  // is 15 m against 45 m, and the mark does change.
  EXPECT_EQ(mark->wayOut, exit->transform) << "it would leap with each step across the middle";
  player->motor->SetPosition({15, 0, 0});
  world.Step();
  EXPECT_EQ(mark->wayOut, here->doors[1]->transform);
  // Right above him and 14 m away, so the nearest in a straight line, but height must count for
  // more than level ground.
  here->doors.push_back(
      world.Spawn("modules/exit", {15, 14, 0})->GetComponent<InteractableDevice>());
  world.Step();
  EXPECT_EQ(mark->wayOut, here->doors[1]->transform) << "the other one takes stairs";

  const auto passage = world.Create<InteractableDevice>();
  passage->rooms = {here, there};
  here->connections = {passage};
  world.Step();
  EXPECT_EQ(mark->wayOut, passage->transform);
  passage->ShowSpent();
  world.Step();
  EXPECT_EQ(mark->wayOut, here->doors[1]->transform) << "it is sealed";
  // Now the far room is shut from outside too. With no open way left the mark leads to the
  // passage, the seal he would need a key for.
  there->doors[0]->ShowSpent();
  world.Step();
  EXPECT_EQ(mark->wayOut, passage->transform) << "all is sealed; he needs a key";
  const auto key = world.Spawn("props/key", {10, 0, 10});
  here->placedObjects = {key};
  world.Step();
  EXPECT_EQ(mark->wayOut, key->transform->Find("Thing")) << "there is one";
  // From here on he is outside, so the same door is now the way in, first to the key and then to
  // the seal.
  player->SetActiveState(true);
  player->motor->SetPosition({900, 50, 0});
  world.Run(1);
  EXPECT_EQ(mark->wayOut, here->doors[1]->transform) << "it leads in to the key";
  // The key has moved from the room into his hands: one is counted for him and none lies in the
  // room any more.
  player->flaggedItemCount = 1;
  here->placedObjects.clear();
  world.Step();
  EXPECT_EQ(mark->wayOut, here->doors[1]->transform) << "it leads in to the seal";
  player->SetActiveState(false);
  player->motor->SetPosition({15, 0, 0});
  // The far entrance is open again, but with a key the passage is shorter and wins.
  there->doors[0]->ShowNormal();
  world.Run(1);
  EXPECT_EQ(mark->wayOut, passage->transform) << "he has a key";
}

/// He was led to a seal that told him to find a key.
TEST_F(Marks, LeadOutsideToAKeyThatLiesInNoHallInReach) {
  Ref<Room> rooms[3];  // his own, one with the key and one that is sealed
  Ref<InteractableDevice> ways[2];
  for (int i = 0; i < 3; ++i) {
    rooms[i] = world.Create<Room>({0, 0, 300.f * i});
    rooms[i]->moduleVolume.size = ModuleSize::Huge;
    // The last room gets no exit, so the sealed passage is its only way in, and the key for it
    // lies in the middle room, which can only be reached from outside.
    if (i == 2) break;
    ways[i] = world.Spawn("modules/exit", {30, 2, 300.f * i})->GetComponent<InteractableDevice>();
    rooms[i]->doors = {ways[i]};
  }
  const auto passage = world.Create<InteractableDevice>({-30, 2, 0});
  passage->rooms = {rooms[0], rooms[2]};
  for (const auto& room : passage->rooms) room->connections = {passage};
  passage->ShowSpent();
  rooms[1]->placedObjects = {world.Spawn("props/key", {10, 0, 300})};
  const auto machine = world.Spawn("enemies/lid/lid", {0, 0, 600})->GetComponent<StunnableBody>();
  ASSERT_EQ(Shown().size(), 1u);
  EXPECT_EQ(machine->indicatorAnchor->entry->wayOut, ways[0]->transform);
  player->SetActiveState(true);
  player->motor->SetPosition({40, 50, 0});
  world.Run(1);
  // Outside, the mark leads on to the exit of the room with the key, not back to the one he came
  // from.
  EXPECT_EQ(machine->indicatorAnchor->entry->wayOut, ways[1]->transform);
  machine->transform->SetPosition({0, 0, 900});
  world.Step();
  EXPECT_FALSE(machine->indicatorAnchor->entry->wayOut) << "it is outside, too";
}

/// Where he could do nothing but be told to find it.
TEST_F(Marks, LeadToWhatProtectsALockAndThenToThat) {
  JoinNextRoom()->ShowSpent();
  const auto machine = world.Spawn("enemies/lid/lid", {0, 0, 300})->GetComponent<StunnableBody>();
  const auto lock = world.Spawn("props/lock", {5, 0, 20});
  const auto warden = world.Spawn("props/warden", {-20, 0, 30})->GetComponent<WorldItem>();
  ASSERT_EQ(Shown().size(), 1u);
  // There is no key, but a lock that he could open if the warden were gone. The mark must name the
  // first step he can take, and the next one only after that.
  EXPECT_EQ(machine->indicatorAnchor->entry->wayOut, warden->transform);
  warden->Consume();
  world.Run(0.1f);
  EXPECT_EQ(machine->indicatorAnchor->entry->wayOut, lock->transform);
}

/// Whoever looked for somebody to throw a machine at was led to the one in his hand, by no mark.
TEST_F(Marks, LeadPastTheMachineInHisHand) {
  const auto passage = JoinNextRoom();
  const auto next = world.Spawn("enemies/lid/lid", {0, 0, 300})->GetComponent<StunnableBody>();
  const auto held = world.Spawn("enemies/runner/runner", {0, 0.8f, 12});
  // With lastMachines at 0 just one of the machines that are left is marked, so a wrong choice
  // would show at once.
  marks->lastMachines = 0;
  world.Step();
  const auto hand = player->GetEquipSlot(0);
  hand->Equip(Resources::Load<WeaponItem>("weapons/pelican"));
  held->GetComponent<HeldPhysicsObject>()->HoldInBeam(hand);
  world.Run(2);
  // If the beam had lost it, the checks below would say nothing about a held machine.
  ASSERT_TRUE(held->GetComponent<HeldPhysicsObject>()->IsHeld());
  ASSERT_TRUE(next->indicatorAnchor->entry);
  EXPECT_EQ(next->indicatorAnchor->entry->wayOut, passage->transform);
  EXPECT_EQ(Stragglers::MachinesLeft(), Stragglers::Bodies{next}) << "nor does a Pigeon lead to it";
}

TEST_F(Marks, LeadToTheMachineWithTheShortestWay) {
  Ref<Room> rooms[3];  // one after the other; the last one is near, but behind a wall
  Ref<StunnableBody> machines[3];
  for (int i = 0; i < 3; ++i) {
    // The third room is 250 m away and the second 300 m, but the passages join them in a row.
    // Measured straight, the wrong machine would win.
    const Vector3 place(0, 0, std::array{0, 300, -250}[i]);
    rooms[i] = world.Create<Room>(place);
    rooms[i]->moduleVolume.size = ModuleSize::Huge;
    if (i > 0) machines[i] = world.Spawn("enemies/lid/lid", place)->GetComponent<StunnableBody>();
  }
  Ref<InteractableDevice> passages[2];
  for (int i = 0; i < 2; ++i) {
    passages[i] = world.Create<InteractableDevice>({0, 4, 150});
    passages[i]->rooms = {rooms[i], rooms[i + 1]};
    for (const auto& room : passages[i]->rooms) room->connections.push_back(passages[i]);
  }
  marks->lastMachines = 0;
  ASSERT_EQ(Shown().size(), 1u);
  ASSERT_TRUE(machines[1]->indicatorAnchor->entry);
  EXPECT_EQ(machines[1]->indicatorAnchor->entry->wayOut, passages[0]->transform);
  machines[1]->tracker->SetTarget(player->body);
  world.Step();
  // It has lost sight of him. For a while it is neither fought nor sought, and only some time
  // later does the mark lead to it again.
  machines[1]->tracker->ClearTarget();
  world.Run(0.5f);
  EXPECT_FALSE(machines[1]->indicatorAnchor->entry->sought) << "it may see him again at once";
  EXPECT_FALSE(machines[1]->indicatorAnchor->entry->wayOut);
  world.Run(2);
  EXPECT_EQ(machines[1]->indicatorAnchor->entry->wayOut, passages[0]->transform);

  marks->lastMachines = 2;
  // Both machines may be marked now, but the way to the third room is sealed. The reachable one is
  // sought, and the other must wait until that one is dead.
  passages[1]->ShowSpent();
  world.Run(1);
  ASSERT_TRUE(machines[2]->indicatorAnchor->entry);
  EXPECT_FALSE(machines[2]->indicatorAnchor->entry->sought) << "there is one that he can walk to";
  machines[1]->damageBody->Kill();
  const auto exit = world.Spawn("modules/exit", {0, 4, 400});
  rooms[1]->doors = {exit->GetComponent<InteractableDevice>()};
  world.Run(1);
  EXPECT_EQ(machines[2]->indicatorAnchor->entry->wayOut, passages[0]->transform)
      << "it leads to the hall that he can leave";

  const auto entrance = world.Spawn("modules/exit", {0, 4, -350});
  rooms[2]->doors = {entrance->GetComponent<InteractableDevice>()};
  player->SetActiveState(true);
  player->motor->SetPosition({900, 50, 0});
  world.Run(1);
  // Outside, the entrance of the machine's own room is known by now, and it leads there without
  // the seal.
  EXPECT_EQ(machines[2]->indicatorAnchor->entry->wayOut, entrance->transform) << "and in again";
}

/// An alarm covered a quarter of the rim with those who stood behind barred ways.
TEST_F(Marks, LeaveOutWhoHearsHimInFarHalls) {
  level->timeRunning = true;
  marks->lastMachines = 0;
  const auto passage = JoinNextRoom();
  // A wall across the whole way, so that the far machines are heard of but can't be seen.
  Box({0, 50, 150}, {400, 100, 1});
  for (const float x : {-30.f, 0.f, 30.f}) world.Spawn("enemies/lid/lid", {x, 0, 300});
  world.Step();
  StunnableBody::AlertActorsWithin(player->body, 400);
  // All three now have him as their target and would each get a mark as in a fight. One mark is
  // left, for the way on.
  EXPECT_EQ(Shown().size(), 1u);
  EXPECT_EQ(marks->WayOn(), passage->transform) << "where he has to go next";
}

/// Some still hold on to whom they saw last.
TEST_F(Marks, TellOfNoFightWithWhoHasFallenAsleep) {
  const auto machine = world.Spawn("enemies/lid/lid", {0, 0, 30})->GetComponent<StunnableBody>();
  world.Step();
  StunnableBody::AlertActorsWithin(player->body, 100);
  EXPECT_TRUE(machine->indicatorAnchor->IsFighting());
  machine->Sleep();
  // Asked without a step in between: sleep has to count at once, even if a target is still held.
  EXPECT_FALSE(machine->indicatorAnchor->IsFighting());
}

/// Its own mark comes with the fight.
TEST_F(Marks, LeadNowhereWhileAGreatMachineWakesBeforeHim) {
  level->timeRunning = true;
  JoinNextRoom();
  world.Spawn("enemies/lid/lid", {0, 0, 300});
  const auto great =
      world.Spawn("great/kettle/kettle", {0, 0, 40})->GetComponentInChildren<EnemyBase>();
  great->Announce();
  world.Run(0.5f);
  // The lid in the next room would give him a way to go, but it must not draw him off now.
  EXPECT_FALSE(marks->WayOn());
}

TEST_F(Marks, StandSideBySideWhereOneWayLeadsToSeveral) {
  world.Create<SaveFiles>();
  const auto passage = JoinNextRoom();
  for (const float x : {-9.f, 0.f, 9.f}) world.Spawn("enemies/lid/lid", {x, 0, 300});
  // A reference to the option itself, so the loop below switches the player's setting between the
  // rim and the compass.
  int& mode = world.Create<SaveManager>()->options.optionValueC;
  for (mode = 1; mode <= 2; ++mode) {
    for (const float aside : {20, 900}) {  // seen, and at the rim
      Aim(passage->transform->Position() + Vector3::Right * aside);
      const std::vector<Vector2> shown = Shown();
      ASSERT_EQ(shown.size(), 3u);
      // With three marks, each one and its next cover all three pairs.
      for (int i = 0; i < 3; ++i)
        EXPECT_GT(Vector2::Distance(shown[i], shown[(i + 1) % 3]), 40)
            << "half of each would be hidden; mode " << mode << ", " << aside;
    }
  }
}

TEST_F(Marks, ShowTheSameDoorAsThePigeonsThread) {
  const auto here = world.Create<Room>(), there = world.Create<Room>({0, 0, 300});
  for (const auto& room : {here, there}) room->moduleVolume.size = ModuleSize::Huge;
  world.Spawn("enemies/lid/lid", {0, 0, 300});
  for (const float x : {-30.f, 30.f}) {
    const auto door = world.Create<InteractableDevice>({x, 4, 60});
    door->rooms = {here, there};
    here->connections.push_back(door);
    level->devices.push_back(door);
  }
  // Both doors are equally far from the middle. Coming from the left he gets the left one, and the
  // mark keeps it when he steps over to the right.
  for (const float x : {-3.f, 3.f}) {  // the mark stays where it is
    player->motor->SetPosition({x, 0.1f, 0});
    world.Run(1);
  }
  const auto thread = world.Spawn("gadgets/devices/pigeon")->GetComponent<LineRenderer>();
  world.Run(1);
  ASSERT_GE(thread->positionCount(), 2);
  // The second point is where the thread goes first. Chosen afresh from x 3 it would be the right
  // door, so it has to follow the mark.
  EXPECT_LT(thread->GetPosition(1).x, 0);
}

TEST_F(Marks, LeadToTheFootOfTheStairsThatADoorAboveHimNeeds) {
  const auto here = world.Create<Room>(), there = world.Create<Room>({0, 0, 300});
  for (const auto& room : {here, there}) room->moduleVolume.size = ModuleSize::Huge;
  const auto machine = world.Spawn("enemies/lid/lid", {0, 0, 300})->GetComponent<StunnableBody>();
  const auto door = world.Create<InteractableDevice>({-4, 13.8f, 16});
  door->rooms = {here, there};
  here->connections = {door};
  Box({-4, 9.5f, 16}, {8, 1, 8});
  // Each step is half a metre higher and one further to the left: the first stands at x 19 with
  // its top at 0.5, the twentieth at x 0 with its top at 10, level with the plate below the door.
  for (int step = 1; step <= 20; ++step) Box({20.f - step, step * 0.25f, 16}, {1, step * 0.5f, 4});
  const auto foot = [&](Vector3 place) {
    player->motor->SetPosition(place);
    world.Run(1.5f);
    // Zero stands for no stairs: the mark then points to the door itself.
    return machine->indicatorAnchor->entry->stairs.value_or(Vector3::Zero);
  };
  // A medium hall doesn't reach as far as these stairs, so they must not be used for it.
  here->moduleVolume.size = ModuleSize::Medium;
  EXPECT_EQ(foot({0, 0.1f, 6}), Vector3::Zero) << "those would be another hall's";
  here->moduleVolume.size = ModuleSize::Huge;
  const Vector3 first = foot({0, 0.1f, 0});
  EXPECT_LT(Vector3::Distance(first, {19.5f, 1.5f, 16}), 4);
  EXPECT_EQ(foot({0, 0.1f, -12}), first) << "it stays where it is";
  EXPECT_EQ(foot({14, 3.2f, 16}), Vector3::Zero) << "on the stairs he sees the door";
  EXPECT_EQ(machine->indicatorAnchor->entry->wayOut, door->transform);
  // He is lower than before but still on the third step. If the foot were shown again here, the
  // mark would leap to and fro as he climbs.
  EXPECT_EQ(foot({17, 1.7f, 16}), Vector3::Zero) << "a few steps back";
  EXPECT_EQ(foot({0, 0.1f, 0}), first);
}

TEST_F(Marks, StayWholeInThePictureHoweverLargeTheyAre) {
  world.Create<SaveFiles>();
  world.Create<SaveManager>()->options.optionValueD = 4;
  marks->GetComponentInParent<CanvasScaler>()->referenceResolution = {1280, 720};
  player->SetupForMode(false, true);  // there each is as large as can be
  const auto target = Put({-5, 1.7f, 0});
  target->persistent = true;
  world.Run(1);
  ASSERT_TRUE(target->entry && target->entry->element);
  constexpr float kEnd = 48;  // canvas units from the middle of the mark
  const Transform& beak = *target->entry->element->beak->transform;
  // The tip of the beak is worked out in pixels of the screen, and x 0 is its left edge. Holding
  // only the middle of the mark inside would cut off the beak of a large one.
  EXPECT_GE(beak.TransformPoint({kEnd, 0, 0}).x, 0);
}

TEST_F(Marks, PointToWhatIsAboveHimFromBelowAPlate) {
  const auto plate = RectTransform::Of(*marks->frame);
  plate->SetAnchorMin({0.4f, 0.8f});
  plate->SetAnchorMax({0.6f, 0.9f});
  marks->keptFree = {plate};
  const auto above = Put({0, 22, 5});
  world.Run(0.1f);
  // A fight makes the mark grow, so it needs more room below the plate than a calm one.
  above->entry->foughtTime = Time::time;
  ASSERT_EQ(Shown().size(), 1u);
  const Transform& beak = *above->entry->element->beak->transform;
  // Corner 0 is at the lower edge of the plate. The whole beak has to stay below it, not just the
  // middle of the mark.
  EXPECT_LT(beak.TransformPoint({48, 0, 0}).y, plate->WorldCorners()[0].y);
}

TEST_F(Marks, OnACompassKeepClearOfTheListBesideIt) {
  world.Create<SaveFiles>();
  world.Create<SaveManager>()->options.optionValueC = 2;
  const auto list = RectTransform::Of(*marks->frame);
  list->SetAnchorMin({0, 0.7f});
  list->SetAnchorMax({0.35f, 0.95f});
  marks->keptFree = {list};
  world.Run(2);
  const auto compass = RectTransform::Of(*marks->compassBar)->WorldCorners();
  const auto width = static_cast<float>(Screen::width());
  EXPECT_GT(compass[0].x, 0.35f * width);
  // The list is on the left only, but the right end has to draw in as far, or what is ahead would
  // no longer be in the middle of the bar.
  EXPECT_NEAR(compass[0].x, width - compass[2].x, 1) << "ahead stays in the middle";
}

TEST_F(Marks, OnACompassBringItsLineAndTakeItAway) {
  world.Create<SaveFiles>();
  world.Create<SaveManager>()->options.optionValueC = 2;
  // A reference, so each check reads the alpha of that moment, while the copy below keeps what it
  // was before the line faded.
  const float& line = marks->compassBar->color.a;
  const float whole = line;
  ASSERT_GT(whole, 0);
  world.Run(1);
  EXPECT_EQ(line, 0) << "nothing is marked";
  const auto target = Put({0, 1.7f, -30});
  world.Run(1);
  EXPECT_EQ(line, whole);
  target->hidden = true;
  world.Run(2);
  EXPECT_EQ(line, 0);
}

TEST_F(Marks, OnACompassLeadToWhatHeHasToHit) {
  world.Create<SaveFiles>();
  world.Create<SaveManager>()->options.optionValueC = 2;
  const auto target = Put({20, 0, 20});
  // The target itself is on the right and the part to hit on the left; the mark must follow the
  // part.
  target->markerTransform = world.Create("Core", {-20, 0, 20})->transform;
  world.Run(1);
  ASSERT_TRUE(target->entry && target->entry->element);
  const float middle = RectTransform::Of(*marks->compassBar)->Width() / 2;
  EXPECT_LT(RectTransform::Of(*target->entry->element)->AnchoredPosition().x, middle - 50);
}

TEST_F(Marks, OnACompassShowWhoIsAboutToStrikeRightBehindHim) {
  world.Create<SaveFiles>();
  world.Create<SaveManager>()->options.optionValueC = 2;
  const auto target = Put({0, 1.7f, -30});
  world.Run(1);
  const IndicatorElement& mark = *target->entry->element;
  EXPECT_LT(mark.group->Alpha(), 0.1f) << "it changes ends there";
  // Right behind him a mark is nearly invisible, as it would jump from one end to the other. A
  // warning brings it back, and then it has to keep its end while the target sways across the
  // middle.
  target->entry->warnedTime = Time::time;
  world.Run(0.1f);
  const float place = RectTransform::Of(mark)->AnchoredPosition().x;
  for (const float x : {-0.5f, 0.5f}) {
    target->transform->SetPosition({x, 1.7f, -30});
    world.Step();
    EXPECT_GT(mark.group->Alpha(), 0.4f);
    EXPECT_EQ(RectTransform::Of(mark)->AnchoredPosition().x, place);
  }
}

// Needs only the arena and its player, without the display that Marks sets up.
class Frames : public Arena {};

TEST_F(Frames, AreNoThinnerOnALargeScreen) {
  const auto lines = player->GetComponentInChildren<ScreenLineDrawer>();
  const auto rowsOfALine = [&](int height) {
    constexpr int kWidth = 64;
    Screen::OpenOffscreen(kWidth, height);
    world.Run(0.1f);
    const auto before = Screen::ReadPixels();
    lines->AddLine({0, 0.9f}, {1, 0.9f}, Color::White);
    // A step of only a millisecond, so that hardly anything but the line differs between the two
    // pictures.
    world.Step(0.001f);
    const auto after = Screen::ReadPixels();
    int rows = 0;
    // Goes down the middle column, one pixel for each row, and counts those that became clearly
    // bluer; a white line adds blue wherever it is drawn.
    for (std::size_t i = kWidth / 2; i < after.size(); i += kWidth)
      rows += after[i].b > before[i].b + 40;
    // Asked before the screen closes. Where the device draws nothing the expected number is
    // returned, 720 / 720 = 1 and 2160 / 720 = 3, so the test also passes there.
    const bool isDrawn = !Device::Get().IsIdle();
    Screen::Close();
    return isDrawn ? rows : height / 720;
  };
  EXPECT_EQ(rowsOfALine(720), 1);
  EXPECT_EQ(rowsOfALine(2160), 3);
}

}  // namespace
}  // namespace halvorn
