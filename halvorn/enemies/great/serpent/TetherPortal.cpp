/*
 * Lets the serpent's segments through a disc one by one, hiding or showing each, and shuts when
 * the whole chain is through. Update only draws it, growing and shrinking with its age;
 * FixedUpdate takes segments, and only at full size. Those that touch it and those whose turn has
 * come both go to Process, which notes them so that none goes twice. The last one makes it tell
 * its owner and close, and it destroys itself once it has shrunk. Meanwhile an override holds an
 * offset on its source, and lets go of its target's follower when its time is up.
 */
#include "halvorn/enemies/great/serpent/TetherPortal.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/animation/kit/SpringFollowers.h"
#include "halvorn/enemies/great/serpent/TetherEnemy.h"
#include "halvorn/enemies/great/serpent/TetherSegment.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(TimedVectorOverride, FIELDS(source, target, vector, duration), CALLS(Begin, SetSwitches),
         MUST_HAVE(source, target))
DESCRIBE(TetherPortal, FIELDS(timedOverride, radius, interval, growTime, openSound),
         MUST_HAVE(timedOverride))

// ---- What it holds up --------------------------------------------------------------------------

void TimedVectorOverride::SetSwitches() {
  if (target) target->runsInUpdate = target->runsInFixedUpdate = true;
}

void TimedVectorOverride::Update() {
  if (!running_) return;
  if (source) source->positionOffset = vector;
  timer_ += Time::deltaTime;
  if (timer_ <= duration) return;
  running_ = false;
  timer_ = 0;
  if (target) target->follower = nullptr;
}

// ---- Through it --------------------------------------------------------------------------------

void TetherPortal::Start() {
  transform->SetLocalScale(Vector3::Zero);
  if (!openSound.empty()) SoundEventManager::PostEvent(openSound, gameObject);
  if (!timedOverride) return;
  timedOverride->SetSwitches();
  timedOverride->Begin();
}

void TetherPortal::Update() {
  age_ += Time::deltaTime;
  const float open = Mathf::Clamp01(age_ / growTime);
  // 0 in closedAt_ means not closed yet. With a growTime of 0.5, closed at 2, the scale at 2.25 is
  // 1 - 0.5.
  const float shut = closedAt_ > 0 ? Mathf::Clamp01((age_ - closedAt_) / growTime) : 0;
  transform->SetLocalScale(Vector3::One * (open - shut));
  if (shut >= 1) Destroy(gameObject);
}

void TetherPortal::FixedUpdate() {
  const bool isWideOpen = age_ >= growTime && closedAt_ == 0;
  if (!isWideOpen) return;
  if (!owner || owner->IsDead()) return Close();
  if (!owner->gameObject->activeInHierarchy()) return;  // it sleeps
  TakeNext();
  TakeNear();
}

/// The first one has to come by itself.
void TetherPortal::TakeNext() {
  if (processed_.empty()) return;
  timer_ += Time::fixedDeltaTime;
  // Process sets the timer back for each segment, also for one that came by itself, so the pause
  // counts from the last of either kind.
  if (timer_ <= interval) return;
  const auto& all = owner->allSegments;
  const auto next = std::find_if(all.begin(), all.end(),
                                 [&](const auto& segment) { return !IsThrough(segment); });
  if (next != all.end()) Process(*next);
}

void TetherPortal::TakeNear() {
  constexpr LayerMask kSegments = 1 << Layer::Actor | 1 << Layer::HiddenSegment;
  for (const auto& collider : Physics::OverlapSphere(transform->Position(), radius, kSegments))
    Process(collider->transform->Root()->GetComponent<TetherSegment>());
}

bool TetherPortal::IsThrough(const Ref<TetherSegment>& segment) const {
  // Missing segments and those off the thread count as through; else a lost joint would keep the
  // disc open for good.
  return !segment || !segment->IsOnThread() ||
         std::find(processed_.begin(), processed_.end(), segment) != processed_.end();
}

void TetherPortal::Process(Ref<TetherSegment> segment) {
  if (closedAt_ > 0 || IsThrough(segment)) return;
  // Noted before the check below, which has to count this one too.
  processed_.push_back(segment);
  timer_ = 0;
  hideMode ? segment->Hide(true) : segment->Show();
  const auto& all = owner->allSegments;
  if (!std::all_of(all.begin(), all.end(), [&](const auto& other) { return IsThrough(other); }))
    return;
  hideMode ? owner->StartSpawning() : owner->Release();
  Close();
}

void TetherPortal::Close() {
  // A second call would start the shrinking again.
  if (closedAt_ > 0) return;
  closedAt_ = age_;
  if (timedOverride) timedOverride->duration = 0;
}

}  // namespace halvorn
