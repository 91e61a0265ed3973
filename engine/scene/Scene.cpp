/*
 * Keeps the list of open scenes and the active one, and destroys a scene's objects before the
 * scene itself. Destroying can run messages that close the scene at work, so Clear and Close look
 * at their Ref again afterwards.
 */
#include "engine/scene/Scene.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/scene/Transform.h"

namespace engine {
namespace {

std::vector<Scene*> open;  // owned
Ref<Scene> active;

}  // namespace

Scene::~Scene() { Clear(); }

void Scene::Clear() {
  const Ref<Scene> self = this;
  while (self && !roots_.empty()) {  // last messages may close it
    GameObject& root = *roots_.back()->gameObject;
    // Detach takes it off roots_, or the loop would find the same root again.
    if (root.dying_)  // the scene is closed by one of its last messages
      root.transform->Detach();
    else
      Object::DestroyImmediate(&root);
  }
}

Scene& Scene::Open(std::string name) {
  open.push_back(new Scene(std::move(name)));
  if (!active) active = open.back();
  return *open.back();
}

void Scene::Close(Ref<Scene> scene) {
  Scene* it = scene.Get();
  if (!it) return;
  it->Clear();
  // If Clear's messages closed it already, deleting it here would free it twice.
  if (!scene) return;
  std::erase(open, it);
  delete it;
  // Deleting the active scene emptied the Ref, so the longest open one takes over.
  if (!active && !open.empty()) active = open.front();
}

void Scene::CloseAll() {
  while (!open.empty()) Close(open.back());
}

const std::vector<Scene*>& Scene::All() { return open; }

Scene& Scene::Active() {
  if (!active) Open("Untitled").isLoaded = true;
  return *active;
}

void Scene::SetActive(Ref<Scene> scene) {
  if (scene) active = scene;
}

Scene& Scene::Surviving() {
  static auto* surviving = new Scene("Surviving");
  surviving->isLoaded = true;
  return *surviving;
}

void Scene::Move(GameObject& root, Scene& scene) {
  if (root.transform->Parent()) return Log::Error("Only root objects move between scenes", &root);
  if (root.scene_ == &scene || root.dying_) return;
  root.transform->Detach();
  // Written after Detach, which sets scene_ to null.
  root.scene_ = &scene;
  scene.roots_.push_back(root.transform);
}

}  // namespace engine
