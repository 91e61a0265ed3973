/*
 * Draws canvases and GUI calls into an offscreen picture of 100 by 50 and checks single pixels,
 * clicks and drags. The fixture opens the screen and adds elements; a step of the world draws a
 * frame, which At then reads. Pixels, canvas places and the mouse count from the lower left but
 * GUI calls from the upper left, hence the kHeight - y in the tests. Input given through
 * InputEvents takes effect with the next step.
 */
#include <gmock/gmock.h>

#include "engine/World.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/input/Input.h"
#include "engine/input/InputEvents.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Gui.h"

namespace engine {

namespace {

constexpr int kWidth = 100, kHeight = 50;

/// Draws in the right half, below the upper edge.
class Marker : public Behaviour {
 public:
  int calls = 0;

 protected:
  void OnGUI() override {
    ++calls;
    GUI::color = Color::Cyan;
    GUI::DrawTexture({100, 0, -10, 5}, {});  // mirrored about its edge: from 90 to 100
    // Applies to what is drawn from here on, so the first rectangle stays as it is. With y
    // pointing down, a clockwise quarter turn takes 10 downwards to 10 leftwards.
    GUI::RotateAroundPivot(90, {70, 0});
    GUI::DrawTexture({70, 0, 4, 10}, {});  // turned clockwise: 60 to 70, 0 to 4
  }
  TYPE(Marker, Behaviour)
};
DESCRIBE(Marker)

class PictureTest : public testing::Test {
 protected:
  // The members, the world among them, exist before this body runs, and the destructor closes the
  // screen before they go.
  PictureTest() {
    Screen::OpenOffscreen(kWidth, kHeight);
    canvas = GameObject::Create("Canvas");
    canvas->AddComponent<RectTransform>();
    canvas->AddComponent<Canvas>();
    // A black ground, so a pixel that nothing else covers has a known colour.
    Add<Image>(canvas, {0, 0, kWidth, kHeight})->color = Color::Black;
  }
  ~PictureTest() override { Screen::Close(); }

  /// `place` is in pixels from the parent's lower left corner.
  template <class T>
  Ref<T> Add(Ref<GameObject> parent, Rect place) {
    auto object = GameObject::Create("Element", parent->transform);
    auto rectangle = object->AddComponent<RectTransform>();
    // With anchors and pivot in the lower left corner, the anchored position is simply the
    // element's own corner.
    rectangle->SetAnchorMin({0, 0});
    rectangle->SetAnchorMax({0, 0});
    rectangle->SetPivot({0, 0});
    rectangle->SetSizeDelta(place.Size());
    rectangle->SetAnchoredPosition(place.Min());
    return object->AddComponent<T>();
  }
  // Rows are stored from the bottom up. It needs a step before it, and x and y within 100 by 50.
  Color32 At(int x, int y) { return Screen::ReadPixels()[y * kWidth + x]; }

