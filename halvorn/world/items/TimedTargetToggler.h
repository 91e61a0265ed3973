#pragma once

#include "engine/scene/WiredEvent.h"
#include "halvorn/world/items/AnimatedSwitchable.h"

namespace halvorn {

/// A key for a sealed way.
class TimedTargetToggler : public AnimatedSwitchable {
 public:
  Ref<GameObject> takenEffect;  ///< appears where it was and looks at whoever has taken it
  WiredEvent onTaken;           ///< what else it opens, such as a door that isn't a way

  std::string GetPromptText() const override;
  void Use() override;
  /// Not once the Locks are broken, unless it has a door of its own.
  bool IsOfUse() const;

 protected:
  void Update() override;

  TYPE(TimedTargetToggler, AnimatedSwitchable)
};

}  // namespace halvorn
