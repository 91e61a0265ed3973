/*
 * Works out the parts of a recipe to vertices, normals and indices. Walk descends through groups
 * and used meshes, multiplying their places and handing down colour, slot and shard; MakeSolid
 * builds the closed mesh of a part without inner ones, and a visitor gets it with its places.
 * ShapeParts joins these places and gives them to a Builder, which smooths normals, merges equal
 * corners and sorts vertices by colour. What can't be built throws std::invalid_argument, to which
 * Walk adds where it happened.
 */
#include "engine/graphics/shapes/recipes/ShapedMesh.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <stdexcept>

#include "engine/base/Text.h"
#include "engine/graphics/shapes/recipes/ClosedMesh.h"

namespace engine {
namespace {

constexpr float kShard = 0.9f;                      ///< metres: what is longer breaks further
constexpr std::int64_t kMostTriangles = 1'000'000;  ///< of a whole mesh

Loop FlatLoop(MeshShape shape, Vector2 size, const Loop& outline, int sides, Vector2 center) {
  switch (shape) {
    case MeshShape::Box:
      return RectangleLoop(size, center);
    case MeshShape::Disc:
      return EllipseLoop(size, sides, center);
    case MeshShape::Slab: {
      if (outline.size() < 3) throw std::invalid_argument("a slab needs three points or more");
      Loop loop = outline;
      for (Vector2& point : loop) point += center;
      // Points may be given either way round; the loop that leaves here doesn't have a negative
      // area.
      if (SignedArea(loop) < 0) std::ranges::reverse(loop);
      return loop;
    }
    default:
      throw std::invalid_argument("only a Box, a Disc or a Slab can cut and be cut");
  }
}

// The outline from the side: x is depth and y is height, with the highest step at full depth. Two
// steps of depth 2 and height 1 give (0, 0), (2, 0), (2, 1), (1, 1), (1, 0.5) and (0, 0.5).
Loop StairsLoop(Vector3 size, int steps) {
  Loop loop{{0, 0}, {size.z, 0}};
  for (int step = steps; step > 0; --step) {
    loop.push_back(
        {size.z * (step == steps ? 1 : static_cast<float>(step) / steps), size.y * step / steps});
    loop.push_back({size.z * (step - 1) / steps, size.y * step / steps});
  }
  return loop;
}

void RefuseWhatDoesNothing(const MeshPart& part) {
  using enum MeshShape;
  const auto is = [&part](std::initializer_list<MeshShape> shapes) {
    return std::ranges::find(shapes, part.shape) != shapes.end();
  };
  if (part.smooth != 1 && !is({Tube, Band}))
    throw std::invalid_argument("smooth is for the path of a Tube or a Band; outlines have round");
  if (part.round != 0 && !is({Box, Slab, Band, Lathe}))
    throw std::invalid_argument("round is for the corners of a Box, a Slab, a Band or a Lathe");
  if ((part.from != 0 || part.to != 360) && !is({Disc, Lathe}))
    throw std::invalid_argument("from and to are for a Disc or a Lathe");
  // The range may start anywhere: -90 to 90 passes, 0 to 361 doesn't.
  if (part.from >= part.to || part.to - part.from > 360)
    throw std::invalid_argument("from must lie before to, by up to 360");
}

/// What lies flat on something, such as a trail, has a rim that is soon narrower than a pixel.
ClosedMesh WithRim(ClosedMesh solid) {
  constexpr float kThin = 0.13f, kWide = 1;  // metres
  // Starts at a corner of the solid, since bounds that started at the origin would take that in as
  // well.
  Bounds bounds(solid.empty() ? Vector3() : solid[0].corners[0], {});
  for (const Triangle& face : solid)
    for (const Vector3 corner : face.corners) bounds.Encapsulate(corner);
  const Vector3 size = bounds.Size();
  for (const Vector3 across : {Vector3::Right, Vector3::Up, Vector3::Forward}) {
    // Widening the tested axis takes it out of the minimum below. A size of (2, 0.1, 3) becomes
    // (2, 1.1, 3) for Up: 0.1 is thin enough and the rest is at least 1 wide, so its sides become
    // rims.
    const Vector3 along = size + across * kWide;  // the other two count
    if (Vector3::Dot(size, across) > kThin || std::min({along.x, along.y, along.z}) < kWide)
      continue;
    for (Triangle& face : solid)
      if (std::abs(Vector3::Dot(face.normal, across)) < 0.1f) {
        face.beside = across;
        face.isRim = true;
      }
  }
  return solid;
}

ClosedMesh MakeSolid(const MeshPart& part) {
  RefuseWhatDoesNothing(part);
  const Vector2 size(part.size);
  // Checked before anything is built. A path of 100 points with smooth 20 and 1000 sides comes to
  // 2,000,000 and is refused.
  if (std::ssize(part.path) * std::max(1, part.smooth) * part.sides > kMostTriangles)
    throw std::invalid_argument("its path is too long for so many sides");
  switch (part.shape) {
    case MeshShape::Stairs: {
      const Loop loop = StairsLoop(part.size, part.steps);
      ClosedMesh solid;
      // The slab is as thick as the stairs are wide. The turn brings the depth of the outline from
      // x to z, and the thickness to x.
      Append(solid, Slab({loop}, part.size.x, part.bevel),
             Matrix4x4::Rotate(Quaternion::Euler({0, -90, 0})));
      for (Triangle& face : solid) {
        // Treads and risers get the direction that runs across them, which Builder stores as the
        // tangent. Bevels that lean further than these limits get none.
        if (face.normal.y > 0.9f) face.beside = Vector3::Back;
        if (face.normal.z < -0.9f) face.beside = Vector3::Up;
      }
      return solid;
    }
    case MeshShape::Lathe:
      return Lathe(Rounded(part.outline, part.round, true), part.sides, part.bevel, part.from,
                   part.to);
    case MeshShape::Tube:
    case MeshShape::Band:
      return Sweep(part.shape == MeshShape::Band ? Rounded(RectangleLoop(size), part.round)
                                                 : EllipseLoop(size, part.sides),
                   SmoothPath(part.path, part.smooth), part.taper, part.bevel);
    default: {
      // Only a Disc can come here with less than a full circle: RefuseWhatDoesNothing has thrown
      // for other shapes, and a Lathe has returned above.
      Contour outline{
          part.to - part.from < 360
              ? SectorLoop(size, part.sides, part.from, part.to)
              : Rounded(FlatLoop(part.shape, size, part.outline, part.sides, {}), part.round)};
      for (const MeshCut& cut : part.cuts)
        outline =
            Cut(outline,
                Rounded(FlatLoop(cut.shape, cut.size, cut.outline, part.sides, cut.at), cut.round));
      return part.bevel > 0 ? Slab(outline, part.size.z, part.bevel)
                            : WithRim(Slab(outline, part.size.z));
    }
  }
}

/// Everywhere that the part stands.
std::vector<Matrix4x4> Places(const MeshPart& part) {
  std::vector<Matrix4x4> places;
  const Matrix4x4 step = Matrix4x4::TRS(part.step, Quaternion::Euler(part.stepTurn), Vector3::One);
  Matrix4x4 place = Matrix4x4::TRS(part.at, Quaternion::Euler(part.turn), part.scale);
  // The step is multiplied from the left, so it works in the space of the group and not of the
  // part. At (1, 0, 0) with a step of (2, 0, 0), three repeats stand at x = 1, 3 and 5; with a
  // stepTurn alone they go round the group's origin.
  for (int i = 0; i < part.repeat; ++i, place = step * place) places.push_back(place);
  if (part.mirror.size() > 3) throw std::invalid_argument("mirror takes each of x, y and z once");
  for (const char axis : part.mirror) {
    if (axis < 'x' || axis > 'z') throw std::invalid_argument("mirror takes x, y and z");
    const Matrix4x4 mirror = Matrix4x4::Scale(
        {axis == 'x' ? -1.f : 1.f, axis == 'y' ? -1.f : 1.f, axis == 'z' ? -1.f : 1.f});
    // The count is fixed beforehand, as the list grows in the loop. Each axis doubles what is
    // there, copies of earlier axes included: three repeats with "xz" make 12 places.
    for (std::size_t i = 0, count = places.size(); i < count; ++i)
      places.push_back(mirror * places[i]);
  }
  return places;
}

// Carries the state of one descent: how deep it is, whether it is inside a used mesh, and the
// triangles so far. It keeps references to both functions, which must outlive it. The counters
// aren't wound back when something throws, so it isn't to be used again after that.
class Walk {
 public:
  Walk(const FindParts& find, const VisitBody& visit, int sides)
      : find_(find), visit_(visit), sides_(sides) {}

