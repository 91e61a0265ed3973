/*
 * Feeds made-up device events into the engine and looks at what a player's actions, axes and
 * bindings make of them. InputEvents only queues a change; world.Step begins the frame in which it
 * shows, so the tests go in turns of event, step and question. The fixture gives InputKit a small
 * set of actions anew for each test. Later tests rebind actions through InputMapper, store them
 * through InputDataStore and replay input from an InputScript. The last ones check the settings
 * themselves, and the names of keys.
 */
#include "engine/input/Input.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/input/InputDataStore.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/input/InputMapper.h"
#include "engine/input/InputScript.h"
#include "engine/scene/Json.h"

namespace engine {
namespace {

using testing::ElementsAre;

class InputTest : public testing::Test {
 protected:
  // The world is a member, so it is already there when this body hands the settings to InputKit.
  // Tests count on the ids and on the order of the bindings below: Jump is 1, and Space comes
  // before J.
  InputTest() {
    InputSettings settings;
    ReadJsonText(R"({
      "actions": [
        { "id": 1, "name": "Jump" },
        { "id": 2, "name": "Fire" },
        { "id": 3, "name": "MoveX", "type": "Axis" },
        { "id": 4, "name": "LookX", "type": "Axis", "behaviour": "Look" }
      ],
      "behaviours": [{ "name": "Look", "mouseSensitivity": 0.5 }],
      "maps": [
        { "controller": "Keyboard",
          "bindings": { "Jump": ["Space", "J"], "MoveX+": ["D"], "MoveX-": ["A"] } },
        { "controller": "Mouse",
          "bindings": { "Fire": ["Left Mouse Button", "Mouse Wheel Up"], "LookX": ["Mouse X"] } },
        { "controller": "Joystick",
          "bindings": { "Jump": ["A"], "Fire": ["Right Trigger"], "MoveX": ["Left Stick X"] } }
      ]
    })",
                 settings);
    InputKit::Use(settings);
  }

  InputPlayer& Player() { return *InputKit::Player(); }
  // Joins the three answers in a fixed order, so one comparison also proves which of them are
  // false. Each word brings its own trailing space.
  std::string Edges(std::string_view action) {
    return std::string(Player().GetButtonDown(action) ? "down " : "") +
           (Player().GetButton(action) ? "held " : "") +
           (Player().GetButtonUp(action) ? "up " : "");
  }
  static void Move(Ref<Controller> joystick, std::string_view element, float value) {
    InputEvents::Set(joystick, InputElement::Find(ControllerKind::Joystick, element)->id, value);
  }
  // Keeps the order of the map, which matters where a test checks that a new key took the place of
  // an old one.
  std::vector<std::string> Bound(ControllerKind kind, int action) {
    std::vector<std::string> names;
    for (Ref<ElementMap> binding : Player().GetMap(kind)->ElementMapsOf(action))
      names.push_back(binding->elementName);
    return names;
  }

  World world;
};

TEST_F(InputTest, EdgesLastOneFrameWhateverItsLength) {
  // A delta of zero is among them because edges are counted in frames, not in seconds. Each round
  // ends with both keys up and no edge left, so the next starts afresh.
  for (const float delta : {0.f, 0.001f, 1 / 60.f, 0.3f}) {
    InputEvents::Press(KeyCode::Space);
    EXPECT_EQ(Edges("Jump"), "") << "before the frame begins";
    world.Step(delta);
    EXPECT_EQ(Edges("Jump"), "down held ");
    EXPECT_TRUE(Input::GetKeyDown(KeyCode::Space));
    InputEvents::Press(KeyCode::J);
    world.Step(delta);
    EXPECT_EQ(Edges("Jump"), "held ") << "a second key for the same action is no second press";
    // With both keys let go before the step, the action ends with a single "up".
    InputEvents::Release(KeyCode::Space);
    InputEvents::Release(KeyCode::J);
    world.Step(delta);
    EXPECT_EQ(Edges("Jump"), "up ");
    world.Step(delta);
    EXPECT_EQ(Edges("Jump"), "");
  }
}

