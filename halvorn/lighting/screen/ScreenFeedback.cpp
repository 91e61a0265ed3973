#include "halvorn/lighting/screen/ScreenFeedback.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ScreenFeedback)

void ScreenFeedback::PlayColourPulse() {}
void ScreenFeedback::PlayColourPulseB() {}
void ScreenFeedback::PlayColourFade() {}
void ScreenFeedback::StartSpeedFeedback() {}
void ScreenFeedback::StopSpeedFeedback() {}
void ScreenFeedback::Awake() {}
void ScreenFeedback::Update() {}
Routine ScreenFeedback::RampTint(Color, bool) { co_return; }
Routine ScreenFeedback::RampSpeed(float) { co_return; }

}  // namespace halvorn
