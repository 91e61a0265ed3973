/*
 * Brings one layer of a depth texture up to date by redrawing only the rectangles whose content
 * changed. Draw compares the view, the part shown and the casters' fingerprints with what it
 * stored for that texture and layer. It gathers the differences as rectangles in pixels of an
 * endless plane, cuts them at the map's borders, and records a clipped clear and depth drawing for
 * each piece. The working lists are static and shared by all maps, so calls must not overlap.
 */
#include "engine/graphics/picture/ShadowMap.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/base/Static.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Device.h"

namespace engine {
namespace {

struct Caster {
  std::uint64_t print;
  Bounds bounds;
  bool operator==(const Caster& other) const { return print == other.print; }
  bool operator<(const Caster& other) const { return print < other.print; }
};

struct ShadowPart {
  Matrix4x4 view, projection;
  Rect part;
  std::vector<Caster> casters;
  std::weak_ptr<DeviceTexture> on;  ///< its memory, which may have been given back since
};
Static<std::map<std::pair<Handle, int>, ShadowPart>> shownParts;  // by texture and layer

// Those that give a list overwrite it in the next call: its memory stays from map to map.

/// Looks only at what has changed since it was last asked.
std::vector<Caster>& Prints(std::span<const Subject* const> casters, ShadowMap::Fill fill) {
  static DrawList list;
  static std::vector<Caster> prints;
  prints.clear();
  for (const Subject* caster : casters) {
    // A print of 0 counts as not yet known. Once worked out it stays in the subject, so the next
    // map needn't fill a list for it.
    if (caster->print == 0) {
      list.Clear();
      fill(list, *caster);
      caster->print = list.Fingerprint();
    }
    prints.push_back({caster->print, caster->bounds});
  }
  return prints;
}

/// What is only in one of them.
const std::vector<Caster>& Difference(const std::vector<Caster>& before,
                                      const std::vector<Caster>& now) {
  static std::vector<Caster> one, other, changed;
  one = before;
  other = now;
  changed.clear();
  // The set difference needs both lists sorted. A caster whose print changed comes out twice, with
  // its old bounds and its new ones, so that the place it left is redrawn too. Lists that differ
  // only in order give nothing.
  std::sort(one.begin(), one.end());
  std::sort(other.begin(), other.end());
  std::set_symmetric_difference(one.begin(), one.end(), other.begin(), other.end(),
                                std::back_inserter(changed));
  return changed;
}

Vector2 EndOf(const Rect& rect) { return {rect.x + rect.width, rect.y + rect.height}; }

// Empty, never negative, in a direction where `high` lies below `low`; so Common gives no area for
// rectangles that don't meet.
Rect Between(Vector2 low, Vector2 high) { return {low, Vector2::Max(high - low, {})}; }

Rect Common(const Rect& a, const Rect& b) {
  return Between(Vector2::Max({a.x, a.y}, {b.x, b.y}), Vector2::Min(EndOf(a), EndOf(b)));
}

/// Adds a part to draw. Those that are close together become one.
void AddPart(std::vector<Rect>& parts, Rect part) {
  const auto area = [](const Rect& rect) { return rect.width * rect.height; };
  if (area(part) <= 0) return;
  for (std::size_t i = 0; i < parts.size();) {
    const Rect& other = parts[i];
    const Rect both = Between(Vector2::Min({part.x, part.y}, {other.x, other.y}),
                              Vector2::Max(EndOf(part), EndOf(other)));
    // Two squares of 10 x 10 with a gap of 10 are joined: 300 is not more than 1.5 * 200. With a
    // gap of 20 the joint one has 400, and they stay apart.
    if (area(both) > 1.5f * (area(part) + area(other))) {
      ++i;
      continue;
    }
    part = both;
    parts.erase(parts.begin() + static_cast<std::ptrdiff_t>(i));
    i = 0;  // now that it is larger, others may be close
  }
  parts.push_back(part);
}

/// Adds what wasn't shown before.
void AddNew(std::vector<Rect>& parts, const Rect& now, const Rect& before) {
  const Rect kept = Common(now, before);
  const Vector2 end = EndOf(now), keptEnd = EndOf(kept);
  if (kept.width <= 0 || kept.height <= 0) return AddPart(parts, now);
  // Strips at the left, the right, and the two ends in y; those without area are dropped by
  // AddPart. If a map of 1024 moves on by 100 in x, only the strip from 1024 to 1124 is left.
  AddPart(parts, Between({now.x, now.y}, {kept.x, end.y}));
  AddPart(parts, Between({keptEnd.x, now.y}, end));
  AddPart(parts, Between({now.x, now.y}, {end.x, kept.y}));
  AddPart(parts, Between({now.x, keptEnd.y}, end));
}

/// Cut where they go on at the other side of a map of that size.
const std::vector<Rect>& Pieces(const std::vector<Rect>& parts, Vector2 size) {
  static std::vector<Rect> pieces;
  pieces.clear();
  for (const Rect& part : parts) {
    const Vector2 end = EndOf(part);
    // With a size of 1024, a part from x = 1000 to 1100 gives 1000 to 1024 and 1024 to 1100.
    // Rounding down makes this work for negative places too.
    for (float y = std::floor(part.y / size.y); y * size.y < end.y; ++y)
      for (float x = std::floor(part.x / size.x); x * size.x < end.x; ++x)
        pieces.push_back(Common(part, {Vector2::Scale({x, y}, size), size}));
  }
  return pieces;
}

}  // namespace

Matrix4x4 ShadowMap::ProjectionAt(Vector2 place) const {
  // Clip space is 2 wide, from -1 to 1, so one map further on is a shift by 2.
  return Matrix4x4::Translate({-2 * place.x, -2 * place.y, 0}) * projection;
}

void ShadowMap::Draw(std::span<const Subject* const> casters, Fill fill, bool mayLag) const {
  const Vector2 size(static_cast<float>(texture->width()), static_cast<float>(texture->height()));
  const Rect whole(Vector2::Scale(corner, size), size);
  // A texture and layer seen for the first time get an empty entry here. Its `on` holds nothing,
  // so isAlike is false and the whole map is drawn.
  ShadowPart& last = (*shownParts)[{texture.Id(), layer}];
  const bool isAlike = texture->IsCreated() && last.on.lock() == texture->device &&
                       last.view == view && last.projection == projection;
  static CommandBuffer commands;
  commands.Clear();
  commands.Add(command::SetTarget{{}, texture, layer});
  // The stored casters stay untouched here, so a later call that may not lag still finds all that
  // has changed in between.
  if (isAlike && mayLag && last.part == whole) {
    Device::Get().Execute(commands);
    return;
  }

  const Matrix4x4 clip = projection * view;
  std::vector<Caster>& now = Prints(casters, fill);
  static std::vector<Rect> parts;
  parts.clear();
  AddNew(parts, whole, isAlike ? last.part : Rect());
  if (isAlike && last.casters != now)
    for (const Caster& changed : Difference(last.casters, now))
      AddPart(parts, Camera::RectOf(changed.bounds, clip, size, whole));
  // Stored only now, since the comparisons above need the values of the last drawing.
  last.view = view;
  last.projection = projection;
  last.part = whole;
  last.casters.swap(now);

  static DrawList list;
  static std::vector<Rect> places;
  places.clear();
  if (!parts.empty())
    for (const Subject* caster : casters)
      places.push_back(Camera::RectOf(caster->bounds, clip, size, whole));
  for (const Rect& piece : Pieces(parts, size)) {
    list.Clear();
    for (std::size_t i = 0; i < casters.size(); ++i)
      if (piece.Overlaps(places[i])) fill(list, *casters[i]);
    // A piece at x = 1100 in a map of 1024 has place 1 and start 1024: it is clipped at 76, and
    // ProjectionAt moves the casters by as much.
    const Vector2 place(std::floor(piece.x / size.x), std::floor(piece.y / size.y));
    const Vector2 start = Vector2::Scale(place, size);
    commands.Add(
        command::SetClip{Rect(piece.x - start.x, piece.y - start.y, piece.width, piece.height)});
    commands.Add(command::Clear{false, true, {}, 1});
    commands.SetViewProjectionMatrices(view, ProjectionAt(place));
    list.RecordDepth(commands, true);
  }
  commands.Add(command::SetClip{});
  Device::Get().Execute(commands);
  last.on = texture->device;
}

}  // namespace engine