TEST_F(InputTest, SeesTapsThatAreShorterThanAFrame) {
  // Both events arrive before the frame does. The press still gets a frame of its own, and the
  // release shows in the next one.
  InputEvents::Press(KeyCode::Mouse0);
  InputEvents::Release(KeyCode::Mouse0);
  world.Step();
  EXPECT_EQ(Edges("Fire"), "down held ");
  EXPECT_TRUE(Input::GetMouseButton(0));
  world.Step();
  EXPECT_EQ(Edges("Fire"), "up ");
  EXPECT_FALSE(Input::GetMouseButton(0));
  InputEvents::Press(KeyCode::A);
  InputEvents::Release(KeyCode::A);
  world.Step();
  EXPECT_EQ(Player().GetAxis("MoveX"), -1) << "as a step through a menu needs it";
  world.Step();
  EXPECT_EQ(Player().GetAxis("MoveX"), 0);
  // The second notch gives "down" again straight after the first, with no "up" between them; only
  // a frame without a notch ends the press.
  for (int notch = 0; notch < 2; ++notch) {
    InputEvents::TurnWheel(1);
    world.Step();
    EXPECT_EQ(Edges("Fire"), "down held ");
  }
  world.Step();
  EXPECT_EQ(Edges("Fire"), "up ");
}

TEST_F(InputTest, TellsLongPressesFromShortOnes) {
  // The two lengths lie on either side of the half second from which a press counts as long.
  for (const float length : {0.4f, 0.6f}) {
    const bool isLong = length > 0.5f;
    InputEvents::Press(KeyCode::Space);
    world.Run(length);
    EXPECT_EQ(Player().GetButtonTimedPress("Jump"), isLong);
    InputEvents::Release(KeyCode::Space);
    world.Step();
    // On release the question is how long the press had lasted, so the answer still differs here;
    // one frame later nothing of it remains.
    EXPECT_EQ(Player().GetButtonTimedPressUp("Jump"), isLong);
    world.Step();
    EXPECT_FALSE(Player().GetButtonTimedPress("Jump"));
  }
}

TEST_F(InputTest, MovesAxesFromKeysSticksAndMouse) {
  const Ref<Controller> joystick = InputKit::Connect(ControllerKind::Joystick, "Pad");
  InputEvents::Press(KeyCode::A);
  // Movements within one frame add up: 6 + 4 = 10 pixels, times the sensitivity of 0.5 gives 5.
  InputEvents::MoveMouse({6, 0});
  InputEvents::MoveMouse({4, 0});
  world.Step();
  EXPECT_EQ(Player().GetAxis("MoveX"), -1);
  EXPECT_EQ(Player().GetAxis("LookX"), 5) << "ten pixels at half a unit each";
  // The key and the mouse both acted in this frame; the mouse came later.
  EXPECT_EQ(Player().LastActiveController()->kind, ControllerKind::Mouse);

  InputEvents::Release(KeyCode::A);
  Move(joystick, "Left Stick X", 0.75f);
  Move(joystick, "Right Trigger", 0.4f);
  world.Step();
  EXPECT_EQ(Player().GetAxis("MoveX"), 0.75f);
  // The value of the frame before, when A still pulled the axis to -1.
  EXPECT_EQ(Player().GetAxisPrevious("MoveX"), -1);
  EXPECT_EQ(Player().GetAxis("LookX"), 0);
  EXPECT_EQ(Edges("Fire"), "") << "not pulled far enough";
  EXPECT_EQ(Player().LastActiveController(), joystick);
}

TEST_F(InputTest, WhoWalksWithAStickAndLooksWithTheMousePlaysWithWhatHePressedLast) {
  const Ref<Controller> joystick = InputKit::Connect(ControllerKind::Joystick, "Pad");
  Cursor::SetLocked(true);
  // Moves stick and mouse in each of 200 frames and collects who was last active. The stick
  // alternates between 0.9 and 0.95 so that its value really changes each time. A set with one
  // entry means that the answer never flickered.
  const auto lookAboutAndWalk = [&] {
    std::set<bool> usesJoystick;
    for (int frame = 0; frame < 200; ++frame) {
      Move(joystick, "Left Stick Y", frame % 2 ? 0.9f : 0.95f);
      InputEvents::MoveMouse({10, 0});
      world.Step();
      usesJoystick.insert(Player().LastActiveController() == joystick);
    }
    return usesJoystick;
  };
  // A pressed button settles the matter, and the mouse movement that follows doesn't take it back.
  Move(joystick, "A", 1);
  EXPECT_THAT(lookAboutAndWalk(), ElementsAre(true));
  for (const KeyCode pressed : {KeyCode::Mouse0, KeyCode::Space}) {
    InputEvents::Press(pressed);
    EXPECT_THAT(lookAboutAndWalk(), ElementsAre(false));
  }
  // After two seconds without any input, the stick alone is enough to take over again.
  world.Run(2);
  Move(joystick, "Left Stick Y", 1);
  world.Step();
  EXPECT_EQ(Player().LastActiveController(), joystick);
}

