#include "halvorn/hud/prompts/PromptTextAccessor.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PromptTextAccessor)

void PromptTextAccessor::HidePrompt() {}
Ref<NoticeFader> PromptTextAccessor::ShowHoldPrompt() { return {}; }
Ref<PromptWidget> PromptTextAccessor::ShowPromptA() { return {}; }
Ref<PromptWidget> PromptTextAccessor::ShowPromptB() { return {}; }

}  // namespace halvorn
