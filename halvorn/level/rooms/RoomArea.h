#pragma once

#include <vector>

#include "engine/base/Shapes.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Collider;
}

namespace halvorn {

class StunnableBody;

/// A part of a level that the player can be in: a room, or where he starts.
class RoomArea : public Behaviour {
 public:
  Ref<Collider> volume;                     ///< the space it takes up; always switched off
  std::vector<Ref<Collider>> extraVolumes;  ///< more of it, where other rooms' outsides must not be
  engine::Bounds cachedBounds;              ///< as last asked for
  std::vector<Ref<StunnableBody>> bodies;   ///< that were inside at the last RefreshBodies
  bool entered = false;                     ///< the player has been here

  /// In the world.
  virtual engine::Bounds Bounds();
  void CacheBounds();

  bool ContainsComponent(Ref<Component> component);
  bool ContainsGameObject(Ref<GameObject> object);
  bool ContainsTransform(Ref<Transform> place);

  virtual void RefreshBodies();
  /// The player has come in.
  void MarkEntered();

  /// The area with that place inside: the start, else the first room; none between them.
  static Ref<RoomArea> FindContaining(Ref<Transform> place);

 private:
  std::uint32_t boundsFrom_ = 0;  ///< what its place was then; see Transform::ChangeCount

  TYPE(RoomArea, Behaviour)
};

}  // namespace halvorn
