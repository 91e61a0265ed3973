#include "halvorn/hud/captions/IntroductionFilm.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {

DESCRIBE(IntroductionFilm,
         FIELDS(length, fadeTime, veil, stage, skipHint, skipText, skipRing, skipTime))

void IntroductionFilm::Awake() {
  if (skipText && SaveManager::Options().interactHoldAfterUse)
    skipText->text = "Skip the introduction";  // it is translated later
}

void IntroductionFilm::Start() {
  if (const auto hud = HudManager::Instance()) hud->HideHud(0);
}

void IntroductionFilm::Update() {
  const auto loader = SceneLoader::Instance();
  // It begins as the curtain rises, so that nobody sees the base behind it.
  if (isOver_ || (loader && loader->isLoading && !loader->isSceneReady)) return;
  stage->SetActive(true);
  const bool isTold = skipHint->Alpha() > 0;
  if (InputManager::IsAnyButtonHeld()) skipHint->SetAlpha(1);
  bool skips = InputManager::GetButton(InputActionId::Confirm);
  // One press is enough for whoever has chosen so, once he can have read what it does.
  if (SaveManager::Options().interactHoldAfterUse)
    skips = held_ > 0 || (isTold && InputManager::GetButtonDown(InputActionId::Confirm));
  held_ = skips ? held_ + Time::unscaledDeltaTime : 0;
  skipRing->SetFillAmount(held_ / skipTime);
  elapsed_ += Time::deltaTime;  // it waits for whoever looks away
  const bool isSkipped = held_ >= skipTime;
  if (!isSkipped && elapsed_ < length) return;
  isOver_ = true;
  StartCoroutine(GiveWay(isSkipped));
}

/// The veil closes over the film, and opens over the game. However long a frame takes while the
/// first level is built, nobody is left behind it.
Routine IntroductionFilm::GiveWay(bool skipped) {
  const float half = fadeTime / 2;
  for (float time = 0; time < half; time += Time::unscaledDeltaTime) {
    veil->SetAlpha(time / half);
    skipHint->SetAlpha(Mathf::Clamp(1 - time / half, 0, skipHint->Alpha()));
    co_await NextFrame();
  }
  veil->SetAlpha(1);
  skipHint->SetAlpha(0);
  Destroy(std::exchange(stage, {}));
  if (const auto hud = HudManager::Instance()) hud->ShowHud(fadeTime);
  if (onEnded) onEnded(skipped);
  co_await NextFrame();
  for (float time = 0; time < half; time += Time::unscaledDeltaTime) {
    veil->SetAlpha(1 - time / half);
    co_await NextFrame();
  }
  Destroy(gameObject);
}

}  // namespace halvorn
