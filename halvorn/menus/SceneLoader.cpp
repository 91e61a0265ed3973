#include "halvorn/menus/SceneLoader.h"

#include <functional>
#include <string>
#include <vector>

#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/FirstSights.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/shapes/recipes/MeshRecipe.h"
#include "engine/graphics/surfaces/ShaderVariant.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Gui.h"
#include "halvorn/hud/panels/HudTextLabel.h"
#include "halvorn/menus/options/VolumeOption.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(SceneLoader, FIELDS(canvas, fadeGroup, progressFill, loadingPanel, loadingLabel,
                             consoleOverlay, progressShare, fadeInTime, fadeOutTime))

constexpr const char* kSceneBetween = "between";  ///< open while the old one is gone already
constexpr int kAboveAll = 100;
constexpr double kPerFrame = 0.01;  ///< seconds of work, so that the curtain keeps moving
constexpr float kHold = 0.5f;       ///< seconds that the new scene has to itself
constexpr float kPatience = 30.f;   ///< seconds; a level that takes longer won't come any more

void SceneLoader::Awake() {
  if (Instance()) return Destroy(gameObject);
  SingletonBehaviour::Awake();
  DontDestroyOnLoad(gameObject);
  canvas->gameObject->SetActive(false);
}

void SceneLoader::LoadScene(std::string_view name, bool showProgress, bool showLoadingPanel) {
  BeginLoad({std::string(name), showProgress, showLoadingPanel});
}

void SceneLoader::BeginLoad(Request request) {
  // The lift is on its way for as long as a level takes: no curtain need fall on that.
  const auto lift = RunFlowController::Instance();
  if (request.sceneName.empty() && lift && lift->IsActive()) return;
  if (phase_ >= Phase::Loading) {
    next_ = std::move(request);
    hasNext_ = true;
    return;
  }
  // The curtain is still coming down: one load does for both.
  if (phase_ == Phase::Covering && request.sceneName.empty()) return;
  request_ = std::move(request);
  if (phase_ == Phase::Idle) fadeTimer_ = 0;
  phase_ = Phase::Covering;
  isLoading = true;
  isSceneReady = false;
  Show();
  if (const auto pause = PauseController::Instance()) pause->Apply();
}

void SceneLoader::Show() {
  canvas->gameObject->SetActive(true);
  canvas->sortingOrder = kAboveAll;
  fadeGroup->gameObject->SetActive(true);
  loadingPanel->SetActive(request_.showLoadingPanel);
  if (!loadingLabel->enabled() && !*CheatCommands::loadingLabelHidden) loadingLabel->Show();
  progressFill->SetFillAmount(0);
  progressFill->gameObject->SetActive(request_.showProgress);
}

SceneLoader::~SceneLoader() { GUI::isCurtained = false; }

void SceneLoader::Update() {
  GUI::isCurtained = isLoading;
  if (!isLoading) return;
  const auto player = PlayerCharacter::Instance();
  if (player && player->cameraDetached) player->SetCameraDetached(false);
  if (phase_ == Phase::Covering && Fade(fadeInTime, true)) Cover();
  if (phase_ == Phase::Uncovering && Fade(fadeOutTime, false)) Uncover();
}

bool SceneLoader::Fade(float duration, bool covering) {
  fadeTimer_ += Time::unscaledDeltaTime;
  const float part = duration > 0 ? Mathf::Clamp01(fadeTimer_ / duration) : 1;
  fadeGroup->SetAlpha(TweenUtility::Ease01(covering ? part : 1 - part, Easing::InOutCubic));
  if (request_.showLoadingPanel) VolumeOption::ScaleVolume(1 - fadeGroup->Alpha());
  return fadeTimer_ > duration;
}

void SceneLoader::Cover() {
  phase_ = Phase::Loading;
  if (const auto pause = PauseController::Instance()) {
    pause->ClearPausers();
    InputManager::UpdateCursorLock(true);
  }
  if (!request_.sceneName.empty()) {
    SceneManager::LoadSceneNow(kSceneBetween);
    // A machine's roar or an alarm lasts longer than the curtain.
    SoundEngine::StopAllBut("Music_*");
  }
  StartCoroutine(LoadRoutine());
}

void SceneLoader::Uncover() {
  phase_ = Phase::Idle;
  isLoading = false;
  fadeGroup->gameObject->SetActive(false);
  canvas->gameObject->SetActive(false);
  if (const auto pause = PauseController::Instance()) pause->Apply();
  if (std::exchange(hasNext_, false)) BeginLoad(std::move(next_));
}

