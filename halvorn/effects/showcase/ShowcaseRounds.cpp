/*
 * Shows copies of its things in rounds: once more than secondsEach have passed, it clears up and
 * shows them anew. Newcomers notes the scene's roots before the first copies appear, so that Clear
 * can tell what came later.
 */
#include "halvorn/effects/showcase/ShowcaseRounds.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Scene.h"
#include "halvorn/util/pools/PooledObject.h"

namespace halvorn {

DESCRIBE(ShowcaseRounds, FIELDS(things, secondsEach))

void Newcomers::Begin() {
  const std::vector<Transform*>& roots = Scene::Active().Roots();
  before_.assign(roots.begin(), roots.end());
}

void Newcomers::Clear() const {
  for (Transform* root : Scene::Active().Roots())
    if (!std::ranges::count(before_, Ref(root)) && !root->GetComponent<PooledObject>())
      Object::Destroy(root->gameObject);
}

void ShowcaseRounds::OnEnable() {
  newcomers_.Begin();
  Show();
}

void ShowcaseRounds::Update() {
  since_ += Time::deltaTime;
  if (since_ <= secondsEach) return;
  Clear();
  Show();
}

void ShowcaseRounds::Show() {
  since_ = 0;
  for (GameObject& thing : Alive(things)) {
    shown_.push_back(Instantiate(Ref(&thing), thing.transform->Parent()));
    shown_.back()->SetActive(true);
  }
}

void ShowcaseRounds::Clear() {
  newcomers_.Clear();
  // Copies under a parent are not roots, so Newcomers passes them by and they go here.
  for (GameObject& thing : Alive(shown_)) Destroy(&thing);
  shown_.clear();
}

}  // namespace halvorn