  void Through(const std::vector<MeshPart>& parts) {
    for (std::size_t i = 0; i < parts.size(); ++i) {
      try {
        Visit(parts[i], Matrix4x4::Identity, "#FFFFFF", 0, kShard);
      } catch (const std::invalid_argument& error) {
        // The line is that of the last part visited in this recipe, maybe deep in a group, while
        // the number counts the outermost parts from 1. A line of 0 is left out.
        const std::string place = line_ ? Text("line ", line_, ": ") : "";
        throw std::invalid_argument(Text(place, "part ", i + 1, ": ", error.what()));
      }
    }
  }

 private:
  static constexpr int kMostSlots = 16, kDeepest = 50;

  // An empty colour, a negative slot or a negative shard takes the group's value. The part is a
  // copy because its sides may be lowered further down.
  void Visit(MeshPart part, const Matrix4x4& group, const std::string& groupColor, int groupSlot,
             float groupShard) {
    if (uses_ == 0) line_ = part.line;
    if (std::max({part.sides, part.steps, part.repeat, part.smooth}) > kMostSides)
      throw std::invalid_argument(Text("sides, steps, smooth and repeat go up to ", kMostSides));
    const std::string& name = part.color.empty() ? groupColor : part.color;
    const int slot = part.slot < 0 ? groupSlot : part.slot;
    const float shard = part.shard < 0 ? groupShard : part.shard;
    if (slot >= kMostSlots) throw std::invalid_argument(Text("slot goes up to ", kMostSlots - 1));
    std::vector<Matrix4x4> places = Places(part);
    for (Matrix4x4& place : places) place = group * place;
    if (!part.parts.empty() || !part.use.empty()) {
      // This also ends recipes that use each other in a circle, which would otherwise recurse
      // until the stack is full.
      if (++depth_ > kDeepest) throw std::invalid_argument("meshes use each other without end");
      uses_ += !part.use.empty();
      // The contents are walked anew for each place of the group: a part with three repeats in a
      // group with four places is visited four times, with three places each.
      for (const Matrix4x4& place : places)
        for (const MeshPart& inner : part.use.empty() ? part.parts : find_(part.use))
          Visit(inner, place, name, slot, shard);
      --depth_;
      uses_ -= !part.use.empty();
      return;
    }
    // Without glow alpha is 1; at kMostGlow and above it is 0.
    const float alpha = 1 - Mathf::Clamp01(part.glow / kMostGlow);
    const bool isLighter = part.bevelColor.empty();
    const Hue color{name, alpha};
    const Hue bevel{isLighter ? name : part.bevelColor, alpha, isLighter, name};
    if (part.cuts.empty()) part.sides = Mathf::Min(part.sides, sides_);  // holes might meet edges
    const ClosedMesh solid = MakeSolid(part);
    // The one added for each place makes even empty solids count, so that nested repeats of
    // nothing reach the limit too.
    triangles_ += std::ssize(places) * (std::ssize(solid) + 1);
    if (triangles_ > kMostTriangles)
      throw std::invalid_argument(Text("a mesh has up to ", kMostTriangles, " triangles"));
    visit_(solid, places, {color, bevel, slot, shard});
  }

