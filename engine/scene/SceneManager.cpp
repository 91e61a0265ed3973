/*
 * Queues scene loads and unloads and works them off in the kScenes step of a frame; LoadSceneNow
 * goes past the queue. A load first builds its root objects, then Activate opens the new scene,
 * unloads the old ones in Single mode and wakes the roots. Unloading and waking run game code that
 * may close scenes, so the Ref is tested after each such step.
 */
#include "engine/scene/SceneManager.h"

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "engine/base/Application.h"
#include "engine/base/Text.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Life.h"
#include "engine/scene/ObjectReader.h"

namespace engine {
namespace {

struct Loading : AsyncOperation {
  std::string name;
  LoadSceneMode mode = LoadSceneMode::Single;
  std::vector<GameObject*> roots;  // built, but not awake yet
  bool isRead = false;
  bool atOnce = false;  // all of it in one frame
};

struct Unloading : AsyncOperation {
  Ref<Scene> scene;
};

std::vector<std::shared_ptr<AsyncOperation>> operations;

void Finish(AsyncOperation& operation) {
  operation.progress = 1;
  operation.isDone = true;
}

void Unload(Ref<Scene> scene) {
  if (!scene) return;
  scene->isLoaded = false;
  scene->Clear();
  // The listeners and Close need a scene that is still there.
  if (!scene) return;  // closed by one of its last messages
  (*SceneManager::sceneUnloaded)(scene);
  Scene::Close(scene);
}

Ref<Scene> Activate(const std::string& name, LoadSceneMode mode,
                    const std::vector<GameObject*>& roots) {
  // Taken before Open, so that the new scene isn't among those to unload. Refs, because unloading
  // one may close another of them.
  const std::vector<Ref<Scene>> before(Scene::All().begin(), Scene::All().end());
  const Ref<Scene> scene = &Scene::Open(name);
  if (mode == LoadSceneMode::Single) {
    Scene::SetActive(scene);
    for (const Ref<Scene>& old : before) Unload(old);
  }
  if (!scene) {  // their last messages have loaded another one instead
    // No scene has taken these roots yet, so they have to be destroyed here.
    for (GameObject* root : roots) Object::DestroyImmediate(root);
    return {};
  }
  Life::EnterScene(roots, *scene);
  if (!scene) return {};  // closed by one of its own objects
  scene->isLoaded = true;
  (*SceneManager::sceneLoaded)(scene, mode);
  return scene;
}

// One step of a load. Unless it is `atOnce`, reading ends its first frame and activation comes in
// a later one, with progress at 0.9 in between. A failed read finishes before a scene is opened or
// closed, so `isDone` doesn't mean that the scene is there.
void GoOn(Loading& it) {
  if (!it.isRead) {
    auto roots = ReadScene(it.name);
    if (!roots) return Finish(it);
    it.roots = std::move(*roots);
    it.isRead = true;
    it.progress = 0.9f;
    if (!it.atOnce) return;
  }
  if (!it.allowSceneActivation) return;
  Activate(it.name, it.mode, it.roots);
  Finish(it);
}

AT_START(Frame::On(Frame::kScenes, [] {
  // Game code run below may push to `operations`, which would break a loop over the vector itself.
  const auto due = operations;  // what is asked for meanwhile has to wait
  for (const auto& operation : due) {
    if (auto* loading = dynamic_cast<Loading*>(operation.get())) {
      GoOn(*loading);
    } else {
      Unload(static_cast<Unloading&>(*operation).scene);
      Finish(*operation);
    }
  }
  // Loads that were just read or still wait for `allowSceneActivation` aren't done and stay for
  // the next frame.
  std::erase_if(operations, [](const auto& operation) { return operation->isDone; });
}));
AT_START(Frame::On(Frame::kReset, [] { operations.clear(); }));

std::shared_ptr<Loading> Begin(std::string_view name, LoadSceneMode mode) {
  auto loading = std::make_shared<Loading>();
  loading->name = name;
  loading->mode = mode;
  operations.push_back(loading);
  return loading;
}

}  // namespace

bool SceneManager::Exists(std::string_view name) {
  std::error_code none;
  // With an error code, a failing look at the disk gives false instead of an exception.
  return std::filesystem::exists(Text(Application::dataPath(), "/scenes/", name, ".scene"), none);
}

void SceneManager::LoadScene(std::string_view name, LoadSceneMode mode) {
  Begin(name, mode)->atOnce = true;
}

std::shared_ptr<AsyncOperation> SceneManager::LoadSceneAsync(std::string_view name,
                                                             LoadSceneMode mode) {
  return Begin(name, mode);
}

Ref<Scene> SceneManager::LoadSceneNow(std::string_view name, LoadSceneMode mode) {
  const auto roots = ReadScene(std::string(name));
  return roots ? Activate(std::string(name), mode, *roots) : nullptr;
}

std::shared_ptr<AsyncOperation> SceneManager::UnloadSceneAsync(Ref<Scene> scene) {
  auto unloading = std::make_shared<Unloading>();
  unloading->scene = scene;
  // With no scene there is nothing to queue; the caller gets an operation that is already done.
  if (scene)
    operations.push_back(unloading);
  else
    Finish(*unloading);
  return unloading;
}

Ref<Scene> SceneManager::GetSceneByName(std::string_view name) {
  for (Scene* scene : Scene::All())
    if (scene->name == name) return scene;
  return {};
}

}  // namespace engine
