/*
 * Gathers the options below root once at the start; a press then has each of them go back to its
 * default, loads the default key maps, saves these and marks the key glyphs for redrawing.
 */
#include "halvorn/menus/options/DefaultsResetButton.h"

#include "engine/input/InputDataStore.h"
#include "engine/input/InputPlayer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/options/OptionBase.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"

namespace halvorn {

DESCRIBE(DefaultsResetButton, FIELDS(root), CALLS(ResetAll))

void DefaultsResetButton::Start() { options_ = root->GetComponentsInChildren<OptionBase>(true); }

void DefaultsResetButton::ResetAll() {
  for (OptionBase& option : Alive(options_)) option.ResetToDefault();
  for (const ControllerKind kind :
       {ControllerKind::Keyboard, ControllerKind::Mouse, ControllerKind::Joystick})
    InputManager::Player()->LoadDefaultMaps(kind);
  // There may be no store; the default maps are in use even then.
  if (const auto store = InputDataStore::Current()) store->Save();
  BindingGlyph::MarkAllDirty();
  SoundLibrary::PlayOptionCue();
}

}  // namespace halvorn