Routine SceneLoader::LoadRoutine() {
  co_await RealSeconds(MenuPage::TweenTime);
  const bool loadsScene = !request_.sceneName.empty();
  if (loadsScene) {
    co_await StartCoroutine(LoadRequestedScene());
  } else {
    progressFill->SetFillAmount(0.1f);
    co_await NextFrame();
  }

  const float giveUpAt = Time::unscaledTime + kPatience;
  const auto isAwaited = [=] {
    const auto map = RunMapManager::Instance();
    const auto level = LevelManager::Instance();
    return (map && (!map->baseScene || !map->baseScene->isLoaded || map->levelLoading)) ||
           (level && level->HasBegun() && !level->IsFilled());
  };
  while (isAwaited() && Time::unscaledTime < giveUpAt) {
    const auto level = LevelManager::Instance();
    const float built = level && level->HasBegun() ? level->buildProgress : 0;
    const float share = loadsScene ? progressShare : 0;
    progressFill->SetFillAmount(
        Mathf::Max(progressFill->FillAmount(), share + (1 - share) * built));
    co_await NextFrame();
  }
  if (isAwaited()) Log::Error("The level isn't built; the curtain rises all the same");
  progressFill->SetFillAmount(1);

  isSceneReady = true;
  if (const auto pause = PauseController::Instance()) pause->Apply();
  const RoutineHandle sights = StartCoroutine(PrepareFirstSights());
  co_await RealSeconds(kHold);
  if (sights) co_await sights;
  phase_ = Phase::Uncovering;
  fadeTimer_ = 0;
  if (const auto player = PlayerCharacter::Instance()) player->RefreshControl();
  loadingLabel->Hide();
}

/// The curtain keeps moving meanwhile, and its bar fills up to `share`. Where nobody watches all is
/// done at once, so that the same inputs always give the same frames.
static Routine WarmUpShaders(Ref<Image> bar, float share) {
  const std::vector<ShaderVariant> variants = ShaderVariant::All();
  double begin = Time::realtimeSinceStartupAsDouble();
  for (std::size_t i = 0; i < variants.size(); ++i) {
    variants[i].Compile();
    if (!Screen::IsWindow() || Time::realtimeSinceStartupAsDouble() - begin < kPerFrame) continue;
    bar->SetFillAmount(share * static_cast<float>(i) / static_cast<float>(variants.size()));
    co_await NextFrame();
    begin = Time::realtimeSinceStartupAsDouble();
  }
}

/// What levels are made of, and all settings with what they name: else the first word that is
/// spoken and the first machine that is stunned would read theirs in the midst of play. Whoever
/// starts quickly waits behind the moving curtain for meshes that are still being built, not in a
/// frame that stands still.
static Routine ReadAhead() {
  while (!AreMeshesAhead()) co_await NextFrame();
  std::vector<std::function<void()>> reads;
  for (const std::string& name : Resources::Names(typeid(GameObject), "modules"))
    reads.emplace_back([name] { Resources::Load<GameObject>(name); });
  for (const std::string& name : Resources::Names(typeid(GameSettings)))
    if (name.find('/') == name.npos)  // others lie beside what they are about
      reads.emplace_back([name] { Resources::Load<Asset>(name); });
  double begin = Time::realtimeSinceStartupAsDouble();
  for (const auto& read : reads) {
    read();
    if (Time::realtimeSinceStartupAsDouble() - begin < kPerFrame) continue;
    co_await NextFrame();
    begin = Time::realtimeSinceStartupAsDouble();
  }
}

Routine SceneLoader::LoadRequestedScene() {
  const std::string name = request_.sceneName;
  const auto load = SceneManager::LoadSceneAsync(name);
  load->allowSceneActivation = false;
  co_await StartCoroutine(WarmUpShaders(progressFill, progressShare));
  if (Screen::IsWindow()) co_await StartCoroutine(ReadAhead());
  while (load->progress < 0.9f && !load->isDone) {
    progressFill->SetFillAmount(
        Mathf::Max(progressFill->FillAmount(), load->progress * progressShare));
    co_await NextFrame();
  }
  progressFill->SetFillAmount(progressShare);
  load->allowSceneActivation = true;
  while (!load->isDone) co_await NextFrame();

  const std::string menu = GameSettings::Instance()->menuSceneName;
  if (SceneManager::GetSceneByName(name) || name == menu) co_return;
  Log::Error(Text("Back to the menu, as there is no scene ", name));
  SceneManager::LoadSceneNow(menu);
}

}  // namespace halvorn
