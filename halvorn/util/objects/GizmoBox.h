#pragma once

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Shows who builds where an object without a shape is: a box of its scale, and a line ahead. Seen
/// while `drawGizmos on` stands in the console.
class GizmoBox : public Behaviour {
 public:
  Color color{0, 1, 0, 0.4f};
  Color selectedColor{1, 1, 0, 100 / 255.f};  ///< while the camera is inside

 protected:
  void OnDrawGizmos() override;

 private:
  TYPE(GizmoBox, Behaviour)
};

/// The same for where an object's collider reaches, say a trigger that nobody sees.
class ColliderBoundsGizmo : public Behaviour {
 public:
  Color color{1, 1, 1, 0.4f};
  Color selectedColor{1, 1, 1, 0.4f};  ///< while the camera is inside

 protected:
  void OnDrawGizmos() override;

 private:
  TYPE(ColliderBoundsGizmo, Behaviour)
};

}  // namespace halvorn