TEST_F(InputTest, ATremblingFingerPullsAHalfHeldTriggerOnce) {
  const Ref<Controller> joystick = InputKit::Connect(ControllerKind::Joystick, "Pad");
  std::string edges;
  // Pressing needs more than letting go: 0.48 does nothing at first, 0.51 presses, 0.48 and 0.45
  // then keep hold, 0.39 releases, and the last 0.45 is too little to press again.
  for (const float pull : {0.48f, 0.51f, 0.48f, 0.52f, 0.45f, 0.39f, 0.45f}) {
    Move(joystick, "Right Trigger", pull);
    world.Step();
    edges += Edges("Fire");
  }
  EXPECT_EQ(edges, "down held held held held up ");
}

TEST_F(InputTest, GoesOnWhenAControllerIsPulledOut) {
  // Notes whether the player still holds the controller while the event runs; "leaves " proves
  // that listeners are told before it is taken away.
  struct Listener : Tracked {
    void Leave(Controller& controller) {
      told = InputKit::Player()->Holds(&controller) ? "leaves " : "left ";
    }
    std::string told;
  } listener;
  const Ref<Controller> joystick = InputKit::Connect(ControllerKind::Joystick, "Pad");
  Move(joystick, "Left Stick X", 1);
  Move(joystick, "A", 1);
  joystick->SetVibration(0, 1, 5);
  world.Step();
  ASSERT_EQ(Edges("Jump"), "down held ");

  InputKit::ControllerPreDisconnect->Add(Bind<&Listener::Leave>(&listener));
  // The release and the disconnection fall between the same two steps. Jump must still get its
  // "up", or it would stay held with nobody there to let go.
  Move(joystick, "A", 0);
  InputKit::Disconnect(joystick);
  EXPECT_EQ(listener.told, "leaves ");
  world.Step();
  EXPECT_EQ(Edges("Jump"), "up ");
  EXPECT_EQ(Player().GetAxis("MoveX"), 0);
  EXPECT_FALSE(Player().LastActiveController());

  // A new controller has to reach the player without any further call.
  const Ref<Controller> again = InputKit::Connect(ControllerKind::Joystick, "Pad");
  Move(again, "A", 1);
  world.Step();
  EXPECT_EQ(Edges("Jump"), "down held ");
}

TEST_F(InputTest, NamesButtonsAsTheyArePrinted) {
  const auto jump = Player().GetMap(ControllerKind::Joystick)->ElementMapsOf(1).front();
  const auto fire = Player().GetMap(ControllerKind::Joystick)->ElementMapsOf(2).front();
  // With no joystick connected, the label falls back on the element's own name.
  EXPECT_EQ(jump->Label(), "A");
  InputKit::Connect(ControllerKind::Joystick, "Pad", ButtonPrint::SwappedLetters);
  const auto second = InputKit::Connect(ControllerKind::Joystick, "Pad", ButtonPrint::Shapes);
  // Two are connected now, and the first one decides the print until the second is used.
  EXPECT_EQ(jump->Label() + fire->Label(), "BZR");
  Move(second, "A", 1);
  world.Step();
  EXPECT_EQ(jump->Label() + fire->Label(), "CrossR2");
  // Only the label follows the controller; the binding keeps the name it is found by.
  EXPECT_EQ(jump->elementName, "A");
  const Controller newer(ControllerKind::Joystick, 0, "Pad", ButtonPrint::LettersAndView);
  EXPECT_EQ(newer.PrintOn(*InputElement::Find(ControllerKind::Joystick, "Start")), "Menu");
  const Controller newest(ControllerKind::Joystick, 0, "Pad", ButtonPrint::ShapesAndCreate);
  EXPECT_EQ(newest.PrintOn(*InputElement::Find(ControllerKind::Joystick, "Back")), "Create");
  EXPECT_EQ(newest.PrintOn(*InputElement::Find(ControllerKind::Joystick, "A")), "Cross");
}

