#pragma once

#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "halvorn/menus/pages/MenuPage.h"

namespace engine {
class GameObject;
class Image;
class Label;
}  // namespace engine

namespace halvorn {

class UnlockedRow;
class WorldToScreenMapper;
struct RunRecord;

/// What is left of a run that was lost. Closing it ends the run.
class RunStatsScreen : public SingletonPage<RunStatsScreen, GameplayMenuPage> {
 public:
  Ref<GameObject> contentRoot;           ///< shown while it is open
  Ref<WorldToScreenMapper> eventGraph;   ///< drawn with the last two pages
  Ref<WorldToScreenMapper> healthGraph;  ///< drawn with the last page
  Ref<Label> title;
  Ref<Label> endText;     ///< who ended the run, and where
  Ref<Label> adviceText;  ///< what to do about him next time
  Ref<Label> counterText, timeText, seedText;
  std::vector<Ref<Image>> floorArcs;  ///< one for each floor, lit as far as he came
  Color wonColour, lostColour, aheadColour;
  Ref<UnlockedRow> unlocked;            ///< what the run has earned
  Ref<Label> nextText;                  ///< what the next one will bring
  Ref<Label> wayOn;                     ///< where closing it leads
  std::vector<Ref<CanvasGroup>> pages;  ///< revealed one after the other
  float pageFadeTime = 0;               ///< seconds
  float pageHoldTime = 0;               ///< seconds until the next one comes
  float openDelay = 1.4f;               ///< seconds

  /// Opens after its delay.
  void ShowForDuration();

  bool IsShown() const { return isShown_; }
  bool SkipRequested() const { return isSkipping_; }
  bool IsOnLastPage() const { return IsOnLast(1); }
  bool IsOnLastTwoPages() const { return IsOnLast(2); }

  void Open() override;

 protected:
  void Leave() override;
  void Update() override;

 private:
  bool IsOnLast(int count) const;
  void Fill();
  void ShowFloors(const RunRecord& run);
  static std::string DescribeNextRun();
  void PlaceOffer();
  void RevealPages();
  void ShowAllPages();

  float openTime_ = 0;    ///< game time; 0 while nobody waits for it
  float readableAt_ = 0;  ///< real time; before that, presses are still meant for the fight
  bool isShown_ = false, isPaging_ = false, isSkipping_ = false;
  int pageIndex_ = 0;
  float pageTimer_ = 0;  ///< seconds of real time on this one

  TYPE(RunStatsScreen, SingletonPage)
};

}  // namespace halvorn
