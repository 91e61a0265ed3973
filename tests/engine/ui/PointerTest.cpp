/*
 * Feeds made-up mouse input to a small canvas and compares, as text, which objects hear of it and
 * in what order. Point, Pass and Click queue input through InputEvents, and a world.Step then
 * deals with it, while each Diary adds its words to the shared log. Pass empties the log before
 * its step, so a string holds what that one step brought. Buttons and sliders are judged by their
 * states, clicks and values instead.
 */
#include <gmock/gmock.h>

#include "engine/World.h"
#include "engine/input/Input.h"
#include "engine/input/InputEvents.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Gui.h"
#include "engine/ui/Selectable.h"

namespace engine {
namespace {

std::string log;

/// Writes down what it is told.
class Diary : public Behaviour {
 protected:
  void OnPointerEnter(const PointerEventData&) override { Note("enter"); }
  void OnPointerExit(const PointerEventData&) override { Note("exit"); }
  void OnPointerDown(const PointerEventData&) override { Note("down"); }
  void OnPointerUp(const PointerEventData&) override { Note("up"); }
  void OnPointerClick(const PointerEventData&) override { Note("click"); }

 private:
  // Each entry ends in a comma and a blank, the last one too, which is why the expected strings
  // do.
  void Note(std::string_view what) { log += Text(Name(), " ", what, ", "); }

  TYPE(Diary, Behaviour)
};
DESCRIBE(Diary)

/// Remembers its states.
class Key : public Button {
 public:
  std::vector<SelectionState> states;
  void ApplyState(SelectionState state, bool instant) override {
    Button::ApplyState(state, instant);
    states.push_back(state);
  }
  void Count() { ++clicks; }
  int clicks = 0;

  TYPE(Key, Button)
};
DESCRIBE(Key)

/// Covers the left half of the screen.
class Lid : public Behaviour {
 protected:
  // It ends at x 640, the middle from which Point counts: Point(-100) is at 540 and beneath it,
  // Point(100) at 740 and beside it.
  void OnGUI() override { GUI::Box({0, 0, 640, 720}); }
  TYPE(Lid, Behaviour)
};
DESCRIBE(Lid)

class PointerTest : public testing::Test {
 protected:
  PointerTest() {
    // The log outlives each fixture, so what an earlier test wrote has to go.
    log.clear();
    canvas = GameObject::Create("Canvas");
    canvas->AddComponent<RectTransform>();
    canvas->AddComponent<Canvas>();
    panel = Add("panel", canvas, {400, 400});
    // Seen from the middle, left spans x from -150 to -50 and right from 50 to 150, both y from
    // -50 to 50, and the panel reaches 200 to each side.
    Add("left", panel, {100, 100}, {-100, 0});
    Add("right", panel, {100, 100}, {100, 0});
    world.Step();
  }

  static Ref<GameObject> Add(std::string name, Ref<GameObject> parent, Vector2 size,
                             Vector2 position = {}) {
    Ref<GameObject> object = GameObject::Create(std::move(name), parent->transform);
    auto rectangle = object->AddComponent<RectTransform>();
    rectangle->SetSizeDelta(size);
    rectangle->SetAnchoredPosition(position);
    object->AddComponent<Image>();
    object->AddComponent<Diary>();
    return object;
  }
  /// Moves the pointer, from the middle of the screen, and tells what follows.
  std::string Point(float x, float y = 0) {
    InputEvents::PointMouse({640 + x, 360 + y});
    return Pass();
  }
  std::string Pass() {
    log.clear();
    world.Step();
    return log;
  }
  /// Tells what follows once the button is up again.
  std::string Click(KeyCode button = KeyCode::Mouse0) {
    InputEvents::Press(button);
    // What the press brings is wiped out by the next Pass, so a click on left reads "left up, left
    // click, " without its "left down".
    Pass();
    InputEvents::Release(button);
    return Pass();
  }
  Ref<Key> AddKey() {
    const auto key = Add("key", canvas, {50, 50}, {300, 0})->AddComponent<Key>();
    key->onClick.AddListener(Bind<&Key::Count>(key));
    return key;
  }

