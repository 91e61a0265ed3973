/*
 * Plays the motion demos as somebody at the keys would, and reads where the bodies end up. The
 * MotionScene tests build what they need on a bare floor, often a walker with its steering; the
 * MotionPage tests load the whole "motion" scene and find the chosen demo through
 * SelectionToggle::current. Physics moves the bodies, so positions and angles are compared with
 * some room. A pressed key stays down until it is released, and nothing answers to input before
 * the world runs again.
 */
#include <gtest/gtest.h>

#include <set>

#include "engine/World.h"
#include "engine/animation/Animation.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/input/ControllerMap.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "halvorn/animation/walkers/WalkerBodyComponent.h"
#include "halvorn/bodies/WalkerFall.h"
#include "halvorn/developer/motion/DemoInput.h"
#include "halvorn/developer/motion/KitBenchmark.h"
#include "halvorn/developer/motion/Movers.h"
#include "halvorn/developer/motion/RagdollTestController.h"
#include "halvorn/developer/motion/WalkerControllers.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {
namespace {

// A world with nothing but a floor. The box is 1 high and centred at -0.5, so its top lies at y =
// 0 and a height in these tests is a height above the floor.
class MotionScene : public testing::Test {
 protected:
  MotionScene() {
    const auto floor = world.Create("Floor", {0, -0.5f, 0});
    floor->layer = Layer::Solid;
    floor->AddComponent<BoxCollider>()->SetSize({400, 1, 400});
  }

  // The world does not run after the release, so whatever a release sets off, such as a jump,
  // shows only in the caller's next Run or Step.
  void Hold(KeyCode key, float seconds) {
    InputEvents::Press(key);
    world.Run(seconds);
    InputEvents::Release(key);
  }

  /// A walker, and what steers it.
  Ref<WalkerOrbitController> AddSteered() {
    const auto biped = world.Spawn("motion/biped", {0, 1.35f, 0});
    const auto object = world.Create("Steering");
    // The object sleeps while its parts are added and wakes when body, eye and height are set.
    // Otherwise the controller could start without them.
    object->SetActive(false);
    object->AddComponent<SelectionToggle>()->selected = true;
    const auto controller = object->AddComponent<WalkerOrbitController>();
    controller->walkerBody = biped->GetComponent<WalkerBodyComponent>();
    controller->cameraTransform = world.Create("Eye")->transform;
    // The same height at which the walker was spawned, so that it neither drops nor rises at the
    // start.
    controller->heightOffset = 1.35f;
    object->SetActive(true);
    // Time to settle on its feet before a test measures anything.
    world.Run(0.5f);
    return controller;
  }

