#pragma once

#include <string>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/platform/input/InputManager.h"

namespace engine {
class Controller;
class Image;
class Label;
}  // namespace engine

namespace halvorn {

/// Shows what an action is bound to on the controller in use: a picture if there is one, else the
/// name of the key.
class BindingGlyph : public Behaviour {
 public:
  std::string actionName;
  Ref<Image> picture;
  Ref<Label> text;

  void SetAction(std::string action);
  /// Something was bound anew.
  static void MarkAllDirty() { ++*version_; }
  /// What a key is called where there is little room.
  static std::string NameOf(const BindingLabel& binding);
  static std::string NameOf(const ElementMap& binding);  ///< also where no InputManager is
  /// Lets one of the two tell what to press.
  static void Show(const BindingLabel& binding, Image& picture, Label& text);

 protected:
  void OnEnable() override;
  void Update() override;
  /// What it shows.
  virtual BindingLabel Binding() const;

 private:
  void Refresh();

  static inline Static<int> version_{0};
  int shownVersion_ = -1;
  Ref<Controller> joystick_;  ///< in use while it was shown; none for keyboard and mouse

  TYPE(BindingGlyph, Behaviour)
};

/// Always shows the way back.
class BindingGlyphIcon : public BindingGlyph {
 protected:
  BindingLabel Binding() const override;

  TYPE(BindingGlyphIcon, BindingGlyph)
};

}  // namespace halvorn
