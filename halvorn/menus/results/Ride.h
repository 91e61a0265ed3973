#pragma once

#include "engine/base/Delegate.h"
#include "engine/base/Quaternion.h"
#include "engine/scene/GameObject.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

/// When a ride of the lift moves, in seconds of game time.
struct RideTimes {
  float duration = 0;
  float delay = 0;  ///< before it moves
  float hold = 0;   ///< after it has arrived, until it is done
  int easing = Easing::InOutCubic;
  bool local = false;  ///< a place is one in its parent's space
};

/// Takes something to another place (Vector3) or heading (Quaternion), step by step.
template <class T>
class Ride {
 public:
  Ride(Ref<GameObject> object, T target, RideTimes times, Delegate<void()> onDone = {})
      : object_(object), times_(times), start_(Get()), target_(target), onDone_(onDone) {}

  /// It is under way already, at so many metres a second, and turns off softly.
  void ComeWith(Vector3 speed) { speed_ = speed; }

  /// Lets time pass; true when it is done.
  bool Step(float delta) {
    elapsed_ += delta;
    const float moving = elapsed_ - times_.delay;
    if (moving < 0) return false;
    if (moving < times_.duration) {
      const float way = TweenUtility::Ease(moving, 0, 1, times_.duration, times_.easing);
      T place = T::Lerp(start_, target_, Mathf::Clamp01(way));
      const float left = 1 - moving / times_.duration;
      if constexpr (kMoves) place += speed_ * (moving * left * left * left);
      Set(place);
      return false;
    }
    Set(target_);
    if (moving <= times_.duration + times_.hold) return false;
    if (onDone_) onDone_();
    return true;
  }

 private:
  static constexpr bool kMoves = std::is_same_v<T, Vector3>;
  T Get() const {
    if constexpr (kMoves)
      return times_.local ? object_->transform->LocalPosition() : object_->transform->Position();
    else
      return object_->transform->Rotation();
  }
  void Set(const T& place) {
    if constexpr (kMoves)
      times_.local ? object_->transform->SetLocalPosition(place)
                   : object_->transform->SetPosition(place);
    else
      object_->transform->SetRotation(place);
  }

  Ref<GameObject> object_;
  RideTimes times_;
  T start_, target_;
  Delegate<void()> onDone_;
  Vector3 speed_;
  float elapsed_ = 0;
};

}  // namespace halvorn
