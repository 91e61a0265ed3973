#pragma once

#include <string_view>

#include "engine/base/Color.h"
#include "engine/base/Matrix4x4.h"
#include "engine/base/Shapes.h"
#include "engine/ui/Label.h"

namespace engine {

class Texture;

struct GUIStyle {
  float fontSize = 14;  ///< pixels
  Color textColor = Color::White;
  bool bold = false;
  bool wordWrap = false;
  TextAnchor alignment = TextAnchor::UpperLeft;
  bool showsEnd = false;  ///< only its last lines where there is no room for all, as one writes
};

/// Drawing over everything, from OnGUI. Rectangles are pixels from the upper left, y downwards.
struct GUI {
  // They hold for all that is drawn after them in a frame: restore what you change.
  static inline Color color;
  static inline Matrix4x4 matrix;
  static inline bool isBehind = false;  ///< of all canvases, instead of before them
  /// While a curtain hangs before the picture, all that is drawn here stands behind the canvases.
  static inline bool isCurtained = false;

  /// Negative widths and heights mirror the texture about that edge.
  static void DrawTexture(Rect place, Ref<Texture> texture);
  static void Box(Rect place, std::string_view text = {});
  static void Label(Rect place, std::string_view text, const GUIStyle& style = {});
  static void DrawLine(Vector2 from, Vector2 to, float width = 1);
  /// The largest ellipse in that place, or only a rim of that width along it.
  static void DrawEllipse(Rect place, float rim = 0);
  /// Whether the pointer is over a box, a button or a slider, as the last frame drew them: a click
  /// there is meant for them alone.
  static bool HasPointer();
  /// True in the frame in which it is clicked.
  static bool Button(Rect place, std::string_view text, float fontSize = 14);
  /// The new value, while it is dragged. Whole numbers go by whole steps, by keys at least one.
  static float Slider(Rect place, float value, float low, float high, bool isWhole = false);
  /// The new state.
  static bool Toggle(Rect place, bool on, std::string_view text);

  // For who has no mouse at hand: one of all buttons, sliders and toggles is framed.
  static bool HasChoice();  ///< whether there is more than one, as the last frame drew them
  static bool HasChosen();
  static bool ChooseNext();  ///< false if it begins anew
  static void ChooseNone();
  /// As a click; a slider goes on by a tenth, and begins anew at its end.
  static void PressChosen();

  /// Turns what is drawn from here on about a point, clockwise.
  static void RotateAroundPivot(float degrees, Vector2 pivot);
};

/// While it lives, GUI draws and takes clicks as if the window were so high.
class GUIHeight {
 public:
  explicit GUIHeight(float height);
  GUIHeight(const GUIHeight&) = delete;
  ~GUIHeight() { GUI::matrix = before_; }
  float Width() const { return width_; }  ///< of the window, then

 private:
  Matrix4x4 before_ = GUI::matrix;
  float width_;
};

}  // namespace engine
