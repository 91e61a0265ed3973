#pragma once

#include <map>
#include <memory>
#include <vector>

#include "engine/graphics/Renderer.h"

namespace engine {

/// Shows a canvas in the world. The canvas adds it to its object by itself.
class CanvasBoard : public Renderer {
 public:
  Bounds localBounds() const override;
  void Prepare(const Camera& camera) override;
  const Mesh* DrawnMesh() const override { return mesh_.get(); }

  CanvasBoard();
  ~CanvasBoard() override;

 protected:
  void OnDestroy() override;

 private:
  Ref<Material> MaterialFor(const Ref<Texture>& texture);

  std::unique_ptr<Mesh> mesh_;
  std::vector<Ref<Texture>> textures_;  ///< of the mesh's parts
  std::map<Ref<Texture>, Ref<Material>> materialOf_;

  TYPE(CanvasBoard, Renderer)
};

}  // namespace engine