TEST_F(InputTest, StopsVibratingInTime) {
  const Ref<Controller> joystick = InputKit::Connect(ControllerKind::Joystick, "Pad");
  // The third argument is a time in seconds: motor 0 runs at 0.2 and has stopped by 0.3. Motor 1
  // gets none and goes on until it is set to zero.
  Player().SetVibration(0, 0.5f, 0.25f);
  Player().SetVibration(1, 1);
  world.Run(0.2f);
  EXPECT_EQ(joystick->VibrationLevel(0), 0.5f);
  world.Run(0.1f);
  EXPECT_EQ(joystick->VibrationLevel(0), 0);
  EXPECT_EQ(joystick->VibrationLevel(1), 1);

  Player().SetVibration(0, 1, 0.25f);  // a blow, and a shot right after it
  // The weaker shot doesn't cut the blow short. At 0.2 seconds the stronger level 1 wins; at 0.3
  // the blow is over after its 0.25, and the shot's 0.3 is left until 0.35.
  Player().SetVibration(0, 0.3f, 0.35f);
  world.Run(0.2f);
  EXPECT_EQ(joystick->VibrationLevel(0), 1);
  world.Run(0.1f);
  EXPECT_EQ(joystick->VibrationLevel(0), 0.3f);
  // Zero takes effect at once, without a step.
  Player().SetVibration(1, 0);
  EXPECT_EQ(joystick->VibrationLevel(1), 0);
}

// Adds the handlers an InputMapper calls while it listens. A test sets the answer beforehand and
// reads afterwards what came of it.
struct RebindTest : InputTest, Tracked {
  void Answer(InputMapper::Conflict& conflict) { conflict.response = answer; }
  bool Allows(const InputMapper::Candidate& candidate) { return candidate.elementName != "F1"; }
  void TimedOut() { timedOut = true; }

  /// Asks for a new key for Jump in place of Space.
  void Listen(InputMapper& mapper) {
    const Ref<ControllerMap> map = Player().GetMap(ControllerKind::Keyboard);
    mapper.isElementAllowed = Bind<&RebindTest::Allows>(this);
    mapper.ConflictFound.Add(Bind<&RebindTest::Answer>(this));
    mapper.TimedOut.Add(Bind<&RebindTest::TimedOut>(this));
    // The last entry is the binding to be replaced, the first one of Jump; that is Space as long
    // as the default maps are loaded.
    mapper.Start({1, map, AxisRange::Positive, map->ElementMapsOf(1)[0]});
  }
  InputMapper::Conflict::Response answer = InputMapper::Conflict::Replace;
  bool timedOut = false;
};

TEST_F(RebindTest, BindsTheNextAllowedElementAndSolvesConflicts) {
  using Conflict = InputMapper::Conflict;
  // What the user answers, and what Jump (1) and MoveX (3) are bound to afterwards. The wanted key
  // A already belongs to MoveX-, hence the conflict: Cancel changes nothing, Add lets both have
  // it, Replace takes it from MoveX.
  struct Case {
    Conflict::Response answer;
    std::vector<std::string> jump, left;
  };
  for (const Case& expected :
       {Case{Conflict::Cancel, {"Space", "J"}, {"D", "A"}},
        Case{Conflict::Add, {"A", "J"}, {"D", "A"}}, Case{Conflict::Replace, {"A", "J"}, {"D"}}}) {
    // Undoes the round before, and has to come ahead of Listen, which picks its binding from the
    // map.
    Player().LoadDefaultMaps(ControllerKind::Keyboard);
    InputMapper mapper;
    answer = expected.answer;
    Listen(mapper);
    // F1 is turned down by Allows, and the mouse button has no place in a keyboard map.
    InputEvents::Press(KeyCode::F1);
    InputEvents::Press(KeyCode::Mouse0);
    world.Step();
    EXPECT_TRUE(mapper.IsListening()) << "neither is allowed";
    InputEvents::Press(KeyCode::A);
    world.Step();
    EXPECT_FALSE(mapper.IsListening());
    EXPECT_EQ(Bound(ControllerKind::Keyboard, 1), expected.jump);
    EXPECT_EQ(Bound(ControllerKind::Keyboard, 3), expected.left);
    // A key still held couldn't be pressed anew in the next round.
    for (const KeyCode key : {KeyCode::F1, KeyCode::Mouse0, KeyCode::A}) InputEvents::Release(key);
    world.Step();
  }
}

