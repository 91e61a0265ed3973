#pragma once

#include <vector>

#include "halvorn/menus/pages/MenuPage.h"

namespace engine {
class Label;
}

namespace halvorn {

/// What is left of a run that was lost. Closing it ends the run.
class RunStatsScreen : public SingletonPage<RunStatsScreen, GameplayMenuPage> {
 public:
  Ref<GameObject> contentRoot;  ///< shown while it is open
  Ref<Label> levelText, counterText, timeText;
  std::vector<Ref<CanvasGroup>> pages;  ///< revealed one after the other
  float pageFadeTime = 0;               ///< seconds
  float pageHoldTime = 0;               ///< seconds until the next one comes
  float openDelay = 1.4f;               ///< seconds

  /// Opens after its delay.
  void ShowForDuration();

  bool IsShown() const { return isShown_; }
  bool SkipRequested() const { return isSkipping_; }
  bool IsOnLastPage() const;
  bool IsOnLastTwoPages() const;

  void Open() override;
  void Back() override;

 protected:
  void Update() override;

 private:
  void RevealPages();
  void ShowAllPages();

  float openTime_ = 0;  ///< game time; 0 while nobody waits for it
  bool isShown_ = false, isPaging_ = false, isSkipping_ = false;
  int pageIndex_ = 0;
  float pageTimer_ = 0;  ///< seconds of real time on this one

  TYPE(RunStatsScreen, SingletonPage)
};

}  // namespace halvorn