  World world;
  Ref<GameObject> canvas;
};

TEST_F(PictureTest, CanvasesShowTheirElementsFromBackToFront) {
  auto red = Add<Image>(canvas, {10, 10, 20, 20});
  red->color = Color::Red;
  red->gameObject->AddComponent<RectMask>();
  // Lies at 20 to 40 in the picture, and the mask on red ends at 30.
  Add<Image>(red->gameObject, {10, 10, 20, 20})->color = Color::Blue;  // half of it is cut off

  auto faint = Add<Image>(canvas, {10, 10, 5, 5});
  // White at 0.2 over red leaves 255 * 0.2 = 51 for green and blue.
  faint->gameObject->AddComponent<CanvasGroup>()->SetAlpha(0.2f);

  auto fill = Add<Image>(canvas, {40, 10, 20, 10});
  // Fills from the right: a quarter of 20 leaves 55 to 60 white.
  fill->fillOrigin = 1;
  fill->SetFillAmount(0.25f);

  // 8 is half of 16, so the square becomes a disc around 48, 38. The middle of pixel 41, 31 is
  // about 9.2 away and stays black.
  Add<Image>(canvas, {40, 30, 16, 16})->cornerRadius = 8;

  auto block = Add<Label>(canvas, {70, 10, 20, 40});
  block->text = "\xe2\x96\x88";  // a full block
  block->fontSize = 20;
  block->color = Color::Green;
  world.Step();

  EXPECT_EQ(At(18, 18), Color32(255, 0, 0));
  EXPECT_EQ(At(25, 25), Color32(0, 0, 255));
  EXPECT_EQ(At(35, 25), Color32(0, 0, 0));
  EXPECT_EQ(At(12, 12), Color32(255, 51, 51));
  EXPECT_EQ(At(50, 15), Color32(0, 0, 0));
  EXPECT_EQ(At(58, 15), Color32(255, 255, 255));
  EXPECT_EQ(At(48, 38), Color32(255, 255, 255));
  EXPECT_EQ(At(41, 31), Color32(0, 0, 0));  // a disc has no corners
  EXPECT_EQ(At(75, 35), Color32(0, 255, 0));
}

TEST_F(PictureTest, AnEmptyBarIsNoHigherThanAFullOne) {
  auto bar = Add<Image>(canvas, {20, 20, 60, 8});
  bar->cornerRadius = 4;
  // Leaves 0.24 pixels of width but the full height from 20 to 28, so row 35 must stay black.
  bar->transform->SetLocalScale({0.004f, 1, 1});
  world.Step();

  EXPECT_EQ(At(20, 35), Color32(0, 0, 0));
}

TEST_F(PictureTest, AFaintHalfDiscHasOneShade) {
  // The middle of the disc lies on the lower edge of the picture, at 50, 0, and origin 1 keeps its
  // upper half, so that half is seen whole.
  auto disc = Add<Image>(canvas, {10, -40, 80, 80});
  disc->color = Color(1, 1, 1, 0.4f);
  disc->cornerRadius = 40;
  disc->fillMethod = Image::Vertical;
  disc->fillOrigin = 1;
  disc->SetFillAmount(0.5f);
  world.Step();

  int others = 0;
  // Looks at least 2 pixels inside the round edge, away from its smoothing. 0.4 over black is 102;
  // where two pieces overlapped it would be 163.
  for (int y = 2; y < 38; ++y)
    for (int x = 12; x < 88; ++x)
      others += std::hypot(x - 49.5f, y + 0.5f) < 38 && At(x, y) != Color32(102, 102, 102);
  EXPECT_EQ(others, 0);
}

TEST_F(PictureTest, CanvasesStandInTheWorldToo) {
  auto camera = world.Create<Camera>({0, 0, -1});  // sees one unit from top to bottom
  camera->orthographic = true;
  camera->orthographicSize = 0.5f;
  camera->useEnvironment = false;
  canvas->GetComponent<Canvas>()->renderMode = RenderMode::WorldSpace;
  canvas->transform->SetPosition({});
  // Makes the canvas 2 by 1 units, just what the camera sees in a picture of 100 by 50. One canvas
  // unit is still one pixel, so places count as before.
  canvas->transform->SetLocalScale(Vector3::One / kHeight);

  const auto plain = [](Color color) {
    Ref<Texture2D> texture = new Texture2D(1, 1);
    texture->SetPixel(0, 0, color);
    texture->Apply();
    return texture;
  };
  auto mask = Add<RectMask>(canvas, {10, 10, 20, 20});
  auto image = Add<RawImage>(mask->gameObject, {10, 10, 20, 20});
  image->texture = plain(Color::Red);
  world.Step();
  EXPECT_EQ(At(25, 25), Color32(255, 0, 0));
  EXPECT_EQ(At(35, 25), Color32(0, 0, 0));
  // Another texture on an element that was already drawn must show in the next frame.
  image->texture = plain(Color::Green);
  world.Step();
  EXPECT_EQ(At(25, 25), Color32(0, 255, 0));
}

TEST_F(PictureTest, OnGUIDrawsOverCanvasesFromTheUpperLeft) {
  world.Create<Marker>();
  world.Step();
  EXPECT_EQ(At(95, 48), Color32(0, 255, 255));
  EXPECT_EQ(At(85, 48), Color32(0, 0, 0));
  EXPECT_EQ(At(95, 40), Color32(0, 0, 0));
  EXPECT_EQ(At(65, 48), Color32(0, 255, 255));
  // Without the turn, the second rectangle would cover this pixel.
  EXPECT_EQ(At(72, 45), Color32(0, 0, 0));
}

/// Somebody who has much to say.
class Writer : public Behaviour {
 protected:
  void OnGUI() override {
    std::string text = "M";
    // Eleven lines of one letter and a last one of five, far more than 30 pixels can hold. Only
    // the last reaches beyond x = 25, so ink there tells which line is shown.
    for (int line = 2; line <= 12; ++line) text += line < 12 ? "\nM" : "\nMMMMM";
    GUI::Label({0, 10, kWidth, 30}, text, {.fontSize = 10, .showsEnd = true});
  }
  TYPE(Writer, Behaviour)
};
DESCRIBE(Writer)

TEST_F(PictureTest, ShowsTheEndOfWhatHasNoRoom) {
  world.Create<Writer>();
  world.Step();
  const auto isWritten = [&](int left, int right, int low, int high) {
    for (int x = left; x < right; ++x)
      for (int y = low; y < high; ++y)
        if (At(x, y) != Color32(0, 0, 0)) return true;
    return false;
  };
  EXPECT_TRUE(isWritten(25, kWidth, 10, 25)) << "its last line is the longest";
  EXPECT_FALSE(isWritten(25, kWidth, 25, 40));
  EXPECT_FALSE(isWritten(0, kWidth, 0, 8)) << "below its place";
  EXPECT_FALSE(isWritten(0, kWidth, 40, kHeight)) << "above it";
}

TEST(GUI, IsCalledWithoutAScreenToo) {
  World world;
  auto marker = world.Create<Marker>();
  world.Step();
  EXPECT_EQ(marker->calls, 1);
}

/// A page with a switch and a slider, before something that minds clicks, too. Written for a larger
/// window.
class Page : public Behaviour {
 public:
  bool isOn = false;
  float value = 0.5f;
  int clicksBeside = 0;

