#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class CaptionSequence;
class FloorDefinition;
class RewardDefinition;

/// Placed in a scene that stands for itself, outside a run: tells its captions one after another.
/// Other code asks whether it is there and behaves accordingly.
class PopupRequestQueue : public SingletonBehaviour<PopupRequestQueue> {
 public:
  bool requestEnabled = false;  ///< the scene is a level of its own
  std::vector<Ref<CaptionSequence>> entries;

  // The single level that is asked for.
  Ref<RewardDefinition> content;
  Ref<FloorDefinition> floorDefinition;  ///< none for the usual one of that depth
  int depth = 0;
  bool lead = false;  ///< a floor made for it has a lead item
  int seed = 0;       ///< 0 for any

  static bool Exists() { return bool(Instance()); }
  static bool IsEnabled() { return Exists() && Instance()->requestEnabled; }

 protected:
  void Start() override;
  void Update() override;
  void OnDisable() override { queue_.clear(); }

 private:
  std::vector<Ref<CaptionSequence>> queue_;  ///< still to be shown

  TYPE(PopupRequestQueue, SingletonBehaviour<PopupRequestQueue>)
};

}  // namespace halvorn
