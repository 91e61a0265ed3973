/*
 * Turns densities on a grid into a triangle mesh, and balls into such densities. BuildSkinned and
 * BuildStatic pass their pieces to Shape, which makes the scene objects, collects the balls and
 * calls BuildBlobMesh; that sums the balls on a VoxelGrid and has Surface place vertices and
 * triangles. BuildFromDensityGrid goes straight to Surface with the caller's densities. Too fine a
 * grid or too large a surface throws a length_error, which Shape::Build turns into text and
 * BuildFromDensityGrid lets through.
 */
#include "halvorn/util/blobs/VoxelMeshBuilder.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/blobs/BlobPiece.h"
#include "halvorn/util/blobs/CubeCases.h"

namespace halvorn {

DESCRIBE(BlobPieceLink)

namespace {

/// The two balls that reach a point most.
struct Influence {
  int spheres[2] = {};
  float weights[2] = {};

  void Take(int sphere, float weight) {
    // Balls that carve have weights below 0 and so never hold a vertex. With 0.5 and 0.3 held, 0.4
    // replaces 0.3 while 0.2 is dropped.
    if (weight <= 0 || (weight <= weights[0] && weight <= weights[1])) return;
    const int smaller = weights[1] > weights[0] ? 0 : 1;
    spheres[smaller] = sphere;
    weights[smaller] = weight;
  }

  /// The stronger one first; all zero when nothing reaches the point.
  BoneWeight Share() const {
    // Scales the two to a sum of 1: 0.6 and 0.2 become 0.75 and 0.25. A slot that was never taken
    // keeps ball 0 with weight 0.
    const float sum = weights[0] + weights[1];
    if (sum <= 0) return {};
    const int first = weights[0] > weights[1] ? 0 : 1;
    return {{spheres[first], spheres[1 - first]}, {weights[first] / sum, weights[1 - first] / sum}};
  }
};

/// The surface in a grid of densities.
class Surface {
 public:
  /// `influences` may be empty; the mesh gets no bones then.
  Surface(Vector3Int size, std::span<const Vector3> positions, std::span<float> densities,
          std::span<const Influence> influences, const SurfaceSettings& settings)
      : size_{size.x, size.y, size.z},
        positions_(positions),
        densities_(densities),
        influences_(influences),
        settings_(settings) {
    // Decided once from the densities as given. Vertices and triangles both rely on these flags,
    // so they agree on which edges are cut.
    for (const float density : densities_) inside_.push_back(density >= settings_.isoLevel);
    AddVertices();
    // Comes after AddVertices so that the normals are taken from the densities as given.
    for (float& density : densities_) density = OffSurface(density);
    // A lone inside point in a corner of the grid gives three vertices, which would make a single
    // open triangle.
    if (vertices_.size() > 3) AddTriangles();
    // Reversing the whole list also turns each triangle round: 0 1 2, 3 4 5 becomes 5 4 3, 2 1 0.
    // AddVertex has already turned the normals.
    if (settings_.flip) std::reverse(triangles_.begin(), triangles_.end());
  }

  void MoveInto(Mesh& mesh) {
    // Empties this object, so it works once. Bind poses that the mesh already has are left alone.
    mesh.vertices = std::move(vertices_);
    mesh.uv = std::move(uv_);
    mesh.normals = std::move(normals_);
    mesh.boneWeights = std::move(boneWeights_);
    mesh.SetTriangles(std::move(triangles_));
    mesh.Changed();
  }

 private:
  /// Never right on the surface: several vertices would fall into one point.
  float OffSurface(float density) const {
    // Values are raised and never lowered, so a point stays on the side that inside_ holds for it.
    // At a level of 0.15, a density of 0.15 becomes 0.151.
    return density >= settings_.isoLevel ? std::max(density, settings_.isoLevel + 0.001f) : density;
  }

