#pragma once

#include <any>
#include <utility>

#include "halvorn/core/ScheduledCallbackHandle.h"
#include "halvorn/core/router/RouterMessage.h"

namespace halvorn {

/// An activity of an object, such as jumping or aiming: on or off, with conditions for both and
/// times that keep it from flickering. All times are seconds of game time.
///
///   bool CanStart_Jump();        void OnStart_Jump();  void OnStartRefused_Jump();
///   bool CanStop_Jump();         void OnStop_Jump();   void OnStopRefused_Jump();
class TimedToggle : public RouterMessage {
 public:
  TimedToggle(MessageRouter* router, std::string_view name) : RouterMessage(router, name) {}

  HandlerList<void()> onActivated{*this, HandlerWords::kStart};
  HandlerList<void()> onDeactivated{*this, HandlerWords::kStop};
  HandlerList<bool()> canActivate{*this, HandlerWords::kCanStart, HandlerSlot::kAdds, true};
  HandlerList<bool()> canDeactivate{*this, HandlerWords::kCanStop, HandlerSlot::kAdds, true};
  HandlerList<void()> onActivationRefused{*this, HandlerWords::kStartRefused};
  HandlerList<void()> onDeactivationRefused{*this, HandlerWords::kStopRefused};

  bool IsActive() const { return active_; }

  /// Switches it on if the cool-down is over and all conditions agree. Without `apply` it only
  /// tells whether it would.
  bool TryActivate(bool apply = true);
  /// Switches it off if it has been on long enough and all conditions agree.
  bool TryDeactivate(bool apply = true);

  /// Switches it on whatever stands against it, and keeps TryDeactivate off for so long.
  void ActivateFor(float seconds);
  /// Switches it off whatever stands against it. An override above 0 replaces the cool-down.
  void Deactivate(float cooldownOverride = 0);
  void BlockActivationFor(float seconds);

  /// How long it stays off at least.
  void SetCooldown(float seconds) { cooldown_ = seconds > 0 ? seconds : 0; }
  float Cooldown() const { return cooldown_; }
  /// How long it stays on at least, unless it is forced off.
  void SetMinActiveDuration(float seconds);
  float MinActiveDuration() const { return minActiveDuration_; }
  /// When it switches itself off; -1 for never.
  void SetMaxActiveDuration(float seconds);
  float MaxActiveDuration() const { return maxActiveDuration_; }

 protected:
  std::any payload_;  ///< what it was activated with, until it is off again

 private:
  void SetActive(bool active);
  void AutoDeactivate() { SetActive(false); }

  ScheduledCallbackHandle autoDeactivate_;
  bool active_ = false;
  float nextActivationTime_ = 0;
  float earliestDeactivationTime_ = 0;
  float cooldown_ = 0;
  float minActiveDuration_ = 0;
  float maxActiveDuration_ = -1;
};

/// An activity that is started with a value.
template <class T>
class TimedToggleWith : public TimedToggle {
 public:
  using TimedToggle::TimedToggle;

  bool TryActivateWith(T value) {
    if (IsActive()) return false;
    payload_ = std::move(value);
    return TryActivate();
  }
  /// The value of this activation, or a plain T without one.
  T GetPayload() const {
    const T* payload = std::any_cast<T>(&payload_);
    return payload ? *payload : T();
  }
  void SetPayload(T value) { payload_ = std::move(value); }
};

}  // namespace halvorn
