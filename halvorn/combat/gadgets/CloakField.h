#pragma once

#include <string>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Hides the player for a while, and what he holds with him. Whoever fires is seen.
class CloakField : public Behaviour {
 public:
  std::string cloakSound;
  float rearmDelay = 2;  ///< seconds after the last shot until he is hidden again
  float duration = 20;   ///< seconds
  bool cloaks = false;   ///< otherwise it is only heard

  /// The player's; none while he has none.
  static Ref<CloakField> Current() { return *current_; }
  bool IsHiding() const { return hiding_; }

  void Activate();
  void ApplyCloak();
  void DropCloak();
  void RearmAfterDelay();
  void End();

 protected:
  void Start() override { Activate(); }
  void OnDestroy() override;

 private:
  void SetHidden(bool hidden);

  static inline Static<Ref<CloakField>> current_;
  bool hiding_ = false;
  RoutineHandle rearmRoutine_;

  TYPE(CloakField, Behaviour)
};

}  // namespace halvorn
