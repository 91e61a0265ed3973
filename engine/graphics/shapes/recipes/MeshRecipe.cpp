/*
 * Builds meshes from recipe texts and remembers how, so that they can be repainted, used by other
 * recipes and broken into pieces. ReadRecipe takes a shaped recipe from RecipeStore or shapes it
 * itself, moves the geometry into the mesh and keeps the rest in `built`, where Find, PiecesOf and
 * RepaintMeshes look for it. Colours are put on separately, by coats of vertices, so a new palette
 * needs no new shapes. At Frame::kOver the geometry of unchanged meshes goes back to the store.
 */
#include "engine/graphics/shapes/recipes/MeshRecipe.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>
#include <optional>
#include <stdexcept>

#include "engine/base/Application.h"
#include "engine/base/Random.h"
#include "engine/base/Static.h"
#include "engine/base/Text.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/shapes/recipes/Cracks.h"
#include "engine/graphics/shapes/recipes/MeshPieces.h"
#include "engine/graphics/shapes/recipes/RecipeStore.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Resources.h"

namespace engine {

ENUM(MeshShape, Box, Disc, Slab, Stairs, Lathe, Tube, Band)
RECORD(MeshCut, shape, size, at, outline, round)
RECORD(MeshPart, shape, size, outline, path, cuts, steps, sides, from, to, round, smooth, taper,
       bevel, color, bevelColor, glow, slot, shard, at, turn, scale, repeat, step, stepTurn, mirror,
       parts, use)

namespace {

/// What bevels of a colour have, so that edges show in shade too.
Color Lighter(Color color) {
  // Adds light in linear space: black rises to about 0.39, white stays at 1.
  const auto lighten = [](float value) {
    const float linear = std::pow(value, 2.2f);
    return std::pow(Mathf::Min(linear + 0.8f * (0.6f * linear + 0.16f), 1.0f), 1 / 2.2f);
  };
  return {lighten(color.r), lighten(color.g), lighten(color.b), color.a};
}

Color Mix(const Hue& hue, const Mesh& user) {
  const Color color = Palette::Find(hue.name, &user).WithAlpha(hue.alpha);
  return hue.isLighter ? Lighter(color) : color;
}

/// Colours that have been mixed already.
using Paintbox = std::map<Hue, Color32>;

// Keyed by the hue alone, whichever mesh asks. A paintbox must not outlive a change of the
// palette, so callers start with an empty one.
Color32 Mixed(const Hue& hue, const Mesh& user, Paintbox& mixed) {
  const auto [color, isNew] = mixed.try_emplace(hue);
  if (isNew) color->second = Mix(hue, user);
  return color->second;
}

/// Most meshes wear no colour that a new key exchanges, and stay as they are.
void PaintMesh(Mesh& mesh, const Coats& coats, Paintbox& mixed) {
  // Must be asked before the resize, which makes the sizes equal.
  const bool isBare = mesh.colors.size() != mesh.vertices.size();
  bool isPainted = isBare;
  mesh.colors.resize(mesh.vertices.size());
  for (const auto& [hue, vertices] : coats) {
    if (vertices.empty()) continue;
    const Color32 color = Mixed(hue, mesh, mixed);
    // One vertex speaks for its coat, as all of a coat are painted alike.
    if (isBare || mesh.colors[vertices[0]] != color) {
      for (const std::uint32_t vertex : vertices) mesh.colors[vertex] = color;
      isPainted = true;
    }
    if (hue.beside.empty()) continue;
    const Color32 face = Mixed({hue.beside}, mesh, mixed);
    // Three bytes in one float, plus 1 so that black isn't 0. White gives 16777216, which is 2 to
    // the 24th and still exact in a float.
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
  // In the order of `pieces`: the same index belongs to the same piece.
  std::vector<std::pair<Hue, Coats>> paints;
};

struct Built {
  ShapedRecipe recipe;  ///< its mesh has taken all but the coats
  Ref<Mesh> mesh;
  std::uint32_t version = 0;     ///< of its shape, as long as nobody else writes to it
  std::optional<Broken> broken;  ///< made when first asked for
};
Static<std::deque<Built>> built;  // references stay valid while others are added

/// That of a mesh which another one uses.
const ShapedRecipe& Find(const std::string& name) {
  // Loading comes before the search, since it may build the mesh and add its entry.
  const Ref<Mesh> mesh = Resources::Load<Mesh>(name);
  for (const Built& entry : *built)
    if (mesh && entry.mesh == mesh) return entry.recipe;
  // ReadRecipe adds its entry last. A mesh without one is taken to be still in the making, so the
  // recipes use each other in a circle.
  throw std::invalid_argument(mesh ? Text('"', name, "\" can't be used: it uses this one")
                                   : Resources::WhyNone(name, typeid(Mesh)));
}
const std::vector<MeshPart>& FindPartsOf(const std::string& name) { return Find(name).parts; }

/// Leaves only the coats. Must be followed by Changed.
void Wear(ShapedMesh& shape, Mesh& mesh) {
  mesh.Clear();
  shape.Exchange(mesh);
  Paintbox mixed;
  PaintMesh(mesh, shape.coats, mixed);
}

AT_START(Frame::On(Frame::kOver, [] {
  RecipeStore::Close();
  for (Built& entry : *built) {
    // A mesh that is gone has nothing to give back, and one that somebody else has written to no
    // longer fits its recipe.
    if (!entry.mesh || entry.mesh->ShapeVersion() != entry.version) continue;
    entry.recipe.shape.Exchange(*entry.mesh);
    RecipeStore::Put(std::move(entry.recipe));
  }
  built->clear();
}));

void ReadRecipe(Asset& asset, const std::string& text) {
  Mesh& mesh = static_cast<Mesh&>(asset);
  std::optional<ShapedRecipe> known = RecipeStore::Take(text);
  // What was stored may rest on other meshes, so it is checked against them through Find and
  // shaped anew if it doesn't hold.
  if (known && !known->HoldsFor(&Find)) known.reset();
  if (!known) {
    known.emplace(text, &Find);
    known->Shape(&FindPartsOf);
  }
  Wear(known->shape, mesh);
  // The version is that after the coming Changed. Without the + 1 the entry would look written to,
  // and its shape would not return to the store.
  built->push_back({std::move(*known), &mesh, mesh.ShapeVersion() + 1, {}});  // read, it is Changed
}
AT_START(Resources::Keep<Mesh>("shared", "mesh", &ReadRecipe));

}  // namespace

void BuildMeshesAhead() {
  std::map<std::string, std::string> files;
  for (const std::string& name : Resources::Names(typeid(Mesh)))
    files[name] = Text(Application::dataPath(), "/", Resources::Find("shared", name, "mesh"));
  RecipeStore::MakeAhead(std::move(files));
}
bool AreMeshesAhead() { return !RecipeStore::IsMaking(); }

// Adds nothing to `built`, so a mesh made only this way has no pieces and isn't repainted by
// RepaintMeshes.
void BuildMesh(Mesh& mesh, const std::vector<MeshPart>& parts) {
  ShapedMesh shape = ShapeParts(parts, &FindPartsOf);
  Wear(shape, mesh);
  mesh.Changed();
}

// Empty for a mesh that has no entry. The pieces are made once and kept with it.
std::span<const MeshPiece> PiecesOf(const Mesh& mesh) {
  const auto entry =
      std::ranges::find_if(*built, [&](const Built& it) { return it.mesh.Get() == &mesh; });
  if (entry == built->end()) return {};
  if (entry->broken) return entry->broken->pieces;
  // Held by reference: should a used mesh be loaded on the way, `built` grows, which leaves
  // references valid but not iterators.
  auto& broken = entry->broken.emplace();
  RandomStream chance(1);  // the same thing always has the same cracks
  const auto add = [&](const ClosedMesh& solid, const auto& places, const Paint& paint) {
    for (const Matrix4x4& place : places) {
      ClosedMesh placed;
      Append(placed, solid, place);
      for (ClosedMesh& shard : Crack(std::move(placed), paint.shard, chance)) {
        // The corners are moved so that the piece's origin is its middle; `middle` keeps where it
        // belongs in the whole.
        const Vector3 middle = BoundsOf(shard).center;
        for (Triangle& face : shard)
          for (Vector3& corner : face.corners) corner -= middle;
        MeshPiece piece{new Mesh,       middle, VolumeOf(shard), paint.slot, Mix(paint.color, mesh),
                        paint.shard > 0};
        ShapedMesh shape = ShapeBody(shard, {paint.color, paint.bevel});
        Wear(shape, *piece.mesh);
        piece.mesh->Changed();
        broken.paints.emplace_back(paint.color, std::move(shape.coats));
        broken.pieces.push_back(std::move(piece));
      }
    }
  };
  constexpr int kSides = 16;  // corners are what pieces cost when they are drawn
  VisitBodies(entry->recipe.parts, &FindPartsOf, add, kSides);
  return broken.pieces;
}

void RepaintMeshes() {
  // Entries without a mesh must go first, as the loop below uses each one's mesh.
  std::erase_if(*built, [](const Built& entry) { return !entry.mesh; });
  // One for all meshes, so that each hue is mixed once per repaint.
  Paintbox mixed;
  for (Built& entry : *built) {
    PaintMesh(*entry.mesh, entry.recipe.shape.coats, mixed);
    for (std::size_t i = 0; entry.broken && i < entry.broken->pieces.size(); ++i) {
      const auto& [hue, coats] = entry.broken->paints[i];
      MeshPiece& piece = entry.broken->pieces[i];
      PaintMesh(*piece.mesh, coats, mixed);
      piece.color = Mix(hue, *entry.mesh);
    }
  }
}

}  // namespace engine
