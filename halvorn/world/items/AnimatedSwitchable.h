#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
}

namespace halvorn {

class AimProbe;
class NoticeFader;

/// Base of things that are used once: whoever looks at one is offered a prompt, and holding the
/// button uses it. Its AimProbe calls ShowPrompt and HidePrompt.
class AnimatedSwitchable : public Behaviour {
 public:
  Ref<GameObject> hideOnUse;  ///< not there any more when it is used up
  bool used = false;

  virtual std::string GetPromptText() const { return {}; }
  virtual void Use() = 0;
  /// It is used up.
  void Finish() { SetUsed(true); }
  /// It can be used once more.
  void Renew() { SetUsed(false); }

  virtual void ShowPrompt();
  void HidePrompt();
  bool IsHalfUsed() const;  ///< he holds the button for it

 protected:
  void Awake() override;
  void OnDisable() override;

 private:
  void SetUsed(bool isUsed);
  Routine TakeAway();

  Ref<Animator> animator_;
  Ref<AimProbe> probe_;
  Ref<NoticeFader> marker_;

  TYPE(AnimatedSwitchable, Behaviour)
};

}  // namespace halvorn
