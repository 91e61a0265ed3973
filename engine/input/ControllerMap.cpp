/*
 * Keeps what the elements of a controller do, and turns these bindings into text and back. Read
 * splits each key into action and side, looks up the names and hands them to Add, which makes the
 * ElementMap; Write puts such keys together again. all_ owns the bindings, and the lists that are
 * given out follow its order.
 */
#include "engine/input/ControllerMap.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/input/Devices.h"
#include "engine/input/InputKit.h"

namespace engine {
namespace {

Static<int> lastId;

// "MoveX+" is the positive side of MoveX.
constexpr char kPositiveSign = '+', kNegativeSign = '-';

// Shortens the caller's view as well: "MoveX+" gives Positive and leaves "MoveX". Without a sign
// nothing is cut.
AxisRange TakeSide(std::string_view& action) {
  if (!action.ends_with(kPositiveSign) && !action.ends_with(kNegativeSign)) return AxisRange::Full;
  const AxisRange side = action.back() == kPositiveSign ? AxisRange::Positive : AxisRange::Negative;
  action.remove_suffix(1);
  return side;
}

bool IsWholeAxis(InputElement element) {
  return element.isAxis && element.range == AxisRange::Full;
}

}  // namespace

// Full stays only where a whole axis moves an axis action. A key bound to plain "MoveX" becomes
// Positive, since it pushes one way. `action` is kept by reference and must outlive the binding.
ElementMap::ElementMap(ControllerMap& map, const InputAction& action, AxisRange side,
                       InputElement element)
    : id(++*lastId),
      controllerMap(&map),
      action(action),
      side(side == AxisRange::Full &&
                   !(action.type == InputActionType::Axis && IsWholeAxis(element))
               ? AxisRange::Positive
               : side),
      element(element),
      elementName(element.Name(map.kind)) {}

// Worked out at each call, so it follows the controller in use. The kinds are compared so that a
// mouse button doesn't get the print of a game controller.
std::string ElementMap::Label() const {
  std::string sign;
  if (controllerMap->kind == ControllerKind::Keyboard)
    sign = Devices::SignOn(static_cast<KeyCode>(element.id));
  else if (const Ref<Controller> joystick = InputKit::Player()->PreferredJoystick();
           joystick && joystick->kind == controllerMap->kind)
    sign = joystick->PrintOn(element);
  return sign.empty() ? elementName : sign;
}

ControllerMap::ControllerMap(ControllerKind kind, std::string_view category,
                             std::string_view layout)
    : kind(kind), category(category), layout(layout) {}

std::vector<Ref<ElementMap>> ControllerMap::ElementMaps() const {
  std::vector<Ref<ElementMap>> found;
  for (const auto& binding : all_) found.push_back(binding.get());
  return found;
}

std::vector<Ref<ElementMap>> ControllerMap::ElementMapsOf(int actionId) const {
  std::vector<Ref<ElementMap>> found;
  for (const auto& binding : all_)
    if (binding->action.id == actionId) found.push_back(binding.get());
  return found;
}

Ref<ElementMap> ControllerMap::Add(const InputAction& action, AxisRange side, InputElement element,
                                   Ref<ElementMap> replaced) {
  auto binding = std::make_unique<ElementMap>(*this, action, side, element);
  // Taken before the move, which leaves `binding` empty.
  const Ref<ElementMap> added = binding.get();
  for (auto& other : all_)
    if (replaced == other.get()) {
      // The old binding is destroyed here. The new one takes its place in the order, but has an id
      // of its own.
      other = std::move(binding);
      return added;
    }
  all_.push_back(std::move(binding));
  return added;
}

bool ControllerMap::Delete(int elementMapId) {
  return std::erase_if(all_, [=](const auto& binding) { return binding->id == elementMapId; });
}

void ControllerMap::DeleteOf(int actionId) {
  std::erase_if(all_, [=](const auto& binding) { return binding->action.id == actionId; });
}

void ControllerMap::Read(const InputBindings& bindings) {
  all_.clear();
  for (const auto& [key, elements] : bindings) {
    std::string_view name = key;
    const AxisRange side = TakeSide(name);
    // An unknown action drops its whole entry, an unknown element only itself.
    const InputAction* action = InputKit::FindAction(name);
    if (!action) Log::Warning(Text("Left out a binding. ", InputKit::WhyNone(name)));
    if (!action) continue;
    for (const std::string& elementName : elements) {
      if (const auto element = InputElement::Find(kind, elementName)) {
        Add(*action, side, *element);
      } else {
        Log::Warning(
            Text("Left out a binding of ", name, ". ", InputElement::WhyNone(kind, elementName)));
      }
    }
  }
}

InputBindings ControllerMap::Write() const {
  InputBindings bindings;
  for (const auto& binding : all_) {
    std::string key = binding->action.name;
    // A key read from plain "MoveX" was stored as Positive and comes out as "MoveX+", which reads
    // back the same. Other types of action get no sign.
    if (binding->action.type == InputActionType::Axis && binding->side != AxisRange::Full)
      key += binding->side == AxisRange::Positive ? kPositiveSign : kNegativeSign;
    bindings[key].push_back(binding->elementName);
  }
  return bindings;
}

}  // namespace engine
