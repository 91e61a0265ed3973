#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/effects/showcase/ShowcaseRounds.h"

namespace halvorn {

/// Sets up one thing after the other, and breaks it when it is clicked.
class BreakGallery : public Behaviour {
 public:
  std::vector<Ref<GameObject>> things;
  float secondsEach = 0;  ///< until it breaks by itself, and as long until the next; 0 waits

 protected:
  void OnEnable() override;
  void OnDisable() override { newcomers_.Clear(); }
  void Update() override;
  void OnGUI() override;

 private:
  void Show(int step);
  void Break();

  Ref<GameObject> shown_;
  Newcomers newcomers_;
  int index_ = 0;
  bool isBroken_ = false;
  float since_ = 0;

  TYPE(BreakGallery, Behaviour)
};

}  // namespace halvorn
