#pragma once

#include "engine/base/Color.h"
#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// How warning lamps flash.
class FlashFeedbackSettings : public Asset {
 public:
  Color idleColour;  ///< between two flashes

  TYPE(FlashFeedbackSettings, Asset)
};

}  // namespace halvorn
