#include "halvorn/animation/kit/MotionKit.h"

#include <algorithm>
#include <chrono>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"

namespace halvorn {

DESCRIBE(MotionKitBehaviour, FIELDS(order, runsInUpdate, runsInFixedUpdate))

// The engine's own work comes first: clips have written their poses, and bodies have moved with
// what carries them, so that feet can be set where the ground is now.
static const bool hooked =
    Frame::On(Frame::kAnimation, [] { MotionKitManager::Tick(Time::deltaTime); }) &&
    Frame::On(Frame::kPhysics, [] { MotionKitManager::FixedTick(Time::fixedDeltaTime); });

void MotionKitBehaviour::OnEnable() { MotionKitManager::behaviours_->push_back(this); }

void MotionKitBehaviour::OnDisable() {
  std::ranges::replace(*MotionKitManager::behaviours_, this, nullptr);  // a pass may be under way
}

void MotionKitManager::Tick(float dt) {
  lastUpdateMilliseconds =
      Run(&MotionKitBehaviour::runsInUpdate, &MotionKitBehaviour::KitUpdate, dt);
}

void MotionKitManager::FixedTick(float dt) {
  lastFixedMilliseconds =
      Run(&MotionKitBehaviour::runsInFixedUpdate, &MotionKitBehaviour::KitFixedUpdate, dt);
}

float MotionKitManager::Run(bool MotionKitBehaviour::*runs, void (MotionKitBehaviour::*work)(float),
                            float dt) {
  const auto start = std::chrono::steady_clock::now();
  std::vector<MotionKitBehaviour*>& all = *behaviours_;
  std::erase(all, nullptr);
  const auto byOrder = [](const auto* a, const auto* b) { return a->order < b->order; };
  if (!std::ranges::is_sorted(all, byOrder)) std::ranges::stable_sort(all, byOrder);
  for (std::size_t i = 0; i < all.size(); ++i) {  // whoever joins meanwhile takes part
    MotionKitBehaviour* part = all[i];
    if (part && part->*runs) Log::Guard("MotionKit", part, [&] { (part->*work)(dt); });
  }
  return std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - start).count();
}

}  // namespace halvorn
