/*
 * Makes, merges, measures and checks meshes. Combine picks the vertices each part uses, copies
 * them transformed, renumbers the indices to match, and only then replaces this mesh's own lists.
 * Primitive builds its shapes from flat faces and turned profiles when first asked, and shares
 * them afterwards. The lists can be written directly, so whoever does that must call Changed to
 * renew the bounds and raise the versions; Fault tells whether the lists fit together.
 */
#include "engine/graphics/shapes/Mesh.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

ENUM(MeshTopology, Triangles, Lines, Points)
ENUM(PrimitiveType, Cube, Sphere, Capsule, Cylinder, Plane, Quad)
RECORD(SubMesh, topology, indices)
RECORD(BlendShape, name, vertices, normals)
DESCRIBE(Mesh, FIELDS(vertices, normals, tangents, uv, uv2, colors, boneWeights, bindposes,
                      blendShapes, subMeshes, bounds))

namespace {

/// Adds those of the parts' values whose vertices are taken; `most` is how many there may be in the
/// end. Whoever has none gets the filler.
template <class T, class Change>
void Append(std::vector<T>& to, const std::vector<T>& from, const std::vector<std::uint32_t>& taken,
            std::size_t before, std::size_t most, const T& filler, Change change) {
  // An empty list means that the mesh has no such values, and it stays empty until a part brings
  // some.
  if (to.empty() && from.empty()) return;
  to.reserve(most);
  // Catches up for earlier parts that had none. If the first part has 4 vertices without colours
  // and the second 3 with them, 4 fillers go in before the 3 colours.
  to.resize(before, filler);
  for (const std::uint32_t vertex : taken)
    to.push_back(vertex < from.size() ? change(from[vertex]) : filler);
}

/// Its sub-mesh; none if the mesh has no such one.
const SubMesh* SourceOf(const CombineInstance& part) {
  const bool isThere = part.mesh && part.subMesh >= 0 && part.subMesh < part.mesh->SubMeshCount();
  return isThere ? &part.mesh->subMeshes[static_cast<std::size_t>(part.subMesh)] : nullptr;
}

// No mesh here has this many vertices, so an index with this value is out of range and Fault
// reports it.
constexpr std::uint32_t kNowhere = std::numeric_limits<std::uint32_t>::max();

/// The vertices that a sub-mesh uses, as they go one after the other into another mesh.
struct TakenVertices {
  std::vector<std::uint32_t> taken;   ///< in the order of their mesh
  std::vector<std::uint32_t> places;  ///< where each of the mesh's went, or kNowhere

