#include "engine/World.h"

#include "engine/base/Random.h"
#include "engine/scene/Frame.h"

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

void World::Step(float delta) { Frame::Run(delta); }

void World::Run(float seconds) {
  for (int frames = static_cast<int>(seconds * 60 + 0.5f); frames > 0; --frames) Step();
}

}  // namespace engine
