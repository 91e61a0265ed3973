#include "halvorn/hud/panels/WeaponHudPanel.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(WeaponHudPanel)

void WeaponHudPanel::SwitchToLayout1() {}
void WeaponHudPanel::SwitchToLayout2() {}
void WeaponHudPanel::SwitchToLayout3() {}
void WeaponHudPanel::SwitchToLayout4() {}
void WeaponHudPanel::ShowFull() {}
void WeaponHudPanel::ShowDimmed() {}
void WeaponHudPanel::HideGroup() {}
void WeaponHudPanel::Clear() {}
void WeaponHudPanel::SetCountText(float, float) {}
void WeaponHudPanel::SetValueText(float, float) {}
void WeaponHudPanel::SetValueTextWithSuffix(float, float) {}
void WeaponHudPanel::SetPercentText(float) {}
void WeaponHudPanel::SetLabelText(std::string_view) {}
void WeaponHudPanel::SetNameText(std::string_view) {}
void WeaponHudPanel::ShowReadiness(float) {}
void WeaponHudPanel::HideSlide() {}
void WeaponHudPanel::HideSlideAndClearValue() {}
void WeaponHudPanel::SetMarkerActive(bool) {}
void WeaponHudPanel::ApplyPaletteA() {}
void WeaponHudPanel::ApplyPaletteB() {}
float WeaponHudPanel::GetLinkedValue() const { return {}; }
void WeaponHudPanel::ArrangeLeft() {}
void WeaponHudPanel::ArrangeRight() {}

}  // namespace halvorn
