/*
 * Tells the player what to press for an action on the controller in use. Refresh asks the virtual
 * Binding() for a label and hands it to Show, which turns on either the picture or the text.
 * MarkAllDirty raises a version that the glyphs share, and Update compares it with the one last
 * shown.
 */
#include "halvorn/menus/bindings/BindingGlyph.h"

#include "engine/base/Log.h"
#include "engine/input/ControllerMap.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Label.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(BindingGlyph, FIELDS(actionName, picture, text))
DESCRIBE(BindingGlyphIcon)

void BindingGlyph::SetAction(std::string action) {
  actionName = std::move(action);
  // -1 can't equal the shared version, which starts at 0 and only counts up, so Update tries again
  // if Refresh can't show anything yet.
  shownVersion_ = -1;
  Refresh();
}

/// At once: whatever comes up after its time in a frame would be seen with neither.
void BindingGlyph::OnEnable() {
  shownVersion_ = -1;
  Refresh();
}

static Ref<Controller> JoystickInUse() {
  return InputManager::IsUsingJoystick() ? InputManager::Player()->LastActiveController() : nullptr;
}

void BindingGlyph::Update() {
  // The joystick itself is compared, so one that takes over from another is noticed, too, though
  // nothing was bound anew.
  if (shownVersion_ != *version_ || joystick_ != JoystickInUse()) Refresh();
}

void BindingGlyph::Refresh() {
  if (!InputManager::Instance()) return;  // as soon as there is one
  shownVersion_ = *version_;
  joystick_ = JoystickInUse();
  Show(Binding(), *picture, *text);
}

BindingLabel BindingGlyph::Binding() const {
  if (!actionName.empty() && !InputKit::FindAction(actionName))
    Log::Error(InputKit::WhyNone(actionName), this);
  return InputManager::Instance()->GetBindingLabel(actionName,
                                                   InputManager::LastActiveControllerType());
}

BindingLabel BindingGlyphIcon::Binding() const {
  return InputManager::Instance()->GetBindingLabel(
      InputManager::GetDefaultMap(InputManager::LastActiveControllerType()));
}

std::string BindingGlyph::NameOf(const BindingLabel& binding) {
  if (binding.label.empty()) return Localizer::Translate("Settings");  // there he can choose one
  std::string name;  // letters have no translation
  // A label that neither category knows is shown as it is: "W" comes out as "W".
  return Localizer::TryTranslate(binding.label, "Keys", name) ||
                 Localizer::TryTranslate(binding.label, Localizer::kDefaultCategory, name)
             ? name
             : binding.label;
}

std::string BindingGlyph::NameOf(const ElementMap& binding) {
  return NameOf(BindingLabel{InputManager::LabelOf(binding), {}});
}

void BindingGlyph::Show(const BindingLabel& binding, Image& picture, Label& text) {
  picture.gameObject->SetActive(bool(binding.glyph));
  picture.sprite = binding.glyph;
  text.gameObject->SetActive(!binding.glyph);
  text.text = NameOf(binding);
}

}  // namespace halvorn
