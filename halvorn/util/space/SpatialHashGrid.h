#pragma once

#include <algorithm>
#include <map>
#include <unordered_map>
#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

struct SpatialHashGridBase {
  virtual ~SpatialHashGridBase() = default;
};

/// Finds the components near a point without looking at all. Each is filed under the cubic cell
/// that it was in when it was added or last moved.
template <class T>
class SpatialHashGrid : public SpatialHashGridBase {
 public:
  using Items = std::vector<Ref<T>>;

  explicit SpatialHashGrid(float cellSize) : cellSize_(cellSize) {}

  /// One that is there already is moved.
  void Add(Ref<T> item) { Move(item); }
  /// Files it where it is now.
  void Move(Ref<T> item) {
    const Vector3Int cell = CellOf(item->transform->Position());
    Remove(item);
    cells_[cell].push_back(item);
    itemCells_[item] = cell;
  }
  /// False when it isn't there. Destroyed ones can still be removed.
  bool Remove(Ref<T> item) {
    const auto filed = itemCells_.find(item);
    if (filed == itemCells_.end()) return false;
    const auto cell = cells_.find(filed->second);
    std::erase(cell->second, item);
    if (cell->second.empty()) cells_.erase(cell);
    itemCells_.erase(filed);
    return true;
  }

  /// All within `radius`, by cell, or the nearest first. Fills the list anew.
  void Query(Vector3 position, float radius, bool activeOnly, bool sortByDistance,
             Items& results) const {
    results.clear();
    const Vector3Int low = CellOf(position - Vector3(radius, radius, radius)),
                     high = CellOf(position + Vector3(radius, radius, radius));
    for (auto cell = cells_.lower_bound(low); cell != cells_.end() && cell->first.x <= high.x;) {
      const Vector3Int at = cell->first;
      if (at.y < low.y)
        cell = cells_.lower_bound({at.x, low.y, low.z});
      else if (at.y > high.y)
        cell = cells_.lower_bound({at.x + 1, low.y, low.z});
      else if (at.z < low.z)
        cell = cells_.lower_bound({at.x, at.y, low.z});
      else if (at.z > high.z)
        cell = cells_.lower_bound({at.x, at.y + 1, low.z});
      else
        Collect((cell++)->second, position, radius, activeOnly, results);
    }
    if (!sortByDistance) return;
    std::stable_sort(results.begin(), results.end(), [&](const Ref<T>& a, const Ref<T>& b) {
      return Distance(*a, position) < Distance(*b, position);
    });
  }

 private:
  static float Distance(const T& item, Vector3 position) {
    return Vector3::Distance(position, item.transform->Position());
  }

  static void Collect(const Items& items, Vector3 position, float radius, bool activeOnly,
                      Items& results) {
    for (T& item : Alive(items))
      if ((!activeOnly || item.gameObject->activeInHierarchy()) &&
          Distance(item, position) <= radius)
        results.push_back(&item);
  }

  Vector3Int CellOf(Vector3 p) const {
    // A radius may reach beyond all numbers.
    const auto along = [&](float x) {
      return Mathf::FloorToInt(Mathf::Clamp(x / cellSize_, -1e9f, 1e9f));
    };
    return {along(p.x), along(p.y), along(p.z)};
  }

  std::unordered_map<Ref<T>, Vector3Int> itemCells_;
  std::map<Vector3Int, Items> cells_;  ///< only those with items
  const float cellSize_;
};

}  // namespace halvorn
