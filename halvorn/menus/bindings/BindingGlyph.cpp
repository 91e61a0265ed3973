#include "halvorn/menus/bindings/BindingGlyph.h"

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Label.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(BindingGlyph, FIELDS(actionName, picture, text))

void BindingGlyph::SetAction(std::string action) {
  actionName = std::move(action);
  Refresh();
}

void BindingGlyph::Update() {
  if (shownVersion_ != *version_ || wasUsingJoystick_ != InputManager::IsUsingJoystick()) Refresh();
}

void BindingGlyph::Refresh() {
  shownVersion_ = *version_;
  wasUsingJoystick_ = InputManager::IsUsingJoystick();
  Show(InputManager::Instance()->GetBindingLabel(actionName,
                                                 InputManager::LastActiveControllerType()),
       *picture, *text);
}

void BindingGlyph::Show(const BindingLabel& binding, Image& picture, Label& text) {
  picture.gameObject->SetActive(bool(binding.glyph));
  picture.sprite = binding.glyph;
  text.gameObject->SetActive(!binding.glyph);
  // Some names have a short form for this; letters have no translation.
  if (!Localizer::TryTranslate(binding.label, "Keys", text.text) &&
      !Localizer::TryTranslate(binding.label, Localizer::kDefaultCategory, text.text))
    text.text = binding.label;
}

}  // namespace halvorn
