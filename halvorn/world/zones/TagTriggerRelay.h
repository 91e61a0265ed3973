#pragma once

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A place whose effect the player sees all over his picture.
class TagTriggerRelay : public Behaviour {
 public:
  bool pulseOnEnter = false;     ///< the cool tint until he leaves
  bool holdWhileInside = false;  ///< the hot one
  bool sparksOnEnter = false;    ///< lines fly past, as at speed; they go on when he leaves
  float sparksTime = 0;          ///< seconds until they end by themselves; 0 leaves that to another
  bool endSparksOnEnter = false;

  /// The one that tints the picture hot now; may be none.
  static Ref<TagTriggerRelay> Active() { return *active_; }
  void EndEffect();

 protected:
  void OnTriggerEnter(Collider& other) override;
  void OnTriggerExit(Collider& other) override;
  void OnDisable() override;

 private:
  bool Tints() const { return pulseOnEnter || holdWhileInside; }
  Routine EndSparks();

  static inline Static<Ref<TagTriggerRelay>> active_;

  bool isInside_ = false;
  bool sparksGoOn_ = false;  ///< until its own time is over

  TYPE(TagTriggerRelay, Behaviour)
};

}  // namespace halvorn
