#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class Image;
class Label;
}  // namespace engine

namespace halvorn {

class UnlockedRow;

/// Shows what a run has just unlocked.
class TimedEntryPage : public SingletonBehaviour<TimedEntryPage> {
 public:
  /// Seconds for which pages that open by themselves take no keys, which were meant for the play.
  static constexpr float kInputDelay = 1.25f;

  Ref<Label> titleText;
  Ref<GameObject> panelRoot;  ///< seen while it is shown
  Ref<Image> picture;         ///< of the great machine that was beaten
  Ref<UnlockedRow> unlocked;  ///< what it gives

  void Show();
  bool IsShown() const { return isShown_; }

 protected:
  void Start() override;
  void Update() override;
  void LateUpdate() override;

 private:
  void WriteTitle();

  bool isShown_ = false;
  float inputReadyTime_ = 0;  ///< unscaled

  TYPE(TimedEntryPage, SingletonBehaviour<TimedEntryPage>)
};

}  // namespace halvorn
