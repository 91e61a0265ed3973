/*
 * Runs the serpent's death, cuts single segments out of its chain and draws the thread that joins
 * them. Begin queues the segments; physics steps then burst the front of the queue at intervals
 * until the head alone is left, which fades and waits for ShatterHead. A broken segment links its
 * neighbours to one another, and the thread, while it is drawn, is rebuilt from what the chain
 * still holds.
 */
#include "halvorn/enemies/great/serpent/TetherCollapse.h"

#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/enemies/great/serpent/TetherArena.h"
#include "halvorn/enemies/great/serpent/TetherEnemy.h"
#include "halvorn/enemies/great/serpent/TetherSegment.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

DESCRIBE(TetherCollapse, FIELDS(marker, shatterDelay, shatterInterval, fadeDelay, fadeDuration,
                                holdTime, rearHeight))
DESCRIBE(SegmentBreakLink, FIELDS(body, weapon, weaponKey, keepChain), CALLS(Break, DestroyBody),
         NEEDS(TetherSegment))
DESCRIBE(TetherLine, FIELDS(owner, drawing, line), MUST_HAVE(owner))

// ---- The end -----------------------------------------------------------------------------------

float TetherCollapse::Duration(std::size_t segments) const {
  // With the default times and 10 segments: 0.6 + 0.2 * 9 + 0.4 + 1.2 + 0.2 = 4.2 s. The count is
  // unsigned, so at least one segment is required.
  return shatterDelay + shatterInterval * static_cast<float>(segments - 1) + fadeDelay +
         fadeDuration + holdTime;
}

void TetherCollapse::Begin(TetherEnemy& owner) {
  shatterPoint_ = marker ? marker->transform : owner.transform;
  // Default times and 10 segments spread the rise over 2.6 s: a rearHeight of 5.2 m gives 2 m a
  // second.
  rearSpeed_ = rearHeight / (shatterDelay + shatterInterval * owner.allSegments.size());
  const bool opens = marker && rearHeight > 0;
  if (opens) marker->ToThirdAngle();
  Destroy(Ref<Object>(marker), opens ? marker->duration : 0);
  // The other methods rely on this order: the front bursts next, the back is the head.
  queue_.assign(owner.allSegments.rbegin(), owner.allSegments.rend());
  for (TetherSegment& segment : Alive(queue_)) {
    if (segment.visual) segment.visual->SetActive(false);
    segment.Detach();
  }
}

void TetherCollapse::Shatter(const TetherSegment& segment, const Transform& place) const {
  Instantiate(segment.debrisPrefab, place.Position(), place.Rotation());
}

/// Its jaws to the sky.
void TetherCollapse::RearUp(TetherSegment& head) {
  constexpr float kTurn = 70;  // degrees a second
  const bool rises = queue_.size() > 1;
  head.body->useGravity = false;
  // Written anew in each step, so pushes don't add up; once the head is alone it hangs still.
  head.body->SetVelocity(Vector3::Up * (rises ? rearSpeed_ : 0));
  head.body->SetAngularVelocity({});
  const Vector3 ahead = SpatialMath::Flatten(head.transform->Forward()).Normalized();
  const Quaternion upright = Quaternion::LookRotation(Vector3::Up * 3 + ahead);
  head.body->SetRotation(
      Quaternion::RotateTowards(head.body->Rotation(), upright, kTurn * Time::fixedDeltaTime));
}

void TetherCollapse::FixedUpdate() {
  if (queue_.empty()) return;
  if (rearHeight > 0 && queue_.back()) RearUp(*queue_.back());
  timer_ += Time::fixedDeltaTime;
  const Ref<TetherSegment> segment = queue_.front();
  if (queue_.size() == 1) return segment ? FadeHead(*segment) : queue_.clear();
  if (timer_ <= shatterDelay + shatterInterval) return;
  // Takes off the interval, not the whole time: with the defaults the first burst comes after 0.8
  // s, the next ones 0.2 s apart, and no remainder is lost.
  timer_ -= shatterInterval;
  if (segment) {
    Shatter(*segment, *segment->transform);
    Destroy(segment->gameObject);
  }
  queue_.erase(queue_.begin());
  // fadeDelay counts from the last burst.
  if (queue_.size() == 1) timer_ = 0;
}

void TetherCollapse::FadeHead(const TetherSegment& head) {
  // The time is tested first, so the flag isn't spent before the fade is due; after that it keeps
  // later steps from starting the routine again.
  if (timer_ < fadeDelay || std::exchange(fadePrepared_, true)) return;
  if (const auto tint = head.GetComponentInChildren<TintGroup>())
    StartCoroutine(TintGroup::PaleRoutine(tint, fadeDuration));
}

void TetherCollapse::ShatterHead() {
  if (queue_.empty()) return;
  if (const Ref<TetherSegment> head = queue_.back())
    Shatter(*head, shatterPoint_ ? *shatterPoint_ : *head->transform);
  queue_.clear();
}

// ---- A segment that goes before the others -----------------------------------------------------

void SegmentBreakLink::Break() {
  const auto segment = GetComponent<TetherSegment>();
  if (!segment || !segment->owner) return;
  if (!keepChain) LeaveChain(*segment);
  segment->Detach();
  if (weapon) weapon->RemoveModel(weaponKey);
}

void SegmentBreakLink::LeaveChain(TetherSegment& segment) const {
  segment.owner->rootSegment->ForChain([&](TetherSegment& before) {
    if (before.next != Ref(&segment)) return;
    // With A, B, C in a row and B broken, A.next becomes C and B.next null; A's joint takes the
    // body that B hung on. If B was the tail, A's joint goes as well. The root has none before it,
    // so it isn't cut out.
    before.next = std::exchange(segment.next, nullptr);
    if (!before.next) return Destroy(Ref<Object>(std::exchange(before.joint, nullptr)));
    if (before.joint) before.joint->connectedBody = segment.ConnectedBody();
    before.SetStateForChain(TetherSegmentState::Reel);
  });
}

void SegmentBreakLink::DestroyBody() {
  if (!std::exchange(bodyDestroyed_, true) && body) body->Kill();
}

// ---- The thread --------------------------------------------------------------------------------

void TetherLine::Start() {
  if (!line) line = GetComponent<LineRenderer>();
}

void TetherLine::LateUpdate() {
  if (!drawing || !line || !owner) return;
  points_.clear();
  if (!owner->IsDead() && owner->rootSegment)
    owner->rootSegment->ForChain([&](const TetherSegment& segment) {
      if (!segment.IsHidden() && segment.IsOnThread())
        points_.push_back(SmoothMotion::SeenPlace(*segment.transform));
    });
  // A line needs two points; a dead serpent leaves none, so its thread vanishes.
  line->SetEnabled(points_.size() > 1);
  line->SetPositions(points_);
}

}  // namespace halvorn