  /// One on each edge of the grid that leads out.
  void AddVertices() {
    // Three slots a point, one for each axis. A slot without a vertex holds 0, which is also the
    // index of the first vertex, so its value doesn't tell whether it was filled.
    edgeVertices_.resize(3 * densities_.size());
    std::size_t i = 0;
    int at[3];
    for (at[2] = 0; at[2] < size_[2]; ++at[2])
      for (at[1] = 0; at[1] < size_[1]; ++at[1])
        for (at[0] = 0; at[0] < size_[0]; ++at[0], ++i)
          for (int axis = 0; axis < 3; ++axis)
            if (at[axis] + 1 < size_[axis] && inside_[i] != inside_[i + steps_[axis]])
              AddVertex(at, i, axis);
  }

  void AddVertex(const int (&at)[3], std::size_t i, int axis) {
    // Tested before adding, so a surface has at most MaxVertices - 1 vertices.
    if (vertices_.size() + 1 >= VoxelMeshBuilder::MaxVertices)
      throw std::length_error(Text("A surface in a grid of ", size_[0], " x ", size_[1], " x ",
                                   size_[2], " needs ", VoxelMeshBuilder::MaxVertices,
                                   " vertices or more; it wants larger voxels"));
    int next[3] = {at[0], at[1], at[2]};
    ++next[axis];
    const std::size_t j = i + steps_[axis];
    const float here = OffSurface(densities_[i]), there = OffSurface(densities_[j]);
    // One end is at least 0.001 above the level and the other below it, so this never divides by
    // 0. With 0.05 here, 0.55 there and a level of 0.15, t is 0.1 / 0.5 = 0.2.
    const float t = (settings_.isoLevel - here) / (there - here);

    edgeVertices_[axis * densities_.size() + i] = static_cast<std::uint32_t>(vertices_.size());
    vertices_.push_back(positions_[i] * (1 - t) + positions_[j] * t);
    uv_.push_back(settings_.uv.At(vertices_.back()));
    // Gradients point to the denser side, which is the inside, hence the minus sign below for a
    // surface that isn't flipped.
    const Vector3 inwards = (Gradient(at, i) * (1 - t) + Gradient(next, j) * t).Normalized();
    normals_.push_back(settings_.flip ? inwards : -inwards);
    // The denser end is the inside one. The other may lie beyond the reach of every ball and would
    // have no bones to give.
    if (!influences_.empty())
      boneWeights_.push_back(influences_[densities_[i] > densities_[j] ? i : j].Share());
  }

  /// Towards where it is denser; zero on the faces of the grid.
  Vector3 Gradient(const int (&at)[3], std::size_t i) const {
    // A point on a face lacks a neighbour on one side, so the difference below would read a wrong
    // point or run out of the list.
    for (int axis = 0; axis < 3; ++axis)
      if (at[axis] == 0 || at[axis] == size_[axis] - 1) return {};
    const auto along = [&](int axis) {
      return densities_[i + steps_[axis]] - densities_[i - steps_[axis]];
    };
    const Vector3 gradient(along(0), along(1), along(2));
    // Gradients shorter than about 0.03 keep their length, so they count for less when AddVertex
    // blends the two ends.
    return gradient.SqrMagnitude() > 0.001f ? gradient.Normalized() : gradient;
  }

  void AddTriangles() {
    std::size_t edges[12];  // where a cell's edge has its vertex, from its first corner
    for (std::size_t edge = 0; edge < 12; ++edge) {
      const std::size_t axis = edge / 4;
      // Offset from a cell's first point to the slot in edgeVertices_. Edge 6 has axis 1, a = 0
      // and b = 1: it runs along y and begins one step along x, so its slot is densities_.size() +
      // 1.
      edges[edge] = axis * densities_.size() + (edge & 1) * steps_[(axis + 1) % 3] +
                    (edge >> 1 & 1) * steps_[(axis + 2) % 3];
    }
    const auto& cases = VoxelMeshBuilder::CaseTable();
    for (int z = 0; z + 1 < size_[2]; ++z) {
      for (int y = 0; y + 1 < size_[1]; ++y) {
        std::size_t i = z * steps_[2] + y * steps_[1];
        // Puts the points at x = 0 in the odd bits, as if they were the far side of a cell before
        // the first, ready for the shift in the loop.
        int corners = Corners(i) << 1;
        for (int x = 0; x + 1 < size_[0]; ++x, ++i) {
          // The far side of the last cell is the near side of this one: odd bits move down to the
          // even ones, and the mask drops the rest. Thus four points are read for each cell
          // instead of eight.
          corners = (corners >> 1 & 0b01010101) | Corners(i + 1) << 1;
          for (const std::uint8_t edge : cases[corners].Edges())
            triangles_.push_back(edgeVertices_[i + edges[edge]]);
        }
      }
    }
  }

