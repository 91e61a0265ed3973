#pragma once

#include <string_view>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Label;
}

namespace halvorn {

class SelectableElement;

/// A row of the settings: a name and a value that left and right change while it is selected.
class OptionBase : public Behaviour {
 public:
  Ref<Label> label;       ///< those below it, if none is given
  Ref<Label> valueLabel;  ///< without one the label says both

  /// For those that have to do with how he moves and aims; what he sees and hears stays his choice.
  virtual void ResetToDefault() {}
  virtual void Decrease() {}
  virtual void Increase() {}
  virtual void Reload() {}   ///< reads the stored value again
  virtual void Refresh() {}  ///< writes the label

 protected:
  void Start() override;
  void Update() override;

  /// Whether it changes anything while the other settings are as they are; else it can't be chosen.
  virtual bool Counts() const { return true; }
  /// Whether it changes further that way while the key stays down.
  virtual bool GoesOn(int /*direction*/) const { return false; }
  /// The name in the base language, the value as it is shown.
  void Show(std::string_view name, std::string_view value);

  Ref<SelectableElement> element_;  ///< on the same object

  TYPE(OptionBase, Behaviour)
};

/// A button that changes the option beside it.
class OptionArrowButton : public Behaviour {
 public:
  bool increase = true;

 protected:
  void Start() override;

  TYPE(OptionArrowButton, Behaviour)
};

}  // namespace halvorn
