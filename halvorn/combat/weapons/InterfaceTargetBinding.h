#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Something on a weapon that answers each of its shots.
class BindingReceiver {
 public:
  virtual ~BindingReceiver() = default;
  virtual void Receive() = 0;
};

/// Tells what hangs on a weapon that it has fired.
class InterfaceTargetBinding : public Behaviour {
 public:
  void Fire(Ref<Object> source);

 private:
  TYPE(InterfaceTargetBinding, Behaviour)
};

}  // namespace halvorn
