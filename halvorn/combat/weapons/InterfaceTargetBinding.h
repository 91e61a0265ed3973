#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/core/BindingReceiver.h"

namespace halvorn {

/// Tells what hangs on a weapon that it has fired.
class InterfaceTargetBinding : public Behaviour {
 public:
  bool broadcast = false;  ///< to all receivers below; off: to the first of `targets`
  std::vector<Ref<Behaviour>> targets;

  /// Does nothing when the source is gone, unless it broadcasts.
  void Fire(Ref<Object> source);

 protected:
  void Start() override;

 private:
  std::vector<Ref<BindingReceiver>> receivers_;

  TYPE(InterfaceTargetBinding, Behaviour)
};

}  // namespace halvorn
