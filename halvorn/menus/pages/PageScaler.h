#pragma once

#include "engine/ui/Canvas.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// On a canvas with pages: they are as large as the player wants the display, but whole.
class PageScaler : public CanvasScaler {
 public:
  void Apply();

 protected:
  void Start() override;

  TYPE(PageScaler, CanvasScaler)
};

}  // namespace halvorn