  const FindParts& find_;
  const VisitBody& visit_;
  int sides_;
  int depth_ = 0;  ///< of groups within groups
  int uses_ = 0;   ///< of other meshes, whose lines are in other files
  int line_ = 0;   ///< of the last part in this one
  std::int64_t triangles_ = 0;
};

/// A corner of a face: where it looks to, and the first corner that is the same vertex.
struct Corner {
  Vector3 normal;
  std::uint32_t like;
};

/// Where a corner is, and below that its number, three for each face. All in one number, as sorting
/// them is a good part of what a mesh costs.
using Place = unsigned __int128;

std::uint32_t CornerAt(Place place) { return static_cast<std::uint32_t>(place); }

/// Those that meet in a point stand side by side.
std::vector<Place> SortedCorners(const ClosedMesh& solid) {
  std::vector<Place> places;
  places.reserve(solid.size() * 3);
  for (const Triangle& face : solid)
    for (const Vector3 at : face.corners) {
      if (!std::isfinite(at.SqrMagnitude()))
        throw std::invalid_argument("its numbers are too large");
      // From the top: 32 bits each for x, y and z, then 32 for the corner's number. The bits of
      // negative floats don't sort by value, but equal places still end up side by side, in the
      // order of their numbers, and no more is needed.
      Place place = 0;
      for (const float value : {at.x, at.y, at.z})
        place = place << 32 | std::bit_cast<std::uint32_t>(value + 0.f);  // -0 is the same place
      places.push_back(place << 32 | places.size());
    }
  std::ranges::sort(places);
  return places;
}

/// In metres: how high the triangle stands over its longest side. 0 for very long ones, as what is
/// worked out at their far ends wouldn't hold in the middle.
float WidthOf(const Triangle& face) {
  const auto& [a, b, c] = face.corners;
  const float longest = std::max({(b - a).Magnitude(), (c - b).Magnitude(), (a - c).Magnitude()});
  // The cross product is twice the area, and that over the longest side is the height: sides of 3,
  // 4 and 5 give 12 / 5 = 2.4. If all corners coincide this is 0 / 0, and the comparison below
  // fails and gives 0. A triangle 10 long and 0.04 high gives 0 too, unless it is a rim.
  const float width = Vector3::Cross(b - a, c - a).Magnitude() / longest;
  return longest < (face.isRim ? 600 : 200) * width ? width : 0;
}

/// The corners look where their face does, or to the mean of it and neighbours that lean almost the
/// same way: curves look round, and all that is meant to be an edge stays one.
std::vector<Corner> Smooth(const ClosedMesh& solid) {
  const std::vector<Place> places = SortedCorners(solid);
  static const float alike = std::cos(12 * Mathf::kDeg2Rad);
  const ExactlyEqual same;
  const auto looksLike = [&](const Triangle& face, const Triangle& other) {
    return face.bevel == other.bevel && face.normal == other.normal;
  };
  std::vector<Corner> corners(places.size());
  std::vector<const Triangle*> faces;  // that meet in a point; one for each way to look
  for (std::size_t from = 0, to = 0; from < places.size(); from = to) {
    faces.clear();
    for (; to < places.size() && places[to] >> 32 == places[from] >> 32; ++to) {
      const Triangle& face = solid[CornerAt(places[to]) / 3];
      // Each way to look is kept once. Otherwise a flat side cut into several triangles here would
      // pull the mean towards itself.
      if (std::ranges::none_of(faces, [&](auto* other) { return looksLike(face, *other); }))
        faces.push_back(&face);
    }
    for (std::size_t i = from; i < to; ++i) {
      const Triangle& face = solid[CornerAt(places[i]) / 3];
      Vector3 sum;
      // Neighbours are measured against this face alone, not along a chain. Around a cylinder of
      // 36 sides they lean 10 degrees and blend; with 24 sides it is 15 degrees and the edges
      // stay.
      for (const Triangle* other : faces)
        if (other->bevel == face.bevel && Vector3::Dot(other->normal, face.normal) > alike)
          sum += other->normal;
      const std::uint32_t number = CornerAt(places[i]);
      Corner& corner = corners[number] = {sum.Normalized(), number};
      // Places are sorted by number within a point, so what is found has a lower number, as
      // Builder needs. Bevels don't share vertices with other faces, since the two go to different
      // coats.
      for (std::size_t j = from; j < i; ++j) {
        const std::uint32_t other = CornerAt(places[j]);
        if (solid[other / 3].bevel != face.bevel || !same(corners[other].normal, corner.normal))
          continue;
        corner.like = other;
        break;
      }
    }
  }
  return corners;
}

class Builder {
 public:
  // Even a mesh without parts has one submesh.
  Builder() { made_.subMeshes.resize(1); }

