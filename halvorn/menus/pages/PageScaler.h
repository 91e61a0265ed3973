#pragma once

#include "engine/ui/Canvas.h"
#include "halvorn/Engine.h"

namespace halvorn {

class MenuPage;

/// On a canvas with pages: they are as large as the player wants the display, but whole. Who clicks
/// to change that finds all rows where they are until his pointer has left them.
class PageScaler : public CanvasScaler {
 public:
  static constexpr float kMostScale = 1.1f;  ///< of the highest pages on a screen of 16 to 9

  void Apply();

 protected:
  void Start() override;
  void Update() override;

 private:
  void Follow();

  Ref<MenuPage> clicked_;  ///< where he may click again; else none
  float beside_ = 0;       ///< seconds since the pointer left its rows

  TYPE(PageScaler, CanvasScaler)
};

}  // namespace halvorn
