#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"

namespace engine {

class Mesh;

/// A small picture of a mesh, painted without the graphics device: icons of things as they are.
class MeshPicture {
 public:
  /// Seen from the front after it has been turned by `degrees`, as large as fits in.
  MeshPicture(const Mesh& mesh, Vector3 degrees, int width, int height);

  /// By pixel from the bottom left; clear beside the mesh.
  Color At(int x, int y) const;

 private:
  static constexpr int kFine = 3;  ///< looks across each pixel, for smooth edges

  struct Look {
    float depth;
    Color32 color = {0, 0, 0, 0};
  };
  void Draw(const Vector3 (&corners)[3], const Color32 (&colors)[3]);

  int width_, height_;  ///< in looks
  std::vector<Look> looks_;
};

}  // namespace engine
