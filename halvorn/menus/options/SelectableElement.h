#pragma once

#include <vector>

#include "engine/ui/Selectable.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// What can be chosen on a page, with pointer, keys and pad alike: whichever is highlighted is the
/// page's selected one.
///
/// It stands in a row of its own. All graphics of the row get the tint of its state; an image with
/// "Highlight" in its name is the band that shows only while it is highlighted.
class SelectableElement : public Button {
 public:
  // Neighbours on the page; it links them when it starts.
  Ref<SelectableElement> previousLink, nextLink;
  Ref<SelectableElement> orderedPrevious, orderedNext;  ///< on an OrderedMenuPage, set by hand
  bool transitionsEnabled = true;  ///< off: it stays as it looks, and is never selected
  float highlightShift = 0;        ///< canvas units that it steps to the right when highlighted

  /// Looks for the graphics beside it; again after there are others.
  void Initialise();
  void ApplyState(SelectionState state, bool instant) override;
  void OnPointerClick(const PointerEventData& event) override;

  /// As if the pointer came to it.
  static void SelectWithCue(SelectableElement& element);
  /// Stays chosen though the pointer left it, so that keys go on from there; without a sound.
  void StayChosen();
  void Deselect();  ///< as if the pointer left
  void Press();     ///< as if it was clicked

  void PlayCue();
  void PlayCueIfRecent();     ///< only shortly after the last one
  void SetHighlightSprite();  ///< shows the band
  void SetNormalSprite();     ///< hides it
  void SetTransitionsEnabled(bool enabled) { transitionsEnabled = enabled; }

 protected:
  void Awake() override;

 private:
  void ShowHighlight(bool shown);
  Routine ShiftTo(Vector2 target);

  Ref<Image> highlightImage_;  ///< may be none
  std::vector<Ref<Graphic>> graphics_;
  Vector2 place_;  ///< while it isn't highlighted
  RoutineHandle shift_;

  TYPE(SelectableElement, Button)
};

}  // namespace halvorn