  void Take(const SubMesh& source, std::size_t count, std::size_t before) {
    // First marks the used vertices with 0, then numbers them in the order of the mesh. With 5
    // vertices, the indices 4, 1, 4 and 10 vertices before, `taken` becomes 1, 4; places[1] is 10
    // and places[4] is 11. Indices beyond the mesh are passed over.
    places.assign(count, kNowhere);
    for (const std::uint32_t index : source.indices)
      if (index < places.size()) places[index] = 0;
    taken.clear();
    for (std::uint32_t vertex = 0; vertex < places.size(); ++vertex) {
      if (places[vertex] == kNowhere) continue;
      places[vertex] = static_cast<std::uint32_t>(before + taken.size());
      taken.push_back(vertex);
    }
  }
};

void AddVertices(Mesh& merged, const Mesh& mesh, const std::vector<std::uint32_t>& taken,
                 std::size_t most, const Matrix4x4& matrix) {
  // Read before the vertices are appended, since the other lists are filled up to this count.
  const std::size_t before = merged.vertices.size();
  // Mirroring turns the handedness that a tangent keeps in w.
  const float side = matrix.LossyScale().x < 0 ? -1 : 1;
  // Keeps normals upright on the surface under uneven scale. Stretched by 2 in x, the surface
  // direction (1, 1, 0) becomes (2, 1, 0), and the normal (1, -1, 0) becomes (0.5, -1, 0), which
  // is still at right angles to it. Tangents lie in the surface and so take the matrix itself.
  const Matrix4x4 forNormals = matrix.Inverse().Transposed();
  const auto append = [&](auto& to, const auto& from, const auto& filler, auto change) {
    Append(to, from, taken, before, most, filler, change);
  };
  const auto same = [](const auto& value) { return value; };
  append(merged.vertices, mesh.vertices, Vector3(),
         [&](Vector3 vertex) { return matrix.MultiplyPoint3x4(vertex); });
  append(merged.normals, mesh.normals, Vector3(),
         [&](Vector3 normal) { return forNormals.MultiplyVector(normal).Normalized(); });
  append(merged.tangents, mesh.tangents, Vector4(), [&](const Vector4& tangent) {
    return Vector4(matrix.MultiplyVector(Vector3(tangent)).Normalized(), tangent.w * side);
  });
  append(merged.uv, mesh.uv, Vector2(), same);
  append(merged.uv2, mesh.uv2, Vector2(), same);
  append(merged.colors, mesh.colors, Color32{255, 255, 255, 255}, same);
}

/// What is mirrored would show its inside.
void AddIndices(SubMesh& target, const SubMesh& source, const std::vector<std::uint32_t>& places,
                bool mirrored) {
  const std::size_t first = target.indices.size();
  // A bad index is kept as kNowhere rather than left out, as the corners after it would otherwise
  // slip into the wrong triangles.
  for (const std::uint32_t index : source.indices)
    target.indices.push_back(index < places.size() ? places[index] : kNowhere);
  if (mirrored && target.topology == MeshTopology::Triangles)
    for (std::size_t i = first; i + 2 < target.indices.size(); i += 3)
      std::swap(target.indices[i + 1], target.indices[i + 2]);
}

/// A surface turned about the y axis, from a profile of (radius, height) that runs upwards.
struct Profile {
  Vector2 point, normal;
};
void Lathe(Mesh& mesh, const std::vector<Profile>& profile, int sides) {
  // Indices count from here, so several surfaces can go into one mesh, as for the cylinder.
  const auto first = static_cast<std::uint32_t>(mesh.vertices.size());
  for (std::size_t ring = 0; ring < profile.size(); ++ring) {
    // One vertex more than there are sides: the last lies on the first but has u = 1, so that a
    // texture doesn't run backwards across the seam.
    for (int side = 0; side <= sides; ++side) {
      const float turn = static_cast<float>(side) / static_cast<float>(sides);
      const float x = std::cos(turn * 2 * Mathf::kPi), z = std::sin(turn * 2 * Mathf::kPi);
      const auto& [point, normal] = profile[ring];
      mesh.vertices.push_back({x * point.x, point.y, z * point.x});
      mesh.normals.push_back({x * normal.x, normal.y, z * normal.x});
      // Needs a profile of at least two points, or this divides by 0.
      mesh.uv.push_back({turn, static_cast<float>(ring) / static_cast<float>(profile.size() - 1)});
    }
  }
  auto& indices = mesh.subMeshes[0].indices;
  const auto row = static_cast<std::uint32_t>(sides + 1);
  for (std::uint32_t ring = 0; ring + 1 < profile.size(); ++ring) {
    for (std::uint32_t side = 0; side + 1 < row; ++side) {
      const std::uint32_t a = first + ring * row + side, b = a + 1, c = a + row, d = c + 1;
      // Where the radius is 0 all vertices of a ring coincide, and the triangle with two corners
      // there would have no area. At a pole only one of the two is added.
      if (profile[ring].point.x > 0) indices.insert(indices.end(), {a, d, b});
      if (profile[ring + 1].point.x > 0) indices.insert(indices.end(), {a, c, d});
    }
  }
}

/// A flat square of 1 x 1 about `center`.
void Face(Mesh& mesh, Vector3 center, Vector3 right, Vector3 up) {
  const auto first = static_cast<std::uint32_t>(mesh.vertices.size());
  for (const Vector2 corner : {Vector2(0, 0), Vector2(0, 1), Vector2(1, 1), Vector2(1, 0)}) {
    mesh.vertices.push_back(center + right * (corner.x - 0.5f) + up * (corner.y - 0.5f));
    // For Right and Up this gives (0, 0, -1), so a quad faces backwards. The lengths of `right`
    // and `up` scale the square: with 10 each it is 10 x 10.
    mesh.normals.push_back(Vector3::Cross(up, right).Normalized());
    mesh.uv.push_back(corner);
  }
  auto& indices = mesh.subMeshes[0].indices;
  for (const std::uint32_t corner : {0, 1, 2, 0, 2, 3}) indices.push_back(first + corner);
}

/// A half turn of radius 0.5 in pieces, its halves moved apart by `stretch`.
std::vector<Profile> Ball(float stretch) {
  constexpr int kRings = 16;
  std::vector<Profile> profile;
  for (int ring = 0; ring <= kRings; ++ring) {
    const float angle = (static_cast<float>(ring) / kRings - 0.5f) * Mathf::kPi;
    // The cosine of a rounded quarter turn isn't exactly 0, but Lathe tests for a radius above 0
    // to leave out the empty triangles.
    const bool pole = ring == 0 || ring == kRings;
    const Vector2 normal{pole ? 0 : std::cos(angle), std::sin(angle)};
    const Vector2 point = normal * 0.5f;
    if (ring <= kRings / 2) profile.push_back({{point.x, point.y - stretch}, normal});
    // With a stretch the equator, ring 8, goes in twice, once for each half, and the wall lies
    // between the two: 18 points instead of 17. Without one it would only be doubled. A stretch of
    // 0.5 gives a capsule from -1 to 1.
    if (ring >= kRings / 2 && (stretch > 0 || ring > kRings / 2))
      profile.push_back({{point.x, point.y + stretch}, normal});
  }
  return profile;
}

Mesh* MakePrimitive(PrimitiveType type) {
  Mesh& mesh = *new Mesh;
  // Lathe and Face write into the first sub-mesh and need it to be there.
  mesh.subMeshes.resize(1);
  switch (type) {
    case PrimitiveType::Cube:
      for (const Vector3 out : {Vector3::Right, Vector3::Left, Vector3::Up, Vector3::Down,
                                Vector3::Forward, Vector3::Back}) {
        // `up` must not be parallel to `out`, or their cross product would be zero. As it is, the
        // normal that Face works out is `out` again.
        const Vector3 up = out.y != 0 ? Vector3::Forward : Vector3::Up;
        Face(mesh, out * 0.5f, Vector3::Cross(out, up), up);
      }
      break;
    case PrimitiveType::Sphere:
      Lathe(mesh, Ball(0), 24);
      break;
    case PrimitiveType::Capsule:
      Lathe(mesh, Ball(0.5f), 24);
      break;
    case PrimitiveType::Cylinder:
      // Three separate surfaces, as the vertices at the rims need one normal for the cap and
      // another for the wall.
      Lathe(mesh, {{{0, -1}, Vector2::Down}, {{0.5f, -1}, Vector2::Down}}, 24);
      Lathe(mesh, {{{0.5f, -1}, Vector2::Right}, {{0.5f, 1}, Vector2::Right}}, 24);
      Lathe(mesh, {{{0.5f, 1}, Vector2::Up}, {{0, 1}, Vector2::Up}}, 24);
      break;
    case PrimitiveType::Plane:
      Face(mesh, {}, Vector3::Right * 10, Vector3::Forward * 10);
      break;
    case PrimitiveType::Quad:
      Face(mesh, {}, Vector3::Right, Vector3::Up);
      break;
  }
  // Uses the value as a place in the list of names, so ENUM must name the types in the order of
  // their values, starting at 0.
  mesh.SetName(std::string(EnumNames(typeid(PrimitiveType))[static_cast<std::size_t>(type)].name));
  mesh.Changed();
  return &mesh;
}

}  // namespace