TEST_F(RebindTest, WaitsForAWholeAxisWhereOneIsWanted) {
  const Ref<Controller> joystick = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const Ref<ControllerMap> map = Player().GetMap(ControllerKind::Joystick);
  InputMapper mapper;
  // Without this, a button or trigger could take the place of the stick, though the action wants
  // both directions.
  mapper.allowButtonsOnFullAxis = false;
  mapper.Start({3, map, AxisRange::Full, map->ElementMapsOf(3)[0]});
  Move(joystick, "A", 1);
  Move(joystick, "Left Trigger", 1);
  world.Step();
  EXPECT_TRUE(mapper.IsListening()) << "they only go one way";
  Move(joystick, "Right Stick Y", -0.8f);
  world.Step();
  EXPECT_THAT(Bound(ControllerKind::Joystick, 3), ElementsAre("Right Stick Y"));
  // The stick stays at -0.8, yet the frame that binds it doesn't move the axis.
  EXPECT_FLOAT_EQ(Player().GetAxis("MoveX"), 0) << "from the next frame on";
  world.Step();
  EXPECT_FLOAT_EQ(Player().GetAxis("MoveX"), -0.8f);
}

TEST_F(RebindTest, GivesUpAfterItsTime) {
  InputMapper mapper;
  // One second: after 0.9 it still waits, after 1.1 it has given up and left the bindings alone.
  mapper.timeOut = 1;
  Listen(mapper);
  world.Run(0.9f);
  EXPECT_FALSE(timedOut);
  world.Run(0.2f);
  EXPECT_TRUE(timedOut);
  EXPECT_THAT(Bound(ControllerKind::Keyboard, 1), ElementsAre("Space", "J"));
}

// Storage in memory, which a test can also write to directly. Get throws for a key that isn't
// there, so HasKey has to be asked first.
struct Drawer : KeyValueStorage {
  std::map<std::string, std::string> entries;
  bool IsLoaded() const override { return true; }
  void Set(const std::string& key, const std::string& value) override { entries[key] = value; }
  std::string Get(const std::string& key) const override { return entries.at(key); }
  bool HasKey(const std::string& key) const override { return entries.count(key); }
  void Save() override {}
};

TEST_F(InputTest, StoresBindingsAndLeavesOutWhatMakesNoSense) {
  const auto drawer = std::make_shared<Drawer>();
  const auto store = world.Create<InputDataStore>();
  store->storage = drawer;
  // An action that was emptied on purpose must come back empty, not with its default keys.
  Player().GetMap(ControllerKind::Keyboard)->DeleteOf(1);
  store->Save();
  Player().LoadDefaultMaps(ControllerKind::Keyboard);
  store->Load();
  EXPECT_THAT(Bound(ControllerKind::Keyboard, 1), ElementsAre());
  EXPECT_THAT(Bound(ControllerKind::Keyboard, 3), ElementsAre("D", "A"));

  LogCapture log;
  // Four things are wrong in these two texts, one warning each: an unknown key, an unknown action,
  // a number for a list, and text that breaks off. What can be read, like K, is still used, and
  // the rest keeps its defaults.
  drawer->Set("player0/keyboard/Default/Default",
              R"({"Jump":["K","Lever"],"Fly":["F"],"MoveX+":7})");
  drawer->Set("player0/mouse/Default/Default", R"({"Fire":)");
  store->Load();
  EXPECT_THAT(Bound(ControllerKind::Keyboard, 1), ElementsAre("K"));
  EXPECT_THAT(Bound(ControllerKind::Keyboard, 3), ElementsAre("D", "A")) << "new since then";
  EXPECT_THAT(Bound(ControllerKind::Mouse, 2), ElementsAre("Left Mouse Button", "Mouse Wheel Up"));
  EXPECT_EQ(log.Count(LogLevel::Warning), 4);

  // No name here is known, so Jump gets its default keys back instead of none.
  drawer->Set("player0/keyboard/Default/Default", R"({"Jump":["Lever","Spcae"]})");
  store->Load();
  EXPECT_THAT(Bound(ControllerKind::Keyboard, 1), ElementsAre("Space", "J")) << "or he couldn't";
}

