#pragma once

#include <string>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class AimProbe;

/// The device at the base that calls the lift: whoever uses it is turned to the board, and the way
/// to the next level begins.
class EventDrivenActivator : public SingletonBehaviour<EventDrivenActivator> {
 public:
  float focusTime = 0.5f;  ///< seconds
  bool used = false;

  /// By its probe.
  void Use();
  /// The lift is called, and hasn't begun to rise.
  bool IsCalling() const;

 protected:
  void Awake() override;
  void Update() override;

 private:
  void OnKeySeen(const std::string& key);
  bool IsAllowed() const;
  void WatchHaste();

  Ref<AimProbe> probe_;
  bool findsWay_ = false;  ///< the lift goes where it likes
  std::string otherPrompt_{"Call the lift"};
  bool called_ = false;          ///< once is enough then
  bool permitted_ = false;       ///< the introduction has come so far
  bool leaves_ = false;          ///< he has thought better of it meanwhile
  float sequenceStartTime_ = 0;  ///< game time; 0 for none
  float pressedAt_ = -1;         ///< game time

  TYPE(EventDrivenActivator, SingletonBehaviour<EventDrivenActivator>)
};

}  // namespace halvorn
