#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/menus/results/TimedPopupPanel.h"

namespace halvorn {

struct RunRecord;

/// Sums up a run whose segment is complete, line by line.
class TimedEventPage : public SingletonBehaviour<TimedEventPage>, public IPanelOwner {
 public:
  Ref<Label> titleText;
  std::vector<Ref<TimedPopupPanel>> panels;  ///< in their order, the next ones among them
  Ref<TimedPopupPanel> timePanel, currencyPanel;

  void Show();
  void Next() override;  ///< reveals the next line
  bool IsShown() const { return isShown_; }

  /// How many segments a run has been through.
  static int LoopCount(int floor, bool extraFirstFloor);

 protected:
  void Awake() override;
  void Update() override;
  void LateUpdate() override;

 private:
  bool isShown_ = false;
  bool allRevealed_ = false;
  bool started_ = false;
  int revealIndex_ = 0;
  float inputReadyTime_ = 0;  ///< game time

  TYPE(TimedEventPage, SingletonBehaviour<TimedEventPage>)
};

}  // namespace halvorn
