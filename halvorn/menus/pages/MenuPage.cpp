/*
 * Opens, fades and closes a menu page, hands the input from page to page and keeps one of its
 * elements chosen. Open takes the input and chooses an element; Close hides the page and gives the
 * input back; Back goes through Leave, which subclasses extend. The choice passes through three
 * fields: `selected` is the present one, `opensWith` the one to begin with at the next Open, and
 * `chosen_` the one LateUpdate saw last. Keys walk along the links that LinkElements has laid,
 * while LateUpdate follows the pointer and mends a choice that got lost.
 */
#include "halvorn/menus/pages/MenuPage.h"

#include <algorithm>

#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/services/FeedbackForm.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(MenuPage,
         FIELDS(hidePrevious, fade, verticalNavigation, horizontalNavigation, showCursor,
                keepActive, backWithCancel, inputDisabled),
         CALLS(Open, Hide, Close, Back, ShowNow, SelectPrevious, SelectNext, Submit))
DESCRIBE(GameplayMenuPage)

constexpr Color kUnusable{0.9f, 0.9f, 0.9f, 0.1f};  ///< the tint of elements that can't be chosen
/// In which a page reads nothing: it appears in the second, and whatever he presses before he sees
/// that is read by the third. Counted, since a single frame may last a second after a load.
constexpr int kFramesUnseen = 3;

// Null also when the input belongs to something that isn't a MenuPage.
Ref<MenuPage> MenuPage::CurrentPage() { return dynamic_cast<MenuPage*>(current_->Get()); }

bool MenuPage::IsAtRoot() {
  const auto hud = HudManager::Instance();
  return !*current_ || (hud && hud->hudPage.IsCurrent());
}

void MenuPage::Awake() {
  group = GetComponent<CanvasGroup>();
  LinkElements();
}

void MenuPage::Start() {
  // A page may be opened before its Start runs; it must not be hidden again then.
  if (isShown_) return;
  DisableRaycasts();
  if (group && fade) group->SetAlpha(0);
  if (!keepActive && !IsCurrent()) gameObject->SetActive(false);
}

void MenuPage::LinkElements() {
  elements = GetComponentsInChildren<SelectableElement>(true);
  // Ordered by the place of their parents, not their own. Being stable, the sort leaves elements
  // with the same parent as they were found.
  std::ranges::stable_sort(elements, {}, [](const Ref<SelectableElement>& element) {
    return element->transform->Parent()->SiblingIndex();
  });
  const int count = static_cast<int>(elements.size());
  // The next one that can be chosen, or the element itself if there is none.
  const auto neighbour = [&](int index, int step) {
    for (int i = 1; i < count; ++i) {
      // Goes round in either direction. The remainder of a negative number is negative in C++,
      // hence the added count: with 5 elements, one step back from 0 gives -1, then 4.
      const auto& other = elements[((index + i * step) % count + count) % count];
      if (other->interactable) return other;
    }
    return elements[index];
  };
  for (int i = 0; i < count; ++i) {
    elements[i]->previousLink = neighbour(i, -1);
    elements[i]->nextLink = neighbour(i, 1);
    if (!elements[i]->interactable) elements[i]->colors.disabledColor = kUnusable;
  }
}

// ---- Coming and going --------------------------------------------------------------------------

void MenuPage::Open() {
  // Otherwise a page opened again while it fades out would be switched off by DeactivateLater.
  StopCoroutine(deactivation_);
  // Before FadeTo, which only fades on an active object and otherwise sets the alpha at once.
  gameObject->SetActive(true);
  isShown_ = true;
  FadeTo(1);
  EnableRaycasts();
  const auto player = PlayerCharacter::Instance();
  if (dynamic_cast<GameplayMenuPage*>(this) && player) player->SetMenuOpen(true);
  // Read before TakeInput, which may change it.
  const Ref<MenuPage> before = CurrentPage();
  const bool comesBack = before && !before->isShown_;  // which was heard as that one closed
  if (!IsSilent() && !comesBack)
    before ? SoundLibrary::PlayMenuOpen() : SoundLibrary::PlayMenuEnter();

  // The page before stays in sight beneath this one, but must not take clicks.
  if (!hidePrevious && before && !IsCurrent()) before->DisableRaycasts();
  TakeInput(hidePrevious);
  openedIn_ = Time::frameCount;
  pointer_ = Input::mousePosition();  // resting there it chooses nothing
  // Used up by this one opening. If the element is gone or can't be chosen, the first usable one
  // takes its place.
  const auto element = opensWith ? std::exchange(opensWith, {}) : selected;
  element && element->isActiveAndEnabled() && element->interactable ? Select(element)
                                                                    : SelectFirstActive();
  // Slightly longer than the fade takes.
  InputManager::BlockInputFor(TweenTime + 0.01f);
}

