#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Says on the label beside it which build of the game this is.
class LocalizedBuildLabel : public Behaviour {
 public:
  void Refresh();

 protected:
  void Start() override;

  TYPE(LocalizedBuildLabel, Behaviour)
};

/// Shows the version of the game on the label beside it.
class VersionLabel : public Behaviour {
 protected:
  void Start() override;

  TYPE(VersionLabel, Behaviour)
};

}  // namespace halvorn
