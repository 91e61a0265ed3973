/*
 * Keeps a single prompt for its owner and swaps it when another kind is asked for.
 */
#include "halvorn/hud/prompts/PromptTextAccessor.h"

#include "engine/scene/Describe.h"
#include "halvorn/hud/HudManager.h"

namespace halvorn {

DESCRIBE(PromptTextAccessor)

void PromptTextAccessor::HidePrompt() {
  // Lets go of the prompt before closing it, so HasText is false while the old one still fades.
  if (const auto closed = std::exchange(prompt_, {})) closed->Close();
}

template <class Widget>
Ref<Widget> PromptTextAccessor::Show(PromptWidget::Kind kind, Ref<Widget> (HudManager::*spawn)()) {
  // A prompt of the same kind is handed back as it is.
  if (!prompt_ || prompt_->kind != kind) {
    HidePrompt();
    prompt_ = ((*HudManager::Instance()).*spawn)();
  }
  return Ref<Widget>::From(prompt_.Id());
}

Ref<NoticeFader> PromptTextAccessor::ShowHoldPrompt() {
  return Show(PromptWidget::Hold, &HudManager::SpawnMarkerUnderParent);
}
Ref<PromptWidget> PromptTextAccessor::ShowTextPrompt() {
  return Show(PromptWidget::Text, &HudManager::SpawnTextPrompt);
}
Ref<PromptWidget> PromptTextAccessor::ShowPlainPrompt() {
  return Show(PromptWidget::Plain, &HudManager::SpawnPlainPrompt);
}

}  // namespace halvorn
