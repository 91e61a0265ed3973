#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"

namespace engine {

class Texture;

/// What a part of a terrain is covered with.
struct TerrainLayer {
  Color color = Color::White;
  Ref<Texture> texture;  ///< what is asked for when somebody treads on it
};

/// Open ground: a grid of heights, covered with layers that blend into one another. It begins at
/// the object's position, is never turned or scaled, and brings its own collider and picture.
class Terrain : public Behaviour {
 public:
  Vector3 size{100, 10, 100};  ///< metres
  int columns = 2;             ///< heights along x
  std::vector<float> heights;  ///< row after row along z, each a share of size.y, 0 to 1
  std::vector<TerrainLayer> layers;
  int coverColumns = 1;      ///< of `cover` along x
  std::vector<float> cover;  ///< row after row, for each spot the weights of all layers

  /// The weights of all layers at a place in the world, or at the nearest place that is covered.
  /// Empty when nothing is.
  std::vector<float> CoverAt(Vector3 position) const;

 protected:
  void OnEnable() override { Build(); }
  void OnFieldsChanged() override;

 private:
  void Build();

  TYPE(Terrain, Behaviour)
};

}  // namespace engine
