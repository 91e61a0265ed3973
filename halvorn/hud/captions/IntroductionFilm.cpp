#include "halvorn/hud/captions/IntroductionFilm.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {

DESCRIBE(IntroductionFilm, FIELDS(length, fadeTime, veil, stage, skipHint, skipRing, skipTime))

void IntroductionFilm::Start() {
  if (const auto hud = HudManager::Instance()) hud->HideHud(0);
}

void IntroductionFilm::Update() {
  const auto loader = SceneLoader::Instance();
  // It begins as the curtain rises, so that nobody sees the base behind it.
  if (isOver_ || (loader && loader->isLoading && !loader->isSceneReady)) return;
  stage->SetActive(true);
  if (InputManager::IsAnyButtonHeld()) skipHint->SetAlpha(1);
  const float time = Time::unscaledDeltaTime;
  const bool goesOn = held_ > 0 && SaveManager::Options().interactHoldAfterUse;
  held_ = goesOn || InputManager::GetButton(InputActionId::Confirm) ? held_ + time : 0;
  skipRing->SetFillAmount(held_ / skipTime);
  elapsed_ += Time::deltaTime;  // it waits for whoever looks away
  const bool isSkipped = held_ >= skipTime;
  if (!isSkipped && elapsed_ < length) return;
  isOver_ = true;
  StartCoroutine(GiveWay(isSkipped));
}

/// The veil closes over the film, and opens over the game.
Routine IntroductionFilm::GiveWay(bool skipped) {
  for (float time = 0; time < fadeTime; time += Time::unscaledDeltaTime) {
    const float way = 2 * time / fadeTime;
    if (way >= 1 && stage) {
      Destroy(std::exchange(stage, {}));
      if (const auto hud = HudManager::Instance()) hud->ShowHud(fadeTime);
      if (onEnded) onEnded(skipped);
    }
    veil->SetAlpha(way < 1 ? way : 2 - way);
    skipHint->SetAlpha(Mathf::Clamp(1 - way, 0, skipHint->Alpha()));
    co_await NextFrame();
  }
  Destroy(gameObject);
}

}  // namespace halvorn
