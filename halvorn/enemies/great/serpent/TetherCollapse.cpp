#include "halvorn/enemies/great/serpent/TetherCollapse.h"

#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/enemies/great/serpent/TetherEnemy.h"
#include "halvorn/enemies/great/serpent/TetherSegment.h"

namespace halvorn {

DESCRIBE(TetherCollapse, FIELDS(shatterDelay, shatterInterval, fadeDelay, fadeDuration, holdTime))
DESCRIBE(SegmentBreakLink, FIELDS(keepChain), CALLS(Break))
DESCRIBE(TetherLine, FIELDS(owner))

// ---- The end -----------------------------------------------------------------------------------

float TetherCollapse::Duration(std::size_t segments) const {
  return shatterDelay + shatterInterval * static_cast<float>(segments) + fadeDelay + fadeDuration +
         holdTime;
}

void TetherCollapse::Begin(TetherEnemy& owner) {
  std::vector<Ref<TetherSegment>> tailFirst(owner.allSegments.rbegin(), owner.allSegments.rend());
  for (TetherSegment& segment : Alive(tailFirst)) segment.Detach();
  StartCoroutine(Collapse(std::move(tailFirst)));
}

Routine TetherCollapse::Collapse(std::vector<Ref<TetherSegment>> segments) {
  co_await Seconds(shatterDelay);
  const Ref<TetherSegment> head = segments.back();
  segments.pop_back();
  for (const Ref<TetherSegment>& segment : segments) {
    co_await Seconds(shatterInterval);
    if (!segment) continue;
    Instantiate(segment->debrisPrefab, segment->transform->Position(),
                segment->transform->Rotation());
    Destroy(segment->gameObject);
  }
  co_await Seconds(fadeDelay);
  const auto tint = head ? head->GetComponentInChildren<TintGroup>() : nullptr;
  if (tint) co_await TintGroup::PaleRoutine(tint, fadeDuration);
}

// ---- A segment that goes before the others -----------------------------------------------------

void SegmentBreakLink::Start() {
  segment_ = GetComponentInParent<TetherSegment>();
  if (const auto body = GetComponent<DamageableBody>())
    body->AddDestroyedCallback(Bind<&SegmentBreakLink::Break>(this));
}

void SegmentBreakLink::Break() {
  constexpr float kLies = 6;  // seconds
  if (!segment_ || !segment_->owner) return;
  if (!keepChain) {
    for (TetherSegment& before : Alive(segment_->owner->allSegments)) {
      if (before.next != segment_) continue;
      before.next = segment_->next;
      if (before.next) before.state = TetherSegmentState::Reel;
      break;
    }
    segment_->next = nullptr;
  }
  std::erase(segment_->owner->allSegments, segment_);
  segment_->Detach();
  Destroy(segment_->gameObject, kLies);
}

// ---- The thread --------------------------------------------------------------------------------

void TetherLine::LateUpdate() {
  const auto line = GetComponent<LineRenderer>();
  if (!line || !owner) return;
  points_.clear();
  if (!owner->IsDead() && owner->rootSegment)
    owner->rootSegment->ForChain([&](const TetherSegment& segment) {
      if (!segment.IsHidden()) points_.push_back(segment.transform->Position());
    });
  line->SetEnabled(points_.size() > 1);
  line->SetPositions(points_);
}

}  // namespace halvorn
