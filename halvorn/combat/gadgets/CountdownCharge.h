#pragma once

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Label;
}

namespace halvorn {

/// Counts down for all to see, and then becomes something else.
class CountdownCharge : public Behaviour {
 public:
  Ref<GameObject> payloadPrefab;
  Color payloadColour = Color::White;
  float payloadStrength = 1;  ///< of what pulls in the payload, if anything does
  float countdown = 0;        ///< seconds; 0 waits until it is set off
  Ref<Label> display;         ///< may be none

  /// The gadget's second use.
  void Activate() { Detonate(); }
  void Detonate();
  int ShownSeconds() const { return shownSeconds_; }

 protected:
  void Start() override;
  void Update() override;

 private:
  void FaceViewer() const;
  void Vanish() const;

  float startTime_ = 0;  ///< game time
  Vector3 boardScale_{1, 1, 1};
  int shownSeconds_ = 0;
  bool done_ = false;

  TYPE(CountdownCharge, Behaviour)
};

}  // namespace halvorn