 protected:
  void Update() override { clicksBeside += Input::GetMouseButtonDown(0) && !GUI::HasPointer(); }
  void OnGUI() override {
    // Lays the page out for a height of 250, so five units are one pixel: the toggle covers 5 to
    // 45 across and 5 to 21 down, the slider 22 to 30 down.
    const GUIHeight sheet(5 * kHeight);
    GUI::Box({0, 0, 250, 200});
    isOn = GUI::Toggle({25, 25, 200, 80}, isOn, "Words");
    value = GUI::Slider({25, 110, 200, 40}, value, 0, 1);
  }
  TYPE(Page, Behaviour)
};
DESCRIBE(Page)

static void Drag(World& world, Vector2 from, Vector2 to) {
  InputEvents::PointMouse(from);
  world.Step();
  InputEvents::Press(KeyCode::Mouse0);
  world.Step();
  InputEvents::PointMouse(to);
  world.Step();
  InputEvents::Release(KeyCode::Mouse0);
  world.Step();
}

TEST_F(PictureTest, ClicksOnAPageAreMeantForItAlone) {
  const auto page = world.Create<Page>();
  const auto click = [&](Vector2 place) { Drag(world, place, place); };
  click({40, kHeight - 10});  // on the words
  EXPECT_TRUE(page->isOn);
  // On the page this is 200, 175: below the slider but still on the box, so the click must not
  // count as beside.
  click({40, kHeight - 35});  // beside them
  EXPECT_TRUE(page->isOn);
  EXPECT_EQ(page->clicksBeside, 0);
  // The press is at 400 units across, outside the box of 250, and counts as beside. The release
  // alone must not switch anything.
  Drag(world, {80, 10}, {40, kHeight - 10});  // let go over them
  EXPECT_TRUE(page->isOn);
  EXPECT_EQ(page->clicksBeside, 1);

  GUI::PressChosen();
  world.Step();
  EXPECT_TRUE(page->isOn) << "nothing is chosen";
  // Chooses the toggle, the first control that the page draws.
  GUI::ChooseNext();
  GUI::PressChosen();
  world.Step();
  EXPECT_FALSE(page->isOn);
  world.Step();
  EXPECT_FALSE(page->isOn) << "once for each press";
}

TEST_F(PictureTest, SlidersAreDraggedFromWhereTheyArePressed) {
  const auto page = world.Create<Page>();
  // 15 pixels are 75 units, so the slider stands at (75 - 25) / 200 = 0.25 there.
  const Vector2 slider{15, kHeight - 26}, beside{80, 10};
  Drag(world, beside, slider);
  EXPECT_EQ(page->value, 0.5f);
  // Once pressed, it follows the pointer outside its own place and stops at its ends: 80 pixels
  // are 400 units, beyond its right end at 225, which gives 1.
  Drag(world, slider, beside);
  EXPECT_EQ(page->value, 1);
  Drag(world, slider, {0, 10});
  EXPECT_EQ(page->value, 0);

  // The button is up again before the page is drawn, and the press must count all the same.
  InputEvents::PointMouse(slider);
  InputEvents::Press(KeyCode::Mouse0);
  InputEvents::Release(KeyCode::Mouse0);
  world.Step();
  EXPECT_EQ(page->value, 0.25f) << "a click within one frame";
}

}  // namespace
}  // namespace engine
