/*
 * Waits `delay` seconds of game time or for an allowed skip, then asks the scene loader for the
 * next scene with its progress bar showing.
 */
#include "halvorn/menus/SplashScreen.h"

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/input/InputManager.h"

namespace halvorn {

DESCRIBE(SplashScreen, FIELDS(sceneName, delay, allowSkip, skipPrompt), CALLS(LoadNext))

void SplashScreen::Start() {
  if (skipPrompt) skipPrompt->SetActive(false);
  advanceTime_ = Time::time + delay;
}

void SplashScreen::Update() {
  if (isLoading_) return;
  const bool skips = allowSkip && InputManager::GetButtonDown(InputActionId::GoOn);
  if (Time::time >= advanceTime_ || (skips && (!skipPrompt || skipPrompt->activeSelf())))
    LoadNext();
  else if (skips)
    skipPrompt->SetActive(true);
}

void SplashScreen::LoadNext() {
  // Reached from `Update` and by name from outside; whichever comes first sets the flag, and later
  // calls ask for no second load.
  if (std::exchange(isLoading_, true)) return;
  Log::Info(Text("On to the scene ", sceneName));
  SceneLoader::Instance()->LoadScene(sceneName, true);
}

}  // namespace halvorn
