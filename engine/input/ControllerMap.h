#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/input/InputSettings.h"

namespace engine {

class ControllerMap;

/// One binding: an element of a controller that moves one action.
class ElementMap : public Tracked {
 public:
  ElementMap(int id, ControllerMap& map, const InputAction& action, AxisRange actionRange,
             InputElement element);

  const int id;  ///< no other binding ever has it
  const Ref<ControllerMap> controllerMap;
  const int actionId;
  const std::string actionName;
  const AxisRange actionRange;  ///< which side of an axis action it moves
  const InputElement element;
  const std::string elementName;  ///< "Left Shift", "Mouse X"

  /// Whether it is what a list of controls shows for the whole action or for one side of it.
  bool BelongsTo(AxisRange range) const { return actionRange == range; }
};

/// What the elements of one controller do for one player.
class ControllerMap : public Tracked {
 public:
  ControllerMap(ControllerKind kind, int controllerId, std::string category, std::string layout)
      : kind(kind), controllerId(controllerId), category(category), layout(layout) {}

  const ControllerKind kind;
  const int controllerId;
  const std::string category, layout;
  bool enabled = true;

  const std::vector<std::unique_ptr<ElementMap>>& Bindings() const { return bindings_; }
  std::vector<Ref<ElementMap>> ElementMaps() const;
  std::vector<Ref<ElementMap>> ElementMapsOf(int actionId) const;
  Ref<ElementMap> GetElementMap(int id) const;

  /// Takes the place of `replaced`, if that is in this map.
  Ref<ElementMap> Add(const InputAction& action, AxisRange actionRange, InputElement element,
                      Ref<ElementMap> replaced = {});
  bool Delete(int elementMapId);
  void DeleteOf(int actionId);

  /// Replaces all bindings. Those that make no sense are left out, with one warning each.
  void Read(const InputBindings& bindings);
  InputBindings Write() const;

 private:
  std::vector<std::unique_ptr<ElementMap>> bindings_;
};

}  // namespace engine
