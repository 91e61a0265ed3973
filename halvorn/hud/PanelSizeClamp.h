#pragma once

#include "engine/ui/Layout.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Makes a panel as large as its contents, within limits, and hangs it on the middle of its parent;
/// in a layout group that places it.
class PanelSizeClamp : public ContentSizeFitter {
 public:
  // Canvas units.
  float minWidth = 0;
  float maxWidth = 500;
  float minHeight = 0;
  float maxHeight = 500;

  void SetLayoutHorizontal() override;
  void SetLayoutVertical() override;

 private:
  void Clamp(Axis axis, float min, float max);

  TYPE(PanelSizeClamp, ContentSizeFitter)
};

}  // namespace halvorn
