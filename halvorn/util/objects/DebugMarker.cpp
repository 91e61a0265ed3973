/*
 * Builds an object with a primitive mesh and an unlit material of its own, then hangs it on a
 * parent if one is given. Both shorthands go through Create, which decides whether the caller gets
 * the shape itself or a holder above it.
 */
#include "halvorn/util/objects/DebugMarker.h"

#include "engine/graphics/shapes/MeshRenderer.h"

namespace halvorn {

Ref<GameObject> DebugMarker::Create(PrimitiveType kind, Vector3 scale, Color color,
                                    Vector3 localOffset, Ref<Transform> parent) {
  const Ref<Material> material = new Material("unlit");
  material->SetColor(color);

  Ref<GameObject> marker = GameObject::Create("Marker");
  marker->transform->SetLocalScale(scale);
  const auto renderer = marker->AddComponent<MeshRenderer>();
  renderer->SetSharedMesh(Mesh::Primitive(kind));
  renderer->SetMaterial(material);

  // The holder keeps the offset apart from the returned object's own position, which is set to
  // zero below. So the needle of CreateThin stays 1 ahead of its parent.
  if (localOffset != Vector3::Zero) {
    const Ref<GameObject> holder = GameObject::Create("Marker");
    marker->SetName("Shape");
    marker->transform->SetParent(holder->transform);
    marker->transform->SetLocalPosition(localOffset);
    marker = holder;
  }
  if (parent) {
    marker->transform->SetParent(parent);
    marker->transform->SetLocalPosition(Vector3::Zero);
    marker->transform->SetLocalRotation(Quaternion::Identity);
  }
  return marker;
}

Ref<GameObject> DebugMarker::CreateSmall(Ref<Transform> parent) {
  return Create(PrimitiveType::Sphere, {0.25f, 0.25f, 0.25f}, {1, 0, 0, 0.5f}, {}, parent);
}

Ref<GameObject> DebugMarker::CreateThin(Ref<Transform> parent) {
  return Create(PrimitiveType::Sphere, {0.01f, 0.01f, 3}, {1, 1, 0, 0.75f}, {0, 0, 1}, parent);
}

}  // namespace halvorn
