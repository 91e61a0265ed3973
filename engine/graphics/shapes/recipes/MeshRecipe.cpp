#include "engine/graphics/shapes/recipes/MeshRecipe.h"

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <stdexcept>
#include <unordered_map>

#include "engine/base/Random.h"
#include "engine/base/Static.h"
#include "engine/base/Text.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/shapes/recipes/ClosedMesh.h"
#include "engine/graphics/shapes/recipes/Cracks.h"
#include "engine/graphics/shapes/recipes/MeshPieces.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/scene/Resources.h"

namespace engine {

ENUM(MeshShape, Box, Disc, Slab, Stairs, Lathe, Tube, Band)
RECORD(MeshCut, shape, size, at, outline, round)
RECORD(MeshPart, shape, size, outline, path, cuts, steps, sides, from, to, round, smooth, taper,
       bevel, color, bevelColor, glow, slot, shard, at, turn, scale, repeat, step, stepTurn, mirror,
       parts, use)

namespace {

/// A mesh file.
struct MeshRecipe {
  std::vector<MeshPart> parts;
  /// By name, to blend to: the same parts, placed, turned or scaled another way.
  std::map<std::string, std::vector<MeshPart>> shapes;
};
RECORD(MeshRecipe, parts, shapes)

/// What bevels of a colour have, so that edges show in shade too.
Color Lighter(Color color) {
  const auto lighten = [](float value) {
    const float linear = std::pow(value, 2.2f);
    return std::pow(Mathf::Min(linear + 0.8f * (0.6f * linear + 0.16f), 1.0f), 1 / 2.2f);
  };
  return {lighten(color.r), lighten(color.g), lighten(color.b), color.a};
}

/// A colour as a recipe asks for it.
struct Hue {
  std::string name;
  float alpha = 1;  ///< below 1 it glows
  bool isLighter = false;

