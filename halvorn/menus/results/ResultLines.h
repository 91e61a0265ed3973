#pragma once

#include <vector>

#include "halvorn/menus/results/TimedPopupPanel.h"

namespace halvorn {

/// The part of a result that reveals its lines one after the other. A press of the button shows all
/// that are left, the next one goes on.
class ResultLines : public IPanelOwner {
 public:
  void Next() override;

 protected:
  /// All wait to be filled, and to be revealed soon.
  void BeginLines(const std::vector<Ref<TimedPopupPanel>>& lines);
  /// Lets a frame pass; true when he goes on.
  bool Advance(bool canBeSkipped = false);
  bool IsWhole() const { return isWhole_; }  ///< all are revealed

 private:
  std::vector<Ref<TimedPopupPanel>> lines_;
  bool isWhole_ = false;
  int index_ = -1;       ///< of the line that is being revealed; below 0 before the first
  float readyTime_ = 0;  ///< game time; no press counts before
};

}  // namespace halvorn
