/*
 * Lets the player bind keys or buttons anew, with a row for each action or half of an axis. A
 * click goes through BeginRebind to StartListening, which runs one InputMapper for each controller
 * kind. What is pressed comes back through OnInputMapped, which settles who keeps what; a timeout
 * or Pause goes through CancelListening. While listeningRow_ is set, and for coolDown seconds
 * after, IsReady is false and the page can neither be left nor listen anew. Choices go into the
 * live maps at once; Keep completes and saves them on leaving or quitting.
 */
#include "halvorn/menus/bindings/ControlsRemapScreen.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/input/Input.h"
#include "engine/input/InputDataStore.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Describe.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/input/PlatformInput.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(ControlsBindingRow,
         FIELDS(action, sameKeys, onMap, nameText, keyText, keyPictures, unboundColour))
DESCRIBE(ControlsRemapScreen,
         FIELDS(controllerTypes, excludedElementNames, reservedActionNames, heldActionNames,
                bindingLimit, listeningPrompt, listeningText, timeOut, coolDown),
         CALLS(CancelListening), MUST_HAVE(controllerTypes, listeningPrompt))

// ---- A row -------------------------------------------------------------------------------------

const InputAction* ControlsBindingRow::Find() const {
  // The sign belongs to the row and not to the action: "MoveX-" looks up "MoveX", as isHalf counts
  // as 1 in the substr. "Jump" is looked up whole.
  const bool isHalf = action.ends_with('+') || action.ends_with('-');
  return InputKit::FindAction(std::string_view(action).substr(0, action.size() - isHalf));
}

int ControlsBindingRow::ActionId() const { return Find() ? Find()->id : -1; }

AxisRange ControlsBindingRow::Side() const {
  // "MoveX-" is Negative and "MoveX+" Positive. Without a sign an axis is Full, while a button, or
  // an action that isn't found, comes out as Positive.
  if (action.ends_with('-')) return AxisRange::Negative;
  return Find() && Find()->type == InputActionType::Axis && !action.ends_with('+')
             ? AxisRange::Full
             : AxisRange::Positive;
}

bool ControlsBindingRow::Shows(const ElementMap& binding) const {
  // Full on either side meets both halves, so a stick bound to the whole axis shows in the rows
  // "MoveX-" and "MoveX+" alike. Only Positive against Negative keeps them apart.
  return binding.action.id == ActionId() &&
         (binding.side == Side() || binding.side == AxisRange::Full || Side() == AxisRange::Full);
}

void ControlsBindingRow::Awake() { boundColour_ = keyText->color; }

void ControlsBindingRow::Start() {
  GetComponent<SelectableElement>()->onClick.AddListener(
      Bind<&ControlsBindingRow::BeginRebind>(this));
}

void ControlsBindingRow::BeginRebind() {
  if (screen) screen->StartListening(*this);
}

void ControlsBindingRow::Refresh() {
  const InputAction* found = Find();
  if (!found) return Log::Error(InputKit::WhyNone(action), this);
  const AxisRange side = Side();
  // Side() is Positive for a plain button, too, so the type has to be asked; else a button would
  // get the label of half an axis.
  const bool isWhole = found->type == InputActionType::Button || side == AxisRange::Full;
  nameText->text = Localizer::Translate(isWhole                       ? found->label
                                        : side == AxisRange::Positive ? found->positiveLabel
                                                                      : found->negativeLabel);
  const auto bindings = screen->CollectElementMaps(*this);
  keyText->color = bindings.empty() ? unboundColour : boundColour_;
  ShowKeys(bindings, bindings.empty() ? Localizer::Translate("nothing") : "");
}

void ControlsBindingRow::ShowListening() {
  // With room for several keys the old ones stay in view beside the dots. With a limit of 1 the
  // new key replaces them, so only the dots remain.
  const bool adds = screen->bindingLimit > 1;
  ShowKeys(adds ? screen->CollectElementMaps(*this) : std::vector<Ref<ElementMap>>(), "...");
}

