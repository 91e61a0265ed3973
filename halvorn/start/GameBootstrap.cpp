/*
 * Brings the game up in one pass through Awake: settings and startup assets first, then save files
 * and options, then the pool and the managers, and last the startup prefabs. Most steps run within
 * Try, so one that throws is logged and the next still runs. Options and language come back
 * through callbacks, and quitting settles a running level before the shutdown is marked.
 */
#include "halvorn/start/GameBootstrap.h"

#include <algorithm>

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/core/LayerUtility.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/input/PlatformInput.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/store/PlatformSettings.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/start/StartupAsset.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/space/SpatialGridRegistry.h"

namespace halvorn {

DESCRIBE(StartupAsset)
DESCRIBE(LayerPairs)
DESCRIBE(GameBootstrap, FIELDS(startupPrefabs, platformSettings, startupAssets))

constexpr std::string_view kLaunchArgument = "developer";

/// A step of the start whose failure doesn't keep the game from starting.
template <class Step>
static void Try(std::string_view what, Step step) {
  // What a step did before it threw stays done, and the rest of that step is skipped; steps that
  // need each other therefore share one Try.
  try {
    step();
  } catch (...) {
    Log::Exception(Text("At the start, ", what));
  }
}

void LayerPairs::Initialise() { LayerUtility::IgnoreLayerPairs(); }

void GameBootstrap::Awake() {
  // A second instance leaves before it adds a listener or any component.
  if (Instance()) return;
  SingletonBehaviour::Awake();
  Localizer::LanguageChanged.AddListener(Bind<&GameBootstrap::OnLanguageChanged>(this));

  const auto& arguments = Application::arguments;
  LaunchFlag = std::count(arguments.begin(), arguments.end(), kLaunchArgument) > 0;
  if (LaunchFlag) Log::Info("Started for development");

  Try("the platform settings", [&] { platformSettings->SetActive(); });
  for (const Ref<StartupAsset>& asset : startupAssets)
    Try("a startup asset", [&] { asset->Initialise(); });
  DontDestroyOnLoad(gameObject);

  // The component is added before the platform's files are initialised, and the options are
  // requested between the two initialising calls.
  Try("the options", [&] {
    gameObject->AddComponent<SaveFiles>();
    SaveFiles::Platform().Initialize();
    GameOptions::Load(Bind<&GameBootstrap::OnOptionsLoaded>(this));
    SaveFiles::Platform().PostInitialize();
  });
  PlatformInput::WatchControllerRemoval();
  gameObject->AddComponent<PauseController>();
  Try("the object pool", [&] {
    const auto pool = GameObject::Create("ObjectPool", transform)->AddComponent<ObjectPool>();
    pool->poolingDisabled = GameSettings::Instance()->poolingFlag;
  });
  runtimeRoot = GameObject::Create("Runtime", transform)->transform;
  Try("the managers", [&] {
    gameObject->AddComponent<RunInventory>();
    gameObject->AddComponent<SaveManager>();
    gameObject->AddComponent<CheatCommands>();
    gameObject->AddComponent<SpatialGridRegistry>();
  });
  // Each prefab has its own Try, so one that fails doesn't keep out those after it.
  for (const Ref<GameObject>& prefab : startupPrefabs)
    Try("a startup prefab", [&] { Instantiate(prefab)->transform->SetParent(transform); });
}

/// A scene that is opened by itself to play in it is tried as if from the menu.
void GameBootstrap::Start() {
  // The comparison with this matters because Awake's early return doesn't by itself keep Start
  // from running on a second instance.
  if (Instance() == this && PlayerCharacter::Instance() && !RunMapManager::Instance())
    SaveManager::Instance()->SetRunAside();
}

void GameBootstrap::OnOptionsLoaded(const GameOptions* options) {
  if (options) {
    SaveFiles::CurrentSlot = options->saveSlot;
    return;
  }
  // Null options mean that defaults are saved, with the two screen flags opposite: opened in full
  // screen, fullScreen is true and windowed false.
  GameOptions usual;
  usual.fullScreen = Screen::IsFullScreen();  // as the game has opened
  usual.windowed = !usual.fullScreen;
  usual.Save();
}

void GameBootstrap::OnLanguageChanged() {
  // The listener is added before the SaveManager, so a language change during the start may find
  // none.
  if (const auto saves = SaveManager::Instance())
    saves->options.language = Localizer::CurrentLanguage();
  BindingGlyph::MarkAllDirty();  // keys have names
}

void GameBootstrap::OnApplicationQuit() {
  // Comes first, so that IsQuitting is still false while the level is being won.
  if (const auto level = LevelManager::Instance()) level->WinBeforeHeLeaves();
  TypeRegistry::MarkShuttingDown();
  IsQuitting = true;
}

}  // namespace halvorn
