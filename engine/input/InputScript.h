#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/input/KeyCode.h"

namespace engine {

/// Timed inputs, so that a game can be played without a person. One a line, in seconds since the
/// script began:
///
///   # through the door and fire
///   0.5  hold W 2            a key or an action, for so many seconds; also LeftArrow, Mouse0
///   1    press Jump          until released
///   1.2  release Jump
///   1.5  axis MoveX -0.5     an action, until set anew
///   2    mouse 120 -40       moves by pixels, y up
///   2.5  point 640 360       pixels from the lower left corner
///   3    wheel -1
///
/// While a script plays, real hands are ignored.
class InputScript {
 public:
  /// Throws std::runtime_error that names the file and the line.
  static InputScript Parse(std::string_view text, std::string_view file = "script");
  static InputScript Load(const std::string& path);

  void Play() const;
  static bool IsPlaying();  ///< false once the last input is given

  /// Part of the frame.
  static void Advance();

 private:
  enum class Verb { Press, Release, Hold, Axis, Mouse, Point, Wheel };
  struct Step {
    float time = 0;
    Verb verb = Verb::Press;
    KeyCode key = KeyCode::None;  ///< or else:
    std::string action;
    float x = 0, y = 0;

    void Do() const;
  };
  static Step ParseStep(std::string_view line);

  std::vector<Step> steps_;  ///< by time

  struct Running;
  static Running& Current();
};

}  // namespace engine
