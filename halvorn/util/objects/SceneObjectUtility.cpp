/*
 * Changes layers, collisions, material colours and particle rates of objects, calls delegates
 * later, and asks the physics scene about solid ground. Nothing is remembered between calls. The
 * timed routines share CallLater, while NextFrameRoutine waits by itself. IsTaken builds on
 * IsBuried, and CarrierOf starts from a hit that the caller already has.
 */
#include "halvorn/util/objects/SceneObjectUtility.h"

#include "engine/base/Log.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/LayerRules.h"

namespace halvorn {

RECORD(ColourProperty, propertyName, colour)

void SceneObjectUtility::SetLayerRecursive(Ref<GameObject> object, int layer, int skipLayer,
                                           int onlyFromLayer) {
  if (!object) return;
  // A layer out of range is logged and leaves the whole tree as it was.
  if (layer < 0 || layer > Layer::Player)
    return Log::Info(Text("Can't put on layer ", layer, ": ", object->Name()), object.Get());
  // This ends the whole branch, children included. An object that fails `onlyFromLayer` below
  // merely keeps its own layer, and its children are still visited.
  if (object->layer == skipLayer) return;
  if (onlyFromLayer == -1 || object->layer == onlyFromLayer) object->layer = layer;
  for (Transform* child : object->transform->Children())
    SetLayerRecursive(child->gameObject, layer, skipLayer, onlyFromLayer);
}

bool SceneObjectUtility::IsInLayerMask(Ref<GameObject> object, LayerMask mask) {
  // First-person objects are refused even if the mask contains their layer.
  return object->layer != Layer::FirstPerson && mask.Contains(object->layer);
}

void SceneObjectUtility::IgnoreCollisions(Ref<GameObject> a, Ref<GameObject> b, bool ignore,
                                          std::vector<ColliderPair>* pairs) {
  const auto others = b->GetComponentsInChildren<Collider>();
  // Each collider of one tree is paired with each of the other: 3 and 4 make 12 calls. A caller
  // who keeps `pairs` can undo exactly these later, even if the trees have changed.
  for (const auto& own : a->GetComponentsInChildren<Collider>()) {
    for (const auto& other : others) {
      Physics::IgnoreCollision(own, other, ignore);
      if (pairs) pairs->emplace_back(own, other);
    }
  }
}

// The arguments are taken by value, since the coroutine may outlive the caller's variables.
// Whether the receiver lives is asked after the wait, as it may vanish meanwhile.
template <class... Arguments>
static Routine CallLater(float seconds, Delegate<void(Arguments...)> callback,
                         Arguments... arguments) {
  if (seconds > 0) co_await Seconds(seconds);
  if (callback.IsAlive()) callback(arguments...);
}

Routine SceneObjectUtility::DelayRoutine(Delegate<void()> callback, float seconds) {
  return CallLater(seconds, callback);
}
Routine SceneObjectUtility::DelayRoutineWithInt(Delegate<void(int)> callback, int value,
                                                float seconds) {
  return CallLater(seconds, callback, value);
}
Routine SceneObjectUtility::DelayedBoolCallRoutine(Delegate<void(bool)> callback, bool value,
                                                   float seconds) {
  return CallLater(seconds, callback, value);
}
Routine SceneObjectUtility::NextFrameRoutine(Delegate<void()> callback) {
  // Waits in any case, unlike DelayRoutine with 0 seconds, which calls at once.
  co_await NextFrame();
  if (callback.IsAlive()) callback();
}

void SceneObjectUtility::SetMaterialColor(Ref<Renderer> renderer, PropertyId propertyName,
                                          Color colour) {
  if (!renderer) return;
  for (const auto& material : renderer->materials())
    if (material) SetColorIfPresent(material, propertyName, colour);
}

void SceneObjectUtility::SetColorIfPresent(Ref<Material> material, PropertyId propertyName,
                                           Color colour) {
  // Expects a material; SetMaterialColor leaves out empty slots before it comes here.
  if (material->HasProperty(propertyName)) material->SetColor(propertyName, colour);
}

float SceneObjectUtility::GetEmissionRate(Ref<ParticleSystem> particles) {
  return particles->emission.rateOverTime;
}
void SceneObjectUtility::SetEmissionRate(Ref<ParticleSystem> particles, float rate) {
  particles->emission.rateOverTime = rate;
}

RaycastHit SceneObjectUtility::RaycastNearestSolid(const Ray& ray, float maxDistance,
                                                   LayerMask layerMask, bool skipTriggers,
                                                   const RaycastHit& fallback) {
  const RaycastHit hit = Physics::Raycast(ray, maxDistance, layerMask,
                                          skipTriggers ? Triggers::Ignore : Triggers::Include);
  return hit ? hit : fallback;
}

bool SceneObjectUtility::IsLineBlocked(Vector3 from, Vector3 to) {
  return bool(Physics::Linecast(from, to, kSolidLayers));
}

/// Rays only meet faces from before. Whoever is inside something solid doesn't meet it on his way
/// out, but a ray back to him does. Two ways tell: on others it may lean on something else.
bool SceneObjectUtility::IsBuried(Vector3 place) {
  // The way back starts a gap short of what was met, so as not to begin on that face. With a wall
  // 5 metres ahead it starts at 4.98 and runs 4.98 back to the place; with nothing ahead it starts
  // at 79.98.
  constexpr float kFar = 80, kGap = 0.02f;
  int met = 0;
  for (const Vector3 way : {Vector3::Up, Vector3::Down, Vector3::Left, Vector3::Right,
                            Vector3::Forward, Vector3::Back}) {
    const RaycastHit ahead = Physics::Raycast(place, way, kFar, kSolidLayers);
    const float free = (ahead ? ahead.distance : kFar) - kGap;
    // A hit on the way back is a face that the way out passed from behind, so the place lies
    // behind it.
    met += bool(Physics::Raycast(place + way * free, -way, free, kSolidLayers));
  }
  return met > 1;
}

bool SceneObjectUtility::IsTaken(Vector3 place, float radius) {
  // The sphere finds surfaces within the radius. Deep inside a hollow mesh it may touch none,
  // which is where IsBuried helps.
  return Physics::CheckSphere(place, radius, kSolidLayers) || IsBuried(place);
}

Ref<Transform> SceneObjectUtility::CarrierOf(const RaycastHit& ground) {
  constexpr float kDeep = 4;  // metres, of crates on each other
  const auto& loose = ground.rigidbody;
  // A loose body that falls and can be pushed carries nothing by itself, so the search goes on
  // below it for what it stands on. Something on a crate on a lift thus gets the lift. Any other
  // ground is judged as it is.
  const RaycastHit floor = loose && !loose->IsKinematic() && loose->useGravity
                               ? Physics::Raycast(ground.point, Vector3::Down, kDeep, kFirmLayers)
                               : ground;
  if (!floor) return {};
  const int layer = floor.collider->gameObject->layer;
  // On the platform layer everything carries; on the solid layer only what has a SmoothMotion
  // does.
  const bool givesWay = layer == Layer::Solid && floor.transform->GetComponent<SmoothMotion>();
  return layer == Layer::Platform || givesWay ? floor.transform : nullptr;
}

}  // namespace halvorn
