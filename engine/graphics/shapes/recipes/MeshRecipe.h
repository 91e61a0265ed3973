#pragma once

#include <string>
#include <vector>

#include "engine/base/Vector.h"

namespace engine {

class Mesh;

/// What a recipe can start from. Lengths are in metres.
enum class MeshShape {
  Box,     ///< `size`
  Disc,    ///< an upright ellipse: `size` is width, height and depth
  Slab,    ///< `outline` in x and y, `size.z` deep
  Stairs,  ///< as large as `size`, rising towards z in `steps`; starts at its lower front edge
  Lathe,   ///< `outline` as (radius, height) from the bottom up, turned about the y axis; a hollow
           ///< ring or shell if it ends where it began
  Tube,    ///< round, `size.x` wide and `size.y` high, along `path`
  Band,    ///< the same with a square section
};

/// An upright area taken out of a Box, a Disc or a Slab, all the way through. It may stick out.
struct MeshCut {
  MeshShape shape = MeshShape::Disc;  ///< or Box, or Slab
  Vector2 size;
  Vector2 at;
  std::vector<Vector2> outline;
  float round = 0;  ///< radius of its corners
};

/// A body, or a group of parts that are placed and painted together.
struct MeshPart {
  MeshShape shape = MeshShape::Box;
  Vector3 size{1, 1, 1};
  std::vector<Vector2> outline;
  std::vector<Vector3> path;
  std::vector<MeshCut> cuts;
  int steps = 4;
  int sides = 64;            ///< of whatever is round
  float from = 0, to = 360;  ///< degrees of a Disc or a Lathe that are there, seen from the front
                             ///< or from above, counter-clockwise from the right
  float round = 0;  ///< radius of the corners of a Box, a Slab, a Band or a Lathe's outline
  int smooth = 1;   ///< pieces of the curve from one point of a path to the next; 1 is straight
  float taper = 1;  ///< how wide a path ends, compared with its start; 0 is a point
  float bevel = 0;  ///< width of the flat cut along sharp edges

  // How it is painted. A part without a colour has that of its group.
  std::string color;       ///< a name of the palette, or "#RRGGBB"
  std::string bevelColor;  ///< a lighter `color` when empty
  float glow = 0;          ///< light that it gives off, 0 to 8; 1 is white paper in the sun
  int slot = -1;  ///< which of the renderer's materials it has; that of its group, or the first

  /// How it breaks: into shards up to so many metres long; 0 leaves splinters alone, below 0 it
  /// breaks as its group does, or into 0.9 m.
  float shard = -1;

  // Where it stands. `turn` is in degrees, as in transforms.
  Vector3 at, turn, scale{1, 1, 1};
  int repeat = 1;  ///< how many there are; each is moved on by `step` and `stepTurn`
  Vector3 step, stepTurn;
  std::string mirror;  ///< "x" adds its mirror image on the other side of x = 0; also "xz", ...

  std::vector<MeshPart> parts;  ///< makes it a group; `shape` is ignored then
  std::string use;              ///< another mesh by name: its parts are those of the group

  int line = 0;  ///< of its file, to tell of its faults; 0 when made in code
};

/// Builds the parts into the mesh, with vertex colours and a sub-mesh for each slot. A texture lies
/// on it as seen from the front, once across the whole. Throws std::invalid_argument when they
/// can't be built.
void BuildMesh(Mesh& mesh, const std::vector<MeshPart>& parts);

/// Begins to build all meshes below assets/ on another thread, which takes a second or two. Whoever
/// loads one doesn't wait for it then, and gets the same mesh in any case.
void BuildMeshesAhead();
bool AreMeshesAhead();  ///< no more are being built

/// Builds all loaded meshes anew, after the palette has changed.
void RepaintMeshes();

/// How vertex colours tell what glows: alpha 1 is plain paint, below it lie up to 8 times white.
constexpr float kMostGlow = 8;

}  // namespace engine
