/*
 * Drives one link of a chain of bodies: it drags or reels in the link behind it, lets go, hides,
 * moves to an anchor and returns to the chain. Awake finds the next link through the spring joint;
 * Prepare must then record joint and pose, because Reattach and RestorePoseForChain use them.
 * StepChain runs Step from front to back, and `state` decides what each link does there. Vanishing
 * takes many steps: a disc closes, Hide, Anchor, a second disc, Show, then a report to the owner.
 * Show leaves colliders in `toggled_`, and Step switches them on later.
 */
#include "halvorn/enemies/great/serpent/TetherSegment.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/AudioSource.h"
#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/core/LayerUtility.h"
#include "halvorn/effects/movers/ScalePulseSequence.h"
#include "halvorn/effects/tints/PropertyBlockTint.h"
#include "halvorn/enemies/great/serpent/TetherCollapse.h"
#include "halvorn/enemies/great/serpent/TetherEnemy.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "halvorn/world/items/MapIconView.h"

namespace halvorn {

DESCRIBE(TetherSegment, FIELDS(shortenByRadii, followFraction, pullGravity, dropGravity, reelRamp,
                               breakLink, visual, heart, visualDamage, debrisPrefab, effectParent))

constexpr float kChainSpring = 50000;  // newtons per metre, once it has been reeled in

// ---- What it remembers -------------------------------------------------------------------------

void TetherSegmentPose::Apply(Rigidbody& body) const {
  body.SetPosition(position);
  body.SetRotation(rotation);
  // Without this it would fly on from the restored place with the speed and spin it had.
  body.SetVelocity({});
  body.SetAngularVelocity({});
}

/// Either is a joint; the other one its record.
template <class From, class To>
static void CopySettings(const From& from, To& to) {
  // Both sides use the same names, so this serves for saving and for making anew. A setting left
  // out here would be lost between Detach and Reattach.
  to.damper = from.damper;
  to.maxDistance = from.maxDistance;
  to.minDistance = from.minDistance;
  to.spring = from.spring;
  to.tolerance = from.tolerance;
  to.anchor = from.anchor;
  to.autoConfigureConnectedAnchor = from.autoConfigureConnectedAnchor;
  to.axis = from.axis;
  to.breakForce = from.breakForce;
  to.breakTorque = from.breakTorque;
  to.connectedAnchor = from.connectedAnchor;
  to.connectedBody = from.connectedBody;
  to.enableCollision = from.enableCollision;
  to.enablePreprocessing = from.enablePreprocessing;
}

SpringJointSettings SpringJointSettings::Capture(const SpringJoint& joint) {
  SpringJointSettings settings;
  CopySettings(joint, settings);
  return settings;
}

// Adds a joint beside any that is already there, so the old one has to go first, as in Detach.
Ref<SpringJoint> SpringJointSettings::Apply(GameObject& object) const {
  const auto joint = object.AddComponent<SpringJoint>();
  CopySettings(*this, *joint);
  return joint;
}

// ---- It is made --------------------------------------------------------------------------------

void TetherSegment::Awake() {
  joint = GetComponent<SpringJoint>();
  if (!ConnectedBody()) joint = nullptr;  // of the last one
  sphere_ = GetComponent<SphereCollider>();
  body = GetComponent<Rigidbody>();
  stunnableBody = GetComponent<StunnableBody>();
  if (const auto other = ConnectedBody()) next = other->GetComponent<TetherSegment>();
  // The length is whatever the links were placed at, centre to centre. It stays the measure for
  // dragging and reeling even when Prepare shortens the spring.
  restLength_ = DistanceToNext();
  if (joint) joint->maxDistance = restLength_;
}

Ref<Rigidbody> TetherSegment::ConnectedBody() const {
  return joint ? joint->connectedBody : nullptr;
}

float TetherSegment::WorldRadius() const {
  return sphere_ ? sphere_->Radius() * transform->LocalScale().x : 0;
}

float TetherSegment::DistanceToNext() const {
  return next ? Vector3::Distance(transform->Position(), next->transform->Position()) : 0;
}

void TetherSegment::Start() {
  const auto core = heart ? heart->GetComponent<DamageableBody>() : nullptr;
  if (core && breakLink)
    core->AddDestroyedCallback(Bind<&SegmentBreakLink::Break>(breakLink.Get()));
}

void TetherSegment::Prepare() {
  // Centres 3 metres apart with radii of 0.8 and 0.7 give a spring of 1.5.
  if (shortenByRadii && next)
    joint->maxDistance = DistanceToNext() - WorldRadius() - next->WorldRadius();
  transform->SetParent(nullptr, true);
  // Saved after the shortening, so that Reattach brings back the shortened spring.
  if (joint) savedJoint_ = SpringJointSettings::Capture(*joint);
  savedPose_ = {transform->Position(), transform->Rotation()};
  if (stunnableBody) stunnableBody->body = nullptr;  // a stun doesn't change how it falls
}

// ---- All of them -------------------------------------------------------------------------------

void TetherSegment::SetOwnerForChain(Ref<TetherEnemy> enemy) {
  ForChain([&](TetherSegment& segment) { segment.owner = enemy; });
}

void TetherSegment::SetFollowFractionForChain(float fraction) {
  ForChain([&](TetherSegment& segment) { segment.followFraction = fraction; });
}

void TetherSegment::SetPullGravityForChain(float gravity) {
  ForChain([&](TetherSegment& segment) { segment.pullGravity = gravity; });
}

void TetherSegment::SetStateForChain(TetherSegmentState newState) {
  ForChain([&](TetherSegment& segment) { segment.state = newState; });
}

void TetherSegment::SetUseGravityForChain(bool falls) {
  ForChain([&](TetherSegment& segment) { segment.body->useGravity = falls; });
}

void TetherSegment::SetSpringForChain(float spring) {
  ForChain([&](TetherSegment& segment) { segment.SetSpring(spring); });
}

void TetherSegment::SetHiddenOnMapForChain(bool hidden) {
  ForChain([&](TetherSegment& segment) { segment.SetChildFlag(hidden); });
}

void TetherSegment::RestorePoseForChain() {
  ForChain([](TetherSegment& segment) { segment.savedPose_.Apply(*segment.body); });
}

void TetherSegment::EnableCollidersForChain() {
  // `toggled_` stays as it is, so Show switches the sphere off again and leaves it to BecomeSolid.
  ForChain([](TetherSegment& segment) { segment.sphere_->SetEnabled(true); });
}

void TetherSegment::StepChain() {
  // A velocity that one link has just given to the next is there when that one passes it on, so a
  // pull runs down the chain within one step.
  ForChain([](TetherSegment& segment) { segment.Step(); });
}

// ---- In and out of sight -----------------------------------------------------------------------

void TetherSegment::SetIndicatorHidden(bool hidden) {
  if (stunnableBody && stunnableBody->indicatorAnchor)
    stunnableBody->indicatorAnchor->hidden = hidden;
}

void TetherSegment::SetChildFlag(bool hidden) {
  const auto icon = GetComponentInChildren<MapIconView>();
  if (icon && icon->GetTint()) icon->GetTint()->hidden = hidden;
}

/// Nobody looks for a joint that is under the floor. Its head stays known: the level counts it.
void TetherSegment::SetKnown(bool known) {
  const auto level = LevelManager::Instance();
  if (!level || !stunnableBody || !breakLink) return;
  // Taken off first in either case, so that showing it twice doesn't enter it twice.
  level->UnregisterObject(stunnableBody);
  if (known) level->RegisterObject(stunnableBody);
}

static void Toggle(Component& part, bool on) {
  // Whatever isn't a particle system is cast unchecked, so Hide may gather nothing else but
  // Behaviours.
  if (auto* particles = dynamic_cast<ParticleSystem*>(&part))
    on ? particles->Play() : particles->Stop();
  else
    static_cast<Behaviour&>(part).SetEnabled(on);
}

/// While it comes out of the floor, that mustn't hold it.
void TetherSegment::BecomeSolid() {
  const bool comesOut = owner && owner->State() == TetherState::Launch;
  std::erase_if(toggled_, [&](const Ref<Component>& part) {
    if (!part) return true;
    // This unchecked cast holds because Show leaves nothing but colliders in the list, and Step
    // comes here only while the link isn't hidden.
    auto& collider = static_cast<Collider&>(*part);
    const Bounds bounds = collider.WorldBounds();
    // Half the height of its box serves as the radius. A collider that still touches something
    // solid stays listed and is tried again in the next step.
    if (comesOut && Physics::CheckSphere(bounds.center, bounds.extents.y, 1 << Layer::Solid))
      return false;
    collider.SetEnabled(true);
    return true;
  });
}

void TetherSegment::Hide(bool disableCollider) {
  hidden_ = true;
  toggled_.clear();
  ObjectPool::GiveUpChildren(*gameObject);
  const auto gather = [&](const auto& parts) {
    toggled_.insert(toggled_.end(), parts.begin(), parts.end());
  };
  gather(GetComponentsInChildren<Renderer>());
  gather(GetComponentsInChildren<ParticleSystem>());
  gather(GetComponentsInChildren<Collider>());
  gather(GetComponents<AudioSource>());
  // With disableCollider false its own sphere stays on and can still be found. It is listed all
  // the same, so Show treats it like the others.
  for (Component& part : Alive(toggled_))
    if (disableCollider || Ref(&part) != Ref<Component>(sphere_)) Toggle(part, false);
  SetKnown(false);
  SetIndicatorHidden(true);
  SetChildFlag(true);
  if (visualDamage) visualDamage->SetEnabled(false);
  LayerUtility::SetLayerRecursive(*gameObject, Layer::HiddenSegment, false);
}

void TetherSegment::Show() {
  hidden_ = false;
  SetKnown(true);
  SetIndicatorHidden(false);
  SetChildFlag(false);
  // Renderers, particles and sounds come back at once and leave the list. Colliders are switched
  // off, even a sphere that Hide left on, and wait for BecomeSolid. Parts that are gone give a
  // null cast and drop out too.
  std::erase_if(toggled_, [](const Ref<Component>& part) {
    const bool isCollider = dynamic_cast<Collider*>(part.Get());
    if (part) Toggle(*part, !isCollider);
    return !isCollider;
  });
  LayerUtility::SetLayerRecursive(*gameObject, Layer::Actor, false);
}

// ---- Between the phases ------------------------------------------------------------------------

void TetherSegment::SetSpring(float spring) {
  if (joint) joint->spring = spring;
}

void TetherSegment::StopConnectedBody() {
  const auto other = ConnectedBody();
  if (!next || !other) return;
  other->SetVelocity({});
  other->SetAngularVelocity({});
}

void TetherSegment::Detach() {
  SetSpring(0);
  state = TetherSegmentState::Dropped;
  if (visualDamage) visualDamage->SetEnabled(false);  // off the chain nothing steps it any more
  // The field is cleared at once, so ConnectedBody answers null from here on. `next` stays, so
  // work on the chain still reaches those behind.
  Destroy(std::exchange(joint, nullptr));
  SetIndicatorHidden(true);
  body->useGravity = true;
  body->SetConstraints(Rigidbody::kFreezeNone);
}

Ref<ScalePulseSequence> TetherSegment::PlaceEffect() {
  // Each of the two discs starts the count anew. The owner must be set by now, as its prefab is
  // used unchecked.
  timer_ = 0;
  const auto disc =
      Instantiate(owner->segmentEffectPrefab, transform->Position(), Quaternion::Identity);
  return disc ? disc->GetComponent<ScalePulseSequence>() : nullptr;
}

void TetherSegment::BeginVanish() {
  effect_ = PlaceEffect();
  if (effect_)
    effect_->onSettled = Bind<&TetherSegment::OnVanished>(this);
  else
    OnVanished();
  state = TetherSegmentState::Vanishing;
}

void TetherSegment::Vanish() {
  constexpr float kAnchorDelay = 0.4f;  // seconds after the disc has closed
  const bool isClosed = !effect_ || effect_->transform->LocalScale().x == 0;  // it rings out yet
  // Until the disc has closed it goes along with the link, which isn't frozen yet.
  if (!isClosed) return effect_->transform->SetPosition(transform->Position());
  timer_ += Time::fixedDeltaTime;
  if (timer_ > kAnchorDelay) Anchor();
}

void TetherSegment::Anchor() {
  // Moved before the second disc is placed, since that takes the link's position. Without an
  // anchor it stays where it is.
  if (anchor) {
    transform->SetPosition(anchor->Position());
    transform->SetRotation(anchor->Rotation());
  }
  // Detach switched gravity on, so without this it would fall from its anchor. Reattach loosens it
  // again, except for turns about y.
  body->SetConstraints(Rigidbody::kFreezeAll);
  state = TetherSegmentState::Anchored;
  effect_ = PlaceEffect();
  if (!effect_) return OnAnchored();
  effect_->onSettled = Bind<&TetherSegment::OnAnchored>(this);
}

void TetherSegment::OnAnchored() {
  Show();
  if (owner) owner->ReportAnchored(this);
}

void TetherSegment::Reattach() {
  if (savedJoint_) joint = savedJoint_->Apply(*gameObject);
  body->SetVelocity({});
  body->SetAngularVelocity({});
  body->SetConstraints(Rigidbody::kFreezeRotationY);
  state = TetherSegmentState::Pull;
  if (heart) heart->SetActive(true);
  if (breakLink) breakLink->keepChain = false;
}

// ---- The thread --------------------------------------------------------------------------------

float TetherSegment::EachStep(float share) {
  // What is left over multiplies from step to step, hence the power. A share of 0.6 over half an
  // ordinary step gives 1 - 0.4^0.5, about 0.37; two of those leave 0.63 * 0.63, about 0.4, just
  // as one whole step does.
  return 1 - std::pow(1 - Mathf::Clamp01(share), TimeScaleUtility::StepShare());
}

void TetherSegment::Weigh(float gravity) {
  // This changes the velocity directly, so the mass makes a link fall faster: mass 2, gravity 3
  // and a step of 0.02 seconds add 0.12 metres a second.
  body->SetVelocity(body->Velocity() +
                    Vector3::Down * (body->Mass() * gravity * Time::fixedDeltaTime));
}

void TetherSegment::Step() {
  if (!hidden_ && !toggled_.empty()) BecomeSolid();
  if (visualDamage && owner) visualDamage->SetEnabled(owner->Hurts(*this));
  if (state == TetherSegmentState::Dropped) Weigh(dropGravity);
  if (state == TetherSegmentState::Vanishing) Vanish();
  // IsOnThread relies on the order of the enum: Follow, Pull and Reel stand before Dropped.
  if (!IsOnThread() || !next || !ConnectedBody()) return;
  const Vector3 way = transform->Position() - next->transform->Position();
  Lead(way);
  // While it reels, ReelIn alone sets the velocity. When that ends it has already chosen the new
  // state, and the line below drags by it in the same step.
  if (state == TetherSegmentState::Reel && ReelIn(way)) return;
  state == TetherSegmentState::Pull ? DragOverGround(way) : Drag(way);
}

/// The other one looks at this one. Its back turns up again slowly, and not while the thread is
/// steep: there "up" may be the other way round in the next step.
void TetherSegment::Lead(Vector3 way) {
  constexpr float kShare = 0.3f, kUpright = 0.06f;  // of the turn, each step
  if (way.SqrMagnitude() < 0.01f) return;
  Rigidbody& other = *ConnectedBody();
  // The rotation is set by hand below; a spin left over would turn it away again.
  other.SetAngularVelocity({});
  const Quaternion now = other.Rotation();
  const Quaternion there = Quaternion::FromToRotation(now * Vector3::Forward, way) * now;
  // 1 when the thread is level, 0 when it is plumb. With 3 metres across and 4 up it is 9 / 25 =
  // 0.36, so the back turns up by about 0.02 of the way in an ordinary step.
  const float level = SpatialMath::Flatten(way).SqrMagnitude() / way.SqrMagnitude();
  other.SetRotation(Quaternion::Slerp(Quaternion::Slerp(now, there, EachStep(kShare)),
                                      Quaternion::LookRotation(way), EachStep(kUpright * level)));
}

/// It never folds back on itself: the last one of three leaves the first. On the ground it does so
/// sideways only, and keeps its fall.
void TetherSegment::Unfold() {
  constexpr float kStraight = 1.5f, kShare = 0.3f;  // of its length; of what is missing, each step
  constexpr float kOpen = 4;                        // metres a second for each metre
  if (!next->next) return;
  Rigidbody& last = *next->next->body;
  Vector3 way = last.Position() - transform->Position();
  if (state == TetherSegmentState::Pull) way = SpatialMath::Flatten(way);
  const Vector3 away = way.Normalized();
  const float speed = Vector3::Dot(last.Velocity() - body->Velocity(), away);
  // The speed at which the gap should open, less that at which it opens already. With a length of
  // 2 and the outer links 2.5 metres apart and at rest, (3 - 2.5) * 4 = 2 is missing, and an
  // ordinary step adds 0.6 of it. If they part faster than that, nothing is braked.
  const float missing = (kStraight * restLength_ - way.Magnitude()) * kOpen - speed;
  if (way.Magnitude() < kStraight * restLength_ && missing > 0)
    last.SetVelocity(last.Velocity() + away * (missing * EachStep(kShare)));
}

void TetherSegment::Drag(Vector3 way) {
  Unfold();
  Rigidbody& other = *ConnectedBody();
  if (followFraction < 1 && way.Magnitude() <= restLength_) return;
  // The other one heads straight for this one, wherever this one is going. From rest, behind a
  // link at 10 metres a second and with a fraction of 0.6, it has 6 after one ordinary step and
  // 8.4 after two if the direction holds.
  const Vector3 dragged = way.Normalized() * body->Velocity().Magnitude();
  other.SetVelocity(Vector3::Lerp(other.Velocity(), dragged, EachStep(followFraction)));
}

/// The other one keeps its fall, and follows before the spring pulls: that would hold this one
/// back.
void TetherSegment::DragOverGround(Vector3 way) {
  constexpr float kTaut = 0.9f, kCloseUp = 15;  // of its length; metres a second for each metre
  constexpr float kPlumb = 0.5f;  // metres aside; nearer than that it would tremble to and fro
  Weigh(pullGravity);
  Unfold();
  const float excess = way.Magnitude() - kTaut * restLength_;
  if (excess <= 0) return;
  // At a length of 2 and a distance of 2.3 metres the excess is 0.5, which adds 7.5 metres a
  // second.
  const float speed = body->Velocity().Magnitude() + excess * kCloseUp;
  Rigidbody& other = *ConnectedBody();
  const Vector3 velocity = other.Velocity();
  // Full speed from half a metre aside; at 0.1 metres it is a fifth.
  const Vector3 aside = Vector3::ClampMagnitude(SpatialMath::Flatten(way) / kPlumb, 1);
  const Vector3 dragged = Vector3::Lerp(velocity, aside * speed, EachStep(followFraction));
  other.SetVelocity({dragged.x, velocity.y, dragged.z});
}

/// False when the thread has its length again.
bool TetherSegment::ReelIn(Vector3 way) {
  constexpr float kSlack = 1.5f;  // of its length
  if (way.Magnitude() > kSlack * restLength_) {
    timer_ += Time::fixedDeltaTime;
    // Stretched this far, the spring would yank: each metre makes 50000 newtons.
    SetSpring(0);
    // With a reelRamp of 4 the factor starts near 1, is 2 after 4 seconds and 3 after 8, so the
    // link gains on one that keeps its speed.
    ConnectedBody()->SetVelocity(way.Normalized() *
                                 (body->Velocity().Magnitude() * (timer_ / reelRamp + 1)));
    return true;
  }
  state = owner && owner->phase == 2 ? TetherSegmentState::Pull : TetherSegmentState::Follow;
  SetSpring(kChainSpring);
  timer_ = 0;
  return false;
}

}  // namespace halvorn
