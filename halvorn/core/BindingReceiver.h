#pragma once

#include "halvorn/Engine.h"

namespace halvorn {

/// Something that answers when another thing beside it has happened: a shot, a footfall.
class BindingReceiver {
 public:
  virtual ~BindingReceiver() = default;
  virtual void Receive() = 0;
};

}  // namespace halvorn
