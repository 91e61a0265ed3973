#pragma once

#include <unordered_map>
#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Makes a few copies of short-lived effects in advance and hands them out in turn. The oldest is
/// taken again even if it still plays.
class CloneRing : public Behaviour {
 public:
  std::vector<Ref<GameObject>> prefabs;  ///< prepared at the start
  std::vector<int> counts;               ///< copies of each

  /// The one that woke last.
  static Ref<CloneRing> Instance() { return *instance_; }
  static bool IsReady() { return Instance()->isReady_; }

  /// The next copy as its last user left it; none, with an error, if the ring has no such prefab.
  static Ref<GameObject> Take(Ref<GameObject> prefab, bool activate) {
    return Instance()->TakeNext(prefab, activate);
  }
  /// Adds copies.
  static void Prepare(Ref<GameObject> prefab, int count) { Instance()->Populate(prefab, count); }
  /// Destroys all copies; false if there are none.
  static bool Release(Ref<GameObject> prefab) { return Instance()->Remove(prefab); }

  void Populate(Ref<GameObject> prefab, int count);
  bool Remove(Ref<GameObject> prefab);

 protected:
  void Awake() override;
  void Start() override;

 private:
  struct Copies {
    std::vector<Ref<GameObject>> all;
    std::size_t next = 0;
  };
  Ref<GameObject> TakeNext(Ref<GameObject> prefab, bool activate);

  static inline Static<Ref<CloneRing>> instance_;
  std::unordered_map<Ref<GameObject>, Copies> copies_;  ///< by prefab
  bool isReady_ = false;

  TYPE(CloneRing, Behaviour)
};

}  // namespace halvorn
