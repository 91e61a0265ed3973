#pragma once

#include <cstdint>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"

namespace engine {

/// For the engine alone: who is told what and when, and how objects end.
struct Life {
  enum Pass { kFixedUpdate, kUpdate, kLateUpdate, kGui };

  /// Puts a new component into the list of all; `Remove` takes it out.
  static void Add(Component& component);
  static void Remove(Component& component);
  static void Add(Asset& asset);
  static void Remove(Asset& asset);
  /// All components of some classes, prefabs' included, in no order. Asks once for each class.
  static std::vector<Ref<Component>> FindClasses(bool (*isMeant)(Component*));
  static std::vector<Ref<Asset>> AssetsFromFiles();
  static bool IsOlder(const Component& a, const Component& b) { return a.serial_ < b.serial_; }

  /// Turns a tree on or off after one of its ancestors, or itself, has been; sends what follows.
  static void SetActive(GameObject& root, bool active);
  /// Takes trees that were built as prefabs into a scene; they wake up when all are there.
  static void EnterScene(const std::vector<GameObject*>& roots, Scene& scene);
  /// Awake and OnEnable, as far as they are due.
  static void Enter(Behaviour& behaviour);
  /// OnDisable, if it is due.
  static void Leave(Behaviour& behaviour);

  /// Transform::TakeMoved for each frame: the next call overwrites the list.
  static const std::vector<Ref<Transform>>& TakeMoved(Transform::Channel channel);

  static void RunStarts();
  template <Pass pass>
  static void Run();

  /// Ends an object, a component or an asset now; memory is kept until FreeDead.
  static void Kill(Object& target);
  /// The same without a word to anybody.
  static void Bury(Object& target);
  static void KillCondemned();
  static void FreeDead();
  /// Ends everything there is, prefabs and assets included.
  static void KillAll();

 private:
  static void Mark(GameObject& object, bool active, std::vector<Ref<Behaviour>>& told);
  static void Tell(const std::vector<Ref<Behaviour>>& told, bool active);
  static void KillTree(GameObject& root);
  static void KillComponent(Component& component);
  /// What a behaviour is told before it is gone; false when it has been told already.
  static bool EndMessages(Behaviour& behaviour);
  static void Enlist(Behaviour& behaviour);
  static void Delist(Behaviour& behaviour);
};

/// The routines of all components, in order of their start.
class Routines {
 public:
  static RoutineHandle Start(Behaviour& host, Routine routine);
  static void Stop(RoutineHandle routine);
  static void StopAll(const Behaviour& host);

  static void RunAfterUpdate();
  static void RunAfterFixedStep() { RunWaitingFor(Routine::promise_type::kFixedStep); }
  static void RunAtFrameEnd() { RunWaitingFor(Routine::promise_type::kFrameEnd); }

 private:
  static void RunWaitingFor(Routine::promise_type::Wait wait);
  static void GoOn(std::size_t index);
  static void Finish(std::size_t index);
  static void Sweep();
};

}  // namespace engine