  /// Bits of those corners of a cell that have the x of this point.
  int Corners(std::size_t i) const {
    // Reads one step further along y and z, so it must not be called for the last row or layer.
    // Each flag is 0 or 1 and fills a single bit.
    return inside_[i] | inside_[i + steps_[1]] << 2 | inside_[i + steps_[2]] << 4 |
           inside_[i + steps_[1] + steps_[2]] << 6;
  }

  const int size_[3];
  // Computed from size_, which therefore has to be declared before it.
  const std::size_t steps_[3] = {1, static_cast<std::size_t>(size_[0]),
                                 static_cast<std::size_t>(size_[0]) * size_[1]};
  // The spans and the settings are borrowed and must outlive this object.
  const std::span<const Vector3> positions_;
  const std::span<float> densities_;
  const std::span<const Influence> influences_;
  const SurfaceSettings& settings_;

  std::vector<std::uint8_t> inside_;
  std::vector<std::uint32_t> edgeVertices_;  ///< by axis, then by the point where the edge begins
  std::vector<Vector3> vertices_, normals_;
  std::vector<Vector2> uv_;
  std::vector<BoneWeight> boneWeights_;
  std::vector<std::uint32_t> triangles_;
};

/// The pieces of a shape on their way to a mesh.
class Shape {
 public:
  Shape(Ref<Transform> parent, const BlobSettings& settings)
      : parent_(parent), settings_(settings) {}

  /// Takes down its ball and makes its object.
  Ref<Transform> Add(BlobPiece& piece, Vector3 position) {
    const float width = 2 * piece.radius;
    bounds_.Encapsulate(Bounds(piece.position, Vector3(width, width, width)));
    // The order of calls gives each ball its number, which becomes its bone index. The ball lies
    // at the piece's own position, while the object may be put elsewhere.
    spheres_.push_back({piece.position, piece.radius, piece.weight});

    Ref<GameObject> object;
    if (settings_.piecePrefab) {
      const Ref<BlobPieceLink> link = Object::Instantiate(settings_.piecePrefab);
      link->SetPiece(&piece);
      object = link->gameObject;
    } else {
      object = GameObject::Create();
    }
    object->SetName(piece.name.empty() ? "Piece" : piece.name + " piece");
    Transform& transform = *object->transform;
    transform.SetParent(parent_, false);
    transform.SetLocalPosition(position);
    transform.SetLocalRotation(piece.rotation);
    transform.SetLocalScale(Vector3::One);
    return &transform;
  }

  /// Gives the reason if it can't.
  std::string Build(Mesh& mesh) const {
    const Bounds bounds = settings_.customBounds.value_or(bounds_);
    const Vector3 size = bounds.Size();
    const float voxel = settings_.autoVoxelSize
                            ? VoxelMeshBuilder::VoxelSizeFor(size, settings_.quality)
                            : settings_.voxelSize;
    // Counted in double, as the product may be far beyond an int. Each side counts as one voxel at
    // least: 2 x 1 x 0.1 with voxels of 0.5 gives 4 * 2 * 1 = 8.
    double voxels = 1;
    for (const float width : {size.x, size.y, size.z})
      voxels *= std::max(1.0f, std::trunc(width / voxel));
    if (!(voxels <= VoxelMeshBuilder::MaxVoxels))
      return Text("It would take ", static_cast<float>(voxels), " voxels, but ",
                  VoxelMeshBuilder::MaxVoxels,
                  " are the most.\nGive it larger voxels or less room.");
    // The grid and the surface have limits of their own, which the count above doesn't cover. When
    // either throws, the mesh hasn't been given any vertices yet.
    try {
      VoxelMeshBuilder::BuildBlobMesh(mesh, bounds, voxel, spheres_, settings_.surface);
      return {};
    } catch (const std::length_error& tooFine) {
      return tooFine.what();
    }
  }

