#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class CanvasGroup;
class GameObject;
class Image;
class Label;
}  // namespace engine

namespace halvorn {

class HudIconWidget;
class TargetTracker;

/// What the level asks for: how many machines are left, the things to find, the keys in hand, and
/// how long an alarm lasts.
class LevelStatusHud : public SingletonBehaviour<LevelStatusHud> {
 public:
  Ref<CanvasGroup> group;                      ///< of it all; hidden at the base
  Ref<CanvasGroup> countTitle;                 ///< what is counted; there as long as they are
  Ref<GameObject> countAObject, countBObject;  ///< there while there are any: movers, and the rest
  Ref<Label> countAText, countBText;
  Ref<Image> countASign, countBSign;  ///< what marks one of them in the halls
  Ref<CanvasGroup> counterGroup;      ///< of the keys
  Ref<Label> counterText;
  Ref<GameObject> alertObject;  ///< there while an alarm is on
  Ref<HudIconWidget> alertWidget;

  Ref<Transform> entryParent;
  Ref<GameObject> entryPrefab;  ///< has a HudIconWidget
  int maxShownEntries = 10;
  int maxNamedEntries = 4;  ///< at a time, while they are new; the others are signs
  Ref<Label> overflowText;  ///< how many more there are

  /// A place for one more thing; the caller fills its HudIconWidget.
  Ref<GameObject> AddEntry();
  /// One thing that matters to all others comes first.
  void Feature(const HudIconWidget& icon);
  void ClearEntries();
  /// Shows as many as there is room for, equal ones in one row with their number; call it when one
  /// was dismissed.
  void ShowChildren();

 protected:
  void Start() override;
  void Update() override;

 private:
  void Translate();
  static void SetCounter(Ref<GameObject> object, Ref<Label> text, Ref<Image> sign,
                         const std::vector<Ref<TargetTracker>>& machines, int& last);
  void ShowAlert();
  void ShowKeys();
  void PlaceEntries() const;
  bool AreEntriesSeen() const;

  // As last shown.
  int lastCounter_ = -1, lastCountA_ = -1, lastCountB_ = -1, lastAlertSeconds_ = -1;
  float keysNews_ = 0;  ///< seconds for which he is still told that he has none

  TYPE(LevelStatusHud, SingletonBehaviour<LevelStatusHud>)
};

}  // namespace halvorn
