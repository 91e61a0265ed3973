#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PostProcessFeedbackDriver)

void PostProcessFeedbackDriver::BeginTransition(Delegate<void()>, bool) {}
void PostProcessFeedbackDriver::ClearCallbacks() {}
Ref<PostProcessVolume> PostProcessFeedbackDriver::FeedbackVolume() { return {}; }
void PostProcessFeedbackDriver::RefreshSettings() {}
void PostProcessFeedbackDriver::Start() {}
void PostProcessFeedbackDriver::Update() {}
void PostProcessFeedbackDriver::OnDestroy() {}
void PostProcessFeedbackDriver::ApplyAmount(float) {}

}  // namespace halvorn