  auto operator<=>(const Hue&) const = default;
  Color Mix(const Mesh& user) const {
    const Color color = Palette::Find(name, &user).WithAlpha(alpha);
    return isLighter ? Lighter(color) : color;
  }
};

/// The vertices that wear each colour, so that a new key of the palette needn't shape them anew.
using Coats = std::map<Hue, std::vector<std::uint32_t>>;

/// Colours that have been mixed already.
using Paintbox = std::map<Hue, Color32>;

void PaintMesh(Mesh& mesh, const Coats& coats, Paintbox& mixed) {
  mesh.colors.resize(mesh.vertices.size());
  for (const auto& [hue, vertices] : coats) {
    const auto [color, isNew] = mixed.try_emplace(hue);
    if (isNew) color->second = hue.Mix(mesh);
    for (const std::uint32_t vertex : vertices) mesh.colors[vertex] = color->second;
  }
  mesh.Repainted();
}

/// What a thing breaks into, and how its pieces are painted.
struct Broken {
  std::vector<MeshPiece> pieces;
  std::vector<std::pair<Hue, Coats>> paints;
};

struct Built {
  Ref<Mesh> mesh;
  Coats coats;
  std::vector<MeshPart> parts;
  std::optional<Broken> broken;  ///< made when first asked for
};
Static<std::vector<Built>> built;

/// The parts of a mesh that another one uses.
const std::vector<MeshPart>& PartsOf(const std::string& name) {
  const Ref<Mesh> mesh = Resources::Load<Mesh>(name);
  for (const Built& entry : *built)
    if (mesh && entry.mesh == mesh) return entry.parts;
  throw std::invalid_argument(Text("there is no mesh \"", name, "\" to use, or it uses this one"));
}

/// Corners that meet in the mesh may lie apart in a shape, or the other way round; the triangles
/// are the same ones.
void BuildShapes(Mesh& mesh, const std::map<std::string, std::vector<MeshPart>>& shapes) {
  for (const auto& [name, parts] : shapes) {
    Mesh bent;
    BuildMesh(bent, parts);
    BlendShape shape{name, std::vector<Vector3>(mesh.vertices.size()),
                     std::vector<Vector3>(mesh.vertices.size())};
    for (int slot = 0; slot < mesh.SubMeshCount(); ++slot) {
      const auto &corners = mesh.Triangles(slot), &moved = bent.Triangles(slot);
      if (corners.size() != moved.size())
        throw std::invalid_argument(Text("shape \"", name, "\" has other parts than the mesh"));
      for (std::size_t i = 0; i < corners.size(); ++i) {
        shape.vertices[corners[i]] = bent.vertices[moved[i]] - mesh.vertices[corners[i]];
        shape.normals[corners[i]] = bent.normals[moved[i]] - mesh.normals[corners[i]];
      }
    }
    mesh.blendShapes.push_back(std::move(shape));
  }
}

constexpr float kShard = 0.9f;   ///< metres: what is longer breaks further
constexpr int kShardSides = 16;  ///< corners are what pieces cost when they are drawn
constexpr std::int64_t kMostTriangles = 1'000'000;  ///< of a whole mesh

Loop FlatLoop(MeshShape shape, Vector2 size, const Loop& outline, int sides, Vector2 center) {
  switch (shape) {
    case MeshShape::Box:
      return RectangleLoop(size, center);
    case MeshShape::Disc:
      return EllipseLoop(size, sides, center);
    case MeshShape::Slab: {
      Loop loop = outline;
      for (Vector2& point : loop) point += center;
      if (SignedArea(loop) < 0) std::ranges::reverse(loop);
      return loop;
    }
    default:
      throw std::invalid_argument("only a Box, a Disc or a Slab can cut and be cut");
  }
}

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
  if (part.from >= part.to || part.to - part.from > 360)
    throw std::invalid_argument("from must lie before to, by up to 360");
}

ClosedMesh MakeSolid(const MeshPart& part) {
  RefuseWhatDoesNothing(part);
  const Vector2 size(part.size);
  if (std::ssize(part.path) * std::max(1, part.smooth) * part.sides > kMostTriangles)
    throw std::invalid_argument("its path is too long for so many sides");
  switch (part.shape) {
    case MeshShape::Stairs: {
      const Loop loop = StairsLoop(part.size, part.steps);
      ClosedMesh solid;
      Append(solid, Slab({loop}, part.size.x, part.bevel),
             Matrix4x4::Rotate(Quaternion::Euler({0, -90, 0})));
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
      Contour outline{
          part.to - part.from < 360
              ? SectorLoop(size, part.sides, part.from, part.to)
              : Rounded(FlatLoop(part.shape, size, part.outline, part.sides, {}), part.round)};
      for (const MeshCut& cut : part.cuts)
        outline =
            Cut(outline,
                Rounded(FlatLoop(cut.shape, cut.size, cut.outline, part.sides, cut.at), cut.round));
      return Slab(outline, part.size.z, part.bevel);
    }
  }
}

/// Everywhere that the part stands.
std::vector<Matrix4x4> Places(const MeshPart& part) {
  std::vector<Matrix4x4> places;
  const Matrix4x4 step = Matrix4x4::TRS(part.step, Quaternion::Euler(part.stepTurn), Vector3::One);
  Matrix4x4 place = Matrix4x4::TRS(part.at, Quaternion::Euler(part.turn), part.scale);
  for (int i = 0; i < part.repeat; ++i, place = step * place) places.push_back(place);
  if (part.mirror.size() > 3) throw std::invalid_argument("mirror takes each of x, y and z once");
  for (const char axis : part.mirror) {
    if (axis < 'x' || axis > 'z') throw std::invalid_argument("mirror takes x, y and z");
    const Matrix4x4 mirror = Matrix4x4::Scale(
        {axis == 'x' ? -1.f : 1.f, axis == 'y' ? -1.f : 1.f, axis == 'z' ? -1.f : 1.f});
    for (std::size_t i = 0, count = places.size(); i < count; ++i)
      places.push_back(mirror * places[i]);
  }
  return places;
}

/// The ways that faces look which meet at each point, each once.
struct Facing {
  Vector3 normal;
  bool bevel;

  bool operator==(const Facing& other) const = default;
};
using Meetings = std::unordered_map<Vector3, std::vector<Facing>, VectorHash, ExactlyEqual>;

/// That of the face, or a mean with neighbours that lean almost the same way: curves look round,
/// and all that is meant to be an edge stays one.
Vector3 NormalAt(Vector3 corner, const Triangle& face, const Meetings& meetings) {
  static const float alike = std::cos(12 * Mathf::kDeg2Rad);
  Vector3 sum;
  for (const Facing& other : meetings.at(corner))
    if (other.bevel == face.bevel && Vector3::Dot(other.normal, face.normal) > alike)
      sum += other.normal;
  return sum.Normalized();
}

/// How a body is painted.
struct Paint {
  Hue color, bevel;
  int slot = 0;
  float shard = 0;
};

/// Goes through all bodies of a recipe, those of the meshes that it uses too.
class Walk {
 public:
  /// Told of each body, once, with all places where it stands.
  using Visitor =
      std::function<void(const ClosedMesh&, const std::vector<Matrix4x4>&, const Paint&)>;

