#include "halvorn/hud/prompts/AnimatedHudElement.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(AnimatedHudElement)

void AnimatedHudElement::Finish() {}
void AnimatedHudElement::Awake() {}
void AnimatedHudElement::Start() {}
void AnimatedHudElement::Update() {}

}  // namespace halvorn
