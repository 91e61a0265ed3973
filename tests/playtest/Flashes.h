#pragma once

#include <array>
#include <string>
#include <vector>

#include "halvorn/Engine.h"
#include "tests/playtest/Onlooker.h"

namespace halvorn {

/// Counts how often the picture flashes. Some people get seizures when a quarter of what they look
/// at grows brighter and darker again more than three times within a second, or red as often. They
/// may look at the whole picture or, near by or on a large screen, at a ninth of it.
class Flashes {
 public:
  Flashes();  ///< opens a small screen to look at
  ~Flashes();

  void Watch();  ///< after each frame
  /// What flashed too often, and the most flashes in a second.
  std::vector<Onlooker::Leap> Leaps() const;

 private:
  enum Kind { kLight, kRed, kKinds };
  /// How bright or red a place of the picture has been since it turned the other way.
  struct Place {
    float low = 0, high = 0;
    bool rises = false;
  };
  /// Part of the picture that somebody may look at.
  struct Field {
    Field(int left, int bottom, int right, int top, Kind kind)
        : left(left), bottom(bottom), right(right), top(top), kind(kind) {}
    bool IsWhole() const;
    int left, bottom, right, top;  ///< pixels
    Kind kind;
    std::array<float, 4> risen{}, fallen{};  ///< parts of it, in the last frames
    bool rises = false;
    std::vector<float> turns;  ///< real times within the last second
    float most = 0;            ///< flashes in a second
    std::string where;
    int times = 0;  ///< beyond the limit
  };

  static int Turn(Place& place, Kind kind, float value);
  void WatchField(Field& field);

  std::array<std::vector<Place>, kKinds> places_;
  std::array<std::vector<int>, kKinds> turned_;  ///< in this frame: up 1, down -1
  std::vector<Field> fields_;
  Vector3 look_;
};

}  // namespace halvorn
