#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/hud/prompts/PromptWidget.h"

namespace halvorn {

class HudManager;

/// Base of things that one can use: shows one prompt at a time on the HUD.
///
///   ShowTextPrompt()->SetText(Localizer::Translate("Open"));
class PromptTextAccessor : public Behaviour {
 public:
  bool HasText() const { return bool(prompt_); }
  void HidePrompt();

  // Each takes the place of a prompt of another kind; the caller gives it its text.
  Ref<NoticeFader> ShowHoldPrompt();
  Ref<PromptWidget> ShowTextPrompt();   ///< with a text
  Ref<PromptWidget> ShowPlainPrompt();  ///< plain

  // Further names for the same; the game uses those above.
  Ref<PromptWidget> ShowPromptA() { return ShowTextPrompt(); }
  Ref<PromptWidget> ShowPromptB() { return ShowPlainPrompt(); }

 private:
  template <class Widget>
  Ref<Widget> Show(PromptWidget::Kind kind, Ref<Widget> (HudManager::*spawn)());

  Ref<PromptWidget> prompt_;

  TYPE(PromptTextAccessor, Behaviour)
};

}  // namespace halvorn