void ControlsBindingRow::ShowKeys(const std::vector<Ref<ElementMap>>& bindings,
                                  std::string_view more) {
  constexpr float kGap = 8;
  // The first picture marks the end of the row. It is set to its own place again below, so the row
  // doesn't drift however often this runs.
  const auto end =
      keyPictures.empty() ? RectTransform::Of(*keyText) : RectTransform::Of(*keyPictures.front());
  Vector2 place = end->AnchoredPosition();
  std::string names;
  const auto add = [&](std::string_view name) {
    if (!name.empty()) names += Text(names.empty() ? "" : " · ", name);
  };
  std::size_t pictures = 0;
  for (const auto& binding : bindings) {
    const BindingLabel label = InputManager::Instance()->GetBindingLabel(binding);
    // A binding without a picture, or for which no Image is left, goes into the text by name, so
    // nothing is dropped.
    if (!label.glyph || pictures == keyPictures.size()) {
      add(BindingGlyph::NameOf(label));
      continue;
    }
    Image& picture = *keyPictures[pictures++];
    picture.sprite = label.glyph;
    const auto rectangle = RectTransform::Of(picture);
    rectangle->SetAnchoredPosition(place);
    // From right to left: after a picture 40 wide the next one stands 40 + 2 * 8 = 56 further
    // left.
    place.x -= rectangle->Width() + 2 * kGap;
  }
  add(more);
  for (std::size_t i = 0; i < keyPictures.size(); ++i)
    keyPictures[i]->gameObject->SetActive(i < pictures);
  keyText->gameObject->SetActive(!names.empty());
  keyText->text = names + (pictures > 0 ? " ·" : "");
  // place is two gaps beyond the last picture here. One is given back, as the text already ends in
  // a dot.
  if (pictures > 0) place.x += kGap;
  RectTransform::Of(*keyText)->SetAnchoredPosition(place);
}

// ---- The page ----------------------------------------------------------------------------------

void ControlsRemapScreen::OnControllersChanged(Controller&) {
  for (ControlsBindingRow& row : Alive(rows_))
    if (listeningRow_ != Ref<ControlsBindingRow>(&row)) row.Refresh();
}

/// Misspelt, they would let him bind over his way out.
void ControlsRemapScreen::Awake() {
  GameplayMenuPage::Awake();
  for (const auto* names : {&reservedActionNames, &heldActionNames})
    for (const std::string& name : *names)
      if (!InputKit::FindAction(name)) Log::Error(InputKit::WhyNone(name), this);
  for (const std::string& name : excludedElementNames) {
    const auto has = [&](ControllerKind kind) {
      return InputElement::Find(kind, name).has_value();
    };
    if (!controllerTypes.empty() && std::ranges::none_of(controllerTypes, has))
      Log::Error(InputElement::WhyNone(controllerTypes.front(), name), this);
  }
}

void ControlsRemapScreen::Open() {
  rows_ = GetComponentsInChildren<ControlsBindingRow>(true);
  for (ControlsBindingRow& row : Alive(rows_)) {
    row.screen = this;
    row.Refresh();
  }
  PlatformInput::TellOfControllers(Bind<&ControlsRemapScreen::OnControllersChanged>(this));
  if (listeningPrompt) listeningPrompt->SetActive(false);
  GameplayMenuPage::Open();
}

void ControlsRemapScreen::Leave() {
  if (!IsReady()) return;
  Keep();
  // After Keep, which may still change the maps: the glyphs read them again once the version has
  // gone up.
  BindingGlyph::MarkAllDirty();
  GameplayMenuPage::Leave();
}

void ControlsRemapScreen::Keep() {
  // The order matters: PassOn copies the keys of the rows to further actions, so rows left empty
  // must have theirs back first. The store is saved when both are done with the maps.
  FillGaps();
  PassOn();
  if (const auto store = InputDataStore::Current()) store->Save();
}