  World world;
};

TEST_F(MotionScene, ArrowsTurnAWalker) {
  const auto steering = AddSteered();
  Hold(KeyCode::LeftArrow, 1);
  // Left is negative, and a second turns it by about one radian, 57 degrees. EulerAngles may give
  // that as 303, which DeltaAngle turns back into -57.
  EXPECT_NEAR(Mathf::DeltaAngle(0, steering->transform->EulerAngles().y), -57, 5);
}

TEST_F(MotionScene, KeysMoveAWalker) {
  const auto steering = AddSteered();
  const Transform& body = *steering->walkerBody->transform;
  Hold(KeyCode::W, 4);
  const float strolled = body.Position().z;
  // 7 m in 4 s is a stroll of about 1.75 m/s. With shift the same time must bring more than 11 m.
  EXPECT_NEAR(strolled, 7, 1.5f);
  InputEvents::Press(KeyCode::LeftShift);
  Hold(KeyCode::W, 4);
  InputEvents::Release(KeyCode::LeftShift);
  EXPECT_GT(body.Position().z - strolled, 11);
  Hold(KeyCode::Space, 2);  // until nothing moves any more
  // Holding Space only makes it crouch, below its 1.35 m. It jumps when Hold lets the key go,
  // which is why the highest point is looked for afterwards.
  EXPECT_LT(body.Position().y, 1.25f);
  float highest = 0, lowest = 2;
  for (int i = 0; i < 300; ++i) {
    world.Step();
    highest = std::max(highest, body.Position().y);
    lowest = std::min(lowest, body.Position().y);
  }
  EXPECT_GT(highest, 1.9f);
  EXPECT_GT(lowest, 0.55f) << "it lands on its feet";
  EXPECT_TRUE(steering->walkerBody->GetComponent<WalkerFall>()->IsUp());
  EXPECT_NEAR(body.Position().y, 1.35f, 0.05f);

  // A walker that is no longer selected must not listen to W. The 0.3 m allow for what it still
  // sways.
  steering->toggle->selected = false;
  const float here = body.Position().z;
  Hold(KeyCode::W, 2);
  EXPECT_NEAR(body.Position().z, here, 0.3f);
}

TEST_F(MotionScene, NoneStaysWhereItFell) {
  for (const float height : {3.f, 8.f, 20.f}) {
    // Earlier walkers stay in the world, so each gets its own spot: x is 9, 24 and 60 for the
    // three heights, and none lands on another.
    const auto biped = world.Spawn("motion/biped", {height * 3, height, 0});
    world.Run(8);
    EXPECT_NEAR(biped->transform->Position().y, 1.3f, 0.1f) << "from " << height << " m";
  }
}

TEST_F(MotionScene, EachStyleKeepsItsFeet) {
  const auto steering = AddSteered();
  const auto panel = steering->gameObject->AddComponent<WalkerPresetPanel>();
  // The panel finds its buttons by their order under this parent: child 0 belongs to key 1, child
  // 4 to key 5.
  panel->buttonsParent = world.Create("Buttons")->transform;
  for (int i = 0; i < 5; ++i)
    GameObject::Create("Button", panel->buttonsParent)->AddComponent<Button>();
  const auto fall = steering->walkerBody->GetComponent<WalkerFall>();
  // It walks by itself, so only the number keys need pressing.
  steering->autoForward = true;
  for (int i = 0; i < 5; ++i) {
    // The codes of the number keys follow one another, so Alpha1 + 4 is the key 5.
    Hold(static_cast<KeyCode>(static_cast<int>(KeyCode::Alpha1) + i), 0.1f);
    const float from = steering->walkerBody->transform->Position().z;
    int fallen = 0;
    for (int step = 0; step < 400; ++step) {
      world.Step();
      // Counts the steps in which it is not up; a single one fails the style.
      fallen += !fall->IsUp();
    }
    EXPECT_EQ(fallen, 0) << i + 1;
    EXPECT_GT(steering->walkerBody->transform->Position().z - from, 4) << i + 1;
    // The button of the style in use turns green.
    EXPECT_EQ(panel->buttonsParent->GetChild(i)->GetComponent<Button>()->colors.normalColor,
              Color(0, 1, 0));
  }
}

TEST_F(MotionScene, OneIsSelectedAtATime) {
  const auto a = world.Create<SelectionToggle>(), b = world.Create<SelectionToggle>();
  a->selected = true;
  world.Step();
  // Receive must do both: select b and take the choice away from a.
  b->Receive();
  world.Step();
  EXPECT_FALSE(a->selected);
  EXPECT_TRUE(b->selected);
}

TEST(MotionPage, NamesTheKeysThatItListensTo) {
  World world;
  SceneManager::LoadSceneNow("motion");
  const auto old = InputManager::FindActionElementMap(ControllerKind::Keyboard, "Interact");
  // Passing the old entry as the last argument lets K take its place instead of standing beside
  // it.
  old->controllerMap->Add(old->action, old->side,
                          *InputElement::Find(ControllerKind::Keyboard, "K"), old);
  // The labels would otherwise go on showing the key that they have already looked up.
  BindingGlyph::MarkAllDirty();
  // K is not released, so its button is still dark when the colours are read.
  InputEvents::Press(KeyCode::K);
  world.Run(0.2f);
  EXPECT_EQ((*SelectionToggle::current)->Name(), "Four legs");
  // Joins the labels of all keys that are not white. The result "K" proves two things at once:
  // only one key is dark, and it bears the new name.
  std::string dark;
  for (const auto& key : Object::FindObjectsOfType<KeyStateButton>())
    if (key->GetComponent<Selectable>()->colors.normalColor != Color::White)
      dark += key->GetComponentInChildren<Label>()->text;
  EXPECT_EQ(dark, "K");
}

TEST(MotionPage, LetsWhoFliesTheKiteClickItsSwitches) {
  World world;
  SceneManager::LoadSceneNow("motion");
  world.Run(0.2f);
  EXPECT_TRUE(FrameworkUtility::CursorLocked()) << "the mouse turns the walker";
  InputEvents::Press(KeyCode::I);
  world.Run(0.2f);
  EXPECT_FALSE(FrameworkUtility::CursorLocked());
}

TEST(MotionPage, LetsKeysReachTheKitesSwitchesToo) {
  World world;
  SceneManager::LoadSceneNow("motion");
  // Time passes after the release too, so that the next tap of the same key counts as a new press.
  const auto tap = [&](KeyCode key) {
    InputEvents::Press(key);
    world.Run(0.1f);
    InputEvents::Release(key);
    world.Run(0.1f);
  };
  tap(KeyCode::I);
  // The toggle sits beneath the kite, so the kite is its parent. An enabled Animation means that
  // it glides.
  const auto isGliding = [] {
    const auto kite = (*SelectionToggle::current)->transform->Parent();
    return kite->GetComponentInChildren<Animation>()->enabled();
  };
  ASSERT_TRUE(isGliding());
  const auto buttons = std::ssize(Object::FindObjectsOfType<Button>());
  // One Tab more than there are buttons in the scene. They are counted, not written down, so the
  // test keeps up when the page gets more of them. Return then presses the switch that ends the
  // gliding.
  for (int i = 0; i <= buttons; ++i) tap(KeyCode::Tab);
  tap(KeyCode::Return);
  EXPECT_FALSE(isGliding());
  for (int i = 0; i < 4; ++i) tap(KeyCode::Tab);
  EXPECT_TRUE(EventSystem::CurrentSelected()) << "past the way out, and round again";
}

TEST(MotionPage, LetsTheKiteFlyAboveTheFloor) {
  World world;
  SceneManager::LoadSceneNow("motion");
  InputEvents::Press(KeyCode::I);
  // Neither key is released, so W drives the kite through all twelve seconds.
  InputEvents::Press(KeyCode::W);
  world.Run(12);
  const Vector3 kite = (*SelectionToggle::current)->transform->Parent()->Position();
  EXPECT_GT(kite.z, 30);
  EXPECT_GT(kite.y, 2);
}

TEST(MotionPage, NamesAControllersButtonsToWhoHoldsOne) {
  World world;
  SceneManager::LoadSceneNow("motion");
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  // Sets an element fully on and back to 0 afterwards. This does for a button as well as for the
  // axis of a stick.
  const auto press = [&](std::string_view name, float seconds) {
    const InputElement element = *InputElement::Find(ControllerKind::Joystick, name);
    InputEvents::Set(pad, element.id, 1);
    world.Run(seconds);
    InputEvents::Set(pad, element.id, 0);
  };
  // Any use of the pad makes it the controller whose names the page shows.
  press("X", 0.2f);
  std::set<std::string> keys;
  for (const auto& key : Object::FindObjectsOfType<KeyStateButton>())
    if (const auto label = key->GetComponentInChildren<Label>()) keys.insert(label->text);
  EXPECT_EQ(keys, (std::set<std::string>{"BACK", "LB", "LT", "RB", "STICK"}))
      << "the others have a picture";

  press("Right Stick X", 3);
  const auto fourLegs = Object::FindObjectOfType<WalkerCursorController>();
  // A stick pushed to the right means facing along +x, which is 90 degrees.
  EXPECT_NEAR(fourLegs->walkerBody->transform->EulerAngles().y, 90, 10);
}

TEST_F(MotionScene, ADollFallsAndRecovers) {
  const auto doll = world.Spawn("motion/faller", {0, 0.05f, 0});
  const auto controller = doll->GetComponent<RagdollTestController>();
  const auto ball = doll->transform->Find("Doll/Ball");
  ASSERT_TRUE(ball);
  world.Run(1);
  // Where the ball is while the doll stands; the last line expects it there again.
  EXPECT_NEAR(ball->Position().y, 2.15f, 0.1f);
  Hold(KeyCode::E, 0.1f);
  world.Run(2.5f);
  // Once it has fallen, physics moves the doll and not the rig.
  EXPECT_FALSE(controller->IsRigDriven());
  EXPECT_LT(controller->follower->Position().y, 0.5f);
  EXPECT_LT(ball->Position().y, 0.6f);
  EXPECT_TRUE(ball->GetComponent<SmoothMotion>());  // it falls in fixed steps
  InputEvents::Press(KeyCode::Q);
  Hold(KeyCode::E, 0.05f);
  InputEvents::Release(KeyCode::Q);
  EXPECT_LT(ball->Position().y, 0.7f) << "it gets up only once it has recovered";
  world.Run(0.65f);
  Hold(KeyCode::E, 1);  // it falls again before it stands
  const auto head = doll->transform->Find("Doll/Hips/Spine/Chest/Head");
  float farthest = 0;
  InputEvents::Press(KeyCode::E);
  // Follows ball and head through the rise and keeps the longest way that either goes in one
  // frame. A doll that jumped from its lying pose into the standing one would show up here as a
  // large step.
  for (int frame = 0; frame < 180; ++frame) {
    const Vector3 before = ball->Position(), headBefore = head->Position();
    world.Step();
    farthest = std::max({farthest, Vector3::Distance(before, ball->Position()),
                         Vector3::Distance(headBefore, head->Position())});
  }
  InputEvents::Release(KeyCode::E);
  EXPECT_LT(farthest, 0.2f) << "metres in a frame";
  // The smoothing belongs to the fall alone and must be gone once the rig drives the doll again.
  EXPECT_FALSE(ball->GetComponent<SmoothMotion>());
  EXPECT_TRUE(controller->IsRigDriven());
  EXPECT_NEAR(controller->follower->Position().y, 1, 0.15f);
  EXPECT_NEAR(ball->Position().y, 2.15f, 0.2f);
}

TEST_F(MotionScene, TheBenchmarkCountsWhatItMakes) {
  const auto benchmark = world.Create<KitBenchmark>({10, 0, 0});
  benchmark->prefab = world.Create("Thing")->transform;
  benchmark->spacing = {2, 1, 3};
  benchmark->statsText = world.Create<Label>();
  benchmark->count = 2;
  world.Step();
  benchmark->Increase();
  world.Step();
  // Increase makes the count 3, and the field is a square: 3 x 3 = 9.
  EXPECT_EQ(benchmark->transform->ChildCount(), 9);
  // The last of the nine is the far corner, two spacings along each side: x = 10 + 2 * 2, z = 2 *
  // 3, and y is 1.
  EXPECT_EQ(benchmark->transform->GetChild(8)->Position(), Vector3(14, 1, 6));
  // The space matters: without it 90 would pass as well.
  EXPECT_TRUE(benchmark->statsText->text.starts_with("9 "));
  // One more than it takes to get from 3 to 0. The count must stop there, since -1 squared would
  // give a total of 1.
  for (int i = 0; i < 4; ++i) benchmark->Decrease();
  EXPECT_EQ(benchmark->Total(), 0);
}

TEST(MotionPage, ShowsTheBodiesThatItAddsAndKeepsThemOnTheFloor) {
  World world;
  SceneManager::LoadSceneNow("motion");
  world.Step();
  const auto field = Object::FindObjectOfType<KitBenchmark>();
  const Vector3 first = field->transform->GetChild(0)->Position();
  const float across = Camera::main()->WorldToViewportPoint(first).x;
  // Between 0 and 1 the body lies within the width of the picture.
  EXPECT_TRUE(across > 0 && across < 1) << across;
  while (field->Total() < 200) field->Increase();
  const auto last = field->transform->GetChild(field->transform->ChildCount() - 1);
  // The last body stands at the outer corner, so floor beneath it means that a field of 200 or
  // more still fits on the floor.
  EXPECT_TRUE(Physics::Raycast(last->Position(), Vector3::Down, 5, kSolidLayers));
}

TEST_F(MotionScene, WhatIsThrownKeepsTheSpeedOfItsThrower) {
  const auto launcher = world.Create<MoverLauncher>({50, 5, 0});
  launcher->moverPrefab = GameObject::CreatePrefab("Thrown")->AddComponent<BallisticMover>();
  for (int i = 0; i < 10; ++i) {
    // 0.05 m in each step of 1/60 s makes 3 m/s along x.
    launcher->transform->Translate({0.05f, 0, 0});
    world.Step();
  }
  launcher->Launch();
  const auto thrown = Object::FindObjectOfType<BallisticMover>();
  ASSERT_TRUE(thrown);
  // The 3 m/s come from the launcher and the 5 along z from the throw.
  EXPECT_NEAR(Vector3::Distance(thrown->velocity, {3, 0, 5}), 0, 0.05f);
  // It lives for about two seconds: still there after 1.9 and gone after 2.1, when the reference
  // tests false.
  world.Run(1.9f);
  EXPECT_TRUE(thrown);
  world.Run(0.2f);
  EXPECT_FALSE(thrown);
}

}  // namespace
}  // namespace halvorn
