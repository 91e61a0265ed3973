#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/platform/input/InputManager.h"

namespace halvorn {

class PanelLookupHelper;

/// Lets the pointer do what a key does: while it is down on this, the action counts as held. A
/// panel is chosen as soon as the pointer comes to it.
class PointerAction : public Behaviour {
 public:
  InputActionId action = InputActionId::Confirm;
  Ref<PanelLookupHelper> panel;  ///< none for the one on its own object

 protected:
  void OnPointerEnter(const PointerEventData&) override { Choose(); }
  void OnPointerDown(const PointerEventData& event) override;
  void OnPointerUp(const PointerEventData&) override { Release(); }
  void OnDisable() override { Release(); }

 private:
  void Choose();
  void Release();

  bool isDown_ = false;

  TYPE(PointerAction, Behaviour)
};

}  // namespace halvorn
