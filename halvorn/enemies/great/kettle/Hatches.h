#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/enemies/Switchable.h"

namespace engine {
class Animator;
class Collider;
}  // namespace engine

namespace halvorn {

class DamageableBody;
class IndicatorTarget;

/// A lid over something that can be hurt while it is open.
class HatchDoor : public Behaviour, public Switchable {
 public:
  Ref<Collider> blocker;  ///< stops shots while it is shut
  Ref<Animator> animator;
  Ref<DamageableBody> guardedBody;
  Ref<IndicatorTarget> indicator;  ///< frames what it guards while it is open; may be none
  std::string openState = "Open", closeState = "Closed";  ///< of the animator

  void SwitchOn() override { SetOpen(true); }
  void SwitchOff() override { SetOpen(false); }

 protected:
  void Update() override;

 private:
  void SetOpen(bool open);

  bool open_ = false, shown_ = false;

  TYPE(HatchDoor, Behaviour)
};

/// Opens hatches and shuts them again as long as it is on: all, or a few at a time by turns.
class HatchCycler : public Behaviour, public Switchable {
 public:
  float closedTime = 1.5f, openTime = 3;  ///< seconds
  int atOnce = 0;                         ///< that are open, by turns; 0 for all
  std::vector<Ref<HatchDoor>> hatches;
  std::vector<Ref<GameObject>> shownObjects;  ///< while it is on
  Ref<DamageableBody> guardedBody;            ///< can be hurt while some are open; may be none

  void SwitchOn() override { Switch(true); }
  void SwitchOff() override { Switch(false); }
  bool IsRunning() const { return running_; }
  void OpenAll();
  void CloseAll();

 protected:
  void Update() override;

 private:
  void Switch(bool on);
  void OpenNext();

  bool running_ = false, closedPhase_ = true;
  float timer_ = 0;
  std::size_t next_ = 0;

  TYPE(HatchCycler, Behaviour)
};

}  // namespace halvorn
