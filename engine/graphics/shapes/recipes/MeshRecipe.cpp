#include "engine/graphics/shapes/recipes/MeshRecipe.h"

#include <algorithm>
#include <bit>
#include <deque>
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
#include "engine/scene/Frame.h"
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
  std::string beside = {};  ///< of a bevel: the colour of the faces that it lies between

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

Color32 Mixed(const Hue& hue, const Mesh& user, Paintbox& mixed) {
  const auto [color, isNew] = mixed.try_emplace(hue);
  if (isNew) color->second = hue.Mix(user);
  return color->second;
}

/// Most meshes wear no colour that a new key exchanges, and stay as they are.
void PaintMesh(Mesh& mesh, const Coats& coats, Paintbox& mixed) {
  const bool isBare = mesh.colors.size() != mesh.vertices.size();
  bool isPainted = isBare;
  mesh.colors.resize(mesh.vertices.size());
  for (const auto& [hue, vertices] : coats) {
    if (vertices.empty()) continue;
    const Color32 color = Mixed(hue, mesh, mixed);
    if (isBare || mesh.colors[vertices[0]] != color) {
      for (const std::uint32_t vertex : vertices) mesh.colors[vertex] = color;
      isPainted = true;
    }
    if (hue.beside.empty()) continue;
    const Color32 face = Mixed({hue.beside}, mesh, mixed);
    const auto packed = static_cast<float>(1 + face.r + 256 * face.g + 65536 * face.b);
    if (mesh.uv2[vertices[0]].y == packed) continue;
    for (const std::uint32_t vertex : vertices) mesh.uv2[vertex].y = packed;
    isPainted = true;
  }
  if (isPainted) mesh.Repainted();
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
  int number;                       ///< no two that were really built have the same
  std::map<std::string, int> uses;  ///< the numbers of other meshes, by name
  std::string text;
  std::uint32_t version;         ///< of its shape, as long as nobody else writes to it
  std::optional<Broken> broken;  ///< made when first asked for
};
Static<std::deque<Built>> built;  // references stay valid while others are added

/// Null when it is missing or not built yet.
const Built* Find(const std::string& name) {
  const Ref<Mesh> mesh = Resources::Load<Mesh>(name);
  for (const Built& entry : *built)
    if (mesh && entry.mesh == mesh) return &entry;
  return nullptr;
}

/// The parts of a mesh that another one uses.
const std::vector<MeshPart>& PartsOf(const std::string& name) {
  if (const Built* found = Find(name)) return found->parts;
  throw std::invalid_argument(Text("there is no mesh \"", name, "\" to use, or it uses this one"));
}

