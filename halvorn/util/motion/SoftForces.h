#pragma once

#include <array>
#include <utility>

#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Pushes that are spread over up to 120 steps.
class SoftForces {
 public:
  /// Its share in this step; the other ones come by `Next`.
  Vector3 Spread(Vector3 force, float steps) {
    steps = Mathf::Clamp(steps, 1.f, float{kMost});
    const Vector3 share = force / steps;
    const int later = Mathf::RoundToInt(steps) - 1;
    for (int i = 0; i < later; ++i) In(i) += share;
    count_ = Mathf::Max(count_, later);
    return share;
  }
  /// What is due in the next step; zero when nothing is.
  Vector3 Next() {
    if (count_ == 0) return Vector3::Zero;
    const Vector3 force = std::exchange(In(0), Vector3::Zero);
    next_ = (next_ + 1) % kMost;
    --count_;
    return force;
  }
  void Clear() { *this = {}; }
  /// Changes each that is still to come.
  template <class Change>
  void ForEach(Change change) {
    for (int i = 0; i < count_; ++i) change(In(i));
  }

 private:
  static constexpr int kMost = 120;

  Vector3& In(int steps) { return forces_[(next_ + steps) % kMost]; }

  std::array<Vector3, kMost> forces_{};  ///< from `next_` round
  int next_ = 0, count_ = 0;
};

}  // namespace halvorn
