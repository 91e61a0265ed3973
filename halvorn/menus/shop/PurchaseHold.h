#pragma once

#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace engine {
class GameObject;
class Image;
}  // namespace engine

namespace halvorn {

/// Whoever buys holds the button until a ring is full; for those who rather press, it fills by
/// itself.
class PurchaseHold {
 public:
  /// `shown` is there meanwhile, and may be none.
  void Begin(Ref<GameObject> shown, Ref<Image> ring, float duration);
  bool GoesOn() const;  ///< he holds it, and the ring isn't full yet
  void Advance();       ///< by a frame
  void End();

  bool IsOn() const { return bool(ring_); }
  bool IsFull() const { return seconds_ >= duration_; }
  float Part() const { return IsOn() ? seconds_ / duration_ : 0; }  ///< 0 to 1

 private:
  Ref<GameObject> shown_;
  Ref<Image> ring_;
  float seconds_ = 0, duration_ = 1;
};

}  // namespace halvorn