bool ControlsRemapScreen::IsReady() const {
  return !listeningRow_ && Time::unscaledTime > readyTime_;
}

void ControlsRemapScreen::Update() {
  // The lock outlasts the listening by coolDown, so that the press that chose a key doesn't work
  // the page as well.
  if (selectionLocked && IsReady()) {
    selectionLocked = false;
    EnableRaycasts();
  }
  // Only joysticks can go missing here. A page that also lists another kind goes on listening
  // without them.
  const auto isGone = [](ControllerKind kind) {
    return kind == ControllerKind::Joystick && InputManager::QueryControllerState() == 0;
  };
  if (listeningRow_ && (InputManager::GetButtonDown(InputActionId::Pause) ||
                        std::ranges::all_of(controllerTypes, isGone)))
    CancelListening();
  GameplayMenuPage::Update();
}

std::vector<Ref<ElementMap>> ControlsRemapScreen::Bindings() const {
  if (controllerTypes.empty()) return {};
  return InputManager::GetControllerMaps(controllerTypes.front());
}

std::vector<Ref<ElementMap>> ControlsRemapScreen::CollectElementMaps(
    const ControlsBindingRow& row) const {
  auto bindings = Bindings();
  std::erase_if(bindings, [&](const Ref<ElementMap>& it) { return !row.Shows(*it); });
  return bindings;
}

// ---- Choosing a key ----------------------------------------------------------------------------

void ControlsRemapScreen::StartListening(ControlsBindingRow& row) {
  // Past this point there is at least one kind, which ShowPrompt needs, as it takes the first.
  if (!IsReady() || controllerTypes.empty()) return;
  listeningRow_ = &row;
  listeningSince_ = Time::unscaledTime;
  selectionLocked = true;
  DisableRaycasts();  // a button of the mouse is for this row, whatever lies under the pointer
  row.ShowListening();
  SoundLibrary::PlayMenuStep();
  ShowPrompt();
  // One mapper for each kind, all listening at once. The first to map something stops the others
  // through EndListening.
  for (const ControllerKind kind : controllerTypes) {
    auto& mapper = *mappers_.emplace_back(std::make_unique<InputMapper>());
    mapper.timeOut = timeOut;
    mapper.ignoreMouseX = mapper.ignoreMouseY = true;
    mapper.allowButtonsOnFullAxis = false;
    mapper.isElementAllowed = Bind<&ControlsRemapScreen::IsElementAllowed>(this);
    mapper.ConflictFound.Add(Bind<&ControlsRemapScreen::OnConflictFound>());
    mapper.Mapped.Add(Bind<&ControlsRemapScreen::OnInputMapped>(this));
    mapper.TimedOut.Add(Bind<&ControlsRemapScreen::CancelListening>(this));
    mapper.Start({row.ActionId(), InputManager::Player()->GetMap(kind), row.Side(), nullptr});
  }
}

void ControlsRemapScreen::ShowPrompt() {
  if (!listeningPrompt) return;
  listeningPrompt->SetActive(true);
  const BindingLabel way =
      InputManager::Instance()->GetBindingLabel("Menu", controllerTypes.front());
  if (const auto label = listeningPrompt->GetComponentInChildren<Label>())
    label->text = Format(Localizer::Translate(listeningText), BindingGlyph::NameOf(way));
}

void ControlsRemapScreen::CancelListening() {
  // The row is held here, as EndListening clears listeningRow_. Each mapper has its own timeout:
  // the first one cancels, and a later one finds no row and does nothing.
  if (const auto row = listeningRow_) {
    EndListening();
    row->Refresh();
    SoundLibrary::PlayMenuBack();
  }
}

void ControlsRemapScreen::EndListening() {
  for (const auto& mapper : mappers_) mapper->Stop();
  listeningRow_ = nullptr;
  readyTime_ = Time::unscaledTime + coolDown;
  if (listeningPrompt) listeningPrompt->SetActive(false);
}

