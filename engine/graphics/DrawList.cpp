/*
 * Turns a list of items into draw commands, joining neighbours that are alike into one draw of
 * several instances. Record takes the items as they stand, so the order that Sort gives decides
 * how many draws it makes. RecordDepth makes an order of its own and leaves the list as it was.
 */
#include "engine/graphics/DrawList.h"

#include <algorithm>
#include <cstring>

namespace engine {

void DrawList::Sort() {
  // Stable, so that items with equal keys stay in the order in which they came.
  std::stable_sort(items_.begin(), items_.end(),
                   [](const Item& a, const Item& b) { return a.key < b.key; });
}

std::uint64_t DrawList::Fingerprint() const {
  // The order of the items matters to the result. Materials and sub meshes are left out, so a
  // change in those alone gives the same number.
  std::uint64_t print = items_.size();
  const auto mix = [&print](std::uint64_t bits) {
    print = (print ^ bits) * 0x9E3779B97F4A7C15u;
    // A product carries changes to higher bits only; this brings them back down to the lower ones.
    print ^= print >> 29;
  };
  for (const Item& item : items_) {
    mix(std::uint64_t(item.mesh->Id().slot) << 32 | item.mesh->Version());
    std::uint64_t rows[sizeof item.instance.rows / 8];
    std::memcpy(rows, item.instance.rows, sizeof rows);
    for (const std::uint64_t bits : rows) mix(bits);
  }
  return print;
}

void DrawList::Record(CommandBuffer& commands,
                      const std::shared_ptr<const MaterialState>& replacement) const {
  // Items A A B A make three draws, of 2, 1 and 1 instances, as only neighbours are joined.
  for (std::size_t first = 0; first < items_.size();) {
    const Item& item = items_[first];
    command::Draw draw{Ref<Mesh>(const_cast<Mesh*>(item.mesh)),
                       item.subMesh,
                       replacement ? replacement : *item.material,
                       0,
                       *item.properties,
                       {},
                       item.mirrored,
                       item.instance.lights[0] != ~0u};
    for (; first < items_.size(); ++first) {
      // The items' own materials are compared even where a replacement is drawn, so different ones
      // stay apart.
      const Item& next = items_[first];
      if (next.mesh != item.mesh || (next.instance.lights[0] != ~0u) != draw.lit ||
          next.subMesh != item.subMesh || next.mirrored != item.mirrored ||
          *next.material != *item.material || *next.properties != *item.properties)
        break;
      draw.instances.push_back(next.instance);
    }
    const Shader* shader = draw.material ? draw.material->shader.Get() : nullptr;
    if (!shader) {
      commands.Add(std::move(draw));
      continue;
    }
    for (int pass = 0; pass < shader->passCount(); ++pass) {
      // Passes of that name are left to RecordDepth.
      if (shader->Passes()[static_cast<std::size_t>(pass)].name == "depth") continue;
      draw.pass = pass;
      commands.Add(draw);
    }
  }
}

void DrawList::RecordDepth(CommandBuffer& commands, bool forShadows) const {
  const Ref<Shader> plainShader = Shader::Find("depth");
  auto plain = std::make_shared<MaterialState>();
  plain->shader = plainShader;
  const auto passOf = [](const Item& item) {
    const Shader* shader = *item.material ? (*item.material)->shader.Get() : nullptr;
    return shader ? shader->FindPass("depth") : -1;
  };
  const auto showsBack = [](const Item& item) {
    const Shader* shader = *item.material ? (*item.material)->shader.Get() : nullptr;
    return shader && shader->Passes()[0].state.cull == PassState::Off;
  };

  // Materials don't matter here, so that more things are alike.
  std::vector<const Item*> items;
  items.reserve(items_.size());
  for (const Item& item : items_) items.push_back(&item);
  std::stable_sort(items.begin(), items.end(), [](const Item* a, const Item* b) {
    return std::pair(a->mesh, a->subMesh) < std::pair(b->mesh, b->subMesh);
  });
  for (std::size_t first = 0; first < items.size();) {
    const Item& item = *items[first];
    const int own = passOf(item);
    const bool back = showsBack(item);
    // Without a pass of its own an item uses the plain shader, whose passes must stand in this
    // order: 0 and 1, then 2 and 3 for shadows, the odd ones for things without culling. The
    // shadow of such a thing takes 2 + 1 = 3.
    command::Draw draw{Ref<Mesh>(const_cast<Mesh*>(item.mesh)),
                       item.subMesh,
                       own >= 0 ? *item.material : plain,
                       own >= 0 ? own : (forShadows ? 2 : 0) + back,
                       own >= 0 ? *item.properties : nullptr,
                       {},
                       item.mirrored};
    for (; first < items.size(); ++first) {
      const Item& next = *items[first];
      // Materials and properties count only where an item's own pass is used; with the plain
      // shader different materials share a draw.
      if (next.mesh != item.mesh || next.subMesh != item.subMesh ||
          next.mirrored != item.mirrored || passOf(next) != own || showsBack(next) != back ||
          (own >= 0 && (*next.material != *item.material || *next.properties != *item.properties)))
        break;
      draw.instances.push_back(next.instance);
    }
    commands.Add(std::move(draw));
  }
}

}  // namespace engine
