#include "engine/graphics/surfaces/Palette.h"

#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/graphics/shapes/recipes/MeshRecipe.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

DESCRIBE(Palette, FIELDS(colors, keys))

namespace {
Static<std::string> currentKey;
Static<int> version;
}  // namespace

Color Palette::Find(std::string_view name) {
  Color color = Color::White;
  if (Color::TryParse(std::string(name).c_str(), color)) return color;
  if (const Palette* palette = Resources::Load<Palette>("Palette").Get()) {
    const auto key = palette->keys.find(*currentKey);
    for (const auto* colors :
         {key != palette->keys.end() ? &key->second : nullptr, &palette->colors})
      if (colors)
        if (const auto found = colors->find(std::string(name)); found != colors->end()) {
          Color::TryParse(found->second.c_str(), color);
          return color;
        }
  }
  Log::Error(Text("No colour named \"", name, "\" in the palette"));
  return color;
}

void Palette::UseKey(std::string_view key) {
  if (*currentKey == key) return;
  currentKey = std::string(key);
  ++*version;
  RepaintMeshes();
}

const std::string& Palette::Key() { return *currentKey; }

int Palette::Version() { return *version; }

}  // namespace engine
