#include "halvorn/hud/prompts/PromptWidget.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PromptWidget)
DESCRIBE(NoticeFader)

void PromptWidget::SetText(std::string_view) {}
void PromptWidget::Close() {}
void NoticeFader::SetProgress(float) {}
bool NoticeFader::IsFull() const { return false; }
float NoticeFader::Progress() const { return {}; }
void NoticeFader::Close() {}
void NoticeFader::Start() {}
void NoticeFader::Update() {}

}  // namespace halvorn
