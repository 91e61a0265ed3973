#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/menus/results/TimedPopupPanel.h"

namespace halvorn {

class CaptionSequence;
class IconTextGroup;
class UnlockedRow;
struct ContentRoller;

/// Tells what a cleared level has earned, line by line. A press of the button shows all lines at
/// once, the next one goes on.
class RunEndSequence : public SingletonBehaviour<RunEndSequence>, public IPanelOwner {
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
  Ref<Behaviour> layoutBehaviour;                 ///< of all lines

  void Begin();
  /// What the level that is about to begin asks for.
  void ShowPendingPopups();
  void Next() override;
  bool IsActive() const { return isActive_; }

 protected:
  void Awake() override;
  void Update() override;
  void LateUpdate() override;

 private:
  void ShowWeapons();
  void ShowModifiers(const ContentRoller& choice);
  void ShowEarnings(const ContentRoller& choice);
  void ShowCaption(const std::vector<Ref<CaptionSequence>>& captions);
  void GoOn();
  Routine RefreshLayout();

  bool isActive_ = false;
  bool isFinalLevel_ = false;
  bool allRevealed_ = false;
  bool firstBegun_ = false;
  int panelIndex_ = 0;
  float readyTime_ = 0;  ///< game time; no press counts before

  TYPE(RunEndSequence, SingletonBehaviour<RunEndSequence>)
};

}  // namespace halvorn