TEST_F(InputTest, PlaysAScriptTheSameEachTime) {
  const InputScript script = InputScript::Parse(R"(
    0.1  hold D 0.2      # to the right
    0.25 press Jump
    0.3  release Jump
    0.3  mouse 20 -5
    0.3  point 12 34
    0.35 hold Left Mouse Button 0.01
  )");
  std::string first;
  for (int run = 0; run < 2; ++run) {
    std::string told;
    script.Play();
    for (int frame = 0; frame < 10; ++frame) {
      // Frame n reaches (n + 1) * 0.05 seconds. D, held from 0.1 for 0.2, thus shows in frames 1
      // to 4, and Jump goes down in frame 4 at 0.25. In frame 5 the 20 pixels become 10.
      world.Step(0.05f);
      told += Text(frame, ":", Player().GetAxis("MoveX"), " ", Player().GetAxis("LookX"), " ",
                   Edges("Jump"), Edges("Fire"), "\n");
    }
    EXPECT_FALSE(InputScript::IsPlaying());
    if (run == 0) first = told;
    // The second run starts in the same world, so anything left over from the first would show
    // here.
    EXPECT_EQ(told, first);
  }
  EXPECT_EQ(first,
            "0:0 0 \n1:1 0 \n2:1 0 \n3:1 0 \n4:1 0 down held \n5:0 10 up \n6:0 0 down held \n"
            "7:0 0 up \n8:0 0 \n9:0 0 \n");
  EXPECT_EQ(Input::mousePosition(), Vector2(12, 34));
}

TEST_F(InputTest, TakesKeysInAScriptAsCodeCallsThem) {
  // These are names of KeyCode values, unlike "Left Mouse Button", which is an element's name.
  // Parsing alone must accept them.
  EXPECT_NO_THROW(InputScript::Parse("0 hold RightArrow 1\n0 press Mouse0"));
}

TEST_F(InputTest, TellsWhereAScriptIsWrong) {
  for (const char* line : {"x press Jump", "1 jump", "1 press Fly", "1 hold Jump", "1 axis Space 1",
                           "1 mouse 3", "1 wheel 1 2", "1"}) {
    try {
      InputScript::Parse(Text("0 press Jump\n\n", line), "walk.txt");
      ADD_FAILURE() << line;
    } catch (const std::runtime_error& error) {
      EXPECT_TRUE(std::string_view(error.what()).starts_with("walk.txt:3: ")) << error.what();
    }
  }
}

/// Else the view would whirl, or a row of the controls page bind something else.
TEST(Input, TellsWhatIsWrongInItsSettings) {
  World world;
  InputSettings settings;
  ReadJsonText(R"({
    "actions": [{ "id": 1, "name": "Jump" }, { "id": 1, "name": "Fire" },
                { "id": 2, "name": "LookX", "type": "Axis", "behaviour": "Loook" }],
    "behaviours": [{ "name": "Look" }],
    "maps": [{ "bindings": { "Jump": ["Spcae"], "Fier": ["F"] } }]
  })",
               settings);
  // Has to stand before Use, whose complaints it collects.
  LogCapture log;
  InputKit::Use(settings);
  std::string told;
  for (const LogLine& line : log.Lines()) told += line.text + '\n';
  // The shared id must be told with both names, and each misspelling with the name that comes
  // closest.
  for (const char* word : {"Jump and Fire", "\"Look\"?", "\"Space\"?", "\"Fire\"?"})
    EXPECT_THAT(told, testing::HasSubstr(word));
}

TEST(Input, CanBindEveryKey) {
  for (const EnumName& key : EnumNames(typeid(KeyCode))) {
    const InputElement element{static_cast<int>(key.value)};
    // A name on either device is enough; only the value 0 may go without.
    EXPECT_TRUE(key.value == 0 || !element.Name(ControllerKind::Keyboard).empty() ||
                !element.Name(ControllerKind::Mouse).empty())
        << key.name;
  }
}

TEST(Input, KnowsEverythingThatTheGameBinds) {
  World world;
  LogCapture log;
  std::set<int> ids;
  for (const InputAction& action : InputKit::Actions()) ids.insert(action.id);
  // A set drops duplicates, so equal sizes mean that no two actions share an id. The next check
  // keeps an empty list from passing.
  EXPECT_EQ(ids.size(), InputKit::Actions().size());
  EXPECT_GT(ids.size(), 20u);
  // The first line is looked up only if the check fails, so an empty log is no trouble.
  EXPECT_TRUE(log.Lines().empty()) << log.Lines()[0].text;
}

}  // namespace
}  // namespace engine
