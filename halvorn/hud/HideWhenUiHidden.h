#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Its object isn't there while the developer hides the interface.
class HideWhenUiHidden : public Behaviour {
 protected:
  void Start() override;

 private:
  void Refresh();

  TYPE(HideWhenUiHidden, Behaviour)
};

}  // namespace halvorn
