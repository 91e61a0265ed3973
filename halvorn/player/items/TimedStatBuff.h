#pragma once

#include <string>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class PlayerCharacter;

/// Makes the player's shots stronger for a while, and then is gone with its object.
class TimedStatBuff : public Behaviour {
 public:
  float duration = 10;   ///< seconds
  float amount = 1;      ///< 1 doubles what his shots do
  std::string rigState;  ///< a state of his rig meanwhile; may be empty

  /// The last one that is at work; may be none.
  static Ref<TimedStatBuff> Current() { return *current_; }

 protected:
  void Start() override;
  void Update() override;
  void OnDestroy() override { End(); }

 private:
  void Change(int sign) const;
  void End();

  static inline Static<Ref<TimedStatBuff>> current_;
  Ref<PlayerCharacter> player_;  ///< another may have taken his place before it ends
  bool applied_ = false;
  float endTime_ = 0;  ///< game time

  TYPE(TimedStatBuff, Behaviour)
};

}  // namespace halvorn
