#include "halvorn/effects/triggers/ImpactMarkerSpawner.h"

#include "engine/physics/Collision.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(ImpactMarkerSpawner, FIELDS(markerPrefab, markedLayers, minSpeed), MUST_HAVE(markerPrefab))

void ImpactMarkerSpawner::OnCollisionEnter(const Collision& hit) {
  if (hit.contacts.empty() || !SceneObjectUtility::IsInLayerMask(hit.gameObject, markedLayers))
    return;
  if (hit.relativeVelocity.Magnitude() < minSpeed) return;
  // Where two of a kind meet, the upper one's marker does for both.
  const auto other = hit.gameObject->GetComponent<ImpactMarkerSpawner>();
  if (other && other->markerPrefab == markerPrefab &&
      other->transform->Position().y > transform->Position().y)
    return;
  const auto& contact = hit.contacts.front();
  ObjectPool::SpawnAt(markerPrefab, contact.point, Quaternion::LookRotation(contact.normal));
}

}  // namespace halvorn
