/*
 * Draws shapes, texts and controls straight from OnGUI: a call builds its shapes in one shared
 * sheet, and Add takes them through the current matrix and colour into one of two batches. At the
 * first overlay of a frame DrawBehind resets that state, sends OnGUI round and draws the batch
 * that belongs behind the canvases; the other waits for the later overlay. Controls have no
 * identity but their order of drawing, and the choice by keys rests on that. Pointer hits and the
 * number of controls are gathered during OnGUI, so whoever asks between two passes gets the answer
 * of the last one.
 */
#include "engine/ui/Gui.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <utility>

#include "engine/graphics/Graphics.h"
#include "engine/graphics/Screen.h"
#include "engine/input/Input.h"
#include "engine/scene/Frame.h"
#include "engine/ui/Font.h"
#include "engine/ui/Sheet.h"
#include "engine/ui/TextLayout.h"

namespace engine {

namespace {

Batch behind, before;  ///< of the canvases
const Color kPanel{0.1f, 0.07f, 0.22f, 0.7f};
bool hasPointer = false;
// During OnGUI it is the number of the next control, afterwards their total, which ChooseNext and
// HasChosen compare with.
int controls = 0;  ///< drawn in this frame
bool hasChoice = false;
// None at -1. It is a place in the order of drawing, so a control that appears before the chosen
// one shifts the choice.
int chosen = -1;  ///< the number of one of them
bool isChosenPressed = false;
Vector2 pressedAt;  ///< pixels, as Input has them: each page may have a scale of its own

/// An empty one, with the memory of the last. Its space has y upwards and starts at the upper left
/// corner.
Sheet& Fresh() {
  // All callers share it, so a sheet has to go through Add before anything else here is drawn:
  // Label, for one, clears it again.
  static Sheet sheet;
  sheet.Clear();
  sheet.isUpright = false;
  return sheet;
}

void Add(Sheet& sheet) {
  for (Sheet::Patch& patch : sheet.patches) {
    for (DrawVertex& vertex : patch.vertices) {
      // The sheet's y is negated to get back to the downward y that the matrix works in, then
      // turned over against the window's height. In a window 600 high, with no matrix set, a top
      // edge at 10 is -10 in the sheet and ends at 590.
      const Vector3 place =
          GUI::matrix.MultiplyPoint({vertex.position.x, -vertex.position.y, vertex.position.z});
      vertex.position = {place.x, Screen::height() - place.y, 0};
      vertex.color = Color(vertex.color) * GUI::color;
    }
    (GUI::isBehind || GUI::isCurtained ? behind : before)
        .Add(patch.vertices, patch.indices, patch.texture);
  }
}

/// Where the pointer is or was, as rectangles have it.
Vector2 PointerPlace(Vector2 pointer = Input::mousePosition()) {
  // The way of Add backwards, so that hits stay right on turned or scaled rectangles. It needs a
  // matrix that can be inverted.
  return Vector2(GUI::matrix.Inverse().MultiplyPoint({pointer.x, Screen::height() - pointer.y, 0}));
}

// Asking has an effect: a hit is kept for HasPointer until the next pass. A locked cursor is over
// nothing.
bool IsOver(Rect place) {
  const bool isOver = !Cursor::IsLocked() && place.Contains(PointerPlace());
  hasPointer |= isOver;
  return isOver;
}

/// Begun and ended there: who lets go of what he held elsewhere means something else.
bool IsClicked(Rect place) {
  return IsOver(place) && Input::GetMouseButtonUp(0) && place.Contains(PointerPlace(pressedAt));
}

/// From a press there on, wherever the pointer goes.
bool IsDragged(Rect place) {
  const bool isHeld =
      !Cursor::IsLocked() && Input::GetMouseButton(0) && place.Contains(PointerPlace(pressedAt));
  // A held control keeps the pointer even when it has left the rectangle.
  hasPointer |= IsOver(place) || isHeld;
  return isHeld;
}

/// Asked once by each control, when it is drawn: whether it is used without the pointer.
bool IsPressedByKey(Rect place) {
  // The count goes up whether or not this one is chosen. A control that skipped the call in some
  // frame, or made it twice, would shift the numbers of all that follow.
  if (controls++ != chosen) return false;
  const Vector2 from(place.x, place.y), to = from + Vector2(place.width, place.height);
  GUI::DrawLine(from, {to.x, from.y}, 2);
  GUI::DrawLine({to.x, from.y}, to, 2);
  GUI::DrawLine(to, {from.x, to.y}, 2);
  GUI::DrawLine({from.x, to.y}, from, 2);
  return isChosenPressed;
}

// The lower edge becomes the origin: {10, 20, 100, 30} turns into {10, -50, 100, 30}, which
// reaches from -50 up to -20.
Rect Upwards(Rect place) { return {place.x, -place.y - place.height, place.width, place.height}; }

void Draw(const Batch& batch) {
  if (!batch.IsEmpty()) Graphics::Draw(batch);
}
void DrawBehind() {
  behind.Clear();
  before.Clear();
  GUI::color = Color::White;
  GUI::matrix = Matrix4x4::Identity;
  GUI::isBehind = false;
  hasPointer = false;
  // Has to come before OnGUI, where clicks and drags compare with this place. Using the mouse also
  // ends the choice by keys.
  if (Input::GetMouseButtonDown(0)) {
    pressedAt = Input::mousePosition();
    chosen = -1;
  }
  // Takes the total of the last pass and starts the count anew in one step.
  hasChoice = std::exchange(controls, 0) > 1;
  Frame::SendOnGUI();
  // A press by key lasts for one pass, or the control would fire in each frame.
  isChosenPressed = false;
  Draw(behind);
}
void DrawBefore() { Draw(before); }
AT_START(Graphics::OnOverlay(Graphics::kBehind, &DrawBehind));
AT_START(Graphics::OnOverlay(Graphics::kGui, &DrawBefore));
/// What OnGUI does beside drawing happens without a screen too.
AT_START(Frame::On(Frame::kDrawing, [] {
  // With a window the overlay already calls it, and OnGUI would be sent twice.
  if (!Screen::IsOpen()) DrawBehind();
}));

}  // namespace

void GUI::DrawTexture(Rect place, Ref<Texture> texture) {
  Sheet& sheet = Fresh();
  sheet.AddRect(Upwards(place), {0, 0, 1, 1}, Color::White, texture);
  Add(sheet);
}

void GUI::Box(Rect place, std::string_view text) {
  // Only for its effect: a box takes the pointer from what lies below.
  IsOver(place);
  Sheet& sheet = Fresh();
  sheet.AddRect(Upwards(place), {0, 0, 1, 1}, kPanel);
  Add(sheet);
  Label(place, text, {.alignment = TextAnchor::UpperCenter});
}

void GUI::Label(Rect place, std::string_view text, const GUIStyle& style) {
  if (text.empty() || !Screen::IsOpen()) return;
  const Ref<Font> font = Font::Default();
  TextLayout layout = LayOutText(text, *font, {.fontSize = style.fontSize, .bold = style.bold},
                                 style.wordWrap ? place.width : Mathf::kInfinity);
  // Ten lines with a height of 200 make 20 a line. A place 70 high has room for 3, so the first 7
  // go and the place moves up by 140, because the others keep their positions in the layout. At
  // least one line stays, however low the place is.
  if (style.showsEnd && layout.size.y > place.height) {
    const int lines = static_cast<int>(layout.lines.size());
    const float height = layout.size.y / static_cast<float>(lines);
    const int hidden = lines - Mathf::Max(static_cast<int>(place.height / height), 1);
    layout.lines.erase(layout.lines.begin(), layout.lines.begin() + hidden);
    place.y -= static_cast<float>(hidden) * height;
  }
  Sheet& sheet = Fresh();
  // Any matrix, even a mere shift, leaves this off.
  sheet.isUpright = matrix == Matrix4x4::Identity;
  sheet.AddText(layout, *font, Upwards(place), style.alignment, style.textColor);
  Add(sheet);
}

void GUI::DrawLine(Vector2 from, Vector2 to, float width) {
  Sheet& sheet = Fresh();
  sheet.AddLine(std::array{Vector2(from.x, -from.y), Vector2(to.x, -to.y)}, false, width,
                Color::White);
  Add(sheet);
}

void GUI::DrawEllipse(Rect place, float rim) {
  // As many corners as it takes to look round.
  const float size = std::max(std::abs(place.width), std::abs(place.height));
  std::array<Vector2, 128> all;
  // The number grows with the root of the size: 40 corners for 100 pixels, never fewer than 12,
  // and no more than the 128 that the array holds, reached at 1024.
  const std::span corners(all.data(), std::clamp(static_cast<int>(4 * std::sqrt(size)), 12, 128));
  for (std::size_t i = 0; i < corners.size(); ++i) {
    // Begins at the top centre and goes clockwise: a quarter of the way round, the sine is 1 and
    // the corner is at the right edge, half way down.
    const float angle = 2 * Mathf::kPi * static_cast<float>(i) / static_cast<float>(corners.size());
    corners[i] = {place.x + place.width / 2 * (1 + std::sin(angle)),
                  -place.y - place.height / 2 * (1 - std::cos(angle))};
  }
  Sheet& sheet = Fresh();
  if (rim > 0)
    sheet.AddLine(corners, true, rim, Color::White);
  else
    sheet.AddShape(corners, Color::White);
  Add(sheet);
}

bool GUI::HasPointer() { return hasPointer; }

bool GUI::HasChoice() { return hasChoice; }
// The choice may lie beyond the end when fewer controls were drawn than before.
bool GUI::HasChosen() { return chosen >= 0 && chosen < controls; }
bool GUI::ChooseNext() {
  // With three controls, 2 goes to 3, which isn't there, so it returns to 0 and tells of it. From
  // -1 the first one is next; without any controls it stays at -1.
  const bool isThere = ++chosen < controls;
  if (!isThere) chosen = controls > 0 ? 0 : -1;
  return isThere;
}
void GUI::ChooseNone() { chosen = -1; }
void GUI::PressChosen() { isChosenPressed = true; }

static void DrawButton(Rect place, bool isLit, std::string_view text, float fontSize) {
  Sheet& sheet = Fresh();
  sheet.AddRect(Upwards(place), {0, 0, 1, 1}, isLit ? Color(0.35f, 0.28f, 0.5f, 0.9f) : kPanel);
  Add(sheet);
  GUI::Label(place, text, {.fontSize = fontSize, .alignment = TextAnchor::MiddleCenter});
}

bool GUI::Button(Rect place, std::string_view text, float fontSize) {
  DrawButton(place, IsOver(place), text, fontSize);
  // The key is asked first because it has to count even when there is a click. The pointer was
  // already noted by IsOver above.
  return IsPressedByKey(place) || IsClicked(place);
}

float GUI::Slider(Rect place, float value, float low, float high, bool isWhole) {
  const float share = Mathf::InverseLerp(low, high, value);
  Sheet& sheet = Fresh();
  sheet.AddRect(Upwards(place), {0, 0, 1, 1}, kPanel);
  sheet.AddRect(Upwards({place.x, place.y, place.width * share, place.height}), {0, 0, 1, 1},
                Color(0.95f, 0.75f, 0.45f, 0.9f));
  Add(sheet);
  // A key goes to the next tenth: a share of 0.43 gives round(5.3) / 10 = 0.5. For whole numbers
  // that can be too little: from 1 in 0 to 3 it gives 1.2, rounded to 1, so the step is made at
  // least one and leads to 2.
  if (IsPressedByKey(place)) {
    if (share > 0.99f) return low;
    const float next = Mathf::Lerp(low, high, std::round(10 * share + 1) / 10);
    return isWhole ? Mathf::Max(std::round(next), value + 1) : next;
  }
  if (!IsDragged(place)) return value;
  // With a place from x = 10, 200 wide, a pointer at 60 is a quarter along: 2 in a range of 0 to
  // 8.
  const float at = Mathf::Lerp(low, high, (PointerPlace().x - place.x) / place.width);
  return isWhole ? std::round(at) : at;
}

bool GUI::Toggle(Rect place, bool on, std::string_view text) {
  const float side = Mathf::Min(place.height, 16.0f);
  // DrawButton only draws. Button would count as a control of its own and shift the numbers.
  DrawButton({place.x, place.y, side, side}, IsOver(place), on ? "x" : "", 14);
  Label({place.x + side + 4, place.y, place.width - side - 4, place.height}, text);
  return on != (IsPressedByKey(place) || IsClicked(place));  // its words, too
}

void GUI::RotateAroundPivot(float degrees, Vector2 pivot) {
  const Vector3 point(pivot);
  // Read from the right: the pivot goes to the origin, the turn is made, the pivot goes back, and
  // then what was set before applies.
  matrix = matrix * Matrix4x4::Translate(point) *
           Matrix4x4::Rotate(Quaternion::Euler({0, 0, degrees})) * Matrix4x4::Translate(-point);
}

// before_ has taken the old matrix by now, as members are set before the body runs. For a height
// of 720 in a window of 1920 by 1080 the scale is 1.5 and the width 1280. Nested ones have to end
// in reverse order, since each puts back what it found.
GUIHeight::GUIHeight(float height) : width_(height * Screen::width() / Screen::height()) {
  const float scale = Screen::height() / height;
  GUI::matrix = GUI::matrix * Matrix4x4::Scale({scale, scale, 1});
}

}  // namespace engine
