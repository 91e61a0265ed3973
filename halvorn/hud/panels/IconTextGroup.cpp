#include "halvorn/hud/panels/IconTextGroup.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(IconTextGroup)

void IconTextGroup::FadeInAll(float) {}
void IconTextGroup::FadeOutAll(float) {}
void IconTextGroup::SetShadowColour(Color) {}
void IconTextGroup::ApplyPaletteColorA() {}
void IconTextGroup::ApplyPaletteColorB() {}
void IconTextGroup::ApplyPaletteColorC() {}
void IconTextGroup::ApplyPaletteColorD() {}
void IconTextGroup::Awake() {}

}  // namespace halvorn
