/*
 * Leads from the menu into scenes and back out of them. Opening a row first writes the chain of
 * open pages into a static list, which outlives the change of scene; `ComeBack` takes that list,
 * opens the pages again and selects the row on each. Inside such a scene `SceneExit` frees the
 * pointer, leaves on the back key or a click, and otherwise moves a single choice through two
 * kinds of buttons, those of `GUI` and those of the `EventSystem`.
 */
#include "halvorn/menus/SceneRow.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/input/Input.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Describe.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Gui.h"
#include "engine/ui/Selectable.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {

DESCRIBE(SceneRow, FIELDS(scene), CALLS(Open))
DESCRIBE(SceneExit)

void SceneRow::Awake() {
  if (SceneManager::Exists(scene)) return;
  Log::Error(Text("There is no scene \"", scene, "\", so this row isn't there either"), this);
  gameObject->SetActive(false);
}

/// The pages that led into the scene, the last one first, and the row that was taken on each.
static Static<std::vector<std::pair<std::string, std::string>>> wayIn;

void SceneRow::KeepWayIn() {
  wayIn->clear();
  for (Ref<MenuPage> page = MenuPage::CurrentPage(); page;
       page = dynamic_cast<MenuPage*>(page->previousPage.Get())) {
    const auto row = page->KeptChoice();
    wayIn->emplace_back(page->Name(), row ? row->transform->Parent()->Name() : "");
  }
}

void SceneRow::Open() {
  SoundLibrary::PlayMenuOpen();
  // Must come before the load, which replaces the scene that holds these pages.
  KeepWayIn();
  SaveManager::Instance()->SetRunAside();  // what happens there is no part of it
  SceneLoader::Instance()->LoadScene(scene, false);
}

void SceneRow::ComeBack() {
  const auto pages = FindObjectsOfType<MenuPage>(true);
  // Taking the list leaves it empty, so a second call opens nothing.
  const auto way = std::exchange(*wayIn, {});
  // Backwards, because the innermost page was stored first: if A led to B, the list holds B, A,
  // and A is opened before B.
  for (auto step = way.rbegin(); step != way.rend(); ++step) {
    const auto& [name, row] = *step;
    const auto page = std::ranges::find(pages, name, &MenuPage::Name);
    // Without this page the ones further in are not tried either; those already opened stay open.
    if (page == pages.end()) return;
    if (!(*page)->IsCurrent()) (*page)->Open();
    for (SelectableElement& element : Alive((*page)->elements))
      if (element.transform->Parent()->Name() == row && element.interactable)
        (*page)->Select(&element);
  }
}

void SceneExit::Start() {
  FrameworkUtility::SetCursorLocked(false);
  GUI::ChooseNone();
}

static constexpr std::string_view kNext = "Overview", kUse = "Fire4";  // free in all these scenes

/// On pages of both kinds, also where one lies over the other.
static void Choose() {
  const InputPlayer& player = *InputKit::Player();
  const bool isUsed = InputManager::IsUsingJoystick() ? player.GetButtonDown(kUse)
                                                      : Input::GetKeyDown(KeyCode::Return);
  if (isUsed) {
    GUI::PressChosen();
    EventSystem::Submit();
  }
  if (!player.GetButtonDown(kNext)) return;
  const auto buttons = Object::FindObjectsOfType<Button>();
  // Gives the end of the list when nothing is selected, or when the selection is no `Button`; the
  // step then starts at the first one.
  const auto now = std::ranges::find(buttons, EventSystem::CurrentSelected(), &Button::gameObject);
  auto next = now == buttons.end() ? buttons.begin() : now + 1;
  // Past the last `Button` the choice passes to `GUI`, and the `EventSystem` selects nothing for
  // as long as `ChooseNext` returns true. Once it returns false the round starts over at the first
  // `Button`. With no `Button` at all, begin equals end, so null is selected.
  if (GUI::HasChosen() || next == buttons.end())
    next = GUI::ChooseNext() ? buttons.end() : buttons.begin();
  // Only one kind may hold the choice, or a single press would set off a button of each.
  if (next != buttons.end()) GUI::ChooseNone();
  EventSystem::SetSelected(next == buttons.end() ? nullptr : (*next)->gameObject);
}

void SceneExit::Update() {
  // Where there is no input manager, Escape is read straight from the keyboard.
  const bool leaves =
      InputManager::Instance()
          ? !InputManager::IsConsoleOpen() && InputManager::GetButtonDown(InputActionId::Back)
          : Input::GetKeyDown(KeyCode::Escape);
  // Returns at once, so that the press that leaves can't also choose or press a button.
  if (leaves) return MainMenuController::ReturnToMainMenu();
  if (!InputManager::IsConsoleOpen()) Choose();
}

/// In the lower right corner, which they leave free.
void SceneExit::OnGUI() {
  if (CheatCommands::uiHidden) return;
  constexpr float kSheet = 720, kWidth = 214, kHeight = 22, kMargin = 4;
  const GUIHeight sheet(kSheet);
  // The sheet is 720 high whatever the window, so the button's top lies at 720 - 22 - 4 = 694 and
  // the hint's at 672.
  const Rect place{sheet.Width() - kWidth - kMargin, kSheet - kHeight - kMargin, kWidth, kHeight};
  const auto way = InputManager::FindActionElementMapForActiveController("Menu");
  const std::string key = way ? BindingGlyph::NameOf(*way) : Localizer::Translate("ESCAPE");
  if (GUI::Button(place, Text(key, "  ", Localizer::Translate("To the menu"))))
    MainMenuController::ReturnToMainMenu();

  if (!GUI::HasChoice() && FindObjectsOfType<Button>().empty()) return;  // the key above will do
  const auto next = InputManager::FindActionElementMapForActiveController(kNext);
  const auto use = InputManager::FindActionElementMapForActiveController(
      InputManager::IsUsingJoystick() ? kUse : "Confirm");
  // The hint names both keys, so it is left out if either has no binding on the active controller.
  if (!next || !use) return;
  const Rect above{place.x, place.y - kHeight, kWidth, kHeight};
  GUI::Box(above);
  GUI::Label(above,
             Format(Localizer::Translate("{0} chooses, {1} presses"), BindingGlyph::NameOf(*next),
                    BindingGlyph::NameOf(*use)),
             {.fontSize = 12, .alignment = TextAnchor::MiddleCenter});
}

}  // namespace halvorn
