#include "halvorn/world/items/AnimatedSwitchable.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(AnimatedSwitchable, FIELDS(hideOnUse), CALLS(ShowPrompt, HidePrompt, Use))

void AnimatedSwitchable::Awake() {}
void AnimatedSwitchable::Update() {}
void AnimatedSwitchable::Finish() { used = true; }
void AnimatedSwitchable::ShowPrompt() {}
void AnimatedSwitchable::ShowPromptText(const std::string&) {}
void AnimatedSwitchable::HidePrompt() {}
void AnimatedSwitchable::ShowLabel(const std::string&) {}
void AnimatedSwitchable::HideAll() {}

}  // namespace halvorn
