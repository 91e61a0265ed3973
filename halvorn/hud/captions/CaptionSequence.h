#pragma once

#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Something to be told on the caption panel, line by line.
class CaptionSequence : public Asset {
  TYPE(CaptionSequence, Asset)
};

}  // namespace halvorn
