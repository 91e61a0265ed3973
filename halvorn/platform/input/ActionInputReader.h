#pragma once

#include "halvorn/core/InputService.h"

namespace halvorn {

/// Answers the game's questions about named buttons and axes with what the player has bound, on
/// whatever device, and turns the view as the options say.
class ActionInputReader : public InputService {
 public:
  /// A mouse tells how far it has moved, a stick how fast the view shall turn: with this on it
  /// turns as fast at any frame rate.
  bool scaleControllerLook = true;
  int lookXActionId = 18;  ///< numbers in assets/settings/Input.asset
  int lookYActionId = 19;
  float controllerLookScale = 60;  ///< frames a second at which a stick's value counts as it is
  bool useSmoothDeltaTime = false;

 protected:
  void Awake() override;
  void OnFieldsChanged() override { ResolveLookActions(); }

  void RegisterDefaults(Group) override {}  // there are no keys here
  bool Active(std::string_view name) override;
  bool Held(std::string_view name) override;
  bool Down(std::string_view name) override;
  bool Up(std::string_view name) override;
  float Axis(std::string_view name) override;

 private:
  void ResolveLookActions();

  std::string lookXActionName_, lookYActionName_;

  TYPE(ActionInputReader, InputService)
};

}  // namespace halvorn
