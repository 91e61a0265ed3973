#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Knows what stood in the scene before a show, and clears away what has come since.
class Newcomers {
 public:
  void Begin();
  /// Feet and coins too; pieces go by themselves.
  void Clear() const;

 private:
  std::vector<Ref<Transform>> before_;
};

/// Lets things that soon are over begin anew together, and clears away what came of them.
class ShowcaseRounds : public Behaviour {
 public:
  std::vector<Ref<GameObject>> things;  ///< switched off: copies of them are shown
  float secondsEach = 15;

 protected:
  void OnEnable() override;
  void OnDisable() override { Clear(); }
  void Update() override;

 private:
  void Show();
  void Clear();

  Newcomers newcomers_;
  std::vector<Ref<GameObject>> shown_;
  float since_ = 0;

  TYPE(ShowcaseRounds, Behaviour)
};

}  // namespace halvorn
