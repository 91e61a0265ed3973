#include "halvorn/menus/bindings/ControlsRemapScreen.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/input/InputDataStore.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(ControlsBindingRow, FIELDS(action, nameText, keyText, keyPicture))
DESCRIBE(ControlsRemapScreen,
         FIELDS(controllerTypes, reservedActionNames, listeningPrompt, timeOut, coolDown),
         CALLS(CancelListening))

// ---- A row -------------------------------------------------------------------------------------

const InputAction* ControlsBindingRow::Find() const {
  const bool isHalf = action.ends_with('+') || action.ends_with('-');
  return InputKit::FindAction(std::string_view(action).substr(0, action.size() - isHalf));
}

int ControlsBindingRow::ActionId() const { return Find() ? Find()->id : -1; }

AxisRange ControlsBindingRow::Side() const {
  if (action.ends_with('-')) return AxisRange::Negative;
  return Find() && Find()->type == InputActionType::Axis && !action.ends_with('+')
             ? AxisRange::Full
             : AxisRange::Positive;
}

bool ControlsBindingRow::Shows(const ElementMap& binding) const {
  return binding.action.id == ActionId() &&
         (binding.side == Side() || binding.side == AxisRange::Full || Side() == AxisRange::Full);
}

void ControlsBindingRow::Start() {
  GetComponent<SelectableElement>()->onClick.AddListener(
      Bind<&ControlsBindingRow::BeginRebind>(this));
}

void ControlsBindingRow::BeginRebind() {
  if (screen) screen->StartListening(*this);
}

void ControlsBindingRow::Refresh() {
  const InputAction* found = Find();
  if (!found) return Log::Error(Text("There is no action ", action), this);
  const AxisRange side = Side();
  const bool isWhole = found->type == InputActionType::Button || side == AxisRange::Full;
  nameText->text = Localizer::Translate(isWhole                       ? found->label
                                        : side == AxisRange::Positive ? found->positiveLabel
                                                                      : found->negativeLabel);
  elementMap = screen->FindFirstElementMap(*this);
  BindingGlyph::Show(InputManager::Instance()->GetBindingLabel(elementMap), *keyPicture, *keyText);
  if (!elementMap) keyText->text = Localizer::Translate("nothing");
}

void ControlsBindingRow::ShowListening() {
  keyPicture->gameObject->SetActive(false);
  keyText->gameObject->SetActive(true);
  keyText->text = "...";
}

// ---- The page ----------------------------------------------------------------------------------

void ControlsRemapScreen::Open() {
  rows_ = GetComponentsInChildren<ControlsBindingRow>(true);
  for (ControlsBindingRow& row : Alive(rows_)) {
    row.screen = this;
    row.Refresh();
  }
  if (listeningPrompt) listeningPrompt->SetActive(false);
  GameplayMenuPage::Open();
}

void ControlsRemapScreen::Back() {
  if (!IsReady()) return;
  if (const auto store = InputDataStore::Current()) store->Save();
  BindingGlyph::MarkAllDirty();
  GameplayMenuPage::Back();
}

bool ControlsRemapScreen::IsReady() const {
  return !listeningRow_ && Time::unscaledTime > readyTime_;
}

void ControlsRemapScreen::Update() {
  if (selectionLocked && IsReady()) selectionLocked = false;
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

Ref<ElementMap> ControlsRemapScreen::FindFirstElementMap(const ControlsBindingRow& row) const {
  for (const auto& binding : Bindings())
    if (row.Shows(*binding)) return binding;
  return {};
}

// ---- Choosing a key ----------------------------------------------------------------------------

void ControlsRemapScreen::StartListening(ControlsBindingRow& row) {
  if (!IsReady()) return;
  listeningRow_ = &row;
  selectionLocked = true;
  row.ShowListening();
  if (listeningPrompt) listeningPrompt->SetActive(true);
  for (const ControllerKind kind : controllerTypes) {
    auto& mapper = *mappers_.emplace_back(std::make_unique<InputMapper>());
    mapper.timeOut = timeOut;
    mapper.ignoreMouseX = mapper.ignoreMouseY = true;
    mapper.allowButtonsOnFullAxis = false;
    mapper.isElementAllowed = Bind<&ControlsRemapScreen::IsElementAllowed>(this);
    mapper.ConflictFound.Add(Bind<&ControlsRemapScreen::OnConflictFound>());
    mapper.Mapped.Add(Bind<&ControlsRemapScreen::OnInputMapped>(this));
    mapper.TimedOut.Add(Bind<&ControlsRemapScreen::CancelListening>(this));
    const auto map = InputManager::Player()->GetMap(kind);
    const bool isHere = row.elementMap && row.elementMap->controllerMap == map;
    mapper.Start({row.ActionId(), map, row.Side(), isHere ? row.elementMap : nullptr});
  }
}

void ControlsRemapScreen::CancelListening() {
  if (const auto row = listeningRow_) {
    EndListening();
    row->Refresh();
  }
}

void ControlsRemapScreen::EndListening() {
  for (const auto& mapper : mappers_) mapper->Stop();
  listeningRow_ = nullptr;
  readyTime_ = Time::unscaledTime + coolDown;
  if (listeningPrompt) listeningPrompt->SetActive(false);
}

bool ControlsRemapScreen::IsElementAllowed(const InputMapper::Candidate& candidate) const {
  return std::ranges::none_of(Bindings(), [&](const Ref<ElementMap>& binding) {
    return binding->elementName == candidate.elementName &&
           std::ranges::count(reservedActionNames, binding->action.name) > 0;
  });
}

/// Menus may share their keys with the play; OnInputMapped settles what stands on this page.
void ControlsRemapScreen::OnConflictFound(InputMapper::Conflict& conflict) {
  conflict.response = InputMapper::Conflict::Add;
}

void ControlsRemapScreen::OnInputMapped(Ref<ElementMap> elementMap) {
  const auto row = listeningRow_;
  EndListening();
  if (!row || !elementMap) return;
  // One key does one thing, and one thing has one key.
  for (const auto& old : Bindings()) {
    const bool isSameKey =
        old->controllerMap == elementMap->controllerMap &&
        old->elementName == elementMap->elementName &&
        std::ranges::any_of(rows_, [&](const auto& it) { return it->Shows(*old); });
    if (old != elementMap && (isSameKey || row->Shows(*old))) old->controllerMap->Delete(old->id);
  }
  for (ControlsBindingRow& each : Alive(rows_)) each.Refresh();
}

}  // namespace halvorn
