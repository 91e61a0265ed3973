#pragma once

#include "engine/base/Time.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// The player's click that came a little before his weapon could fire. He means the next shot; else
/// quick hands would fire half as often.
class EarlyClick {
 public:
  void Remember() { at_ = Time::time; }
  void Forget() { at_ = -1; }
  /// Whether it still means a shot. It does as long in slow motion, where his hand is as quick as
  /// ever.
  bool Counts() const { return at_ >= 0 && Time::time - at_ <= 0.25f * Time::timeScale; }
  /// The same, and it is used up.
  bool Take() {
    const bool counts = Counts();
    Forget();
    return counts;
  }
  /// Whatever came since then counts from now on.
  void RenewSince(float time) {
    if (at_ >= time) Remember();
  }

 private:
  float at_ = -1;  ///< game time; -1 for none
};

}  // namespace halvorn
