#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/menus/results/ResultLines.h"

namespace halvorn {

/// Sums up a run whose segment is complete, line by line.
class TimedEventPage : public SingletonBehaviour<TimedEventPage>, public ResultLines {
 public:
  Ref<Label> titleText;
  std::vector<Ref<TimedPopupPanel>> panels;  ///< in their order, the next ones among them
  Ref<TimedPopupPanel> timePanel, currencyPanel;

  void Show();
  bool IsShown() const { return isShown_; }

  /// How many segments a run has been through.
  static int LoopCount(int floor, bool extraFirstFloor);

 protected:
  void Start() override;
  void Update() override;
  void LateUpdate() override;

 private:
  void WriteTitle();

  bool isShown_ = false;

  TYPE(TimedEventPage, SingletonBehaviour<TimedEventPage>)
};

}  // namespace halvorn
