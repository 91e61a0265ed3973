/*
 * Keeps one list of enabled behaviours and runs it in sorted passes: one in each frame, before or
 * after the animation, and one in each physics step. The hooks registered at start lead to Tick
 * and FixedTick, and both go through Run, which cleans, sorts and walks the list and returns the
 * milliseconds it took. Enabling appends an entry and disabling only blanks it, so the list may
 * change while a pass is walking it.
 */
#include "halvorn/animation/kit/MotionKit.h"

#include <algorithm>
#include <chrono>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"
#include "halvorn/util/motion/MotionDebugLog.h"

namespace halvorn {

DESCRIBE(MotionKitBehaviour, FIELDS(order, runsInUpdate, runsInFixedUpdate), STATICS(logMotion))

Static<bool>& MotionKitBehaviour::logMotion = MotionDebugLog::enabled;

// The engine's own work comes first: clips have written their poses, and bodies have moved with
// what carries them, so that feet can be set where the ground is now.
template <bool isLate>
static void TickWhenDue() {
  // Both frame hooks stay registered and the mode lets one of them through: true ticks at
  // kAnimation, false at kInput.
  if (*MotionKitManager::lateUpdateMode == isLate) MotionKitManager::Tick(Time::deltaTime);
}
AT_START(Frame::On(Frame::kInput, &TickWhenDue<false>));
AT_START(Frame::On(Frame::kAnimation, &TickWhenDue<true>));
AT_START(Frame::On(Frame::kPhysics, [] { MotionKitManager::FixedTick(Time::fixedDeltaTime); }));

void MotionKitBehaviour::OnEnable() { MotionKitManager::Add(*this); }
void MotionKitBehaviour::OnDisable() {
  if (!MotionKitManager::Remove(*this))
    Log::Error("It never ran: its OnEnable must call that of MotionKitBehaviour", this);
}

void MotionKitManager::Add(MotionKitBehaviour& behaviour) { behaviours_->emplace_back(&behaviour); }

bool MotionKitManager::Remove(MotionKitBehaviour& behaviour) {
  const auto found = std::ranges::find(*behaviours_, Ref<MotionKitBehaviour>(&behaviour));
  if (found == behaviours_->end()) return false;
  *found = nullptr;  // a pass may be under way
  return true;
}

void MotionKitManager::UpdateAll(float dt) {
  // Walks the list as the last Run left it, with newcomers at the end: nothing is sorted here, and
  // neither of the two runs flags is asked.
  for (MotionKitBehaviour& part : Alive(*behaviours_)) part.KitUpdate(dt);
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
  std::vector<Ref<MotionKitBehaviour>>& all = *behaviours_;
  // Blanks have to go before the sort, because byOrder reads through each entry.
  std::erase(all, nullptr);
  const auto byOrder = [](const auto& a, const auto& b) { return a->order < b->order; };
  // Checked in each pass, so a changed order takes effect in the next one. The sort must be stable
  // to keep equals in the order they were enabled.
  if (!std::ranges::is_sorted(all, byOrder)) std::ranges::stable_sort(all, byOrder);
  for (MotionKitBehaviour& part : Alive(all))  // whoever joins meanwhile takes part
    if (part.*runs) Log::Guard("MotionKit", &part, [&] { (part.*work)(dt); });
  return std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - start).count();
}

}  // namespace halvorn
