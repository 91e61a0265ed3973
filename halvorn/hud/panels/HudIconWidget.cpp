#include "halvorn/hud/panels/HudIconWidget.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(HudIconWidget)

void HudIconWidget::SetValue(float) {}
void HudIconWidget::Show(float, float) {}
void HudIconWidget::ShowCountdown(float) {}
void HudIconWidget::HideCountdown() {}
void HudIconWidget::Hide() {}
void HudIconWidget::Dismiss() {}
void HudIconWidget::SetTextures(Ref<Sprite>) {}
void HudIconWidget::SetShadowColour(Color) {}
void HudIconWidget::ClearFills() {}
void HudIconWidget::Start() {}
void HudIconWidget::Appear() {}

}  // namespace halvorn
