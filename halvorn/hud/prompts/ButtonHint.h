#pragma once

#include <string_view>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
}

namespace halvorn {

class BindingGlyph;

/// Names the button of a hand until the player has used it once, and that of his gadget again while
/// what he has put down waits to be set off. Where the name is too long to stand beside another
/// hand's, it stands above that.
class ButtonHint : public Behaviour {
 public:
  Ref<CanvasGroup> group;
  Ref<BindingGlyph> key;

  void SetAction(std::string_view action);  ///< its object isn't there before
  bool IsShown() const { return isShown_; }

 protected:
  void Update() override;

 private:
  void ChooseRow();

  bool isShown_ = false;
  int row_ = 0;             ///< from below
  bool wasPaused_ = false;  ///< in the last frame

  TYPE(ButtonHint, Behaviour)
};

}  // namespace halvorn