void Mesh::Changed(bool keepBounds) {
  // `keepBounds` is for changes that leave the vertices where they are, as in SetIndices.
  if (!keepBounds) RecalculateBounds();
  ++version_, ++shapeVersion_;
}

void Mesh::Clear() {
  vertices.clear();
  normals.clear();
  tangents.clear();
  uv.clear();
  uv2.clear();
  colors.clear();
  boneWeights.clear();
  bindposes.clear();
  blendShapes.clear();
  subMeshes.clear();
  Changed();
}

void Mesh::SetIndices(std::vector<std::uint32_t> indices, MeshTopology topology, int subMesh) {
  // A negative number means the first sub-mesh. One beyond the end is created along with those
  // before it, which stay empty.
  const auto index = static_cast<std::size_t>(std::max(subMesh, 0));
  if (index >= subMeshes.size()) subMeshes.resize(index + 1);
  subMeshes[index] = {topology, std::move(indices)};
  Changed(true);
}

const std::vector<std::uint32_t>& Mesh::Triangles(int subMesh) const {
  static const std::vector<std::uint32_t> none;
  // A negative number becomes a huge one and finds nothing. The result refers into the mesh, so it
  // holds only until the sub-meshes change.
  const auto index = static_cast<std::size_t>(subMesh);
  const bool found =
      index < subMeshes.size() && subMeshes[index].topology == MeshTopology::Triangles;
  return found ? subMeshes[index].indices : none;
}

Bounds Mesh::BoundsOf(std::span<const Vector3> points) {
  Bounds bounds;
  if (points.empty()) return bounds;
  // Starts at the first point, not at zero, so that a mesh far from the origin doesn't get a box
  // that reaches back to it.
  Vector3 low = points[0], high = low;
  for (const Vector3 point : points) {
    low = Vector3::Min(low, point);
    high = Vector3::Max(high, point);
  }
  bounds.SetMinMax(low, high);
  return bounds;
}

void Mesh::RecalculateNormals() {
  normals.assign(vertices.size(), {});
  for (const SubMesh& part : subMeshes) {
    if (part.topology != MeshTopology::Triangles) continue;
    for (std::size_t i = 0; i + 2 < part.indices.size(); i += 3) {
      const std::uint32_t a = part.indices[i], b = part.indices[i + 1], c = part.indices[i + 2];
      if (std::max({a, b, c}) >= vertices.size()) continue;
      // Its length is twice the triangle's area, and it is added as it is, so large triangles
      // count for more at a shared vertex. Vertices that only share a place aren't joined, which
      // keeps hard edges hard.
      const Vector3 normal = Vector3::Cross(vertices[b] - vertices[a],
                                            vertices[c] - vertices[a]);  // longer when large
      for (const std::uint32_t corner : {a, b, c}) normals[corner] += normal;
    }
  }
  for (Vector3& normal : normals) {
    const float length = normal.Magnitude();
    // A vertex without triangles, or whose triangles cancel out, has no direction and gets Up
    // instead of a division by 0.
    normal = length > 1e-20f ? normal / length : Vector3::Up;
  }
}

