#pragma once

#include <array>
#include <vector>

#include "halvorn/Engine.h"
#include "tests/playtest/Onlooker.h"

namespace halvorn {

/// Counts how often the whole picture flashes. Some people get seizures when a quarter of it or
/// more grows brighter and darker again more than three times within a second.
class Flashes {
 public:
  Flashes();  ///< opens a small screen to look at
  ~Flashes();

  void Watch();  ///< after each frame
  /// How often it did so too fast, and the most flashes in a second.
  Onlooker::Leap Worst() const { return worst_; }

 private:
  /// How bright a place of the picture has been since it turned brighter or darker.
  struct Place {
    float low = 0, high = 0;
    bool rises = false;
  };
  bool Turn(Place& place, float light) const;

  std::vector<Place> places_;
  std::array<float, 4> risen_{}, fallen_{};  ///< parts of the picture, in the last frames
  bool rises_ = false;
  std::vector<float> turns_;  ///< real times within the last second
  Onlooker::Leap worst_;
};

}  // namespace halvorn
