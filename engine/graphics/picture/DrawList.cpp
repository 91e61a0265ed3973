/*
 * Turns the items gathered for a picture into as few instanced draws as it can. Sort puts small
 * places in order instead of the items, Choose walks the items in that order and picks some, and
 * ForEachRun joins neighbours that are alike into one draw, which the Record methods then give
 * passes and materials. Only neighbours are joined, so the order decides how many draws there are.
 * Fingerprint stands apart: it boils the items down to one number.
 */
#include "engine/graphics/picture/DrawList.h"

#include <algorithm>
#include <cstring>
#include <tuple>

#include "engine/base/Static.h"
#include "engine/base/Time.h"

namespace engine {
namespace {

using Item = DrawList::Item;

const Shader* ShaderOf(const Item& item) {
  return *item.material ? (*item.material)->shader.Get() : nullptr;
}

/// Which pass of the plain shader draws how far it is; -1 where its own has one for that.
int PlainDepthPass(const Item& item) {
  // The plain passes are 0 for one side and 1 for both, so the flag itself is the answer here.
  const Shader* shader = ShaderOf(item);
  if (!shader) return item.twoSided;
  if (shader->FindPass("depth") >= 0) return -1;
  return item.twoSided || shader->Passes()[0].state.cull == PassState::Off;
}

bool SameShape(const Item& a, const Item& b) {
  return a.mesh == b.mesh && a.subMesh == b.subMesh && a.mirrored == b.mirrored &&
         a.twoSided == b.twoSided;
}
// Compares pointers, not contents: two materials with equal values but separate states stay
// separate draws.
bool SameLook(const Item& a, const Item& b) {
  return *a.material == *b.material && *a.properties == *b.properties;
}

/// Makes one draw of each run of items that are alike.
template <class Alike, class Record>
void ForEachRun(CommandBuffer& commands, const std::vector<const Item*>& items, Alike alike,
                Record record) {
  // Nothing advances i here; the inner loop does. Its first step compares the item with itself, so
  // alike must accept that, or this would never end.
  for (std::size_t i = 0; i < items.size();) {
    const Item& first = *items[i];
    command::Draw draw{Ref<Mesh>(const_cast<Mesh*>(first.mesh)),
                       first.subMesh,
                       *first.material,
                       0,
                       *first.properties,
                       commands.BeginInstances(),
                       first.mirrored};
    for (; i < items.size() && SameShape(first, *items[i]) && alike(first, *items[i]); ++i)
      draw.instances.Add(items[i]->instance);
    record(first, draw);
  }
}

void RecordPasses(CommandBuffer& commands, command::Draw& draw) {
  const Shader* shader = draw.material ? draw.material->shader.Get() : nullptr;
  for (int pass = 0; pass < (shader ? shader->passCount() : 1); ++pass) {
    // Left to RecordDepth.
    if (shader && shader->Passes()[static_cast<std::size_t>(pass)].name == "depth") continue;
    draw.pass = pass;
    commands.Add(draw);
  }
}

constexpr auto kAll = [](const Item&) { return true; };

}  // namespace

void Subject::Prepare(const Camera& camera) {
  if (!renderer || isPrepared) return;
  isPrepared = true;
  renderer->Prepare(camera);
  // Read only after the renderer has prepared itself, since that can change what is drawn. Guests
  // keep the box that they came with.
  bounds = renderer->DrawnBounds();
}

// Equal keys go by tie and then by index, so no two places are equal and the result is always the
// same. Nothing may be added afterwards without sorting again: Choose expects a place for each
// item.
void DrawList::Sort() {
  order_.clear();
  for (std::uint32_t i = 0; i < items_.size(); ++i)
    order_.push_back({items_[i].key, items_[i].tie, i});
  std::sort(order_.begin(), order_.end());
}

/// Pointers to those that are wanted, in their order. Gives a list that the next call overwrites.
template <class Wanted>
std::vector<const Item*>& DrawList::Choose(Wanted isWanted) const {
  static std::vector<const Item*> chosen;
  chosen.clear();
  for (std::size_t i = 0; i < items_.size(); ++i) {
    const Item& item = items_[order_.empty() ? i : order_[i].index];
    if (isWanted(item)) chosen.push_back(&item);
  }
  return chosen;
}

// Goes through the items as they were added, not as sorted. Materials and properties don't count,
// except through the depth pass that they lead to.
std::uint64_t DrawList::Fingerprint() const {
  std::uint64_t print = items_.size();
  const auto mix = [&print](std::uint64_t bits) {
    print = (print ^ bits) * 0x9E3779B97F4A7C15u;
    print ^= print >> 29;
  };
  for (const Item& item : items_) {
    const Handle mesh = item.mesh->Id();
    mix(std::uint64_t(mesh.slot) << 32 | mesh.generation);
    const int pass = PlainDepthPass(item);
    // Submesh and pass share one number: submesh 3 gives 6 when one-sided and 7 when two-sided. A
    // shader with its own depth pass gives 6 as well, but the frame mixed in next makes the print
    // differ from frame to frame.
    mix(std::uint64_t(item.mesh->Version()) << 32 |
        static_cast<std::uint32_t>(item.subMesh * 2 + (pass > 0)));
    if (pass < 0) mix(static_cast<std::uint64_t>(Time::frameCount));  // may change at any time
    std::uint64_t rows[sizeof item.instance.rows / 8];
    std::memcpy(rows, item.instance.rows, sizeof rows);
    for (const std::uint64_t bits : rows) mix(bits);
  }
  return print;
}

void DrawList::Record(CommandBuffer& commands,
                      const std::shared_ptr<const MaterialState>& replacement) const {
  ForEachRun(commands, Choose(kAll), SameLook, [&](const Item&, command::Draw& draw) {
    if (replacement) draw.material = replacement;
    RecordPasses(commands, draw);
  });
}

void DrawList::RecordLamp(CommandBuffer& commands, const Bounds& reach, LayerMask layers) const {
  const auto& reached = Choose([&](const Item& item) {
    // Needs the subject of each item, with its box already up to date.
    return layers.Contains(item.subject->layer) && reach.Intersects(item.subject->bounds);
  });
  ForEachRun(commands, reached, SameLook, [&commands](const Item& item, command::Draw& draw) {
    const Shader* shader = ShaderOf(item);
    if (!shader || !shader->HasKeyword("LAMP")) return;
    draw.isLamp = true;
    RecordPasses(commands, draw);
  });
}

void DrawList::RecordDepth(CommandBuffer& commands, bool forShadows) const {
  static Static<Ref<Material>> plain;
  if (!*plain) plain = Ref<Material>(new Material("depth"));

  // Where the plain pass serves, materials don't matter, so that more things are alike.
  std::vector<const Item*>& items = Choose(kAll);
  // The usual order may part equal meshes by their materials, which seldom matter here. Ties go by
  // address, which within one vector is the order of adding.
  std::sort(items.begin(), items.end(), [](const Item* a, const Item* b) {
    return std::tuple(a->mesh, a->subMesh, a) < std::tuple(b->mesh, b->subMesh, b);
  });
  const auto alike = [](const Item& a, const Item& b) {
    const Shader *one = ShaderOf(a), *other = ShaderOf(b);
    // Things of one shader without a depth pass are joined even if their materials differ.
    // SameShape has made sure that twoSided agrees, so the first item's pass fits the whole run.
    return SameLook(a, b) || (one == other && one && one->FindPass("depth") < 0);
  };
  ForEachRun(commands, items, alike, [&](const Item& item, command::Draw& draw) {
    draw.pass = PlainDepthPass(item);
    if (draw.pass < 0) {
      draw.pass = ShaderOf(item)->FindPass("depth");
    } else {
      draw.material = (*plain)->Snapshot();
      draw.properties = nullptr;
      // Passes 2 and 3 are the plain ones for shadows: a two-sided thing goes from 1 to 3. A
      // shader's own depth pass is the same for both uses.
      if (forShadows) draw.pass += 2;
    }
    commands.Add(std::move(draw));
  });
}

}  // namespace engine
