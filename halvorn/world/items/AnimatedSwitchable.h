#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
class Label;
}  // namespace engine

namespace halvorn {

class NoticeFader;

/// Base of things that are used once: whoever looks at one is offered a prompt, and holding the
/// button uses it. Its AimProbe calls ShowPrompt and HidePrompt.
class AnimatedSwitchable : public Behaviour {
 public:
  Ref<GameObject> hideOnUse;  ///< not there any more when it is used up
  float labelHideTime = 0;    ///< game time; no prompt before
  bool used = false;

  virtual std::string GetPromptText() const { return {}; }
  virtual void Use() = 0;
  /// It is used up.
  void Finish();
  /// It can be used once more.
  void Renew();

  void ShowPrompt();
  void ShowPromptText(const std::string& text);
  void HidePrompt();                        ///< unless it is used up
  void ShowLabel(const std::string& text);  ///< a line that asks for nothing
  void HideAll();

 protected:
  void Awake() override;
  void Update() override;

  Ref<Animator> animator_;

 private:
  void ReleaseMarker();
  void DestroyLabel();

  Ref<NoticeFader> marker_;
  Ref<Label> label_;

  TYPE(AnimatedSwitchable, Behaviour)
};

}  // namespace halvorn