void MenuPage::Hide() {
  isShown_ = false;
  FadeTo(0);
  // Keeps the choice for the next Open, which makes a hidden page come back to the same row. Close
  // throws it away again.
  opensWith = std::exchange(selected, {});
  // Or KeepChoice could bring back an element from before.
  chosen_ = {};
  if (opensWith) opensWith->Deselect();
  DisableRaycasts();
  if (keepActive || !gameObject->activeInHierarchy()) return;
  if (!fade) return gameObject->SetActive(false);  // it would stand there as long as time does
  // Has to follow FadeTo, which stops all coroutines and would stop this one too.
  StopCoroutine(deactivation_);
  deactivation_ = StartCoroutine(DeactivateLater());
}

Routine MenuPage::DeactivateLater() {
  // A little longer than the fade, so that the page isn't cut off while still in sight.
  co_await Seconds(TweenTime + 0.01f);
  gameObject->SetActive(false);
}

void MenuPage::Close() {
  if (!isShown_) return;
  Hide();
  // Unlike a hidden page, a closed one begins at its first usable row, unless opensWith is set
  // before it opens.
  opensWith = {};
  const bool isOverPlay = dynamic_cast<GameplayMenuPage*>(this);
  // No menu page beneath means that he returns to play, which has a sound of its own.
  const bool leaves = isOverPlay && !dynamic_cast<MenuPage*>(previousPage.Get());
  if (!IsSilent()) leaves ? SoundLibrary::PlayMenuLeave() : SoundLibrary::PlayMenuBack();
  if (isOverPlay) {
    if (const auto player = PlayerCharacter::Instance()) player->SetMenuOpen(false);
    InputManager::BlockInputFor(0.4f);
    InputManager::HearLegs();
  }
  GiveInputBack();
}

void MenuPage::Back() {
  // Leaving twice does nothing: the first time has cleared isShown_.
  if (isShown_) Leave();
}

void MenuPage::Leave() {
  if (IsSilent()) SoundLibrary::PlayMenuBack();  // the others are heard when they close
  Close();
}

void MenuPage::ShowNow() {
  // Shows the page without a fade, input or a choice; its alpha stays as it is.
  StopCoroutine(deactivation_);
  isShown_ = true;
  gameObject->SetActive(true);
}

void MenuPage::FadeTo(float alpha) {
  if (!fade || !group) return;
  // Ends a fade that still runs the other way. It also ends a pending deactivation, so whoever
  // starts one must do so after this call.
  StopAllCoroutines();
  if (gameObject->activeInHierarchy())
    FadeGroup(this, group, alpha);
  else
    group->SetAlpha(alpha);
}

RoutineHandle MenuPage::FadeGroup(Ref<Behaviour> owner, Ref<CanvasGroup> group, float alpha) {
  return TweenUtility::FadeCanvasGroup(owner, group, TweenTime, alpha);
}

bool MenuPage::IsSilent() const { return dynamic_cast<const ISilentPage*>(this); }

void MenuPage::EnableRaycasts() {
  if (group) group->blocksRaycasts = true;
}
void MenuPage::DisableRaycasts() {
  if (group) group->blocksRaycasts = false;
}

// ---- Choosing ----------------------------------------------------------------------------------

Ref<SelectableElement> MenuPage::FirstElement() const {
  return elements.empty() ? nullptr : elements.front();
}
Ref<SelectableElement> MenuPage::LastElement() const {
  return elements.empty() ? nullptr : elements.back();
}

void MenuPage::SelectFirstActive() {
  for (SelectableElement& element : Alive(elements))
    if (element.gameObject->activeInHierarchy() && element.interactable) return Select(&element);
}

// The element must not be null. While selectionLocked is set, nothing changes.
void MenuPage::Select(Ref<SelectableElement> element) {
  if (selectionLocked) return;
  const auto before = std::exchange(selected, element);
  if (before && before != element) before->Deselect();
  EventSystem::SendEnter(element->gameObject);
}

void MenuPage::SelectPrevious() { Walk(&SelectableElement::previousLink); }
void MenuPage::SelectNext() { Walk(&SelectableElement::nextLink); }