/// Takes only the vertices that a part's triangles use: a room in paint whose lamps glow would else
/// be there twice.
void Mesh::Combine(std::span<const CombineInstance> parts, bool mergeSubMeshes) {
  std::size_t most = 0, indices = 0;
  for (const CombineInstance& part : parts) {
    const SubMesh* source = SourceOf(part);
    if (!source) continue;
    // A part can't use more vertices than its mesh has, nor more than it has indices: 36 indices
    // into 1000 vertices count as 36. This is only an upper bound for reserving.
    most += std::min(part.mesh->vertices.size(), source->indices.size());
    indices += source->indices.size();
  }

  // Built apart from this mesh, so that its own lists stay whole while the parts are read, even if
  // one of them is this mesh.
  Mesh merged;
  if (mergeSubMeshes) {
    merged.subMeshes.resize(1);
    merged.subMeshes[0].indices.reserve(indices);
  }
  TakenVertices used;
  for (const CombineInstance& part : parts) {
    const SubMesh* source = SourceOf(part);
    if (!source) continue;
    // Parts without a source get no sub-mesh, so the numbers of those after them move down.
    if (!mergeSubMeshes) merged.subMeshes.push_back({source->topology, {}});
    SubMesh& target = merged.subMeshes.back();
    // When merging, the first part with indices decides the topology for all.
    if (target.indices.empty()) target.topology = source->topology;
    if (target.topology != source->topology) continue;  // lines can't join triangles
    // Must come before AddVertices, as the new places count from the vertices merged so far.
    used.Take(*source, part.mesh->vertices.size(), merged.vertices.size());
    AddVertices(merged, *part.mesh, used.taken, most, part.transform);
    AddIndices(target, *source, used.places, part.transform.LossyScale().x < 0);
  }
  vertices = std::move(merged.vertices);
  normals = std::move(merged.normals);
  tangents = std::move(merged.tangents);
  uv = std::move(merged.uv);
  uv2 = std::move(merged.uv2);
  colors = std::move(merged.colors);
  subMeshes = std::move(merged.subMeshes);
  // These belong to the old vertices and are not carried over from the parts.
  boneWeights.clear();
  bindposes.clear();
  blendShapes.clear();
  Changed();
}

// Gives the first fault found as text, such as "3 uv for 4 vertices", or an empty one when there
// is none. An empty list counts as absent, not as too short.
std::string Mesh::Fault() const {
  const std::pair<std::string_view, std::size_t> lists[] = {
      {"normals", normals.size()}, {"tangents", tangents.size()},
      {"uv", uv.size()},           {"uv2", uv2.size()},
      {"colors", colors.size()},   {"boneWeights", boneWeights.size()}};
  for (const auto& [name, size] : lists)
    if (size != 0 && size != vertices.size())
      return Text(size, " ", name, " for ", vertices.size(), " vertices");
  for (std::size_t part = 0; part < subMeshes.size(); ++part) {
    const SubMesh& subMesh = subMeshes[part];
    for (const std::uint32_t index : subMesh.indices)
      if (index >= vertices.size())
        return Text("sub-mesh ", part, " uses vertex ", index, " of ", vertices.size());
    if (subMesh.topology == MeshTopology::Triangles && subMesh.indices.size() % 3 != 0)
      return Text("sub-mesh ", part, " ends in half a triangle");
  }
  return {};
}

Ref<Mesh> Mesh::Primitive(PrimitiveType type) {
  // Has one place for each PrimitiveType and must grow with them, as `at` throws beyond the end.
  // Every caller gets the same mesh, so a change to it shows everywhere.
  static std::array<Ref<Mesh>, 6> made;
  Ref<Mesh>& mesh = made.at(static_cast<std::size_t>(type));
  if (!mesh) mesh = MakePrimitive(type);
  return mesh;
}

/// A glowing magenta cube.
AT_START(Resources::StandInFor<Mesh>([] {
  static Ref<Mesh> missing;
  if (!missing) {
    // Coloured on a copy, because the cube itself is shared by all who ask for the primitive.
    missing = Object::Instantiate(Mesh::Primitive(PrimitiveType::Cube));
    missing->colors.assign(missing->vertices.size(), {255, 0, 255, 230});
  }
  return Ref<Object>(missing);
}));

}  // namespace engine
