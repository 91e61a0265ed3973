#include "halvorn/effects/triggers/ImpactMarkerSpawner.h"

#include "engine/base/Time.h"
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
  constexpr float kApart = 0.1f;  // seconds; each of its colliders touches the same floor
  if (Time::time < markedUntil_) return;
  markedUntil_ = Time::time + kApart;
  const auto& contact = hit.contacts.front();
  ObjectPool::SpawnAt(markerPrefab, contact.point, Quaternion::LookRotation(contact.normal));
}

}  // namespace halvorn
