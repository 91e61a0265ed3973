/*
 * Feeds keys, buttons and axes in through InputEvents, steps a World so that they take effect, and
 * asks InputManager or PlatformInput what came of it. The device touched last is the one in use,
 * and labels, the pointer and vibration depend on it. Some tests set the time scale to zero to
 * show that waits go by real time. A second fixture opens one world after another over the same
 * folder, to see which key bindings outlive a game.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/input/Input.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Resources.h"
#include "engine/services/CommandLine.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/input/ActionInputReader.h"
#include "halvorn/platform/input/InputBindingStore.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/input/PlatformInput.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {
namespace {

using enum InputActionId;

class InputTest : public testing::Test {
 protected:
  // The step lets the new manager start before a test sends it anything.
  InputTest() : manager(world.Create<InputManager>()) { world.Step(); }

  // The joystick is connected at the first call, so a test that never gets here has none from this
  // fixture. Move("A", 1) often serves just to make the joystick the device in use.
  void Move(std::string_view element, float value) {
    if (!joystick) joystick = InputKit::Connect(ControllerKind::Joystick, "Pad");
    InputEvents::Set(joystick, InputElement::Find(ControllerKind::Joystick, element)->id, value);
    world.Step();
  }
  // Releasing first makes this a new press even if the key was still down. The key stays down
  // afterwards, and a test that needs it up has to release it.
  void Tap(KeyCode key) {
    InputEvents::Release(key);
    world.Step();
    InputEvents::Press(key);
    world.Step();
  }
  std::string Label(std::string_view action) {
    return manager->GetBindingLabel(action, InputManager::LastActiveControllerType()).label;
  }

  // Members are built in the order in which they stand here, and the manager is created in the
  // world, so the world has to come first.
  World world;
  Ref<InputManager> manager;
  Ref<Controller> joystick;
};

TEST_F(InputTest, NumbersAreAnsweredByTheDeviceInUse) {
  struct Case {
    KeyCode key;
    InputActionId action;
  };
  // One key may serve several actions: Escape is both Back and Pause here. One action may also
  // have several keys, as NavigateLeft has the arrow and A.
  for (const auto& [key, action] : {Case{KeyCode::Space, Jump},
                                    {KeyCode::Escape, Back},
                                    {KeyCode::Escape, Pause},
                                    {KeyCode::LeftArrow, NavigateLeft},
                                    {KeyCode::A, NavigateLeft},
                                    {KeyCode::S, ListDown}}) {
    SCOPED_TRACE(static_cast<int>(action));
    Tap(key);
    EXPECT_TRUE(InputManager::GetButtonDown(action));
    EXPECT_TRUE(InputManager::GetButton(action));
    // A press is told for one frame, while GetButton stays true until the release.
    world.Step();
    EXPECT_FALSE(InputManager::GetButtonDown(action));
    EXPECT_TRUE(InputManager::GetButton(action));
    InputEvents::Release(key);
    world.Step();
    EXPECT_TRUE(InputManager::GetButtonUp(action));
    EXPECT_FALSE(InputManager::GetButton(action));
  }
  EXPECT_EQ(Label("Jump"), "SPACE");
  EXPECT_EQ(Label("Fire1"), "LEFT MOUSE BUTTON");

  Move("B", 1);
  EXPECT_TRUE(InputManager::GetButtonDown(Back)) << "on a joystick it has a button of its own";
  EXPECT_FALSE(InputManager::GetButtonDown(Pause));
  EXPECT_EQ(Label("Jump"), "A");
  // An action that does not exist has an empty label and not an error text.
  EXPECT_EQ(Label("Fly"), "");
  EXPECT_FALSE(InputManager::GetButton(static_cast<InputActionId>(13)));

  // B is still down from above. The block hides it and does not let go of it, so it is there again
  // after 0.32 s without another press, even though game time stands still.
  InputManager::BlockInputFor(0.3f);
  EXPECT_FALSE(InputManager::GetButton(Back));
  Time::timeScale = 0;
  world.Run(0.32f);
  EXPECT_TRUE(InputManager::GetButton(Back));
}

TEST_F(InputTest, AClickGoesOnWhateverHeFiresWith) {
  // Firing moves to the right button, yet going on stays with the left one: GoOn does not follow
  // Fire1.
  InputKit::Player()->GetMap(ControllerKind::Mouse)->Read({{"Fire1", {"Right Mouse Button"}}});
  Tap(KeyCode::Mouse1);
  EXPECT_FALSE(InputManager::GetButtonDown(GoOn));
  Tap(KeyCode::Mouse0);
  EXPECT_TRUE(InputManager::GetButtonDown(GoOn));
}

TEST_F(InputTest, AClickLeadsThroughNoPageThoughHeWalksWithIt) {
  // Both ways up in a menu, the button and the axis, are put on the left mouse button. GetStep and
  // GetWayDown must leave out the mouse, while GetButtonDown answers for it.
  InputKit::Player()
      ->GetMap(ControllerKind::Mouse)
      ->Read({{"SelectUp", {"Left Mouse Button"}}, {"NavigateY+", {"Left Mouse Button"}}});
  Tap(KeyCode::Mouse0);
  EXPECT_FALSE(InputManager::GetStep(NavigateUp));
  EXPECT_FALSE(InputManager::GetWayDown(ListUp));
  EXPECT_TRUE(InputManager::GetButtonDown(SelectUp)) << "a terminal knows no pointer";
  // Tap has left the mouse button down, so this also shows that a held click does not block a key
  // for the same way.
  Tap(KeyCode::W);
  EXPECT_TRUE(InputManager::GetWayDown(ListUp)) << "another hand may do so meanwhile";
}

/// Whoever ran there may hold the other key of the same way still.
TEST_F(InputTest, EachKeyOfAWayIsAPress) {
  // Both orders are tried, since the outcome must not depend on which of the two keys comes first
  // in the bindings.
  for (const auto& [held, pressed] :
       {std::pair(KeyCode::W, KeyCode::UpArrow), std::pair(KeyCode::UpArrow, KeyCode::W)}) {
    InputEvents::Press(held);
    world.Run(0.1f);
    // The first press is long told by now; from here on ListUp can only come from the second key,
    // although the action was held all along.
    EXPECT_FALSE(InputManager::GetButtonDown(ListUp));
    InputEvents::Press(pressed);
    world.Step();
    EXPECT_TRUE(InputManager::GetButtonDown(SelectUp));
    EXPECT_TRUE(InputManager::GetButtonDown(ListUp));
    world.Step();
    EXPECT_FALSE(InputManager::GetButtonDown(ListUp));
    // Both go up before the next round, or its first key would count as held from this one.
    for (const KeyCode key : {held, pressed}) InputEvents::Release(key);
    world.Step();
  }
}

TEST_F(InputTest, AStickStepsThroughMenusOncePerPush) {
  int steps = 0;
  for (const float value : {0.3f, 0.5f, 0.7f, 1.f, 0.6f, 0.2f, -0.8f, 0.f}) {
    Move("Left Stick Y", value);
    steps +=
        InputManager::GetButtonDown(NavigateUp) + 10 * InputManager::GetButtonDown(NavigateDown);
    EXPECT_EQ(InputManager::GetButton(NavigateUp), value > 0.5f) << value;
  }
  EXPECT_EQ(steps, 10) << "0.5 still lies in the dead zone, and a push has to come out of it";
}

/// No thumb pushes it straight, and a wrong sign costs all that he has entered.
TEST_F(InputTest, AStickThatSlantsGoesTheWayThatItLeansToMost) {
  Move("A", 1);
  const auto axis = [](std::string_view name) {
    return InputElement::Find(ControllerKind::Joystick, name)->id;
  };
  std::string ways;
  // Up wins at 0.8 against 0.6 and must not be told again at 0.73 against 0.68. Then the lean
  // passes to the left, by a hair at 0.72 against 0.7 and plainly at 0.9 against 0.4, and over
  // both it is told once. The zeros let the stick go, so that right and down are pushes of their
  // own.
  for (const Vector2 tilt : {Vector2(-0.6f, 0.8f),
                             {-0.68f, 0.73f},
                             {-0.72f, 0.7f},
                             {-0.9f, 0.4f},
                             {0, 0},
                             {0.8f, -0.6f},
                             {0, 0},
                             {0.6f, -0.8f}}) {
    InputEvents::Set(joystick, axis("Left Stick X"), tilt.x);
    InputEvents::Set(joystick, axis("Left Stick Y"), tilt.y);
    world.Step();
    for (const auto& [way, name] : {std::pair(SelectLeft, "left "),
                                    {SelectRight, "right "},
                                    {SelectUp, "up "},
                                    {SelectDown, "down "}})
      if (InputManager::GetWayDown(way)) ways += name;
  }
  EXPECT_EQ(ways, "up left right down ");
}

TEST_F(InputTest, AHeldKeyWalksOnUntilAnotherPageOpens) {
  InputEvents::Press(KeyCode::W);
  // Gets past the wait before a held key begins to repeat.
  world.Run(0.5f);
  int steps = 0;
  // Thirty frames are half a second, so about five steps mean some ten a second. One more or less
  // is allowed, as the count depends on where in the rhythm the loop starts.
  for (int frame = 0; frame < 30; ++frame, world.Step()) steps += InputManager::GetStep(NavigateUp);
  EXPECT_NEAR(steps, 5, 1);
  InputManager::BlockInputFor(0.2f);
  // A single frame of 0.3 s outlasts the block of 0.2 s. The key is still down and the block is
  // over, yet no step may follow, or the new page would move by itself.
  world.Step(0.3f);  // opening it takes longer than that
  EXPECT_FALSE(InputManager::GetStep(NavigateUp));
}

TEST_F(InputTest, AStickThatIsAcrossAtOnceTakesOneStepFirst) {
  Move("Left Stick Y", -1);
  world.Run(0.6f);  // it walks on by now
  // The stick never rests in the middle, so no release tells the two pushes apart. The repeating
  // of the old way must not pass to the new one.
  Move("Left Stick Y", 1);
  int steps = 0;
  // GetStep is asked before the world moves on, so the frame of the push itself is counted. The 18
  // frames, 0.3 s, are too short for the new way to begin repeating.
  for (int frame = 0; frame < 18; ++frame, world.Step()) steps += InputManager::GetStep(NavigateUp);
  EXPECT_EQ(steps, 1);
}

TEST_F(InputTest, ThePointerIsForThoseWhoUseAMouse) {
  InputManager::UpdateCursorLock(true);
  // Makes the joystick the device in use, so that unlocking the pointer below does not show it.
  Move("A", 1);
  InputManager::UpdateCursorLock(false);
  EXPECT_FALSE(Cursor::IsVisible());
  world.Run(2);
  const auto move = [&](float way) {
    InputEvents::MoveMouse({way, 0});
    world.Step();
    InputManager::UpdateCursorLock(false);
  };
  // Twenty moves of 3 add up to 60, but they take turns in direction and never get farther than 3
  // from where they began. What counts is the way covered, not the sum of all movement.
  for (int i = 0; i < 20; ++i) move(i % 2 ? -3 : 3);
  EXPECT_FALSE(Cursor::IsVisible()) << "it only trembles, as the table does";
  // Three moves the same way make 9, and that is enough to show the pointer.
  for (int i = 0; i < 3; ++i) move(3);
  EXPECT_TRUE(Cursor::IsVisible());
}

TEST_F(InputTest, OnlyWhatIsInHisHandsVibrates) {
  const auto other = InputKit::Connect(ControllerKind::Joystick, "On the table");
  Move("A", 1);
  InputManager::Vibrate(0, 1, 0.1f);
  EXPECT_EQ(joystick->VibrationLevel(0), 1);
  EXPECT_EQ(other->VibrationLevel(0), 0);
  // The first vibration has to run out, so that the zero below speaks for the second call alone.
  world.Run(0.2f);
  Tap(KeyCode::Space);
  InputManager::Vibrate(0, 1, 0.1f);
  EXPECT_EQ(joystick->VibrationLevel(0), 0);
}

TEST_F(InputTest, LookingAroundKeepsItsSpeedAtAnyFrameRate) {
  const auto reader = world.Create<ActionInputReader>();
  world.Create<SaveFiles>();
  const auto saves = world.Create<SaveManager>();
  const auto look = [](std::string_view axis) { return InputService::GetAxis(axis); };
  Move("Right Stick Y", 1);
  const float atSixty = look("LookY");
  // A stick gives a speed, so the value grows with the length of the frame: twice as much at 1/30
  // s as at 1/60 s, and half as much at 1/120 s.
  world.Step(1 / 30.f);
  EXPECT_FLOAT_EQ(look("LookY"), 2 * atSixty);
  world.Step(1 / 120.f);
  EXPECT_FLOAT_EQ(look("LookY"), atSixty / 2);

  saves->options.invertLookY = true;
  EXPECT_FLOAT_EQ(look("LookY"), -atSixty / 2);
  const auto page = world.Create<MenuPage>();
  page->Open();
  EXPECT_FLOAT_EQ(look("LookY"), atSixty / 2) << "menus are never upside down";
  page->Close();

  // The stick goes back to rest, so that what follows comes from the mouse alone.
  Move("Right Stick Y", 0);
  InputEvents::MoveMouse({10, 0});
  world.Step(1 / 30.f);
  const float moved = look("LookX");
  InputEvents::MoveMouse({10, 0});
  world.Step(1 / 120.f);
  EXPECT_FLOAT_EQ(look("LookX"), moved) << "a mouse says how far, not how fast";

  LogCapture log;
  // An action id that does not exist is reported once, and the scaling is then off.
  RunCommand("ActionInputReader.lookYActionId 99");
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
  EXPECT_FALSE(reader->scaleControllerLook);
}

TEST_F(InputTest, AHeldMouseButtonIsToldOnce) {
  // With game time at a standstill, the half second can only be measured in real time.
  Time::timeScale = 0;
  for (int press = 0; press < 2; ++press) {
    InputEvents::Press(KeyCode::Mouse1);
    int told = 0, frame = 0, at = 0;
    for (; frame < 120; ++frame) {
      world.Step(1 / 60.f);
      // The loop runs for two seconds though half a second is enough, so a second report would be
      // seen. It should come at 0.5 * 60 = 30, give or take a frame. The second press shows that a
      // release makes it ready again.
      if (!PlatformInput::MouseButtonHeldFor(1, 0.5f)) continue;
      ++told;
      at = frame;
    }
    EXPECT_EQ(told, 1);
    EXPECT_NEAR(at, 30, 1);
    InputEvents::Release(KeyCode::Mouse1);
    world.Step();
  }
  LogCapture log;
  // A mouse button out of range is answered with false and an error.
  EXPECT_FALSE(PlatformInput::MouseButtonHeldFor(3, 0.5f));
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

TEST_F(InputTest, JoysticksChangeTheirLayoutAlone) {
  const Ref<InputSettings> settings = Resources::Load<InputSettings>("Input");
  const auto isOfJoystick = [](const InputMapData& map) {
    return map.controller == ControllerKind::Joystick;
  };
  InputMapData other = *std::ranges::find_if(settings->maps, isOfJoystick);
  other.layout = "Other";
  // Jump moves from A to Y in the copy, so either button shows which layout is in force.
  other.bindings["Jump"] = {"Y"};
  settings->maps.push_back(other);
  InputKit::Use(*settings);
  const Ref<InputPlayer> player = InputKit::Player();
  const auto jumps = [&](std::string_view element) {
    Move(element, 1);
    const bool isJumping = player->GetButton("Jump");
    Move(element, 0);
    return isJumping;
  };
  // The last name belongs to no layout. The call has to return false and leave the one from the
  // round before, Other, in force, which is why isOther is true for None as well.
  for (const char* layout : {"Other", "Default", "Other", "None"}) {
    SCOPED_TRACE(layout);
    const bool exists = layout != std::string_view("None");
    EXPECT_EQ(PlatformInput::SetJoystickLayout(*player, "Default", layout), exists);
    const bool isOther = layout != std::string_view("Default");
    EXPECT_EQ(jumps("Y"), isOther);
    EXPECT_EQ(jumps("A"), !isOther);
    // The keyboard has to jump under either layout, since just the joystick's maps are exchanged.
    Tap(KeyCode::Space);
    EXPECT_TRUE(player->GetButton("Jump"));
    InputEvents::Release(KeyCode::Space);
    world.Step();
  }
}

/// One folder for several games in a row.
class InputBindingStoreTest : public testing::Test {
 protected:
  InputBindingStoreTest() { Application::SetPersistentDataPath(folder_); }
  ~InputBindingStoreTest() override {
    Application::SetPersistentDataPath("");
    std::filesystem::remove_all(folder_);
  }

  /// The keys that make the player jump in a new game, once that has done something.
  static std::string JumpKeys(void (*something)(InputDataStore&) = nullptr) {
    // A world for each call stands for a new start of the game. Between two calls, bindings can
    // pass through the folder.
    World world;
    world.Create<SaveFiles>();
    const auto store = world.Create<InputBindingStore>();
    if (something) something(*store);
    std::string keys;
    const int jump = InputKit::FindAction("Jump")->id;
    const auto map = InputKit::Player()->GetMap(ControllerKind::Keyboard);
    // A space follows each name, hence "J " and "Space " in the tests.
    for (const auto& binding : map->ElementMapsOf(jump)) keys += binding->elementName + " ";
    return keys;
  }

  // The process id keeps test processes that run side by side out of each other's folder.
  const std::string folder_ = testing::TempDir() + "bindings" + std::to_string(getpid());
};

TEST_F(InputBindingStoreTest, RemembersThePlayersOwnKeys) {
  JumpKeys([](InputDataStore& store) {
    const auto map = InputKit::Player()->GetMap(ControllerKind::Keyboard);
    const InputAction& jump = *InputKit::FindAction("Jump");
    // The old keys go first, or Space would be listed beside J.
    map->DeleteOf(jump.id);
    map->Add(jump, AxisRange::Full, {static_cast<int>(KeyCode::J)});
    store.Save();
  });
  EXPECT_EQ(JumpKeys(), "J ");
}

TEST_F(InputBindingStoreTest, SetsADamagedFileAside) {
  // The text breaks off in the middle of a name, as after a write that was cut short.
  const std::string saves = folder_ + "/saves/", damage = "{ \"player0/keyb";
  File::Write(saves + "bindings.json", damage);
  LogCapture log;
  EXPECT_EQ(JumpKeys([](InputDataStore& store) { store.Save(); }), "Space ");
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
  // The store has saved over its file by now. Exactly one file must still hold the damaged text,
  // so it was neither lost nor left in two places.
  int kept = 0;
  for (const auto& file : std::filesystem::directory_iterator(saves))
    kept += File::Read(file.path()) == damage;
  EXPECT_EQ(kept, 1);
}

}  // namespace
}  // namespace halvorn
