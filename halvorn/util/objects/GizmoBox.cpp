/*
 * Draws boxes that change colour while the main camera is inside them. GizmoBox works in the
 * object's own space, with a unit cube that the matrix places, turns and scales;
 * ColliderBoundsGizmo works in world space with the collider's bounds.
 */
#include "halvorn/util/objects/GizmoBox.h"

#include "engine/graphics/Camera.h"
#include "engine/graphics/Gizmos.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(GizmoBox, FIELDS(color, selectedColor))
DESCRIBE(ColliderBoundsGizmo, FIELDS(color, selectedColor))

void GizmoBox::OnDrawGizmos() {
  const auto camera = Camera::main();
  // The camera is brought into the object's space, so one test against the unit box also holds for
  // turned and stretched objects.
  const bool isWithin =
      camera && Bounds(Vector3::Zero, Vector3::One)
                    .Contains(transform->InverseTransformPoint(camera->transform->Position()));
  Gizmos::matrix = transform->LocalToWorld();
  Gizmos::color = isWithin ? selectedColor : color;
  Gizmos::DrawCube(Vector3::Zero, Vector3::One);
  Gizmos::DrawWireCube(Vector3::Zero, Vector3::One);
  Gizmos::color = Color::Black;
  Gizmos::DrawLine(Vector3::Zero, Vector3::Forward);
}

void ColliderBoundsGizmo::OnDrawGizmos() {
  const auto collider = GetComponent<Collider>();
  if (!collider) return;
  const Bounds bounds = collider->WorldBounds();
  const auto camera = Camera::main();
  // The bounds are in world space already, so the camera's position needs no conversion.
  const bool isWithin = camera && bounds.Contains(camera->transform->Position());
  Gizmos::color = isWithin ? selectedColor : color;
  Gizmos::DrawCube(bounds.center, bounds.Size());
}

}  // namespace halvorn
