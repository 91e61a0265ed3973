#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class CaptionSequence;

/// Placed in a scene that stands for itself, outside a run: tells its captions one after another.
/// Other code asks whether it is there and behaves accordingly.
class PopupRequestQueue : public SingletonBehaviour<PopupRequestQueue> {
 public:
  bool requestEnabled = false;  ///< the scene is a level of its own
  std::vector<Ref<CaptionSequence>> entries;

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
