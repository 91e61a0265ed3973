#include "halvorn/enemies/great/serpent/TetherSegment.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/movers/ScalePulseSequence.h"
#include "halvorn/enemies/great/serpent/TetherEnemy.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"

namespace halvorn {

DESCRIBE(TetherSegment, FIELDS(next, followFraction, pullGravity, dropGravity, reelSpeed, reelRamp,
                               visual, heart, touch, debrisPrefab, effectParent))

void TetherSegment::Awake() {
  body = GetComponent<Rigidbody>();
  sphere_ = GetComponent<SphereCollider>();
  restLength_ = DistanceToNext();
}

void TetherSegment::Start() {
  if (const auto plates = visual ? visual->GetComponent<DamageableBody>() : nullptr)
    plates->AddDestroyedCallback(Bind<&TetherSegment::Open>(this));
}

void TetherSegment::Open() {
  if (heart) heart->SetActive(true);
}

float TetherSegment::WorldRadius() const {
  return sphere_ ? sphere_->Radius() * transform->LossyScale().x : 0;
}

float TetherSegment::DistanceToNext() const {
  return next ? Vector3::Distance(transform->Position(), next->transform->Position()) : 0;
}

void TetherSegment::Prepare() {
  if (owner && owner->transform != transform) transform->SetParent(nullptr, true);
  body->useGravity = false;
  body->SetConstraints(Rigidbody::kFreezeRotation);  // the thread turns it
}

// ---- In and out of sight -----------------------------------------------------------------------

void TetherSegment::SetSeen(bool seen) {
  if (seen) {
    for (Behaviour& part : Alive(toggled_)) part.SetEnabled(true);
    toggled_.clear();
    return;
  }
  const auto gather = [&](const auto& parts) {
    for (const auto& part : parts)
      if (part->enabled()) toggled_.push_back(part);
  };
  gather(GetComponentsInChildren<Renderer>());
  gather(GetComponentsInChildren<Collider>());
  for (Behaviour& part : Alive(toggled_)) part.SetEnabled(false);
}

void TetherSegment::Hide() {
  if (std::exchange(hidden_, true)) return;
  SetSeen(false);
  body->SetVelocity({});
  body->SetKinematic(true);
}

void TetherSegment::Show(Vector3 place, Quaternion rotation) {
  transform->SetPosition(place);
  transform->SetRotation(rotation);
  if (!std::exchange(hidden_, false)) return;
  SetSeen(true);
  body->SetKinematic(false);
}

// ---- Between the phases ------------------------------------------------------------------------

void TetherSegment::Detach() {
  state = TetherSegmentState::Dropped;
  body->useGravity = true;
  body->SetConstraints(Rigidbody::kFreezeNone);
}

void TetherSegment::BeginVanish() {
  state = TetherSegmentState::Vanishing;
  const auto disc = owner->PlaceDisc(transform->Position());
  if (!disc) return Stand();
  disc->onSettled = Bind<&TetherSegment::Stand>(this);
}

void TetherSegment::Stand() {
  Hide();
  if (visual) visual->SetActive(false);
  Open();
  Show(anchor ? anchor->Position() : transform->Position(), Quaternion::Identity);
  body->useGravity = false;
  body->SetVelocity({});
  body->SetConstraints(Rigidbody::kFreezeAll);
  owner->PlaceDisc(transform->Position());
  anchored_ = true;
}

void TetherSegment::Reattach() {
  state = TetherSegmentState::Pull;
  anchored_ = false;
  body->useGravity = true;
  body->SetVelocity({});
  body->SetConstraints(Rigidbody::kFreezeRotation);
}

// ---- The thread --------------------------------------------------------------------------------

void TetherSegment::StepChain() {
  ForChain([](TetherSegment& segment) {
    const float extra = segment.state == TetherSegmentState::Dropped ? segment.dropGravity
                        : segment.state == TetherSegmentState::Pull  ? segment.pullGravity
                                                                     : 0;
    if (segment.touch && segment.owner) segment.touch->SetEnabled(segment.owner->Hurts(segment));
    if (extra != 0 && !segment.hidden_)
      segment.body->AddForce(*Physics::gravity * extra, ForceMode::Acceleration);
    if (segment.next && !segment.next->hidden_) segment.DragNext();
  });
}

/// Sets the next one's speed so that it keeps its distance, however fast this one is.
void TetherSegment::DragNext() {
  constexpr float kFastest = 70;      // metres a second; something may hold it back for a while
  constexpr float kSlackReel = 1.5f;  // of its length, at which it has been drawn in
  if (state == TetherSegmentState::Dropped || state == TetherSegmentState::Vanishing) return;
  const bool isHeavy = state == TetherSegmentState::Pull;
  Rigidbody& other = *next->body;
  Vector3 way = body->Position() + body->Velocity() * Time::fixedDeltaTime - other.Position();
  if (isHeavy) way.y = 0;
  const float distance = way.Magnitude();
  if (distance < 0.01f) return;
  way /= distance;
  if (way.SqrMagnitude() > 0)
    other.SetRotation(Quaternion::Slerp(other.Rotation(), Quaternion::LookRotation(way), 0.3f));

  if (state == TetherSegmentState::Reel) {
    if (distance > restLength_ * kSlackReel) {
      reeled_ += Time::fixedDeltaTime;
      other.SetVelocity(way *
                        (reelSpeed * (1 + reeled_ / reelRamp) + body->Velocity().Magnitude()));
      return;
    }
    state = owner && owner->phase == 2 ? TetherSegmentState::Pull : TetherSegmentState::Follow;
    reeled_ = 0;
  }
  if (distance <= restLength_) return;
  Vector3 wanted = way * std::min((distance - restLength_) / Time::fixedDeltaTime, kFastest);
  if (isHeavy) wanted.y = other.Velocity().y;  // it keeps its fall
  other.SetVelocity(Vector3::Lerp(other.Velocity(), wanted, Mathf::Clamp01(followFraction)));
}

}  // namespace halvorn
