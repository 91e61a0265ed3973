#include "halvorn/effects/pools/EffectCommon.h"

#include <algorithm>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(EffectCommon)

int EffectCommon::Schedule(float interval, int repeatCount, const Delegate<void()>& callback) {
  timers_.push_back({++lastId_, std::max(interval, 0.f), std::max(repeatCount, 0), callback});
  return lastId_;
}

void EffectCommon::Cancel(int id) { cancelledIds_.push_back(id); }

int EffectCommon::Begin(float interval, int repeatCount, const Delegate<void()>& callback) {
  if (const auto common = Instance()) return common->Schedule(interval, repeatCount, callback);
  Log::Error(
      "An effect waits for ever: there was no EffectCommon before it, as effects/services has");
  return kNone;
}

void EffectCommon::Drop(int& id) {
  const int dropped = std::exchange(id, kNone);
  if (const auto common = Instance(); common && dropped != kNone) common->Cancel(dropped);
}

void EffectCommon::Update() {
  std::erase_if(timers_, [&](const EffectTimer& timer) {
    return !timer.active || !timer.callback.IsAlive() ||
           std::ranges::count(cancelledIds_, timer.id) > 0;
  });
  cancelledIds_.clear();
  // By index: callbacks schedule others, which have their turn in the same frame. Those that these
  // schedule wait for the next one, or a chain of short ones would never let it end.
  std::size_t i = 0;
  for (int round = 0; round < 2; ++round)
    for (const std::size_t known = timers_.size(); i < known; ++i) timers_[i].Tick();
}

void EffectCommon::EffectTimer::Tick() {
  elapsed += Time::deltaTime;
  if (!active || elapsed < interval) return;
  elapsed = 0;
  active = ++firedCount != repeatCount;  // before the call, which may fail
  const auto call = callback;            // and may move the list that this stands in
  if (call.IsAlive()) Log::Guard("an effect's timer", nullptr, call);
}

}  // namespace halvorn
