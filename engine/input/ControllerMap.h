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
  ElementMap(ControllerMap& map, const InputAction& action, AxisRange side, InputElement element);

  const int id;  ///< no other binding ever has it
  const Ref<ControllerMap> controllerMap;
  const InputAction& action;
  const AxisRange side;  ///< of an axis action; Positive for what only pushes one way
  const InputElement element;
  const std::string elementName;  ///< "Left Shift", "Mouse X"
  /// The same, but letters and signs as this keyboard has them, and buttons as they are printed on
  /// the controller in use.
  std::string Label() const;
};

/// What the elements of one kind of controller do for one player.
class ControllerMap : public Tracked {
 public:
  ControllerMap(ControllerKind kind, std::string_view category, std::string_view layout);

  const ControllerKind kind;
  const std::string category, layout;
  bool enabled = true;

  std::vector<Ref<ElementMap>> ElementMaps() const;
  std::vector<Ref<ElementMap>> ElementMapsOf(int actionId) const;

  /// Takes the place of `replaced`, if that is in this map.
  Ref<ElementMap> Add(const InputAction& action, AxisRange side, InputElement element,
                      Ref<ElementMap> replaced = {});
  bool Delete(int elementMapId);
  void DeleteOf(int actionId);

  /// Replaces all bindings. Those that make no sense are left out, with one warning each.
  void Read(const InputBindings& bindings);
  InputBindings Write() const;

 private:
  friend class InputPlayer;
  std::vector<std::unique_ptr<ElementMap>> all_;
};

}  // namespace engine
