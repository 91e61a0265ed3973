#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Button;
class Graphic;
}  // namespace engine

namespace halvorn {

/// Gives further parts of a button the colours of its states.
class SelectionHighlighter : public Behaviour {
 public:
  std::vector<Ref<Graphic>> graphics;

  void ShowHighlighted();  ///< unless the button can't be used
  void ShowNormal();
  void ShowPressed();
  /// Highlighted while it is selected.
  void Refresh();
  void SetColour(Color colour);

 protected:
  void Awake() override;
  void OnPointerEnter(const PointerEventData&) override;
  void OnPointerExit(const PointerEventData&) override;
  void OnPointerDown(const PointerEventData&) override;
  void OnPointerUp(const PointerEventData&) override;
  void OnSelect(const PointerEventData&) override { Refresh(); }
  void OnDeselect(const PointerEventData&) override { Refresh(); }

 private:
  Ref<Button> button_;  ///< on the same object
  bool isPointedAt_ = false;

  TYPE(SelectionHighlighter, Behaviour)
};

}  // namespace halvorn
