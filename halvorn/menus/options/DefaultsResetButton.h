#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class OptionBase;

/// Sets back how the player moves and aims, and what is bound to which key.
class DefaultsResetButton : public Behaviour {
 public:
  Ref<GameObject> root;  ///< the options hang below it

  void ResetAll();

 protected:
  void Start() override;

 private:
  std::vector<Ref<OptionBase>> options_;

  TYPE(DefaultsResetButton, Behaviour)
};

}  // namespace halvorn
