#include "engine/audio/AudioListener.h"

#include "engine/base/Static.h"
#include "engine/graphics/Camera.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace engine {

DESCRIBE(AudioListener)

static Static<std::vector<Ref<AudioListener>>> listeners;
static Static<Ears> ears;

void AudioListener::OnEnable() {
  std::erase(*listeners, Ref<AudioListener>(this));
  listeners->push_back(this);
}

const Ears& Ears::Now() { return *ears; }

void Ears::Advance(float seconds) {
  std::erase_if(*listeners, [](Ref<AudioListener> it) { return !it; });
  const Component* hearing = Camera::main().Get();
  for (AudioListener& listener : Alive(*listeners))
    if (listener.isActiveAndEnabled()) hearing = &listener;
  if (!hearing) return;
  const Vector3 position = hearing->transform->Position();
  if (seconds > 0) ears->velocity = (position - ears->position) / seconds;
  ears->position = position;
  ears->right = hearing->transform->Right();
}

void Ears::Place(Vector3 from, float volume, float blend, float near, Hearing& hearing) const {
  const Vector3 way = from - position;
  const float distance = way.Magnitude();
  float side = distance > 0 ? Vector3::Dot(way, right) / distance : 0;
  side *= Mathf::Clamp01(blend) * Mathf::Min(1.0f, distance / Mathf::Max(near, 0.01f));
  // Equal power on both sides together; the far ear still hears a little.
  hearing.left = volume * std::sqrt(1 - side * 0.85f);
  hearing.right = volume * std::sqrt(1 + side * 0.85f);
}

}  // namespace engine
