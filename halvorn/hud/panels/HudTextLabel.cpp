#include "halvorn/hud/panels/HudTextLabel.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(HudTextLabel)

void HudTextLabel::Show() {}
void HudTextLabel::Hide() {}
void HudTextLabel::ShowEntry(std::string, bool) {}
void HudTextLabel::Start() {}
void HudTextLabel::Update() {}
void HudTextLabel::Translate() {}

}  // namespace halvorn
