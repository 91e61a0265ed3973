#pragma once

#include <cstdint>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"

namespace engine {

class Mesh;

/// A small picture of a mesh, painted without the graphics device: icons of things as they are. It
/// is made row by row, since fresh memory for all of it would cost more than the painting.
class MeshPicture {
 public:
  /// Seen from the front after it has been turned by `degrees`, as large as fits in.
  MeshPicture(const Mesh& mesh, Vector3 degrees, int width, int height);

  void BeginRow(int y);   ///< from the bottom
  Color At(int x) const;  ///< of that row; clear beside the mesh

 private:
  static constexpr int kFine = 3;  ///< looks across each pixel, for smooth edges

  struct Corner {
    Vector3 place;  ///< in looks
    Color32 color;
  };
  struct Look {
    float depth = Mathf::kInfinity;
    Color32 color = {0, 0, 0, 0};
  };
  void Draw(const Corner& a, const Corner& b, const Corner& c, int y);

  int width_;  ///< in looks
  std::vector<Corner> corners_;
  std::vector<std::uint32_t> triangles_;  ///< that face the eye
  std::vector<Look> looks_;               ///< of one row of pixels
};

}  // namespace engine
