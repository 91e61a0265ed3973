#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/menus/results/ResultLines.h"

namespace halvorn {

class CaptionSequence;
class ContentDefinition;
class IconTextGroup;
class UnlockedRow;
struct ContentRoller;

/// Tells what a cleared level has earned, line by line.
class RunEndSequence : public SingletonBehaviour<RunEndSequence>, public ResultLines {
 public:
  Ref<Label> title;
  std::vector<Ref<TimedPopupPanel>> resultPanels;    ///< in their order, the next ones among them
  std::vector<Ref<TimedPopupPanel>> modifierPanels;  ///< one for each objective
  Ref<TimedPopupPanel> timePanel, rewardPanel, earnedPanel, balancePanel;
  std::vector<Ref<GameObject>> nonFinalObjects;  ///< not there after the last level
  Ref<GameObject> weaponsHeader;
  std::vector<Ref<IconTextGroup>> weaponIcons;
  std::vector<Ref<TimedPopupPanel>> startPopups;  ///< objectives, as a level begins
  Ref<UnlockedRow> unlocked;                      ///< what is new, and what the coins would buy
  Ref<CanvasGroup> offer;                         ///< the latter; seen once they are counted
  Ref<Behaviour> layoutBehaviour;                 ///< of all lines

  void Begin();
  /// What the level that is about to begin asks for.
  void ShowPendingPopups();
  bool IsActive() const { return isActive_; }
  void Translate();  ///< what it tells, into the language that there is now

 protected:
  void Update() override;
  void LateUpdate() override;

 private:
  void WriteNames();
  void ShowModifiers(const ContentRoller& choice);
  void ShowEarnings(const ContentRoller& choice);
  void ShowCaption(const std::vector<Ref<CaptionSequence>>& captions);
  void GoOn();
  Routine RefreshLayout();

  bool isActive_ = false;
  bool isFinalLevel_ = false;
  std::vector<Ref<ContentDefinition>> found_;

  TYPE(RunEndSequence, SingletonBehaviour<RunEndSequence>)
};

}  // namespace halvorn
