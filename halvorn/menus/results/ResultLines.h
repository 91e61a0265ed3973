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
  bool isBegun_ = false, isWhole_ = false;
  int index_ = 0;        ///< of the line that is being revealed
  float readyTime_ = 0;  ///< game time; no press counts before
};

}  // namespace halvorn
