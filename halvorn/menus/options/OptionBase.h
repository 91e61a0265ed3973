#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Button;
class Label;
}  // namespace engine

namespace halvorn {

class SelectableElement;

/// A row of the settings: a name and a value that left and right change while it is selected.
class OptionBase : public Behaviour {
 public:
  Ref<Label> label;  ///< name and value

  virtual void ResetToDefault() {}
  virtual void Decrease() {}
  virtual void Increase() {}
  virtual void Reload() {}   ///< reads the stored value again
  virtual void Refresh() {}  ///< writes the label

 protected:
  void Start() override;
  void Update() override;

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
