#pragma once

#include "engine/base/QuickCast.h"
#include "engine/scene/Transform.h"

namespace engine {

/// Calls `visit` with each T on an object and on the active ones below it: those that
/// GetComponentsInChildren gives, without a list. Nothing may come or go meanwhile.
template <class T, class Visit>
void ForEachBelow(const GameObject& object, const Visit& visit) {
  for (Component* component : object.Components())
    if (T* match = QuickCast<T>(*component)) visit(*match);
  for (const Transform* child : object.transform->Children())
    if (child->gameObject->activeSelf()) ForEachBelow<T>(*child->gameObject, visit);
}

}  // namespace engine
