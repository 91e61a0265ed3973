#include "halvorn/menus/pages/SlideAnimation.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SlideAnimation)

void SlideAnimation::Open() {}
void SlideAnimation::Start() {}
void SlideAnimation::Update() {}

}  // namespace halvorn
