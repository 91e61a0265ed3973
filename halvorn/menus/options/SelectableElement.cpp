/*
 * Makes pointer, keys and pads choose in the same way: the methods for keys send enter, exit and
 * click events to the object, and the change of state that follows ends in ApplyState. There the
 * page's selected element is kept in step with the highlight, and tint, band, shift and sound
 * follow. All elements share lastCueTime, which decides whether a highlight is heard; whoever
 * wants silence sets it far enough back.
 */
#include "halvorn/menus/options/SelectableElement.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(SelectableElement,
         FIELDS(transitionsEnabled, highlightShift, orderedPrevious, orderedNext),
         CALLS(Initialise, Deselect, Press, PlayCue, PlayCueIfRecent, SetHighlightSprite,
               SetNormalSprite, SetTransitionsEnabled))

constexpr std::string_view kHighlight = "Highlight";  ///< in the name of the band
constexpr float kCueInterval = 0.2f;                  ///< seconds

static Static<float> lastCueTime{0.f};  ///< real time, of the last step through a menu

void SelectableElement::Awake() {
  Button::Awake();
  // Has to come before Initialise, which applies the state and may already start a shift from
  // place_.
  if (const Ref<RectTransform> rectangle = RectTransform::Of(*this))
    place_ = rectangle->AnchoredPosition();
  Initialise();
}

void SelectableElement::Initialise() {
  // An element without a parent is its own row.
  const Ref<Transform> row = transform->Parent() ? transform->Parent() : Ref<Transform>(transform);
  for (const Ref<Graphic>& graphic : row->GetComponentsInChildren<Graphic>()) {
    if (graphic->GetComponentInParent<BindingGlyphIcon>())
      continue;  // stands on a plate of its own
    const Ref<Image> image = dynamic_cast<Image*>(graphic.Get());
    if (image && image->Name().find(kHighlight) != std::string::npos)
      highlightImage_ = image;
    else if (graphic != targetGraphic && std::ranges::count(graphics_, graphic) == 0)
      graphics_.push_back(graphic);
  }
  std::erase(graphics_, nullptr);
  ApplyState(CurrentState(), true);
}

void SelectableElement::ApplyState(SelectionState state, bool instant) {
  if (!transitionsEnabled) return;
  Button::ApplyState(state, instant);
  const Ref<MenuPage> page = MenuPage::CurrentPage();
  if (state == SelectionState::Highlighted && page) {
    // The page gets its new element before the old one is deselected: the old one then finds that
    // it is no longer selected and leaves the entry alone.
    const auto before = std::exchange(page->selected, this);
    if (before && before != Ref<SelectableElement>(this)) before->Deselect();
  }
  // An inactive element can still become the selected one, but gets no tint, sound or shift.
  if (!gameObject->activeInHierarchy()) return;

  Color colour = colors.disabledColor;
  if (state == SelectionState::Normal) {
    colour = colors.normalColor;
    if (page && page->selected == Ref<SelectableElement>(this)) page->selected = {};
    SetNormalSprite();
  } else if (state == SelectionState::Highlighted) {
    colour = colors.highlightedColor;
    if (!instant) PlayCueIfRecent();
    SetHighlightSprite();
  } else if (state == SelectionState::Pressed) {
    colour = colors.pressedColor;
    lastCueTime = 0;  // letting go of it is no step
    SetNormalSprite();
  }
  for (Graphic& graphic : Alive(graphics_))
    graphic.CrossFadeColor(colour, instant ? 0 : colors.fadeDuration);
}

void SelectableElement::OnPointerClick(const PointerEventData& event) {
  lastCueTime = 0;  // what it opens has its own sound
  Button::OnPointerClick(event);
}

void SelectableElement::SetHighlightSprite() { ShowHighlight(true); }
void SelectableElement::SetNormalSprite() { ShowHighlight(false); }

void SelectableElement::ShowHighlight(bool shown) {
  if (highlightImage_) highlightImage_->SetEnabled(shown);
  if (highlightShift == 0) return;
  // Two shifts at once would pull at the same position. The target is reckoned from place_ and not
  // from where the element stands, so breaking off halfway doesn't make it drift.
  StopCoroutine(shift_);
  shift_ = StartCoroutine(ShiftTo(place_ + Vector2(shown ? highlightShift : 0, 0)));
}

Routine SelectableElement::ShiftTo(Vector2 target) {
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  const Vector2 start = rectangle->AnchoredPosition();
  for (TweenClock clock(colors.fadeDuration, true, Easing::OutQuad); clock.IsRunning();
       clock.Advance()) {
    rectangle->SetAnchoredPosition(Vector2::Lerp(start, target, clock.Progress()));
    co_await NextFrame();
  }
  // The loop can end between two frames, short of the target.
  rectangle->SetAnchoredPosition(target);
}

// ---- By keys and pads --------------------------------------------------------------------------

void SelectableElement::SelectWithCue(SelectableElement& element) {
  EventSystem::SendEnter(element.gameObject);
  element.PlayCue();
}
void SelectableElement::StayChosen() {
  // Makes any time since the last cue at least kCueInterval, so the enter event stays silent. The
  // old time is put back afterwards, as this was no step.
  const float cueTime = std::exchange(*lastCueTime, -kCueInterval);
  EventSystem::SendEnter(gameObject);
  lastCueTime = cueTime;
}
void SelectableElement::Deselect() { EventSystem::SendExit(gameObject); }
void SelectableElement::Press() { EventSystem::SendClick(gameObject); }

void SelectableElement::PlayCue() {
  SoundLibrary::PlayMenuStep();
  lastCueTime = Time::unscaledTime;
}

void SelectableElement::PlayCueIfRecent() {
  if (Time::unscaledTime - lastCueTime < kCueInterval) SoundLibrary::PlayMenuStep();
  // Noted even if nothing was heard: a first highlight at 5.0 s is silent, one at 5.1 s sounds,
  // and the next at 5.4 s is silent again.
  lastCueTime = Time::unscaledTime;
}

}  // namespace halvorn
