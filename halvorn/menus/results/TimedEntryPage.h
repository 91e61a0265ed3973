#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class Label;
}

namespace halvorn {

class IconTextGroup;

/// Shows what a run has just unlocked.
class TimedEntryPage : public SingletonBehaviour<TimedEntryPage> {
 public:
  Ref<Label> titleText;
  Ref<GameObject> panelRoot;       ///< its children are pictures, named after what is unlocked
  Ref<IconTextGroup> entryPrefab;  ///< an item
  Ref<Transform> entryParent;

  void Show();
  bool IsShown() const { return isShown_; }

 protected:
  void Update() override;
  void LateUpdate() override;

 private:
  void ShowItems(const std::string& key);

  bool isShown_ = false;
  float inputReadyTime_ = 0;  ///< unscaled
  std::vector<Ref<IconTextGroup>> entries_;

  TYPE(TimedEntryPage, SingletonBehaviour<TimedEntryPage>)
};

}  // namespace halvorn