bool ControlsRemapScreen::IsElementAllowed(const InputMapper::Candidate& candidate) const {
  if (InputManager::IsConsoleOpen()) return false;
  // The other half of a double click on the row doesn't choose its own button.
  if (Time::unscaledTime - listeningSince_ < EventSystem::kDoubleClick &&
      Input::GetMouseButtonDown(0))
    return false;
  if (std::ranges::count(excludedElementNames, candidate.elementName)) return false;
  if (candidate.elementName.starts_with("Mouse Wheel") && listeningRow_ &&
      std::ranges::count(heldActionNames, listeningRow_->Find()->name))
    return false;
  return std::ranges::none_of(Bindings(), [&](const Ref<ElementMap>& binding) {
    return binding->elementName == candidate.elementName &&
           std::ranges::count(reservedActionNames, binding->action.name) > 0;
  });
}

/// Menus may share their keys with the play; OnInputMapped settles what stands on this page.
void ControlsRemapScreen::OnConflictFound(InputMapper::Conflict& conflict) {
  conflict.response = InputMapper::Conflict::Add;
}

/// None for what this page doesn't show.
Ref<ControllerMap> ControlsRemapScreen::FindMap(const InputMapData& data) const {
  if (!std::ranges::count(controllerTypes, data.controller)) return {};
  return InputManager::Player()->GetMap(data.controller, data.category, data.layout);
}

/// What has no key gets those that it had at first, as far as nothing else has them now.
void ControlsRemapScreen::FillGaps() {
  // Free means that no row of this page shows the key; other pages may have it. Bindings() is read
  // anew each time, so a key given to one row is taken for the next.
  const auto isFree = [&](const ElementMap& key) {
    return std::ranges::none_of(Bindings(), [&](const auto& it) {
      return it->elementName == key.elementName &&
             std::ranges::any_of(rows_, [&](const auto& row) { return row->Shows(*it); });
    });
  };
  for (const InputMapData& data : InputKit::DefaultMaps()) {
    const auto map = FindMap(data);
    if (!map) continue;
    ControllerMap first(data.controller, data.category, data.layout);
    first.Read(data.bindings);
    const auto keys = first.ElementMaps();
    for (const ControlsBindingRow& row : Alive(rows_)) {
      // A row with even one key is left as the player made it. An empty one gets all of its first
      // keys that are free, not just one.
      if (!CollectElementMaps(row).empty()) continue;
      for (const ElementMap& key : Alive(keys))
        if (row.Shows(key) && isFree(key)) map->Add(key.action, key.side, key.element);
    }
  }
}

/// Whoever walks with other keys chooses in lists and enters signs with those, too. What they had
/// at first beside them stays. If one of them moved a map, that gets those of this page.
void ControlsRemapScreen::PassOn() {
  for (const InputMapData& data : InputKit::DefaultMaps()) {
    const auto map = FindMap(data);
    if (!map) continue;
    InputBindings first = data.bindings, now = map->Write();
    for (const ControlsBindingRow& row : Alive(rows_))
      for (const std::string& other : row.sameKeys) {
        std::vector<std::string> keys = first[other];
        std::erase_if(keys, [&](const std::string& key) {
          return std::ranges::count(first[row.action], key) ||
                 std::ranges::count(now[row.action], key);
        });
        // What chooses a row would first go on to the next one.
        std::ranges::copy_if(now[row.action], std::back_inserter(keys), [&](const auto& key) {
          return !std::ranges::count(now["Confirm"], key);
        });
        now[other] = keys;
      }
    const auto isFree = [&](const std::string& key) {
      return std::ranges::none_of(rows_, [&](const auto& row) {
        return !row->sameKeys.empty() && std::ranges::count(now[row->action], key);
      });
    };
    const auto areFree = [&](std::string ControlsBindingRow::*action) {
      return std::ranges::all_of(rows_, [&](const auto& row) {
        return row->onMap.empty() || std::ranges::all_of(first[(*row).*action], isFree);
      });
    };
    // Say walking has W, A, S, D and the map has the arrows. While walking keeps off the arrows,
    // all stay. If it moves to the arrows, W, A, S, D are free and the map takes all four. If it
    // takes only the upper arrow, A, S and D are still in use, so just that direction goes over,
    // to W.
    const bool stay = areFree(&ControlsBindingRow::onMap);
    const bool allGo = !stay && areFree(&ControlsBindingRow::action);
    for (const ControlsBindingRow& row : Alive(rows_)) {
      std::vector<std::string> keys = first[row.onMap], spare = first[row.action];
      if (keys.empty()) continue;
      std::erase_if(spare, std::not_fn(isFree));
      const bool goes = allGo || !std::ranges::all_of(keys, isFree);
      // Without a free spare the map keeps its first keys, even if they are shared, so that it can
      // still be moved.
      now[row.onMap] = goes && !spare.empty() ? spare : keys;
    }
    map->Read(now);
  }
}