void AddUses(const std::vector<MeshPart>& parts, std::map<std::string, int>& uses) {
  for (const MeshPart& part : parts) {
    if (part.use.empty())
      AddUses(part.parts, uses);
    else if (const Built* used = Find(part.use))
      uses[part.use] = used->number;
  }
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

/// What lies flat on something, such as a trail, has a rim that is soon narrower than a pixel.
ClosedMesh WithRim(ClosedMesh solid) {
  constexpr float kThin = 0.13f, kWide = 1;  // metres
  Bounds bounds(solid.empty() ? Vector3() : solid[0].corners[0], {});
  for (const Triangle& face : solid)
    for (const Vector3 corner : face.corners) bounds.Encapsulate(corner);
  const Vector3 size = bounds.Size();
  for (const Vector3 across : {Vector3::Right, Vector3::Up, Vector3::Forward}) {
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
  if (std::ssize(part.path) * std::max(1, part.smooth) * part.sides > kMostTriangles)
    throw std::invalid_argument("its path is too long for so many sides");
  switch (part.shape) {
    case MeshShape::Stairs: {
      const Loop loop = StairsLoop(part.size, part.steps);
      ClosedMesh solid;
      Append(solid, Slab({loop}, part.size.x, part.bevel),
             Matrix4x4::Rotate(Quaternion::Euler({0, -90, 0})));
      for (Triangle& face : solid) {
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
    const Hue color{name, alpha};
    const Hue bevel{isLighter ? name : part.bevelColor, alpha, isLighter, name};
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
      if (std::ranges::none_of(faces, [&](auto* other) { return looksLike(face, *other); }))
        faces.push_back(&face);
    }
    for (std::size_t i = from; i < to; ++i) {
      const Triangle& face = solid[CornerAt(places[i]) / 3];
      Vector3 sum;
      for (const Triangle* other : faces)
        if (other->bevel == face.bevel && Vector3::Dot(other->normal, face.normal) > alike)
          sum += other->normal;
      const std::uint32_t number = CornerAt(places[i]);
      Corner& corner = corners[number] = {sum.Normalized(), number};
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
  explicit Builder(Mesh& mesh) : mesh_(mesh) { mesh.Clear(); }

  void Add(const ClosedMesh& solid, const Paint& paint) {
    const std::vector<Corner> corners = Smooth(solid);
    std::vector<std::uint32_t>* const coats[] = {&coats_[paint.color], &coats_[paint.bevel]};
    std::vector<std::uint32_t>& indices = IndicesOf(paint.slot);
    const std::size_t first = indices.size();
    for (std::size_t i = 0; i < corners.size(); ++i) {
      if (corners[i].like < i) {
        indices.push_back(indices[first + corners[i].like]);
        continue;
      }
      const Triangle& face = solid[i / 3];
      const auto vertex = static_cast<std::uint32_t>(mesh_.vertices.size());
      mesh_.vertices.push_back(face.corners[i % 3]);
      mesh_.normals.push_back(corners[i].normal);
      const bool isStep = !(face.beside == Vector3::Zero);
      const float share = face.isRim ? 0.5f : 1;  // the rest may lie behind something
      mesh_.uv2.emplace_back(face.bevel || isStep ? WidthOf(face) * share : 0, 0);
      if (isStep) {
        mesh_.tangents.resize(mesh_.vertices.size());
        mesh_.tangents.back() = Vector4(face.beside, face.isRim ? 2 : 1);
      }
      coats[face.bevel]->push_back(vertex);
      indices.push_back(vertex);
    }
  }

  Coats Finish() {
    if (!mesh_.tangents.empty()) mesh_.tangents.resize(mesh_.vertices.size());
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

  Mesh& mesh_;
  std::vector<std::vector<std::uint32_t>> indices_{1};  ///< by slot
  Coats coats_;
};

Coats Build(Mesh& mesh, const std::vector<MeshPart>& parts) {
  Builder builder(mesh);
  const auto add = [&](const ClosedMesh& solid, const auto& places, const Paint& paint) {
    ClosedMesh placed;
    placed.reserve(solid.size() * places.size());
    for (const Matrix4x4& place : places) Append(placed, solid, place);
    builder.Add(placed, paint);
  };
  Walk(add).Through(parts);
  return builder.Finish();
}

/// A shape that a game has built and left as it was. The next game in this process takes it over:
/// the same recipe gives the same shape.
struct Heirloom {
  std::vector<Vector3> vertices, normals;
  std::vector<Vector4> tangents;
  std::vector<Vector2> uv, uv2;
  std::vector<SubMesh> subMeshes;
  std::vector<BlendShape> blendShapes;
  Built built;

  void Exchange(Mesh& mesh) {
    vertices.swap(mesh.vertices);
    normals.swap(mesh.normals);
    tangents.swap(mesh.tangents);
    uv.swap(mesh.uv);
    uv2.swap(mesh.uv2);
    subMeshes.swap(mesh.subMeshes);
    blendShapes.swap(mesh.blendShapes);
  }
};
auto& heirlooms = *new std::unordered_map<std::string, Heirloom>;  // by the recipe's text

AT_START(Frame::On(Frame::kOver, [] {
  for (Built& entry : *built) {
    if (!entry.mesh || entry.mesh->ShapeVersion() != entry.version) continue;
    Heirloom& heirloom = heirlooms[entry.text] = {};
    heirloom.Exchange(*entry.mesh);
    heirloom.built = std::move(entry);
    heirloom.built.broken.reset();
  }
  built->clear();
}));

std::optional<Built> Inherit(Mesh& mesh, const std::string& text) {
  auto node = heirlooms.extract(text);
  if (!node) return {};
  Heirloom& heirloom = node.mapped();
  for (const auto& [name, number] : heirloom.built.uses)
    if (const Built* used = Find(name); !used || used->number != number) return {};
  heirloom.Exchange(mesh);
  Paintbox mixed;
  PaintMesh(mesh, heirloom.built.coats, mixed);
  return std::move(heirloom.built);
}

Built BuildAnew(Mesh& mesh, const std::string& text) {
  static int number = 0;
  MeshRecipe recipe;
  JsonReader reader;
  reader.refuseUnknown = true;
  reader.Read(Json::Parse(text), recipe);
  Built made;
  made.coats = Build(mesh, recipe.parts);
  BuildShapes(mesh, recipe.shapes);
  AddUses(recipe.parts, made.uses);
  for (const auto& [name, parts] : recipe.shapes) AddUses(parts, made.uses);
  made.parts = std::move(recipe.parts);
  made.number = ++number;
  made.text = text;
  return made;
}

void ReadRecipe(Asset& asset, const std::string& text) {
  Mesh& mesh = static_cast<Mesh&>(asset);
  std::optional<Built> entry = Inherit(mesh, text);
  if (!entry) entry = BuildAnew(mesh, text);
  entry->mesh = &mesh;
  entry->version = mesh.ShapeVersion() + 1;  // it goes up once more when all has been read
  built->push_back(std::move(*entry));
}
AT_START(Resources::Keep<Mesh>("shared", "mesh", &ReadRecipe));

}  // namespace

void BuildMesh(Mesh& mesh, const std::vector<MeshPart>& parts) { Build(mesh, parts); }

std::span<const MeshPiece> PiecesOf(const Mesh& mesh) {
  const auto entry =
      std::ranges::find_if(*built, [&](const Built& it) { return it.mesh.Get() == &mesh; });
  if (entry == built->end()) return {};
  if (entry->broken) return entry->broken->pieces;
  auto& broken = entry->broken.emplace();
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
        broken.paints.emplace_back(paint.color, builder.Finish());
        broken.pieces.push_back(std::move(piece));
      }
    }
  };
  Walk(add, kShardSides).Through(entry->parts);
  return broken.pieces;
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
