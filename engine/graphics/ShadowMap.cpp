/*
 * Redraws a light's depth layer only where its casters have changed. Draw takes a fingerprint of
 * what each caster draws and compares the list with the one kept for that texture and layer; the
 * bounds of whatever differs become a few rectangles, which are cleared and filled again. The kept
 * list must match what the layer holds, so it is replaced only in a call that also draws the
 * changes.
 */
#include "engine/graphics/ShadowMap.h"

#include <algorithm>
#include <map>

#include "engine/base/Static.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Device.h"

namespace engine {
namespace {

// Equality and order go by the fingerprint alone; the bounds only tell where on the map to draw.
struct Caster {
  std::uint64_t print;
  Bounds bounds;
  bool operator==(const Caster& other) const { return print == other.print; }
  bool operator<(const Caster& other) const { return print < other.print; }
};

struct Shown {
  Matrix4x4 view, projection;
  std::vector<Caster> casters;
};
Static<std::map<std::pair<Handle, int>, Shown>> shown;  // by texture and layer

/// What is only in one of them.
std::vector<Caster> Difference(std::vector<Caster> before, std::vector<Caster> now) {
  std::vector<Caster> changed;
  if (before == now) return changed;
  std::sort(before.begin(), before.end());
  std::sort(now.begin(), now.end());
  // A caster whose fingerprint has changed comes out twice, with its old and its new bounds, so
  // the place it left is drawn again as well.
  std::set_symmetric_difference(before.begin(), before.end(), now.begin(), now.end(),
                                std::back_inserter(changed));
  return changed;
}

Rect Union(const Rect& a, const Rect& b) {
  const Vector2 low(Mathf::Min(a.x, b.x), Mathf::Min(a.y, b.y));
  const Vector2 high(Mathf::Max(a.x + a.width, b.x + b.width),
                     Mathf::Max(a.y + a.height, b.y + b.height));
  return {low, high - low};
}

/// The parts of a map to draw again; those that are close together become one.
std::vector<Rect> PartsAround(const std::vector<Caster>& changed, const Matrix4x4& clip,
                              Vector2 size) {
  const auto area = [](const Rect& rect) { return rect.width * rect.height; };
  std::vector<Rect> parts;
  for (const Caster& caster : changed) {
    Rect part = Camera::RectOf(caster.bounds, clip, size);
    for (std::size_t i = 0; i < parts.size();) {
      const Rect both = Union(part, parts[i]);
      // Two 10 x 10 squares with a gap of 5 join, as 25 x 10 = 250 is not above 1.5 x 200 = 300; a
      // gap of 15 gives 350, and they stay apart.
      if (area(both) > 1.5f * (area(part) + area(parts[i]))) {
        ++i;
        continue;
      }
      part = both;
      parts.erase(parts.begin() + static_cast<std::ptrdiff_t>(i));
      i = 0;  // now that it is larger, others may be close
    }
    parts.push_back(part);
  }
  return parts;
}

}  // namespace

void ShadowMap::Draw(std::span<const Subject* const> casters, Fill fill, bool mayLag) const {
  Shown& last = (*shown)[{texture.Id(), layer}];
  const bool isInPlace = texture->IsCreated() && last.view == view && last.projection == projection;
  CommandBuffer commands;
  commands.Add(command::SetTarget{{}, texture, layer});
  if (!isInPlace || !mayLag) {
    std::vector<Caster> now;
    now.reserve(casters.size());
    DrawList list;
    for (const Subject* caster : casters) {
      list.Clear();
      fill(list, *caster);
      now.push_back({list.Fingerprint(), caster->bounds});
    }
    const Matrix4x4 clip = projection * view;
    const Vector2 size(static_cast<float>(texture->width()), static_cast<float>(texture->height()));
    std::vector<Rect> parts{{{}, size}};
    // With nothing changed this is empty, and the layer keeps what it has.
    if (isInPlace) parts = PartsAround(Difference(last.casters, now), clip, size);

    commands.SetViewProjectionMatrices(view, projection);
    for (const Rect& part : parts) {
      if (part.width <= 0 || part.height <= 0) continue;
      list.Clear();
      // Unchanged casters are drawn too where they overlap the part, since the clear takes their
      // depth away with the rest.
      for (const Subject* caster : casters)
        if (!isInPlace || part.Overlaps(Camera::RectOf(caster->bounds, clip, size)))
          fill(list, *caster);
      commands.Add(command::SetClip{part});
      commands.Add(command::Clear{false, true, {}, 1});
      list.RecordDepth(commands, true);
    }
    commands.Add(command::SetClip{});
    last = {view, projection, std::move(now)};
  }
  Device::Get().Execute(commands);
}

}  // namespace engine
