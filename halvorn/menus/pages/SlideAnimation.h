#pragma once

#include "engine/base/Vector.h"
#include "halvorn/menus/pages/MenuPage.h"

namespace engine {
class RectTransform;
}

namespace halvorn {

/// A page that rolls upwards by itself, as at the end of a film, and closes at its end. Up and down
/// make it faster or take it back.
class SlideAnimation : public MenuPage {
 public:
  float scrollSpeed = 1;   ///< canvas units per second
  float endPosition = 10;  ///< canvas units from its start
  float inputFactor = 5;
  Ref<RectTransform> roll;  ///< what moves, if not all of the page

  void Open() override;

 protected:
  void Awake() override;
  void Update() override;

 private:
  Vector2 startPosition_;

  TYPE(SlideAnimation, MenuPage)
};

}  // namespace halvorn
