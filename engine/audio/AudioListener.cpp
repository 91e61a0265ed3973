/*
 * Keeps one set of ears and judges with it how a sound from some place is heard. Listeners line up
 * as they are enabled; Ears::Advance picks one of them, or the main camera, and puts its position,
 * directions and speed into shared state. Ears::IsHidden reads that state, and so does whoever
 * calls Place on Ears::Now, so both answer for the last call of Advance.
 */
#include "engine/audio/AudioListener.h"

#include <algorithm>

#include "engine/base/Static.h"
#include "engine/graphics/Camera.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace engine {

DESCRIBE(AudioListener)

static Static<std::vector<Ref<AudioListener>>> listeners;
static Static<Ears> ears;

void AudioListener::OnEnable() {
  // Taken out first, so that one enabled again moves to the end, where Advance prefers it.
  std::erase(*listeners, Ref<AudioListener>(this));
  listeners->push_back(this);
}

const Ears& Ears::Now() { return *ears; }

void Ears::Advance(float seconds) {
  std::erase(*listeners, nullptr);
  const Component* hearing = Camera::main().Get();
  for (AudioListener& listener : Alive(*listeners))
    if (listener.isActiveAndEnabled()) hearing = &listener;
  if (!hearing) return;
  const Vector3 position = hearing->transform->Position();
  // In a frame without time the old velocity stays, and nothing is divided by zero.
  if (seconds > 0) ears->velocity = (position - ears->position) / seconds;
  ears->position = position;
  ears->right = hearing->transform->Right();
  ears->forward = hearing->transform->Forward();
}

bool Ears::IsHidden(Vector3 place, const Transform* thing) {
  constexpr float kSelf = 1;  // metres round it that are its own
  const Vector3 way = place - ears->position;
  const float distance = way.Magnitude() - kSelf;
  if (!*walls || distance <= 0) return false;
  const auto isOther = [thing](const RaycastHit& hit) {
    return !thing || !(hit.transform->IsChildOf(*thing) || thing->IsChildOf(*hit.transform));
  };
  // The nearest hit settles it, unless it belongs to the thing itself; then all hits are searched
  // for something else in the way.
  const RaycastHit first = Physics::Raycast(ears->position, way, distance, *walls);
  if (!first || isOther(first)) return bool(first);
  return std::ranges::any_of(Physics::RaycastAll(ears->position, way, distance, *walls), isOther);
}

void Ears::Place(Vector3 from, float volume, float blend, float near, float hidden,
                 Hearing& hearing) const {
  const Vector3 way = from - position;
  const float distance = way.Magnitude();
  float side = distance > 0 ? Vector3::Dot(way, right) / distance : 0;
  // Within `near` metres the side shrinks with the distance: 0.5 m to the right with `near` 1
  // gives 0.5 instead of 1.
  side *= Mathf::Clamp01(blend) * Mathf::Min(1.0f, distance / Mathf::Max(near, 0.01f));
  constexpr float kFarAway = 60, kBehind = 0.55f, kHidden = 0.12f, kHiddenVolume = 0.6f;
  const float behind =
      distance > near ? Mathf::Max(0.f, -Vector3::Dot(way, forward) / distance) : 0;
  // 60 m straight ahead gives 0.5, and as far behind 0.5 * 0.55 = 0.275.
  const float clear = kFarAway / (kFarAway + distance) * Mathf::Lerp(1, kBehind, behind) *
                      Mathf::Lerp(1, kHidden, hidden);
  hearing.clear = Mathf::Lerp(1, clear, Mathf::Clamp01(blend));
  volume *= Mathf::Lerp(1, kHiddenVolume, hidden * Mathf::Clamp01(blend));
  // Equal power on both sides together; the far ear still hears a little.
  hearing.left = volume * std::sqrt(1 - side * 0.85f);
  hearing.right = volume * std::sqrt(1 + side * 0.85f);
}

}  // namespace engine