  /// Round bodies get so many sides at most.
  explicit Walk(Visitor visit, int sides = kMost) : visit_(std::move(visit)), sides_(sides) {}

  void Through(const std::vector<MeshPart>& parts) {
    for (std::size_t i = 0; i < parts.size(); ++i) {
      try {
        Visit(parts[i], Matrix4x4::Identity, "#FFFFFF", 0, kShard);
      } catch (const std::invalid_argument& error) {
        throw std::invalid_argument(Text("part ", i + 1, ": ", error.what()));
      }
    }
  }

 private:
  static constexpr int kMost = 1000, kMostSlots = 16, kDeepest = 50;

  void Visit(MeshPart part, const Matrix4x4& group, const std::string& groupColor, int groupSlot,
             float groupShard) {
    if (std::max({part.sides, part.steps, part.repeat, part.smooth}) > kMost)
      throw std::invalid_argument(Text("sides, steps, smooth and repeat go up to ", kMost));
    const std::string& name = part.color.empty() ? groupColor : part.color;
    const int slot = part.slot < 0 ? groupSlot : part.slot;
    const float shard = part.shard < 0 ? groupShard : part.shard;
    if (slot >= kMostSlots) throw std::invalid_argument(Text("slot goes up to ", kMostSlots - 1));
    std::vector<Matrix4x4> places = Places(part);
    for (Matrix4x4& place : places) place = group * place;
    if (!part.parts.empty() || !part.use.empty()) {
      if (++depth_ > kDeepest) throw std::invalid_argument("meshes use each other without end");
      for (const Matrix4x4& place : places)
        for (const MeshPart& inner : part.use.empty() ? part.parts : PartsOf(part.use))
          Visit(inner, place, name, slot, shard);
      --depth_;
      return;
    }
    const float alpha = 1 - Mathf::Clamp01(part.glow / kMostGlow);
    const bool isLighter = part.bevelColor.empty();
    const Hue color{name, alpha}, bevel{isLighter ? name : part.bevelColor, alpha, isLighter};
    if (part.cuts.empty()) part.sides = Mathf::Min(part.sides, sides_);  // holes might meet edges
    const ClosedMesh solid = MakeSolid(part);
    triangles_ += std::ssize(places) * (std::ssize(solid) + 1);
    if (triangles_ > kMostTriangles)
      throw std::invalid_argument(Text("a mesh has up to ", kMostTriangles, " triangles"));
    visit_(solid, places, {color, bevel, slot, shard});
  }

  Visitor visit_;
  int sides_;
  int depth_ = 0;  ///< of groups within groups
  std::int64_t triangles_ = 0;
};

class Builder {
 public:
  explicit Builder(Mesh& mesh) : mesh_(mesh) { mesh.Clear(); }

  void Add(const ClosedMesh& solid, const Paint& paint) {
    Meetings meetings;
    for (const Triangle& face : solid)
      for (const Vector3 corner : face.corners) {
        if (!std::isfinite(corner.SqrMagnitude()))
          throw std::invalid_argument("its numbers are too large");
        const Facing facing{face.normal, face.bevel};
        std::vector<Facing>& known = meetings[corner];
        if (std::ranges::find(known, facing) == known.end()) known.push_back(facing);
      }
    for (const Triangle& face : solid)
      for (const Vector3 corner : face.corners)
        IndicesOf(paint.slot)
            .push_back(Vertex(corner, NormalAt(corner, face, meetings),
                              coats_[face.bevel ? paint.bevel : paint.color]));
  }

  Coats Finish() {
    mesh_.RecalculateBounds();
    const Vector3 low = mesh_.bounds.Min(), size = mesh_.bounds.Size();
    for (const Vector3 at : mesh_.vertices)
      mesh_.uv.emplace_back((at.x - low.x) / Mathf::Max(size.x, 1e-4f),
                            (at.y - low.y) / Mathf::Max(size.y, 1e-4f));
    for (std::size_t slot = 0; slot < indices_.size(); ++slot)
      mesh_.SetTriangles(std::move(indices_[slot]), static_cast<int>(slot));
    Paintbox mixed;
    PaintMesh(mesh_, coats_, mixed);
    mesh_.Changed();
    return std::move(coats_);
  }

