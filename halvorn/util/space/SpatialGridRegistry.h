#pragma once

#include <memory>
#include <typeindex>
#include <unordered_map>

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/util/space/SpatialHashGrid.h"

namespace halvorn {

/// One grid for each class of components that can be found by place.
class SpatialGridRegistry : public SingletonBehaviour<SpatialGridRegistry> {
 public:
  /// The first item of a class decides on the size of the cells.
  template <class T>
  SpatialHashGrid<T>& Add(Ref<T> item, float cellSize) {
    auto& grid = grids_[typeid(T)];
    if (!grid) grid = std::make_unique<SpatialHashGrid<T>>(cellSize);
    auto& typed = static_cast<SpatialHashGrid<T>&>(*grid);
    typed.Add(item);
    return typed;
  }
  template <class T>
  void Move(Ref<T> item) {
    if (auto* grid = Find<T>()) grid->Move(item);
  }
  template <class T>
  void Remove(Ref<T> item) {
    if (auto* grid = Find<T>()) grid->Remove(item);
  }

  /// All items of the class of the list within `radius`; see SpatialHashGrid::Query.
  template <class T>
  void Query(Vector3 position, float radius, bool activeOnly, bool sortByDistance,
             std::vector<Ref<T>>& results) const {
    results.clear();
    if (const auto* grid = Find<T>())
      grid->Query(position, radius, activeOnly, sortByDistance, results);
  }

 private:
  template <class T>
  SpatialHashGrid<T>* Find() const {
    const auto found = grids_.find(typeid(T));
    return found == grids_.end() ? nullptr : static_cast<SpatialHashGrid<T>*>(found->second.get());
  }

  std::unordered_map<std::type_index, std::unique_ptr<SpatialHashGridBase>> grids_;

  TYPE(SpatialGridRegistry, SingletonBehaviour<SpatialGridRegistry>)
};

}  // namespace halvorn
