/*
 * Passes questions about named buttons and axes on to the InputKit player and corrects the two
 * look axes on the way. ResolveLookActions turns their numbers into names, at the start and again
 * when fields change, and Axis compares what it is asked for with these names.
 */
#include "halvorn/platform/input/ActionInputReader.h"

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Describe.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(ActionInputReader, FIELDS(scaleControllerLook, lookXActionId, lookYActionId,
                                   controllerLookScale, useSmoothDeltaTime))

void ActionInputReader::Awake() {
  ResolveLookActions();
  BecomeInstance();
}

void ActionInputReader::ResolveLookActions() {
  if (!scaleControllerLook) return;
  const auto resolve = [this](int id, std::string& name) {
    if (const InputAction* action = InputKit::FindAction(id)) {
      name = action->name;
      return;
    }
    Log::Error(Text("No action has the number ", id, ", so sticks turn the view by the frame"),
               this);
    // One missing number ends the scaling for both axes, and ResolveLookActions returns at once
    // until the field is set again.
    scaleControllerLook = false;
  };
  resolve(lookXActionId, lookXActionName_);
  resolve(lookYActionId, lookYActionName_);
}

bool ActionInputReader::Held(std::string_view name) { return InputKit::Player()->GetButton(name); }
bool ActionInputReader::Down(std::string_view name) {
  return InputKit::Player()->GetButtonDown(name);
}
bool ActionInputReader::Up(std::string_view name) { return InputKit::Player()->GetButtonUp(name); }
bool ActionInputReader::Active(std::string_view name) {
  return Held(name) || Down(name) || Up(name);
}

float ActionInputReader::Axis(std::string_view name) {
  const InputPlayer& player = *InputKit::Player();
  float value = player.GetAxis(name);
  if (scaleControllerLook && (name == lookXActionName_ || name == lookYActionName_)) {
    // Both may move in the same frame, and a stick barely touched is no device in use yet.
    const float way = player.GetAxisWay(name);
    const float delta = useSmoothDeltaTime ? Time::smoothDeltaTime : Time::deltaTime;
    // Keeps the divisor from falling below minTimeScale when time stands still or nearly so.
    const float slow = Mathf::Max(Time::timeScale, TimeScaleUtility::minTimeScale);
    // Only what goes beyond the way is scaled. With controllerLookScale at 60 and time scale 1, a
    // delta of 1/60 gives the factor 1 and a delta of 1/30 gives 2, so half as many frames turn
    // the view just as far.
    value = way + (value - way) * delta / slow * controllerLookScale;  // hands are never slowed
  }
  const bool isInverted = name == lookYActionName_ && SaveManager::Options().invertLookY;
  return isInverted && MenuPage::IsAtRoot() ? -value : value;
}

}  // namespace halvorn