 private:
  std::vector<std::uint32_t>& IndicesOf(int slot) {
    const auto index = static_cast<std::size_t>(slot);
    if (indices_.size() <= index) indices_.resize(index + 1);
    return indices_[index];
  }

  std::uint32_t Vertex(Vector3 at, Vector3 normal, std::vector<std::uint32_t>& coat) {
    const auto [entry, isNew] = known_.try_emplace({&coat, at, normal}, mesh_.vertices.size());
    if (isNew) {
      mesh_.vertices.push_back(at);
      mesh_.normals.push_back(normal);
      coat.push_back(entry->second);
    }
    return entry->second;
  }

  struct Corner {
    const void* coat;
    Vector3 at, normal;

    bool operator==(const Corner& other) const {
      const ExactlyEqual equal;
      return coat == other.coat && equal(at, other.at) && equal(normal, other.normal);
    }
  };
  struct CornerHash {
    std::size_t operator()(const Corner& corner) const {
      return VectorHash()(corner.at) + 3 * VectorHash()(corner.normal);
    }
  };

  Mesh& mesh_;
  std::vector<std::vector<std::uint32_t>> indices_{1};  ///< by slot
  Coats coats_;
  std::unordered_map<Corner, std::uint32_t, CornerHash> known_;
};

Coats Build(Mesh& mesh, const std::vector<MeshPart>& parts) {
  Builder builder(mesh);
  const auto add = [&](const ClosedMesh& solid, const auto& places, const Paint& paint) {
    ClosedMesh placed;
    for (const Matrix4x4& place : places) Append(placed, solid, place);
    builder.Add(placed, paint);
  };
  Walk(add).Through(parts);
  return builder.Finish();
}

void ReadRecipe(Asset& asset, const std::string& text) {
  MeshRecipe recipe;
  JsonReader reader;
  reader.refuseUnknown = true;
  reader.Read(Json::Parse(text), recipe);
  Mesh& mesh = static_cast<Mesh&>(asset);
  Coats coats = Build(mesh, recipe.parts);
  BuildShapes(mesh, recipe.shapes);
  built->push_back({&mesh, std::move(coats), std::move(recipe.parts), {}});
}
const bool kept = Resources::Keep<Mesh>("shared", "mesh", &ReadRecipe);

}  // namespace

void BuildMesh(Mesh& mesh, const std::vector<MeshPart>& parts) { Build(mesh, parts); }

std::span<const MeshPiece> PiecesOf(const Mesh& mesh) {
  const auto entry =
      std::ranges::find_if(*built, [&](const Built& it) { return it.mesh.Get() == &mesh; });
  if (entry == built->end()) return {};
  if (entry->broken) return entry->broken->pieces;
  auto& [pieces, paints] = entry->broken.emplace();
  RandomStream chance(1);  // the same thing always has the same cracks
  const auto add = [&](const ClosedMesh& solid, const auto& places, const Paint& paint) {
    for (const Matrix4x4& place : places) {
      ClosedMesh placed;
      Append(placed, solid, place);
      for (ClosedMesh& shard : Crack(std::move(placed), paint.shard, chance)) {
        const Vector3 middle = BoundsOf(shard).center;
        for (Triangle& face : shard)
          for (Vector3& corner : face.corners) corner -= middle;
        MeshPiece piece{new Mesh,       middle, VolumeOf(shard), paint.slot, paint.color.Mix(mesh),
                        paint.shard > 0};
        Builder builder(*piece.mesh);
        builder.Add(shard, {paint.color, paint.bevel});
        paints.emplace_back(paint.color, builder.Finish());
        pieces.push_back(std::move(piece));
      }
    }
  };
  Walk(add, kShardSides).Through(entry->parts);
  return pieces;
}

void RepaintMeshes() {
  std::erase_if(*built, [](const Built& entry) { return !entry.mesh; });
  Paintbox mixed;
  for (Built& entry : *built) {
    PaintMesh(*entry.mesh, entry.coats, mixed);
    for (std::size_t i = 0; entry.broken && i < entry.broken->pieces.size(); ++i) {
      const auto& [hue, coats] = entry.broken->paints[i];
      MeshPiece& piece = entry.broken->pieces[i];
      PaintMesh(*piece.mesh, coats, mixed);
      piece.color = hue.Mix(*entry.mesh);
    }
  }
}

}  // namespace engine
