/*
 * Resets the engine's static frame state at both ends of its life and runs frames by hand in
 * between, so two worlds alive at once would disturb each other.
 */
#include "engine/World.h"

#include <stdexcept>

#include "engine/base/Random.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Resources.h"

namespace engine {

World::World() {
  Frame::Reset();
  Random::repeatable = true;
}
World::~World() { Frame::Reset(); }

Ref<GameObject> World::Create(std::string name, Vector3 position) {
  auto object = GameObject::Create(std::move(name));
  object->transform->SetPosition(position);
  return object;
}

Ref<GameObject> World::Spawn(std::string_view prefab, Vector3 position, Quaternion rotation) {
  const auto original = Resources::Load<GameObject>(prefab);
  if (!original) throw std::invalid_argument(Resources::WhyNone(prefab, typeid(GameObject)));
  return Object::Instantiate(original, position, rotation);
}

void World::Step(float delta) { Frame::Run(delta); }

void World::Run(float seconds) {
  // Rounds to whole frames: 0.99 s gives 59.4 + 0.5, cut to 59; zero or less runs none.
  for (int frames = static_cast<int>(seconds * 60 + 0.5f); frames > 0; --frames) Step();
}

}  // namespace engine