  World world;
  Ref<GameObject> canvas, panel;
};

TEST_F(PointerTest, EnterAndExitGoToAllObjectsFromTheTopmostUp) {
  EXPECT_EQ(Point(-100), "left enter, panel enter, ");
  EXPECT_EQ(Point(100), "left exit, right enter, ");
  // At y 150 it is above right, which ends at 50, but still on the panel, so the panel hears
  // nothing.
  EXPECT_EQ(Point(100, 150), "right exit, ");
  EXPECT_EQ(Point(500), "panel exit, ");

  Point(-100);
  Object::Destroy(panel->transform->Children()[0]->gameObject);
  Pass();
  EXPECT_EQ(Pass(), "");  // it was over the panel all the time
  EXPECT_EQ(Point(500), "panel exit, ");
}

/// On a slow computer a frame holds the click and much of his way to the next one.
TEST_F(PointerTest, AClickCountsWhereThePointerWasThen) {
  Point(-100);
  InputEvents::Press(KeyCode::Mouse0);
  InputEvents::Release(KeyCode::Mouse0);
  // All three inputs fall into one step. The button's events still go to left, and the step after
  // it tells of the move.
  EXPECT_EQ(Point(100), "left down, left up, left click, ");
  EXPECT_EQ(Pass(), "left exit, right enter, ");
}

TEST_F(PointerTest, AClickNeedsTheButtonToComeUpWhereItWentDown) {
  Point(-100);
  InputEvents::Press(KeyCode::Mouse0);
  EXPECT_EQ(Pass(), "left down, ");
  InputEvents::Release(KeyCode::Mouse0);
  EXPECT_EQ(Pass(), "left up, left click, ");

  InputEvents::Press(KeyCode::Mouse0);
  Pass();
  // The move's own exit and enter are dropped here. What matters is that left, which took the
  // press, also hears the release, while right gets neither up nor click.
  Point(100);
  InputEvents::Release(KeyCode::Mouse0);
  EXPECT_EQ(Pass(), "left up, ");
}

TEST_F(PointerTest, ADoubleClickIsMeantForWhatWasThereAtFirst) {
  Point(-100);
  EXPECT_EQ(Click(), "left up, left click, ");
  EXPECT_EQ(Click(), "left up, left click, ");

  Add("next", panel, {300, 100});
  world.Run(0.3f);
  Point(-98);  // the hand slips
  // Two units from the earlier clicks and 0.3 seconds later, a click is still meant for left,
  // which next now covers, so nobody gets it. After another 0.2 seconds it counts as a new one.
  EXPECT_EQ(Click(), "");
  world.Run(0.2f);
  EXPECT_EQ(Click(), "next up, next click, ");
  Add("last", panel, {300, 100});
  Point(0);
  EXPECT_EQ(Click(), "last up, last click, ") << "he has moved to it";
  Object::DestroyImmediate(panel->transform->Find("last")->gameObject);
  EXPECT_EQ(Click(), "") << "as when another scene has come";
}

TEST_F(PointerTest, TwoQuickClicksLeadBackTwice) {
  // Both lie on the same spot, sounds on top. Sharing a series lets the second click go to root at
  // once, where next in the test above had to wait.
  for (const char* page : {"root", "sounds"})
    Add(page, panel, {300, 100})->AddComponent<Button>()->series = "Back";
  Point(0);
  EXPECT_EQ(Click(), "sounds up, sounds click, ");
  panel->transform->Find("sounds")->gameObject->SetActive(false);
  EXPECT_EQ(Click(), "root up, root click, ");
}

TEST_F(PointerTest, GroupsAndALockedCursorKeepThePointerAway) {
  auto group = panel->AddComponent<CanvasGroup>();
  group->blocksRaycasts = false;
  EXPECT_EQ(Point(-100), "");
  group->blocksRaycasts = true;
  EXPECT_EQ(Pass(), "") << "what comes up under a resting pointer isn't meant";
  EXPECT_EQ(Point(-101), "left enter, panel enter, ");
  panel->AddComponent<Canvas>()->SetEnabled(false);  // hides it
  EXPECT_EQ(Pass(), "left exit, panel exit, ");
  panel->GetComponent<Canvas>()->SetEnabled(true);
  Point(-100);
  Cursor::SetLocked(true);
  EXPECT_EQ(Pass(), "left exit, panel exit, ");
}

TEST_F(PointerTest, AClickOnWhatIsDrawnByHandIsMeantForThatAlone) {
  world.Create<Lid>();
  Point(-100);
  // The box takes the pointer a step after it came, so Point still entered and this step leaves.
  EXPECT_EQ(Pass(), "left exit, panel exit, ");
  InputEvents::Press(KeyCode::Mouse0);
  EXPECT_EQ(Pass(), "");
  InputEvents::Release(KeyCode::Mouse0);
  EXPECT_EQ(Pass(), "");
  // Beyond the box, right is entered with the second move, not with this one.
  Point(100);
  EXPECT_EQ(Point(101), "right enter, panel enter, ");
}

TEST_F(PointerTest, ButtonsShowTheirStateAndObeyTheirGroup) {
  using enum SelectionState;
  const auto key = AddKey();
  auto group = canvas->AddComponent<CanvasGroup>();

  Point(300);
  // The first round leads from Normal to Highlighted by Point, to Pressed and back by Click, and
  // to Disabled by the group. The second clicks a disabled button, and adds neither a click nor a
  // state.
  for (int click = 0; click < 2; ++click) {
    Click();
    group->interactable = false;
    Pass();
  }
  EXPECT_EQ(key->clicks, 1);
  EXPECT_THAT(key->states,
              testing::ElementsAre(Normal, Highlighted, Pressed, Highlighted, Disabled));

  group->interactable = true;
  EventSystem::SetSelected(key->gameObject);
  EXPECT_EQ(key->states.back(), Selected);
  EventSystem::Submit();
  EXPECT_EQ(key->clicks, 2);
}

TEST_F(PointerTest, OnlyTheLeftButtonUsesThings) {
  const auto key = AddKey();
  auto slider = Add("slider", canvas, {50, 50}, {-300, 0})->AddComponent<Slider>();

  for (const KeyCode button : {KeyCode::Mouse2, KeyCode::Mouse1, KeyCode::Mouse0}) {
    // Checked before each button's turn, so these cover Mouse2 and Mouse1; Mouse0 comes last and
    // is judged after the loop.
    EXPECT_EQ(key->clicks, 0);
    EXPECT_EQ(slider->Value(), 0);
    for (const float x : {300, -300}) {
      Point(x);
      Click(button);
    }
  }
  EXPECT_EQ(key->clicks, 1);
  EXPECT_FLOAT_EQ(slider->Value(), 0.5f);
}

TEST_F(PointerTest, ComesToAChosenElementWithoutMoving) {
  const auto key = AddKey();
  // Nothing below calls Pass, which would empty it.
  log.clear();
  EventSystem::SendEnter(key->gameObject);
  EXPECT_EQ(key->CurrentState(), SelectionState::Highlighted);
  EventSystem::SendClick(key->gameObject);
  EventSystem::SendExit(key->gameObject);
  EXPECT_EQ(key->CurrentState(), SelectionState::Normal);
  EXPECT_EQ(key->clicks, 1);
  EXPECT_EQ(log, "key enter, key click, key exit, ");
}

TEST_F(PointerTest, SlidersFollowTheirValue) {
  auto slider = Add("slider", canvas, {200, 20}, {0, 300})->AddComponent<Slider>();
  auto fill = Add("fill", slider->gameObject, {0, 0})->GetComponent<RectTransform>();
  fill->SetAnchorMin({0, 0});
  slider->fillRect = fill;
  slider->SetValue(0.25f);
  EXPECT_FLOAT_EQ(fill->Width(), 50);
  slider->SetValue(7);
  EXPECT_FLOAT_EQ(slider->Value(), 1);
}

TEST_F(PointerTest, SlidersKeepItWhileTheyAreDragged) {
  auto slider = Add("slider", canvas, {200, 20}, {0, 300})->AddComponent<Slider>();
  Point(0, 300);
  InputEvents::Press(KeyCode::Mouse0);
  Pass();
  EXPECT_EQ(Point(50, 0), "") << "others lie there";
  // The slider spans x from -100 to 100, so 50 is (50 + 100) / 200 of the way, though y has left
  // it.
  EXPECT_FLOAT_EQ(slider->Value(), 0.75f);
  InputEvents::Release(KeyCode::Mouse0);
  Pass();
  EXPECT_EQ(Point(60, 0), "slider exit, right enter, panel enter, ");

  // Until the page closes.
  Point(0, 300);
  InputEvents::Press(KeyCode::Mouse0);
  Pass();
  // It no longer takes the pointer, so the drag ends: the value stays at the 0.5 of the press,
  // where x 50 would have made it 0.75.
  slider->gameObject->AddComponent<CanvasGroup>()->blocksRaycasts = false;
  Point(50, 300);
  EXPECT_FLOAT_EQ(slider->Value(), 0.5f);
}

}  // namespace
}  // namespace engine
