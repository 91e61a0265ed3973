// How a room takes the colours of its level, and how its flashing lights are set against each
// other.

#include <algorithm>

#include "engine/base/Random.h"
#include "engine/base/Static.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelPrefabSettings.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/world/FlashToggler.h"

namespace halvorn {

namespace {

/// In the name of a material whose meshes bring colours of their own.
constexpr std::string_view kKeepsColours = "paint";

// Made on first use and shared by all painted renderers, whose colours lie in their vertices
// instead of their materials.
Static<Ref<Material>> paletteMaterial;

// The first entry whose fragment occurs in the name wins, so a more specific fragment must stand
// before a general one. Upper and lower case matter.
const PaletteEntry* FindEntry(const std::vector<PaletteEntry>& palette, std::string_view name) {
  for (const PaletteEntry& entry : palette)
    if (name.find(entry.nameFragment) != std::string_view::npos) return &entry;
  return nullptr;
}

/// Gives each face of a mesh one colour, from the palette where an entry fits.
void Paint(MeshRenderer& renderer, const std::vector<PaletteEntry>& palette) {
  const auto mesh = renderer.sharedMesh();
  const std::vector<Ref<Material>> materials = renderer.sharedMaterials();
  if (!mesh || materials.empty()) return;
  const bool keepsColours = materials[0]->Name().find(kKeepsColours) != std::string::npos;
  const PaletteEntry* objectEntry = FindEntry(palette, renderer.Name());

  std::vector<Vector3> vertices, normals;
  std::vector<Color32> colours;
  std::vector<std::uint32_t> indices;
  for (int part = 0; part < mesh->SubMeshCount(); ++part) {
    // Where there are fewer materials than parts, the last one serves the rest: with two
    // materials, parts 0 to 3 take 0, 1, 1 and 1.
    const Material& material = *materials[std::min<std::size_t>(part, materials.size() - 1)];
    const PaletteEntry* entry = keepsColours ? objectEntry : FindEntry(palette, material.Name());
    // Each corner of each triangle gets a vertex of its own, as a shared one could carry only one
    // colour. A cube of 12 triangles ends up with 36 vertices, and the new indices simply count
    // up.
    for (std::uint32_t index : mesh->Triangles(part)) {
      const bool hasOwnColour = keepsColours && !mesh->colors.empty();
      indices.push_back(static_cast<std::uint32_t>(vertices.size()));
      vertices.push_back(mesh->vertices[index]);
      normals.push_back(mesh->normals[index]);
      // A palette entry goes before the mesh's own colour, and that before the colour of the
      // material.
      colours.push_back(entry          ? Color32(entry->colour)
                        : hasOwnColour ? mesh->colors[index]
                                       : Color32(material.color()));
    }
  }
  // Everything has been read into separate lists by now, so Clear can't take away what is still
  // needed. Only positions, normals and colours are carried over, and all parts become one, which
  // is why a single material is enough.
  Mesh& painted = *renderer.mesh();
  painted.Clear();
  painted.vertices = std::move(vertices);
  painted.normals = std::move(normals);
  painted.colors = std::move(colours);
  painted.SetTriangles(std::move(indices));
  painted.Changed();
  renderer.SetMaterials({*paletteMaterial});
}

}  // namespace

void Room::ApplyPalette() {
  const auto map = RunMapManager::Instance();
  if (!map || !map->selectedChoice || !map->selectedChoice->content) return;
  const std::vector<PaletteEntry>& palette = map->selectedChoice->content->palette;
  if (palette.empty()) return;
  if (!*paletteMaterial)
    paletteMaterial =
        Ref<Material>(new Material(LevelPrefabSettings::Instance()->vertexColorShader));
  for (Renderer& renderer : Alive(bakedRenderers))
    if (auto* shape = dynamic_cast<MeshRenderer*>(&renderer)) Paint(*shape, palette);
}

/// Two groups flash in turn; few lamps may all flash together, an odd number may make three.
static std::vector<std::vector<Ref<FlashToggler>>> DealOut(
    std::vector<Ref<FlashToggler>>& toggles) {
  const std::size_t count = toggles.size();
  // One or two lamps get one group, or two in half of the cases. From three on, an even number
  // gets two groups, and an odd one gets a third in about 3 of 10 cases.
  const float odds = count < 3 ? 0.5f : count % 2 ? 0.7f : 1;
  const int extra = odds < 1 && Random::value() > odds;
  std::vector<std::vector<Ref<FlashToggler>>> groups((count < 3 ? 1 : 2) + extra);
  // This shuffles the room's own flashToggles, so the lamp at its front, which lends its times to
  // all others in GroupFlashToggles, is a random one.
  ListUtility::Shuffle(toggles);
  for (const Ref<FlashToggler> toggle : toggles) {
    // Each lamp goes to the smallest group, with chance deciding ties, so sizes differ by one at
    // most: five lamps in two groups make 3 and 2.
    auto* smallest = &groups[0];
    for (auto& group : groups) {
      const bool isAsSmall = &group != smallest && group.size() == smallest->size();
      if (group.size() < smallest->size() || (isAsSmall && Random::value() > 0.5f))
        smallest = &group;
    }
    smallest->push_back(toggle);
  }
  return groups;
}

void Room::GroupFlashToggles() {
  flashToggles = GetComponentsInChildren<FlashToggler>();
  if (flashToggles.empty()) return;
  const auto groups = DealOut(flashToggles);
  const RendererFlash first = flashToggles[0]->flash;
  // One random shift within a full cycle, the same for all lamps of the room, keeps the groups'
  // distance from each other.
  const float offset = Random::Range(0.f, first.onTime + first.offTime);
  for (std::size_t i = 0; i < groups.size(); ++i)
    for (const Ref<FlashToggler> toggle : groups[i]) {
      RendererFlash& flash = toggle->flash;
      // With an onTime of 2 and an offset of 0.5, the second group gets 2.5 and the third 1.5. The
      // first keeps its own phase and adds 0.5.
      if (i > 0) flash.phaseOffset = i == 1 ? first.onTime : first.onTime / 2;
      flash.phaseOffset += offset;
      flash.onTime = first.onTime;
      flash.offTime = first.offTime;
      flash.Trigger();
    }
}

}  // namespace halvorn
