#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Remembers how large its object was.
class ScaleStore : public Behaviour {
 public:
  void Store();
  void Restore();

 private:
  Vector3 storedScale_;

  TYPE(ScaleStore, Behaviour)
};

}  // namespace halvorn