  void Add(const ClosedMesh& solid, const Paint& paint) {
    const std::vector<Corner> corners = Smooth(solid);
    // Entries of a map don't move, so the first pointer survives the second insertion. Both are
    // the same list if the hues are equal.
    std::vector<std::uint32_t>* const coats[] = {&made_.coats[paint.color],
                                                 &made_.coats[paint.bevel]};
    std::vector<std::uint32_t>& indices = IndicesOf(paint.slot);
    const std::size_t first = indices.size();
    for (std::size_t i = 0; i < corners.size(); ++i) {
      // Each corner adds one index, so that of corner k lies at first + k. The earlier corner has
      // been dealt with by now, and its vertex is used again. Corners are merged within one call
      // of Add, not between calls.
      if (corners[i].like < i) {
        indices.push_back(indices[first + corners[i].like]);
        continue;
      }
      const Triangle& face = solid[i / 3];
      const auto vertex = static_cast<std::uint32_t>(made_.vertices.size());
      made_.vertices.push_back(face.corners[i % 3]);
      made_.normals.push_back(corners[i].normal);
      const bool isStep = !(face.beside == Vector3::Zero);
      const float share = face.isRim ? 0.5f : 1;  // the rest may lie behind something
      made_.uv2.emplace_back(face.bevel || isStep ? WidthOf(face) * share : 0, 0);
      if (isStep) {
        // Tangents start with the first vertex that needs one. Resizing fills the gap for those
        // before it; Finish does so for those after the last.
        made_.tangents.resize(made_.vertices.size());
        made_.tangents.back() = Vector4(face.beside, face.isRim ? 2 : 1);
      }
      coats[face.bevel]->push_back(vertex);
      indices.push_back(vertex);
    }
  }

