/*
 * Puts marks on surfaces and limits their number by fading the oldest as new ones come. A shot's
 * mark first has its room probed, which may shrink it or rule it out; then it is spawned, attached
 * to what was hit and registered. Registering appends it to a shared list and runs one fading
 * step, so marks pale with each new one, not with time.
 */
#include "halvorn/combat/projectiles/FadingObjectRegistry.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/physics/Physics.h"
#include "halvorn/Layers.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

void FadingObjectRegistry::SetMaxObjects(float count) {
  // Keeps the number of opaque marks in Step from turning negative.
  limits_->maxObjects = Mathf::Max(count, limits_->fadeCount);
}

void FadingObjectRegistry::SetFadeCount(float count) {
  // At least 1, since Step divides by it; a refused count leaves the old one in force.
  if (count <= limits_->maxObjects)
    limits_->fadeCount = Mathf::Max(count, 1.f);
  else
    Log::Error(Text("Of ", limits_->maxObjects, " marks ", count, " can't be fading"));
}

void FadingObjectRegistry::Mark::SetAlpha(float value) {
  const auto shown = renderer.Target();
  if (!shown || alpha == value) return;
  // Kept unclamped, unlike the colour: a mark that waits behind others for its removal may sink
  // below 0.
  alpha = value;
  for (const auto& material : shown->materials())
    material->SetColor("color", material->GetColor("color").WithAlpha(Mathf::Clamp01(value)));
}

Ref<GameObject> FadingObjectRegistry::Leave(Ref<GameObject> prefab, Vector3 point, Vector3 normal,
                                            Ref<Transform> on, float size) {
  if (!prefab) return {};
  const auto mark = ObjectPool::SpawnAt(prefab, point, Quaternion::LookRotation(-normal));
  // From the prefab's scale, so that the size of an earlier life doesn't multiply up in a pooled
  // object.
  mark->transform->SetLocalScale(prefab->transform->LocalScale() * size);
  mark->transform->SetParent(on);
  Register(mark);
  return mark;
}

void FadingObjectRegistry::LeaveByShot(Ref<GameObject> prefab, const SeenSurface& place,
                                       const Collider& wall) {
  if (!prefab) return;
  const float size = RoomForShot(place, wall);
  if (size > 0) Leave(prefab, place.point, place.normal, place.on, size);
}

/// `meets` tells whether there is a wall along a way.
template <class Meets>
static float RoomOn(Vector3 point, Vector3 normal, float widest, int sizes, const Meets& meets) {
  constexpr int kWays = 8;
  const float depth = 0.05f + 0.075f * widest;  // how even a wall must be
  const Quaternion wall = Quaternion::LookRotation(normal);
  int fitting = sizes;
  for (int way = 0; way < kWays; ++way) {
    const Vector3 side = wall * Quaternion::AngleAxis(way * 360.f / kWays, Vector3::Forward) *
                         Vector3::Up * (widest / static_cast<float>(sizes));
    // Goes outwards to the first gap; later ways look no further than what still fits. For 0.18
    // metres in 2 sizes it probes at 0.09 and 0.18, and a gap at 0.18 alone gives 0.5.
    for (int size = 1; size <= fitting; ++size)
      if (!meets(point + side * size + normal * depth, normal * (-2 * depth))) fitting = size - 1;
  }
  return static_cast<float>(fitting) / static_cast<float>(sizes);
}

float FadingObjectRegistry::RoomForShot(const SeenSurface& place, const Collider& wall) {
  constexpr float kWidest = 0.18f;  // metres
  constexpr int kSizes = 2;
  if (!place) return 0;
  // The wall's own layer is added in case it isn't a solid one, or the probes would miss the wall
  // itself.
  if (SeenSurface::IsFelt(wall))
    return RoomFor(place.point, place.normal, kWidest, kSizes,
                   kSolidLayers | 1 << wall.gameObject->layer);
  const SeenShape shape(*place.on->gameObject, Bounds(place.point, Vector3::One * (3 * kWidest)));
  return RoomOn(place.point, place.normal, kWidest, kSizes,
                [&](Vector3 from, Vector3 way) { return bool(shape.Find(from, way)); });
}

float FadingObjectRegistry::RoomFor(Vector3 point, Vector3 normal, float widest, int sizes,
                                    LayerMask walls) {
  return RoomOn(point, normal, widest, sizes, [&](Vector3 from, Vector3 way) {
    return bool(Physics::Raycast(from, way, way.Magnitude(), walls));
  });
}

void FadingObjectRegistry::Register(Ref<GameObject> object) {
  const auto renderer = object ? object->GetComponent<Renderer>() : nullptr;
  if (!renderer || renderer->sharedMaterials().empty()) return;
  std::erase_if(*registered_, [&](const Mark& it) { return it.renderer.Target() == renderer; });
  Mark mark{PooledRef<Renderer>(renderer)};
  // It may have faded in an earlier life.
  mark.alpha = renderer->sharedMaterial()->GetColor("color").a;
  // Does nothing if the alpha is 1 already, which is why the real one had to be read first.
  mark.SetAlpha(1);
  registered_->push_back(mark);
  Step();
}

/// At most one of them goes.
void FadingObjectRegistry::Step() {
  // By default 80 stay opaque. The 81st mark takes 0.05 off the oldest; at the 100th that has lost
  // it 20 times and goes, which leaves 99.
  const int opaque = static_cast<int>(limits_->maxObjects - limits_->fadeCount);
  const int fading = static_cast<int>(registered_->size()) - opaque;
  for (int i = 0; i < fading; ++i) {
    Mark& mark = registered_->at(i);
    mark.SetAlpha(mark.alpha - 1 / limits_->fadeCount);
  }
  constexpr float kGone = 0.001f;  // after as many steps as there are
  const auto oldest = registered_->front().renderer.Target();
  // An entry whose renderer is gone is dropped whatever its alpha, but only once it is the oldest;
  // until then it still counts.
  if (oldest && registered_->front().alpha > kGone) return;
  registered_->erase(registered_->begin());
  if (!oldest) return;
  if (oldest->GetComponent<PooledObject>())
    ObjectPool::DespawnObject(oldest->gameObject);
  else
    FrameworkUtility::Destroy(oldest->gameObject);
}

void FadingObjectRegistry::LogReport() {
  const auto opaque = std::count_if(registered_->begin(), registered_->end(),
                                    [](const Mark& mark) { return mark.alpha == 1; });
  Log::Info(Text("Of ", registered_->size(), " marks ", opaque, " are opaque and ",
                 registered_->size() - opaque, " are fading"));
}

}  // namespace halvorn
