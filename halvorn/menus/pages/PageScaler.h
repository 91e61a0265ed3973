#pragma once

#include "engine/ui/Canvas.h"
#include "halvorn/Engine.h"

namespace halvorn {

class SelectableElement;

/// On a canvas with pages: they are as large as the player wants the display, but whole. Who clicks
/// to change that keeps the row under the pointer; they follow as he leaves it.
class PageScaler : public CanvasScaler {
 public:
  void Apply();

 protected:
  void Start() override;
  void Update() override;

 private:
  void Follow();

  Ref<SelectableElement> clicked_;  ///< what he may click again; else none

  TYPE(PageScaler, CanvasScaler)
};

}  // namespace halvorn
