#pragma once

#include <vector>

#include "engine/base/Static.h"
#include "engine/ui/Selectable.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// What can be chosen on a page, with pointer, keys and pad alike: whichever is highlighted is the
/// page's selected one. Everything beside it on its parent takes part in its colours.
class SelectableElement : public Button {
 public:
  // Neighbours on the page; it links them when it starts.
  Ref<SelectableElement> previousLink, nextLink;
  // Neighbours by the scene's own order.
  Ref<SelectableElement> orderedPrevious, orderedNext;
  bool transitionsEnabled = true;  ///< off: it stays as it looks, and is never selected

  /// Looks for the graphics beside it; again after there are others.
  void Initialise();
  void ApplyState(SelectionState state, bool instant) override;

  /// As if the pointer came to it.
  static void SelectWithCue(SelectableElement& element);
  void Deselect();  ///< as if the pointer left
  void Press();     ///< as if it was clicked

  void PlayCue();
  void PlayCueIfRecent();  ///< only shortly after the last one
  void SetHighlightSprite();
  void SetNormalSprite();
  void SetTransitionsEnabled(bool enabled) { transitionsEnabled = enabled; }

 protected:
  void Awake() override;

  TYPE(SelectableElement, Button)
};

}  // namespace halvorn