 private:
  const Ref<Transform> parent_;
  const BlobSettings& settings_;
  Bounds bounds_;  ///< always holds the origin
  std::vector<BlobSphere> spheres_;
};

}  // namespace

VoxelGrid::VoxelGrid(const Bounds& bounds, float voxelSize) {
  constexpr double kMostPoints = 1 << 24;  // no surface that fills more has few enough vertices
  // Steps from the centre to the first point: an extent of 1 with voxels of 0.5 gives 2 + 1 = 3,
  // and so 6 points on that axis.
  const auto half = [&](float extent) { return std::ceil(extent / voxelSize) + 1; };
  const Vector3 center(half(bounds.extents.x), half(bounds.extents.y), half(bounds.extents.z));
  const double points = 8.0 * center.x * center.y * center.z;
  // Written as a negation so that sizes that are no number are refused too. It has to come before
  // the casts to int and the reserve below.
  if (!(voxelSize > 0 && points <= kMostPoints))
    throw std::length_error(Text("A volume can't have voxels of ", voxelSize, " m"));

  size = {static_cast<int>(2 * center.x), static_cast<int>(2 * center.y),
          static_cast<int>(2 * center.z)};
  const Vector3 origin = bounds.center - center * voxelSize;
  positions.reserve(static_cast<std::size_t>(points));
  for (int z = 0; z < size.z; ++z)
    for (int y = 0; y < size.y; ++y)
      for (int x = 0; x < size.x; ++x)
        positions.push_back(origin + Vector3(Vector3Int(x, y, z)) * voxelSize);
}

const std::array<CaseEntry, 256>& VoxelMeshBuilder::CaseTable() {
  // Built on the first call and then shared. The index is the corner bits themselves, as
  // AddTriangles puts them together.
  static const auto table = [] {
    std::array<CaseEntry, 256> entries;
    for (std::size_t i = 0; i < 256; ++i)
      entries[i] = CaseEntry::Build({static_cast<std::uint8_t>(i)});
    return entries;
  }();
  return table;
}

float VoxelMeshBuilder::Falloff(Vector3 offset, float radius, float weight) {
  // Halfway out, a quarter of the weight is left. A radius of 0 gives infinity or no number here,
  // which both fail the test below and yield 0.
  const float share = offset.Magnitude() / radius;
  return share <= 1 ? (1 - share) * (1 - share) * weight : 0;
}

float VoxelMeshBuilder::VoxelSizeFor(Vector3 boxSize, float quality) {
  // At least one voxel, so that quality 0 doesn't divide by 0. A box of 10 x 10 x 10 at quality
  // 0.2 gets about 200000 voxels of 0.005 each, so 0.171 a side. A box without volume gives 0,
  // which VoxelGrid refuses.
  const int voxels = std::max(1, static_cast<int>(Mathf::Clamp01(quality) * MaxVoxels));
  return std::pow(boxSize.x * boxSize.y * boxSize.z / static_cast<float>(voxels), 0.33333334f);
}

Ref<Mesh> VoxelMeshBuilder::BuildFromDensityGrid(Vector3Int size,
                                                 std::span<const Vector3> positions,
                                                 std::span<float> densities,
                                                 const SurfaceSettings& settings) {
  const std::size_t points = static_cast<std::size_t>(size.x) * size.y * size.z;
  // Surface indexes both lists by the size without checking, so they have to match it exactly.
  if (positions.size() != points || densities.size() != points)
    throw std::invalid_argument(Text("A grid of ", points, " points has ", positions.size(),
                                     " positions and ", densities.size(), " densities"));
  // The empty list of influences means no bone weights.
  Surface surface(size, positions, densities, {}, settings);
  const Ref<Mesh> mesh = new Mesh;
  surface.MoveInto(*mesh);
  return mesh;
}

void VoxelMeshBuilder::BuildBlobMesh(Mesh& mesh, const Bounds& bounds, float voxelSize,
                                     std::span<const BlobSphere> spheres,
                                     const SurfaceSettings& settings) {
  const VoxelGrid grid(bounds, voxelSize);
  const Vector3Int size = grid.size;
  const std::vector<Vector3>& positions = grid.positions;
  std::vector<float> densities(positions.size());
  std::vector<Influence> influences(positions.size());
  for (int number = 0; const BlobSphere& sphere : spheres) {
    // The first and last points on an axis that it may reach.
    const auto reach = [&](float place, int points) {
      // Limits the loops to the box around the ball. At 1 from the first point, with radius 0.5
      // and voxels of 0.25, they run from point 2 to point 6. A ball outside the grid is clamped
      // to its border, where Falloff gives 0.
      const float low = std::floor((place - sphere.radius) / voxelSize);
      const float high = std::ceil((place + sphere.radius) / voxelSize);
      const auto last = static_cast<float>(points - 1);
      // A place that is no number comes out as 0.
      return std::pair(static_cast<int>(std::fmin(std::fmax(low, 0.0f), last)),
                       static_cast<int>(std::fmin(std::fmax(high, 0.0f), last)));
    };
    const Vector3 place = sphere.center - positions[0];
    const auto [lowX, highX] = reach(place.x, size.x);
    const auto [lowY, highY] = reach(place.y, size.y);
    const auto [lowZ, highZ] = reach(place.z, size.z);
    for (int z = lowZ; z <= highZ; ++z) {
      for (int y = lowY; y <= highY; ++y) {
        const std::size_t row = (static_cast<std::size_t>(z) * size.y + y) * size.x;
        for (std::size_t i = row + lowX; i <= row + highX; ++i) {
          const float density = Falloff(positions[i] - sphere.center, sphere.radius, sphere.weight);
          // Summing is what melts balls together: two that give 0.1 each pass a level of 0.15 that
          // neither reaches alone.
          densities[i] += density;
          influences[i].Take(number, density);
        }
      }
    }
    // Counts carving balls as well, so that numbers stay equal to places in the list.
    ++number;
  }
  Surface(size, positions, densities, influences, settings).MoveInto(mesh);

  // Share puts the stronger weight first, so a 0 there means that no ball holds the vertex. This
  // can happen at levels of 0 or below, where points that no ball reaches count as inside.
  const auto loose = std::count_if(mesh.boneWeights.begin(), mesh.boneWeights.end(),
                                   [](const BoneWeight& it) { return it.weights[0] == 0; });
  if (loose > 0) Log::Error(Text(loose, " vertices of a blob mesh are held by none of its balls"));
}

BlobBuild VoxelMeshBuilder::BuildSkinned(BlobBoneNode& root, Ref<Transform> boneRoot,
                                         const BlobSettings& settings) {
  BlobBuild built;
  built.mesh = new Mesh;
  Shape shape(boneRoot, settings);
  // A bone sits at its parent's ball and points at its own.
  const auto add = [&](const auto& again, BlobBoneNode& node, Ref<Transform> parent) -> void {
    const Ref<Transform> bone = shape.Add(node, node.parent ? node.parent->position : Vector3());
    // The position was given in the space of boneRoot, so the bone is hung below its parent only
    // after it has been placed.
    bone->SetParent(parent);
    built.bones.push_back(bone);
    // Leads from the space of boneRoot to that of the bone at rest, so it must be taken after the
    // bone has its final parent. Parents come before children, and bones, bind poses and balls
    // grow in step, which keeps the bone indices right.
    built.mesh->bindposes.push_back(bone->WorldToLocal() * boneRoot->LocalToWorld());
    for (const auto& child : node.children) again(again, *child, bone);
  };
  add(add, root, boneRoot);
  // Needs the balls of the whole tree. On failure the bones and their bind poses are still
  // returned, next to the error.
  built.error = shape.Build(*built.mesh);
  return built;
}

BlobBuild VoxelMeshBuilder::BuildStatic(const BlobPieceSet& pieces, Ref<Transform> parent,
                                        const BlobSettings& settings) {
  BlobBuild built;
  built.mesh = new Mesh;
  Shape shape(parent, settings);
  // Here each object sits at its own ball, and the list of bones stays empty.
  pieces.ForEach([&](BlobPiece& piece) { shape.Add(piece, piece.position); });
  built.error = shape.Build(*built.mesh);
  return built;
}

}  // namespace halvorn