  ShapedMesh Finish() {
    if (!made_.tangents.empty()) made_.tangents.resize(made_.vertices.size());
    const Bounds bounds = Mesh::BoundsOf(made_.vertices);
    // Spreads the texture over the bounds as seen along z: with x from -1 to 3, a vertex at 0 gets
    // 0.25. The lower limit of 1e-4 keeps a mesh without width or height from dividing by zero.
    const Vector3 low = bounds.Min(), size = bounds.Size();
    for (const Vector3 at : made_.vertices)
      made_.uv.emplace_back((at.x - low.x) / Mathf::Max(size.x, 1e-4f),
                            (at.y - low.y) / Mathf::Max(size.y, 1e-4f));
    return std::move(made_);
  }

 private:
  std::vector<std::uint32_t>& IndicesOf(int slot) {
    const auto index = static_cast<std::size_t>(slot);
    // Slots that were skipped become empty submeshes: slot 3 alone makes four. Growing the list
    // can move it, so a reference from an earlier call mustn't be kept.
    if (made_.subMeshes.size() <= index) made_.subMeshes.resize(index + 1);
    return made_.subMeshes[index].indices;
  }

  ShapedMesh made_;
};

}  // namespace

void VisitBodies(const std::vector<MeshPart>& parts, const FindParts& find, const VisitBody& visit,
                 int sides) {
  Walk(find, visit, sides).Through(parts);
}

ShapedMesh ShapeBody(const ClosedMesh& solid, const Paint& paint) {
  Builder builder;
  builder.Add(solid, paint);
  return builder.Finish();
}

ShapedMesh ShapeParts(const std::vector<MeshPart>& parts, const FindParts& find) {
  Builder builder;
  VisitBodies(parts, find, [&](const ClosedMesh& solid, const auto& places, const Paint& paint) {
    // All copies go in as one solid, so that those which touch, such as mirrored halves, are
    // smoothed across the seam and share vertices there.
    ClosedMesh placed;
    placed.reserve(solid.size() * places.size());
    for (const Matrix4x4& place : places) Append(placed, solid, place);
    builder.Add(placed, paint);
  });
  return builder.Finish();
}

void ShapedMesh::AddBlendShape(const std::string& name, const ShapedMesh& bent) {
  BlendShape shape{name, std::vector<Vector3>(vertices.size()),
                   std::vector<Vector3>(vertices.size())};
  for (std::size_t slot = 0; slot < subMeshes.size(); ++slot) {
    const std::vector<std::uint32_t> none, &corners = subMeshes[slot].indices;
    const auto& moved = slot < bent.subMeshes.size() ? bent.subMeshes[slot].indices : none;
    // Corners are paired by their position in the index lists, as vertex numbers may differ
    // between the two meshes. Unequal lengths would pair wrong corners or read past the end.
    if (corners.size() != moved.size())
      throw std::invalid_argument(Text("shape \"", name, "\" has other parts than the mesh"));
    for (std::size_t i = 0; i < corners.size(); ++i) {
      // Offsets are stored, not places: from (0, 1, 0) to (0, 3, 0) is (0, 2, 0). If corners share
      // a vertex here but lie apart in `bent`, the last one counts.
      shape.vertices[corners[i]] = bent.vertices[moved[i]] - vertices[corners[i]];
      shape.normals[corners[i]] = bent.normals[moved[i]] - normals[corners[i]];
    }
  }
  blendShapes.push_back(std::move(shape));
}

// Swaps without copying, so a second call undoes the first. The coats stay here, and their numbers
// then refer to the vertices that the mesh has received.
void ShapedMesh::Exchange(Mesh& mesh) {
  vertices.swap(mesh.vertices);
  normals.swap(mesh.normals);
  tangents.swap(mesh.tangents);
  uv.swap(mesh.uv);
  uv2.swap(mesh.uv2);
  subMeshes.swap(mesh.subMeshes);
  blendShapes.swap(mesh.blendShapes);
}

}  // namespace engine
