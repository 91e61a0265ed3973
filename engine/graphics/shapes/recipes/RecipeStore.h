#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/graphics/shapes/recipes/ShapedMesh.h"

namespace engine {

/// A mesh file, and what it is worked out to.
struct ShapedRecipe {
  using FindRecipe = std::function<const ShapedRecipe&(const std::string& name)>;

  /// Throws JsonError, or whatever `find` does with the name of a mesh that it uses.
  ShapedRecipe(std::string text, const FindRecipe& find);

  /// Throws std::invalid_argument when it can't be built.
  void Shape(const FindParts& find);
  /// Whether all that it uses is still the same: then so is the shape.
  bool HoldsFor(const FindRecipe& find) const;

  std::string text;
  std::vector<MeshPart> parts;
  std::map<std::string, std::vector<MeshPart>> shapes;  ///< by name, to blend to: the same parts,
                                                        ///< placed, turned or scaled another way
  std::map<std::string, std::size_t> uses;              ///< the keys of other meshes, by name
  std::size_t key;                                      ///< of its text and all that it uses
  ShapedMesh shape;
};

/// Shapes that no mesh wears yet, by the text of their recipes: what the last game in this process
/// has left, and what another thread makes ahead.
class RecipeStore {
 public:
  static void Put(ShapedRecipe recipe);
  /// Waits for one that is being made; others won't be any more, as the caller will do it.
  static std::optional<ShapedRecipe> Take(const std::string& text);

  /// `files` are paths by name.
  static void MakeAhead(std::map<std::string, std::string> files);
  static bool IsMaking();
  /// The game is over.
  static void Close();
};

}  // namespace engine