void MenuPage::Walk(Ref<SelectableElement> SelectableElement::*link) {
  if (elements.empty() || selectionLocked) return;
  // Without a choice it begins at the first element itself, not at its neighbour.
  Ref<SelectableElement> element = selected ? (*selected).*link : elements.front();
  // The links were laid by what could be chosen then, so each element is asked again and unusable
  // ones are passed over. Coming back to the start ends the walk, and the count ends it when
  // nothing is chosen and no element can be.
  for (std::size_t i = 0; element && element != selected && i < elements.size();
       ++i, element = (*element).*link)
    if (element->isActiveAndEnabled() && element->IsInteractable())
      return SelectableElement::SelectWithCue(*element);
}

void MenuPage::Submit() {
  if (!selectionLocked && selected) selected->Press();
}

// ---- What the player does ----------------------------------------------------------------------

bool MenuPage::IsUnseen() const {
  const auto loader = SceneLoader::Instance();
  // Opened in frame 100, it reads nothing in 100, 101 and 102; 103 is the first in which it does.
  return (loader && loader->isLoading) || Time::frameCount < openedIn_ + kFramesUnseen;
}

void MenuPage::HandleInput() {
  const auto form = FeedbackForm::Instance();
  if ((form && form->IsShown()) || inputDisabled || IsUnseen() || !IsCurrent()) return;
  using enum InputActionId;
  if (verticalNavigation) {
    if (InputManager::GetStep(NavigateUp)) SelectPrevious();
    if (InputManager::GetStep(NavigateDown)) SelectNext();
  }
  if (horizontalNavigation) {
    if (InputManager::GetWayDown(NavigateRight)) MoveRight();
    if (InputManager::GetWayDown(NavigateLeft)) MoveLeft();
  }
  HandleSubmit();
}

void MenuPage::HandleSubmit() {
  if (!InputManager::GetButtonDown(InputActionId::Confirm) || IsAtRoot()) return;
  // Asked anew, since a step handled just before may have led to another page.
  if (const auto page = CurrentPage()) page->Submit();
}

/// Whoever moves the mouse means what lies under it, though keys have chosen something else since
/// it came there.
void MenuPage::FollowPointer() {
  const Vector2 pointer = Input::mousePosition();
  // The position is stored first, whatever the other conditions say. A move made while the cursor
  // or the choice is locked thus doesn't count as a new one later.
  if (std::exchange(pointer_, pointer) == pointer || Cursor::IsLocked() || selectionLocked) return;
  if (Input::GetMouseButton(0)) return;         // he drags something
  if (InputManager::IsUsingJoystick()) return;  // he has only pushed the table
  const Ref<GameObject> object = EventSystem::Raycast(pointer);
  const auto element = object ? object->GetComponentInParent<SelectableElement>() : nullptr;
  if (element && element != selected && element->IsInteractable()) Select(element);
}

/// The chosen row may go, as those for a controller do when it is pulled out: the next one takes
/// its place, or the last one.
void MenuPage::LeaveAbsentRow() {
  if (!selected || selected->gameObject->activeInHierarchy() || selectionLocked) return;
  // `next` holds the last usable element so far, and the walk stops at the first one past the
  // chosen row. If row 2 of five goes, 3 is taken; if 3 and 4 can't be chosen, 1 is left from the
  // way there.
  Ref<SelectableElement> next;
  bool isBelow = false;
  for (SelectableElement& element : Alive(elements)) {
    isBelow |= &element == selected.Get();
    if (!element.isActiveAndEnabled() || !element.interactable) continue;
    next = &element;
    if (isBelow) break;
  }
  if (next) Select(next);
}

/// A pointer that leaves all rows takes nothing away from who goes on with the keys.
void MenuPage::KeepChoice() {
  // `chosen_` is the choice of the last frame, so this only acts when `selected` has just become
  // empty. An element that can't be chosen any more is let go.
  if (!selected && chosen_ && chosen_->isActiveAndEnabled() && chosen_->IsInteractable())
    chosen_->StayChosen();
  chosen_ = selected;
}

void MenuPage::LateUpdate() {
  if (IsCurrent()) {
    FollowPointer();
    LeaveAbsentRow();
    KeepChoice();
    const bool joystick = InputManager::IsUsingJoystick();
    // The cursor follows the device in use: free for the mouse if the page wants it, locked for a
    // joystick.
    if (showCursor && Cursor::IsLocked() && !joystick) InputManager::UpdateCursorLock(false);
    if (!Cursor::IsLocked() && joystick) InputManager::UpdateCursorLock(true);
    // Comes last, as it may close the page and empty the choice that the steps above work on.
    if (backWithCancel && !IsUnseen() && InputManager::GetButtonDown(InputActionId::Back)) Back();
  }
}

}  // namespace halvorn
