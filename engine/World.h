#pragma once

#include <string>
#include <string_view>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"

namespace engine {

/// A game of its own for a test: everything starts anew, nothing is drawn, time passes only in
/// Step.
///
///   World world;
///   auto bell = world.Spawn("props/bell")->GetComponent<AlarmBell>();
///   world.Run(2);
///   EXPECT_TRUE(bell->IsRinging());
class World {
 public:
  World();
  ~World();
  World(const World&) = delete;

  /// A new empty object.
  Ref<GameObject> Create(std::string name = "GameObject", Vector3 position = {});

  /// A new object with one component.
  template <class T>
  Ref<T> Create(Vector3 position = {}) {
    return Create("GameObject", position)->template AddComponent<T>();
  }

  /// An instance of the prefab of that name.
  Ref<GameObject> Spawn(std::string_view prefab, Vector3 position = {},
                        Quaternion rotation = Quaternion::Identity);

  /// Lets one frame pass.
  void Step(float delta = 1 / 60.f);
  /// Lets frames of 1/60 s pass until so many seconds have gone by.
  void Run(float seconds);
};

}  // namespace engine