void ControlsRemapScreen::Cross(float side) {
  if (!selected || selectionLocked) return;
  constexpr float kColumn = 50;  // further aside than the step that the chosen row takes
  const Vector3 from = selected->transform->Position();
  Ref<SelectableElement> nearest;
  float least = Mathf::kInfinity;
  for (SelectableElement& element : Alive(elements)) {
    const Vector3 way = element.transform->Position() - from;
    // side makes the way ahead positive: going left, an element 200 to the left gives -200 * -1 =
    // 200 and counts, one to the right gives less than 0. Among those that count, the nearest in
    // height wins, and the first of two that are level.
    if (way.x * side < kColumn || std::abs(way.y) >= least) continue;
    least = std::abs(way.y);
    nearest = &element;
  }
  if (nearest) SelectableElement::SelectWithCue(*nearest);
}

void ControlsRemapScreen::OnInputMapped(Ref<ElementMap> added) {
  const auto row = listeningRow_;
  EndListening();
  if (!row || !added) return;
  SoundLibrary::PlayOptionCue();
  const auto remove = [](const Ref<ElementMap>& it) { it->controllerMap->Delete(it->id); };
  // Whatever else on this page has the key loses it; other pages may share it.
  bool wasThere = false;
  Ref<ControlsBindingRow> robbed;
  for (const auto& old : Bindings()) {
    const auto owner = std::ranges::find_if(rows_, [&](const auto& it) { return it->Shows(*old); });
    // A clash is the same element in the same map. The binding just added is passed over, and so
    // is what no row shows.
    if (old == added || old->controllerMap != added->controllerMap ||
        old->elementName != added->elementName || owner == rows_.end())
      continue;
    wasThere |= row->Shows(*old);
    if (*owner != row) robbed = *owner;
    remove(old);
  }
  // Pressed again it goes, unless it is the last one. Else the oldest ones make room.
  auto others = CollectElementMaps(*row);
  std::erase(others, added);
  if (wasThere && !others.empty()) remove(added);
  // An exchange: Jump has Space, Dash has Shift, and he presses Space for Dash. Jump has lost its
  // only key, so it gets Shift. That leaves others as well, or the loop below would count it once
  // more.
  if (robbed && !others.empty() && CollectElementMaps(*robbed).empty()) {
    const Ref<ElementMap> given = others.front();
    given->controllerMap->Add(*robbed->Find(), robbed->Side(), given->element);
    remove(given);
    others.erase(others.begin());
  }
  // The new key isn't among others, hence the <=. With a limit of 2 and two others, only i = 0
  // runs: one goes, and one stays beside the new key. The size is made signed, as the difference
  // may fall below 0.
  for (int i = 0; i <= static_cast<int>(others.size()) - bindingLimit; ++i) remove(others[i]);
  for (ControlsBindingRow& each : Alive(rows_)) each.Refresh();
}

}  // namespace halvorn
