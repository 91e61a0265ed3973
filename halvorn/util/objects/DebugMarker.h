#pragma once

#include "engine/base/Color.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/scene/GameObject.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Coloured shapes that show a developer where something is.
struct DebugMarker {
  /// Sits on `parent`, if there is one. With an offset it hangs on an object of its own, which is
  /// what comes back.
  static Ref<GameObject> Create(PrimitiveType kind, Vector3 scale, Color color,
                                Vector3 localOffset = {}, Ref<Transform> parent = {});
  static Ref<GameObject> CreateSmall(Ref<Transform> parent);  ///< a red ball
  static Ref<GameObject> CreateThin(Ref<Transform> parent);   ///< a yellow needle that points ahead
};

}  // namespace halvorn
